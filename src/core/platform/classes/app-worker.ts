import { inject, Injectable } from '@angular/core';
import { firstValueFrom, from, fromEvent, map, merge, throttleTime, timer } from 'rxjs';

import { CoreConfigConstants } from '@configconstants';
import { DeviceAppWindow } from '@device/app-window';
import { fetchOnce } from '@singletons/fetch-once';
import { whenIdle, whenSettled } from '@singletons/idle';
import { injectLazy } from '@singletons/lazy-service';

/** How long the first screen is left in peace, in milliseconds. */
const KEEP_DELAY = 5000;

/** How long to wait before what has not come is asked for again, in milliseconds. Each time that is twice as long. */
const FIRST_PAUSE = 10_000;

/** How often at most the server is asked for the next build, in milliseconds. Browsers do it when the app is loaded. */
const UPDATE_INTERVAL = 60 * 60_000;

/** How long stored files wait at most for a worker that never says anything, in milliseconds. */
const LONGEST_WAIT = 30_000;

/** How much later than the worker's answer the browser may say that it is in control, in milliseconds. */
const LAST_CHANCE = 3000;

/** The service worker (`src/sw`): it gives stored files their addresses, and opens the app without a network. */
@Injectable({ providedIn: 'root' })
export class AppWorker {
    private readonly appWindow = inject(DeviceAppWindow);
    private readonly workers = navigator.serviceWorker as ServiceWorkerContainer | undefined;
    private readonly register = fetchOnce(() => this.takeControl());
    private readonly nextBuild = injectLazy(() => import('../providers/next-build').then((m) => m.CoreNextBuild));

    /** Registers the worker. Nothing waits for it but those who hand out addresses of stored files. */
    start(): void {
        if (this.workers) {
            void this.inControl();
            void this.keepApp(this.workers);
            void this.followBuilds(this.workers);
        }
    }

    /** Completes when the worker answers for stored files, or cannot. Never fails. */
    async inControl(): Promise<void> {
        if (this.workers) {
            await this.register().catch((error) => console.warn('No service worker:', error));
        }
    }

    private async takeControl(): Promise<void> {
        const workers = this.workers!;
        const controlled = new Promise<void>((resolve) => {
            if (workers.controller) {
                resolve();
            } else {
                workers.addEventListener('controllerchange', () => resolve(), { once: true });
            }
        });
        // A busy phone takes long to start a worker. Addresses that are asked for before stay without an answer.
        const answered = Promise.withResolvers<void>();
        workers.addEventListener('message', ({ data, source }) => {
            if (data?.type === 'claimed') {
                answered.resolve();
            } else if (data?.type === 'otherbuild' && data.build > CoreConfigConstants.compilationtime) {
                answered.resolve();
                // The page and its worker come from two builds, which do not mix: a fresh page is of the worker's build.
                this.appWindow.reloadOnce('Build', data.build);
            } else if (data?.type === 'otherbuild') {
                // The page came past the worker, from the server. Until the worker of its build is there, stored files need this one.
                (source as ServiceWorker).postMessage({ type: 'claim', build: data.build });
            }
        });
        const registered = workers
            .register(`sw.js?stored=${encodeURIComponent(CoreConfigConstants.storedfilesprefix)}`)
            .then(() => workers.ready)
            .then(({ active }) => {
                // A page that was reloaded past the cache is left alone by its worker until it asks.
                active?.postMessage({ type: 'claim', build: CoreConfigConstants.compilationtime });

                return answered.promise;
            });

        await Promise.race([controlled, registered.then(() => wait(LAST_CHANCE)), wait(LONGEST_WAIT)]);
    }

    /** Lets the worker fetch what the app needs without a network, which takes a slow phone seconds, until it has all of it. */
    private async keepApp(workers: ServiceWorkerContainer): Promise<void> {
        await wait(KEEP_DELAY);
        await whenIdle(5000);
        const kept = new Promise<true>((resolve) => {
            workers.addEventListener('message', ({ data }) => data?.type === 'kept' && resolve(true));
        });
        const keep = { type: 'keep', build: CoreConfigConstants.compilationtime };
        for (let pause = FIRST_PAUSE, isKept = false; !isKept; pause = Math.min(2 * pause, UPDATE_INTERVAL)) {
            await this.inControl();
            (await workers.getRegistration())?.active?.postMessage({ ...keep, inUse: [] });
            // It goes on where it stopped, also when the connection or the user comes back.
            const nextTry = merge(timer(pause), fromEvent(window, 'online'), this.appWindow.focused);
            isKept = await firstValueFrom(merge(from(kept), nextTry.pipe(map(() => false))));
        }
        // Languages come past the worker: before it is there, and from the caches, which the browser asks by itself.
        new PerformanceObserver((loaded) => {
            const inUse = loaded
                .getEntries()
                .map(({ name }) => name.slice(document.baseURI.length))
                .filter((name) => name.startsWith('assets/lang/'));
            if (inUse.length) {
                workers.controller?.postMessage({ ...keep, inUse });
            }
        }).observe({ type: 'resource', buffered: true });
    }

    /**
     * Has the next build answer for the app as soon as it is on the device, so that the next start is of that one. Browsers need a second
     * or more for it, in which they may leave a page that is being loaded without an answer: so it happens while the app stands.
     */
    private async followBuilds(workers: ServiceWorkerContainer): Promise<void> {
        const registration = await workers.ready;
        const handOver = async (): Promise<void> => {
            if (registration.waiting) {
                // Later its code may be gone.
                await this.nextBuild().catch(() => undefined);
                await whenSettled();
                registration.waiting?.postMessage({ type: 'takeover' });
            }
        };
        let hasWorker = !!workers.controller;
        workers.addEventListener('controllerchange', () => {
            if (hasWorker) {
                void this.nextBuild().then((nextBuild) => nextBuild.await());
            }
            hasWorker = true;
        });
        registration.addEventListener('updatefound', () => {
            registration.installing?.addEventListener('statechange', () => void handOver());
        });
        void handOver();
        this.appWindow.focused
            .pipe(throttleTime(UPDATE_INTERVAL))
            .subscribe(() => void registration.update().catch(() => undefined));
    }
}

function wait(milliseconds: number): Promise<void> {
    return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
