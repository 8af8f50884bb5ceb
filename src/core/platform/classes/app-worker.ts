import { inject, Injectable } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { DeviceAppWindow } from '@device/app-window';
import { whenIdle } from '@singletons/idle';

/** How long the first screen is left in peace, in milliseconds. */
const KEEP_DELAY = 5000;

/** How much later than the worker's answer the browser may say that it is in control, in milliseconds. */
const LAST_CHANCE = 3000;

/** How long stored files wait at most for a worker that never says anything, in milliseconds. */
const LONGEST_WAIT = 30_000;

/** The service worker (`src/sw`): it gives stored files their addresses, and opens the app without a network. */
@Injectable({ providedIn: 'root' })
export class AppWorker {
    private readonly appWindow = inject(DeviceAppWindow);
    private control?: Promise<void>;

    /** Registers the worker. Nothing waits for it but those who hand out addresses of stored files. */
    start(): void {
        this.control ??= this.takeControl();
    }

    /** Completes when the worker answers for stored files, or cannot. Never fails. */
    inControl(): Promise<void> {
        return this.control ?? Promise.resolve();
    }

    private async takeControl(): Promise<void> {
        const workers = navigator.serviceWorker;
        if (!workers) {
            return;
        }
        const controlled = new Promise<void>((resolve) => {
            if (workers.controller) {
                resolve();
            } else {
                workers.addEventListener('controllerchange', () => resolve(), { once: true });
            }
        });
        // A busy phone takes long to start a worker. Addresses that are asked for before stay without an answer.
        const answered = Promise.withResolvers<void>();
        workers.addEventListener('message', ({ data }) => {
            if (data?.type === 'claimed') {
                answered.resolve();
            } else if (data?.type === 'otherbuild') {
                answered.resolve();
                // The page and its worker come from two builds, which do not mix: a fresh page is of the worker's build.
                this.appWindow.reloadOnce('Build', data.build);
            }
        });
        const registered = workers
            .register(`sw.js?stored=${encodeURIComponent(CoreConfigConstants.storedfilesprefix)}`)
            .then(() => workers.ready)
            .then(({ active }) => {
                // A page that was reloaded past the cache is left alone by its worker until it asks.
                active?.postMessage({ type: 'claim', build: CoreConfigConstants.compilationtime });
                void this.keepApp(active);

                return answered.promise;
            });

        await Promise.race([
            controlled,
            registered.catch((error) => console.warn('No service worker:', error)).then(() => wait(LAST_CHANCE)),
            wait(LONGEST_WAIT),
        ]);
    }

    /** Lets the worker fetch what the app needs without a network, which takes a slow phone seconds. */
    private async keepApp(worker: ServiceWorker | null): Promise<void> {
        await wait(KEEP_DELAY);
        await whenIdle(5000);
        worker?.postMessage({ type: 'keep', inUse: [] });
        // Languages come past the worker: before it is there, and from the caches, which the browser asks by itself.
        new PerformanceObserver((loaded) => {
            const inUse = loaded
                .getEntries()
                .map(({ name }) => name.slice(document.baseURI.length))
                .filter((name) => name.startsWith('assets/lang/'));
            if (inUse.length) {
                worker?.postMessage({ type: 'keep', inUse });
            }
        }).observe({ type: 'resource', buffered: true });
    }
}

function wait(milliseconds: number): Promise<void> {
    return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
