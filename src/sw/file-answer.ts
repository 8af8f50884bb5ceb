// What web servers do with files, for the service workers.
import { POOL_MARK } from '../core/platform/classes/stored-path';
import { extToMime } from '../providers/utils/mimetype-table';

/** Text that is not told to be anything else is what the app writes: UTF-8. Pages and styles say it themselves. */
const utf8 = /^text\/(plain|csv|markdown|vtt)$|^application\/json$/;

export function mimetypeOf(name: string): string {
    const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
    const type = (Object.hasOwn(extToMime, extension) && extToMime[extension].type) || 'application/octet-stream';

    return utf8.test(type) ? `${type}; charset=utf-8` : type;
}

/** Under which name a browser saves a stored file. */
export function dispositionOf(storedName: string): string {
    const name = storedName.replace(POOL_MARK, '');
    const escaped = encodeURIComponent(name).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);

    return `inline; filename*=UTF-8''${escaped}`;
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

/** Sends a file, or the part of it that is asked for: films are wound forward so. */
export function sendFile({ method, headers: wanted }: Request, file: Blob, init: HeadersInit): Response {
    const headers = new Headers(init);
    headers.set('Accept-Ranges', 'bytes');
    const range = parseRange(wanted.get('Range'), file.size);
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
    const body = method === 'HEAD' ? null : file.slice(start, end + 1);

    return new Response(body, { status: range ? 206 : 200, headers });
}
