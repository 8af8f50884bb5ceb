// Answers requests for stored files, the way a web server would.
import { decodePath, storedNames } from '../core/emulator/classes/stored-path';
import { extToMime } from '../providers/utils/mimetype-table';

/** Text that is not told to be anything else is what the app writes: UTF-8. Pages and styles say it themselves. */
const utf8 = /^text\/(plain|csv|markdown|vtt)$|^application\/json$/;

/** Whoever asks for one of these runs what comes back. */
const RUNS = new Set(['script', 'worker', 'sharedworker', 'serviceworker', 'audioworklet', 'paintworklet', 'xslt']);

export function mimetypeOf(name: string): string {
    const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
    const type = (Object.hasOwn(extToMime, extension) && extToMime[extension].type) || 'application/octet-stream';

    return utf8.test(type) ? `${type}; charset=utf-8` : type;
}

/** The first and last byte that a request asks for; nothing when it wants the whole, false when it asks for what is not there. */
export function parseRange(header: string | null, size: number): [number, number] | undefined | false {
    const match = /^bytes=(\d*)-(\d*)$/.exec(header?.replaceAll(' ', '') ?? '');
    if (!match || (!match[1] && !match[2])) {
        return undefined;
    }
    const [, from, to] = match;
    const start = from ? Number(from) : Math.max(0, size - Number(to));
    const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
    if (from && to && Number(to) < Number(from)) {
        return undefined;
    }

    return start < size && end >= start && (from || Number(to) > 0) ? [start, end] : false;
}

/** @param path the escaped part of the address behind the prefix. */
export async function serveStoredFile(request: Request, path: string, root: FileSystemDirectoryHandle): Promise<Response> {
    if (request.method !== 'GET' && request.method !== 'HEAD') {
        return new Response('Stored files can only be read.', { status: 405, headers: { Allow: 'GET, HEAD' } });
    }

    if (RUNS.has(request.destination)) {
        return new Response('Stored files are no part of the app.', { status: 403 });
    }

    let file: File;
    try {
        const names = storedNames(decodePath(path));
        let folder = root;
        for (const name of names.slice(0, -1)) {
            folder = await folder.getDirectoryHandle(name);
        }
        file = await (await folder.getFileHandle(names.at(-1) ?? '')).getFile();
    } catch {
        return new Response('There is no such file.', { status: 404, headers: { 'Content-Type': 'text/plain' } });
    }

    const headers = new Headers({
        'Accept-Ranges': 'bytes',
        'Cache-Control': 'no-cache',
        'Content-Type': mimetypeOf(file.name),
        'Last-Modified': new Date(file.lastModified).toUTCString(),
        'X-Content-Type-Options': 'nosniff',
    });
    if (headers.get('Content-Type') !== 'application/pdf') {
        // They come from sites and from other people, but stand under the app's own address. So as pages they are of no origin,
        // and run nothing: packages and pages with scripts play in the player. The browser's PDF viewer refuses a sandbox.
        headers.set('Content-Security-Policy', 'sandbox allow-popups allow-popups-to-escape-sandbox allow-downloads');
    }

    const range = parseRange(request.headers.get('Range'), file.size);
    if (range === false) {
        headers.set('Content-Range', `bytes */${file.size}`);

        return new Response(null, { status: 416, headers });
    }
    const [start, end] = range ?? [0, file.size - 1];
    headers.set('Content-Length', String(end - start + 1));
    if (range) {
        headers.set('Content-Range', `bytes ${start}-${end}/${file.size}`);
    }
    // A slice without a type, or the answer would take that of the file.
    const body = request.method === 'HEAD' ? null : file.slice(start, end + 1);

    return new Response(body, { status: range ? 206 : 200, headers });
}
