/** By this name the page itself keeps the worker that it started before any script of the app was there: see `tools/page.ts`. */
const EARLY_WORKER = 'quenlarkDatabases';

let worker: Worker | undefined;

/** The worker that holds the databases. It opens the engine while the app itself is still starting. */
export function getSqliteWorker(): Worker {
    return (worker ??=
        (globalThis as { [EARLY_WORKER]?: Worker })[EARLY_WORKER] ??
        new Worker(new URL('./sqlite.worker', import.meta.url), {
            type: 'module',
            // Its own address may lie elsewhere, so it is told where the engine is.
            name: new URL('assets/sqlite/sqlite3.wasm', document.baseURI).href,
        }));
}
