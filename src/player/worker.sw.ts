// Serves a package on the player's origin: its files out of the app, which the player hands on, and the player itself. That one is
// text inside this script, where no package can change it.
import { mimetypeOf, sendFile } from '../sw/file-answer';
import { decodePath, EMPTY_PAGE, FileQuestion } from './messages';
import { getAppOrigin } from './origins';

/** Put in by the build: the player's own files by path. */
declare const QL_PLAYER: Record<string, { type: string; text: string }>;

interface WorkerEvent extends Event {
    waitUntil(work: Promise<unknown>): void;
}

interface WorkerFetchEvent extends WorkerEvent {
    request: Request;
    respondWith(response: Response | Promise<Response>): void;
}

interface PlayerClient {
    url: string;
    frameType: 'auxiliary' | 'nested' | 'none' | 'top-level';
    navigate(url: string): Promise<unknown>;
    postMessage(question: FileQuestion, transfer: Transferable[]): void;
}

interface WorkerScope {
    clients: { claim(): Promise<void>; matchAll(options: { includeUncontrolled: boolean }): Promise<PlayerClient[]> };
    skipWaiting(): Promise<void>;
    addEventListener(type: 'install' | 'activate', listener: (event: WorkerEvent) => void): void;
    addEventListener(type: 'message', listener: (event: WorkerEvent & MessageEvent) => void): void;
    addEventListener(type: 'fetch', listener: (event: WorkerFetchEvent) => void): void;
}

const worker = self as unknown as WorkerScope;

/** Only the app may show a player. All windows above are looked at, so no package can frame the player of another one. */
const policy = {
    'Content-Security-Policy': `frame-ancestors 'self' ${getAppOrigin(location)}`,
    'Origin-Agent-Cluster': '?1',
    'X-Content-Type-Options': 'nosniff',
};

/** A player in a tab that sleeps does not answer. */
const PATIENCE = 10_000;

worker.addEventListener('install', (event) => event.waitUntil(worker.skipWaiting()));
worker.addEventListener('activate', (event) => event.waitUntil(worker.clients.claim()));

// The only thing that the player asks for: see `clearOrigin`.
worker.addEventListener('message', (event) => {
    event.waitUntil(closeWindows().finally(() => event.ports[0]?.postMessage(null)));
});

worker.addEventListener('fetch', (event) => {
    const url = new URL(event.request.url);
    if (url.origin !== location.origin) {
        return;
    }
    const own = QL_PLAYER[url.pathname];
    const [, name, path] = /^\/files\/([^/]+)\/(.*)$/.exec(url.pathname) ?? [];
    if (own) {
        event.respondWith(new Response(own.text, { headers: { ...policy, 'Content-Type': own.type } }));
    } else if (url.pathname === EMPTY_PAGE) {
        event.respondWith(new Response('', { headers: { 'Content-Type': 'text/html' } }));
    } else if (name) {
        event.respondWith(answer(event.request, name, decodePath(path)));
    }
});

async function answer(request: Request, name: string, path: string): Promise<Response> {
    const type = mimetypeOf(path);
    const isFramed = ['frame', 'iframe'].includes(request.destination);
    const isPage = /html/.test(type) && (isFramed || request.destination === 'document');
    const file = await find({ name, path, isPage });
    if (!file && request.destination === 'document') {
        // In a window the players of the app are out of reach: this one finds its opener.
        return new Response(QL_PLAYER['/'].text, { headers: { ...policy, 'Content-Type': QL_PLAYER['/'].type } });
    }
    if (!file) {
        return new Response('The package has no such file.', { status: 404, headers: { 'Content-Type': 'text/plain' } });
    }

    if (isFramed && type === 'application/pdf') {
        return new Response(linkDocument(path), { headers: { ...policy, 'Content-Type': 'text/html; charset=utf-8' } });
    }

    return sendFile(request, file, {
        ...policy,
        'Cache-Control': 'no-store',
        'Content-Type': type,
    });
}

/** Browsers show no documents in frames that have as few rights as a package. In a window of their own they do. */
function linkDocument(path: string): string {
    const name = path.slice(path.lastIndexOf('/') + 1).replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

    return `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${name}</title>
        <body style="font: 16px/1.5 sans-serif"><a style="display: block; padding: 12px" href="" target="_blank" rel="opener">${name}</a>`;
}

/** No window can be closed from here, only led away. */
async function closeWindows(): Promise<void> {
    const windows = (await worker.clients.matchAll({ includeUncontrolled: true })).filter(
        ({ frameType }) => frameType === 'auxiliary' || frameType === 'top-level',
    );
    await Promise.allSettled(windows.map((opened) => opened.navigate(EMPTY_PAGE)));
}

/** Asks all players of this origin, since several may show the same package. */
async function find(question: FileQuestion): Promise<Blob | undefined> {
    const players = (await worker.clients.matchAll({ includeUncontrolled: true })).filter(
        ({ url }) => new URL(url).pathname === '/',
    );
    const answers = players.map(
        (player) =>
            new Promise<Blob>((resolve, reject) => {
                const { port1, port2 } = new MessageChannel();
                const end = (found?: Blob | null) => {
                    port1.close();
                    clearTimeout(timer);
                    (found ? resolve : reject)(found as Blob);
                };
                const timer = setTimeout(end, PATIENCE);
                port1.onmessage = ({ data }: MessageEvent<Blob | null>) => end(data);
                player.postMessage(question, [port2]);
            }),
    );

    return Promise.any(answers).catch(() => undefined);
}
