/** What the page has begun before any script of the app was there, if there are accounts: see `tools/page.ts`. */
interface EarlyDatabases {
    worker?: Worker;
    /** Gives the way to let go of the stored data, if nobody had them and they belong to this tab now. */
    data: Promise<(() => void) | undefined>;
}

declare global {
    interface Window {
        quenlarkDatabases?: EarlyDatabases;
    }
}

let worker: Worker | undefined;

/**
 * The worker that holds the databases. It opens the engine while the app itself is still starting. After one that failed, whoever asks
 * next gets a new one.
 */
export function getSqliteWorker(): Worker {
    if (!worker) {
        worker =
            window.quenlarkDatabases?.worker ??
            new Worker(new URL('./sqlite.worker', import.meta.url), {
                type: 'module',
                // Its own address may lie elsewhere, so it is told where the engine is.
                name: new URL('assets/sqlite/sqlite3.wasm', document.baseURI).href,
            });
        worker.addEventListener('error', () => (worker = undefined));
    }

    return worker;
}
