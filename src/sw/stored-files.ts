// Answers requests for stored files, the way a web server would.
import { decodePath, storedNames } from '@core/platform/classes/stored-path';
import { dispositionOf, mimetypeOf, sendFile } from './file-answer';

/** Whoever asks for one of these runs what comes back. */
const RUNS = new Set(['script', 'worker', 'sharedworker', 'serviceworker', 'audioworklet', 'paintworklet', 'xslt']);

/** What people read as it stands, programs too. */
const READ = /^text\/(?:plain|markdown|css|javascript|x-.*)(?:;|$)/;

/** What a browser shows by itself: no page, so nothing in it runs. A sandbox would keep players from their own file. */
const SHOWN = /^(?:audio|video|image)\/(?!svg)|^text\/plain;|^application\/pdf$/;

/** How much of a text is looked at in one go. */
const PIECE = 1048576;

/**
 * @param path the escaped part of the address behind the prefix.
 * @param find reads the file that the names lead to, from the top.
 */
export async function serveStoredFile(
    request: Request,
    path: string,
    find: (names: string[]) => Promise<File>,
): Promise<Response> {
    if (request.method !== 'GET' && request.method !== 'HEAD') {
        return new Response('Stored files can only be read.', { status: 405, headers: { Allow: 'GET, HEAD' } });
    }

    if (RUNS.has(request.destination)) {
        return new Response('Stored files are no part of the app.', { status: 403 });
    }

    let file: File;
    try {
        file = await find(storedNames(decodePath(path)));
    } catch {
        return new Response('There is no such file.', { status: 404, headers: { 'Content-Type': 'text/plain' } });
    }

    const type = mimetypeOf(file.name);
    // A style sheet that another one imports counts only as what it is.
    const isRead = READ.test(type) && request.destination !== 'style';
    const shownType = isRead ? await textTypeOf(file) : type;
    const headers = new Headers({
        'Cache-Control': 'no-cache',
        'Content-Type': shownType,
        'Content-Disposition': dispositionOf(file.name),
        'Last-Modified': new Date(file.lastModified).toUTCString(),
        'X-Content-Type-Options': 'nosniff',
    });
    if (!SHOWN.test(shownType)) {
        // They come from sites and from other people, but stand under the app's own address. So as pages they are of no origin,
        // and run nothing: packages and pages with scripts play in the player.
        headers.set('Content-Security-Policy', 'sandbox allow-popups allow-popups-to-escape-sandbox allow-downloads');
    }

    return sendFile(request, file, headers);
}

/** Texts of older editors lie beside those of newer ones, and none says which it is. */
async function textTypeOf(text: Blob): Promise<string> {
    const decoder = new TextDecoder('utf-8', { fatal: true });
    try {
        for (let start = 0; start < text.size; start += PIECE) {
            decoder.decode(await text.slice(start, start + PIECE).arrayBuffer(), { stream: true });
        }
        decoder.decode();

        return 'text/plain; charset=utf-8';
    } catch {
        return 'text/plain; charset=windows-1252';
    }
}
