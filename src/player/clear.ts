import { unsavedKey } from './keeper';
import { filesPath } from './messages';
import { isShared } from './origins';

/**
 * Removes what packages have stored on this origin.
 *
 * @param name The package whose changes go too, with "all". Those of others, which may share the origin, stay.
 */
export async function clearOrigin(name: string, what: 'all' | 'stored'): Promise<void> {
    const isAll = what === 'all';
    await closeWindows();
    for (const key of Object.keys(localStorage)) {
        if (!key.startsWith(unsavedKey('')) || (isAll && key === unsavedKey(name))) {
            localStorage.removeItem(key);
        }
    }
    sessionStorage.clear();

    const [databases, cacheNames, folder, registrations] = await Promise.all([
        indexedDB.databases(),
        caches.keys(),
        navigator.storage.getDirectory(),
        navigator.serviceWorker.getRegistrations(),
    ]);
    const files: string[] = [];
    for await (const file of folder.keys()) {
        files.push(file);
    }
    // First, since the page that looks for them comes from the worker.
    await clearCookies(name);
    await Promise.all([
        ...databases.map((database) => deleteDatabase(database.name!)),
        ...cacheNames.map((cache) => caches.delete(cache)),
        ...files.map((file) => folder.removeEntry(file, { recursive: true })),
        // The player's own serves the whole origin, and whatever plays there next.
        ...registrations
            .filter(({ scope }) => (isAll && !isShared()) || new URL(scope).pathname !== '/')
            .map((registration) => registration.unregister()),
    ]);
}

/** Windows that packages have opened go on after them, and would store more, or reach into what plays next. */
async function closeWindows(): Promise<void> {
    const worker = navigator.serviceWorker.controller;
    if (worker) {
        const { port1, port2 } = new MessageChannel();
        const closed = new Promise((resolve) => (port1.onmessage = resolve));
        worker.postMessage('close', [port2]);
        await closed;
        port1.close();
    }
}

function deleteDatabase(name: string): Promise<unknown> {
    return new Promise((resolve, reject) => {
        const request = indexedDB.deleteDatabase(name);
        request.onsuccess = resolve;
        request.onerror = () => reject(request.error!);
    });
}

/** Pages see the cookies of their own folder, so one in the folder of the package looks for them. */
async function clearCookies(name: string): Promise<void> {
    const frame = document.createElement('iframe');
    const loaded = new Promise((resolve) => (frame.onload = resolve));
    frame.src = filesPath(name);
    document.body.append(frame);
    await loaded;
    for (const cookie of frame.contentDocument?.cookie.split('; ') ?? []) {
        for (const path of [filesPath(name), filesPath(name).slice(0, -1), '/']) {
            document.cookie = `${cookie.split('=')[0]}=; path=${path}; max-age=0`;
        }
    }
}
