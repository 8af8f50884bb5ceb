import type { Exchange } from '../exchange.ts';
import type { DemoSite } from '../site.ts';
import type { SiteFile } from '../state.ts';

/** Sends a file, or the range of it that was asked for. */
export function sendFile(exchange: Exchange, file: SiteFile): void {
    const size = file.content.length;
    const headers: Record<string, string> = {
        'Accept-Ranges': 'bytes',
        'Cache-Control': 'private, max-age=0',
        'Last-Modified': new Date(file.timemodified * 1000).toUTCString(),
        ...(exchange.query.get('forcedownload') === '1'
            ? { 'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(file.filename)}` }
            : {}),
    };
    const range = /^bytes=(\d*)-(\d*)$/.exec(exchange.request.headers.range ?? '');
    if (!range || (!range[1] && !range[2])) {
        exchange.send(200, file.mimetype, file.content, headers);
        return;
    }
    const start = range[1] ? Number(range[1]) : Math.max(0, size - Number(range[2]));
    const end = range[1] && range[2] ? Math.min(Number(range[2]), size - 1) : size - 1;
    if (start >= size || start > end) {
        exchange.send(416, 'text/plain', '', { 'Content-Range': `bytes */${size}` });
        return;
    }
    exchange.send(206, file.mimetype, file.content.subarray(start, end + 1), {
        ...headers,
        'Content-Range': `bytes ${start}-${end}/${size}`,
    });
}

function findFile(site: DemoSite, path: string): SiteFile | undefined {
    let wanted = path;
    try {
        wanted = decodeURIComponent(path);
    } catch {
        return undefined;
    }

    return site.state.files.get(wanted);
}

const denied = (exchange: Exchange): void =>
    exchange.json({ error: 'Invalid token - token not found', errorcode: 'invalidtoken', exception: 'brelvo_exception' }, 200);

/** `/webservice/pluginfile.php/...?token=` */
export async function webserviceFile(site: DemoSite, exchange: Exchange): Promise<void> {
    const path = exchange.path.slice('/webservice/pluginfile.php/'.length);
    const token = exchange.query.get('token') ?? '';
    if (await site.switches.spoil(exchange, ['/webservice/pluginfile.php', path])) {
        return;
    }
    const session = site.state.sessions.get(token);
    if (!session || session.expired) {
        denied(exchange);
        return;
    }
    const file = findFile(site, path);
    if (!file) {
        exchange.json({ error: 'Can not find the file', errorcode: 'filenotfound' }, 404);
        return;
    }
    sendFile(exchange, file);
}

export function tokenPluginFile(_site: DemoSite, exchange: Exchange): void {
    exchange.html('', 501);
}

export function pluginFile(_site: DemoSite, exchange: Exchange): void {
    exchange.html('', 501);
}

export function upload(_site: DemoSite, exchange: Exchange): void {
    exchange.html('', 501);
}
