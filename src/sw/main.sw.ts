// The service worker: serves stored files under their own addresses, and the app itself when there is no network.
import { keepShared } from '@core/platform/classes/shared-cache';
import { findFile } from '@core/platform/classes/stored-path';
import { AppBuild, AppFiles, StaticRoute } from './app-files';
import { serveStoredFile } from './stored-files';

/** Put in by the build. */
declare const QL_BUILD: AppBuild;

interface WorkerEvent extends Event {
    waitUntil(work: Promise<unknown>): void;
}

interface WorkerInstallEvent extends WorkerEvent {
    addRoutes?(routes: StaticRoute[]): Promise<void>;
}

interface WorkerFetchEvent extends WorkerEvent {
    request: Request;
    respondWith(response: Promise<Response>): void;
}

interface WorkerMessageEvent extends WorkerEvent {
    data: { type: 'claim'; build: number } | { type: 'keep'; build: number; inUse: string[] } | { type: 'takeover' | 'forget' };
    source: { id: string; postMessage(message: unknown): void } | null;
}

interface WorkerNoticeEvent extends WorkerEvent {
    notification: Notification;
}

interface WorkerClient {
    id: string;
    frameType: string;
    url: string;
    postMessage(message: unknown, transfer?: Transferable[]): void;
    focus(): Promise<unknown>;
}

interface WorkerScope {
    registration: ServiceWorkerRegistration;
    clients: {
        claim(): Promise<void>;
        matchAll(options: { type: 'window'; includeUncontrolled: boolean }): Promise<WorkerClient[]>;
        openWindow(url: string): Promise<unknown>;
    };
    skipWaiting(): Promise<void>;
    addEventListener(type: 'install', listener: (event: WorkerInstallEvent) => void): void;
    addEventListener(type: 'activate', listener: (event: WorkerEvent) => void): void;
    addEventListener(type: 'fetch', listener: (event: WorkerFetchEvent) => void): void;
    addEventListener(type: 'message', listener: (event: WorkerMessageEvent) => void): void;
    addEventListener(type: 'notificationclick', listener: (event: WorkerNoticeEvent) => void): void;
}

const worker = self as unknown as WorkerScope;
const base = new URL('.', location.href).href;
const storedBase = new URL(new URL(location.href).searchParams.get('stored') ?? 'stored/', base).href;
const app = new AppFiles(QL_BUILD, base);

worker.addEventListener('install', (event) => {
    // The first worker starts at once, for the stored files; it fetches the app when the page has what it needs. A later one
    // comes with all of its build, and waits for a page that stands (`AppWorker`): whoever loads the app while browsers change from
    // one worker to the other waits for seconds, or for ever.
    event.waitUntil(worker.registration.active ? app.keep() : worker.skipWaiting());
    // Without them the worker answers for every file itself.
    event.addRoutes?.(app.routes).catch((error) => console.warn('The app starts without static routes:', error));
});

worker.addEventListener('activate', (event) => {
    event.waitUntil(worker.clients.claim());
});

worker.addEventListener('message', (event) => {
    const { data, source } = event;
    if (data.type === 'claim') {
        event.waitUntil(claim(data.build, source));
    } else if (data.type === 'takeover') {
        event.waitUntil(worker.skipWaiting());
    } else if (data.type === 'forget') {
        event.waitUntil(app.forgetPage());
    } else if (data.type === 'keep') {
        event.waitUntil(keep(data.build, data.inUse, source));
    }
});

worker.addEventListener('notificationclick', (event) => {
    event.notification.close();
    event.waitUntil(bringToFront(event.notification.tag));
});

worker.addEventListener('fetch', (event) => {
    const { request } = event;
    const url = new URL(request.url);
    const address = url.origin + url.pathname;
    if (address.startsWith(storedBase)) {
        event.respondWith(serveStoredFile(request, address.slice(storedBase.length), findStored));

        return;
    }

    if (request.method === 'POST' && address === `${base}share`) {
        event.respondWith(takeShared(request));

        return;
    }

    const name = request.method === 'GET' ? app.nameOf(url) : undefined;
    if (name) {
        const isFramed = request.mode === 'navigate' && request.destination !== 'document';
        event.respondWith(isFramed ? Promise.resolve(new Response(null, { status: 403 })) : serveApp(name, request));
    }
});

/** Gets the app ready for a start without a network, and then frees what the build before has left. */
async function keep(build: number, inUse: string[], source: WorkerMessageEvent['source']): Promise<void> {
    try {
        await app.keep(inUse);
    } catch (error) {
        console.warn('The app cannot be kept for offline use yet:', error);

        return;
    }
    source?.postMessage({ type: 'kept' });
    // A page of the build before needs its scripts as long as it is open.
    if (build === QL_BUILD.id && (await getPages()).length === 1) {
        await app.removeOthers(() => !worker.registration.installing && !worker.registration.waiting);
    }
}

async function findStored(names: string[]): Promise<File> {
    let root: FileSystemDirectoryHandle;
    try {
        root = await navigator.storage.getDirectory();
    } catch {
        return askPages(names);
    }

    return findFile(root, names);
}

/** In private windows of some browsers, the app holds its files itself. */
async function askPages(names: string[]): Promise<File> {
    const pages = (await getPages()).filter(({ url }) => !url.startsWith(storedBase));

    return Promise.any(
        pages.map(
            (page) =>
                new Promise<File>((resolve, reject) => {
                    const { port1, port2 } = new MessageChannel();
                    port1.onmessage = ({ data }: MessageEvent<File | null>) => (data ? resolve(data) : reject(new Error()));
                    page.postMessage({ type: 'storedfile', names }, [port2]);
                }),
        ),
    );
}

async function serveApp(name: string, request: Request): Promise<Response> {
    // A full device may not even open what is kept.
    return (await app.find(name).catch(() => undefined)) ?? fetch(request);
}

/** Keeps the files that somebody shared, and opens the app, which takes them. */
async function takeShared(request: Request): Promise<Response> {
    const files = (await request.formData()).getAll('files');
    await keepShared(
        files.filter((file) => file instanceof File),
        base,
    );

    return Response.redirect(base, 303);
}

async function getPages(): Promise<WorkerClient[]> {
    const pages = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });

    return pages.filter(({ frameType }) => frameType === 'top-level');
}

/** Answers for a page's files from now on. */
async function claim(build: number, source: WorkerMessageEvent['source']): Promise<void> {
    // A page that came from the server while this worker slept may be of a later build. As long as this one is not whole, all do.
    if (build !== QL_BUILD.id && (await app.isWhole())) {
        source?.postMessage({ type: 'otherbuild', build: QL_BUILD.id });

        return;
    }
    await worker.clients.claim().finally(() => source?.postMessage({ type: 'claimed' }));
}

/** Lets the page that had a notification shown know that it was clicked, or else the one that it opens. */
async function bringToFront(tag: string): Promise<void> {
    const pages = await getPages();
    pages.forEach((page) => page.postMessage({ type: 'noticeclick', tag }));
    await (pages.length ? pages[0].focus() : worker.clients.openWindow(`${base}?notice=${encodeURIComponent(tag)}`));
}
