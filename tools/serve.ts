// Serves the built app.
import { createReadStream, existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, Server } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { parseArgs } from 'node:util';

import { appFolder, playerFolder } from './build.ts';
import { findCompressed } from './compress.ts';

const types: Record<string, string> = {
    '.css': 'text/css; charset=utf-8',
    '.html': 'text/html; charset=utf-8',
    '.ico': 'image/x-icon',
    '.js': 'text/javascript; charset=utf-8',
    '.json': 'application/json; charset=utf-8',
    '.mp3': 'audio/mpeg',
    '.png': 'image/png',
    '.svg': 'image/svg+xml',
    '.txt': 'text/plain; charset=utf-8',
    '.wasm': 'application/wasm',
    '.webmanifest': 'application/manifest+json',
    '.woff2': 'font/woff2',
};

/** Files whose name changes with their content. */
const hashed = /-[\w-]{8}\.(js|css)$/;

export interface ServeOptions {
    port: number;
    /** The folder to serve; the built app without it. */
    folder?: string;
    /** The folder of the player of packages. */
    player?: string;
}

export async function serveApp({ port, folder = appFolder, player = playerFolder }: ServeOptions): Promise<Server> {
    if (!existsSync(join(folder, 'index.html'))) {
        throw new Error('The app has not been built yet: run "npm run build" first.');
    }

    const server = createServer(async (request, response) => {
        const { pathname } = new URL(request.url ?? '/', 'http://localhost');
        // Packages play below the app's host, where the player is all there is.
        const appHost = /^p[0-9a-f]{32}\.(.+)$/.exec(request.headers.host ?? '')?.[1];
        const served = appHost ? player : folder;
        let file: string;
        try {
            file = join(served, normalize(decodeURIComponent(pathname)));
        } catch {
            response.writeHead(400).end();
            return;
        }
        if (file.endsWith(sep)) {
            file += 'index.html';
        }
        if (appHost && pathname.startsWith('/files/')) {
            // A window that a package opens, where no service worker has its files.
            file = join(served, 'index.html');
        }
        const found = file.startsWith(served + sep) && (await stat(file).catch(() => undefined));
        if (!found || !found.isFile()) {
            response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not found');
            return;
        }

        const copy = await findCompressed(file, found.mtimeMs, request.headers['accept-encoding']?.toString());
        const tag = `"${found.size.toString(36)}-${found.mtimeMs.toString(36)}-${copy?.encoding ?? ''}"`;
        const headers: Record<string, string | number> = {
            'Cache-Control': hashed.test(file) ? 'public, max-age=31536000, immutable' : 'no-cache',
            // Nobody may show the app inside a page, and nobody but the app a player.
            'Content-Security-Policy': `frame-ancestors ${appHost ? `'self' http://${appHost}` : "'none'"}`,
            ...(appHost ? { 'Origin-Agent-Cluster': '?1' } : {}),
            ETag: tag,
            Vary: 'Accept-Encoding',
            'X-Content-Type-Options': 'nosniff',
        };
        if (file.endsWith(`${sep}sw.js`)) {
            headers['Service-Worker-Allowed'] = '/';
        }
        if (request.headers['if-none-match'] === tag) {
            response.writeHead(304, headers).end();
            return;
        }
        headers['Content-Type'] = types[extname(file)] ?? 'application/octet-stream';
        headers['Content-Length'] = (copy ?? found).size;
        if (copy) {
            headers['Content-Encoding'] = copy.encoding;
        }
        response.writeHead(200, headers);
        if (request.method === 'HEAD') {
            response.end();
        } else {
            createReadStream(copy?.path ?? file)
                .on('error', () => response.destroy())
                .pipe(response);
        }
    });

    // As in the demo site: a request that comes just when the server hangs up is lost.
    server.keepAliveTimeout = 10 * 60_000;

    await new Promise<void>((resolve, reject) => {
        server.once('error', reject);
        server.listen(port, 'localhost', resolve);
    });

    return server;
}

/** Fails when the port cannot be had. */
export async function claimPort(port: number): Promise<void> {
    const probe = createServer();
    await new Promise<void>((resolve, reject) => {
        probe.once('error', reject);
        probe.listen(port, 'localhost', resolve);
    });
    await new Promise((resolve) => probe.close(resolve));
}

/** One sentence for the person at the keyboard. */
export function explainServeError(error: unknown, what: string, port: number, setting: string): string {
    const code = (error as NodeJS.ErrnoException).code;
    if (code === 'EADDRINUSE') {
        return `Port ${port} is taken, so ${what} cannot start there: stop what uses it, or choose another port with ${setting}.`;
    }
    if (code === 'EACCES') {
        return `Port ${port} may not be used by this account: choose another port with ${setting}.`;
    }

    return (error as Error).message;
}

if (import.meta.main) {
    const { values } = parseArgs({ options: { port: { type: 'string', default: '8100' }, folder: { type: 'string' } } });
    const port = Number(values.port);
    try {
        await serveApp({ port, folder: values.folder });
        console.log(`App: http://localhost:${port}`);
    } catch (error) {
        console.error(explainServeError(error, 'the app', port, '--port'));
        process.exitCode = 1;
    }
}
