import { inject, Service } from '@angular/core';

import { DeviceFileTransferError } from '@device/file-transfer';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { promiseWorks } from '@providers/utils/promises';
import { whenSettled } from '@singletons/idle';

import type { CoreFilepoolProgressListener } from './records';

/** How much room is left to what people do ask for, in bytes. Browsers tell no more than whether there are some 250 MB. */
const MIN_FREE = 250_000_000;

/** Gets a film, or goes on where the signal ended that before. */
type Fetch = (signal: AbortSignal, onProgress: CoreFilepoolProgressListener) => Promise<unknown>;

interface Film {
    fetch: Fetch;
    /** How much of it has come, in bytes. */
    loaded: number;
}

/**
 * Has the films and sounds of what people have opened come for later. Nobody has asked for them, so they come one by one, only where data
 * cost nothing, and only while nothing else comes and nothing plays.
 */
@Service()
export class CoreFilepoolFilms {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly waiting = new Map<string, Film>();
    private running?: AbortController;
    /** How many things people want at the moment. */
    private wishes = 0;

    constructor() {
        inject(DeviceNetwork)
            .onchange()
            .subscribe(() => this.update());
        document.addEventListener('play', ({ target }) => this.giveWayTo(hasStopped(target!)), true);
    }

    add(id: string, fetch: Fetch): void {
        this.waiting.set(id, { fetch, loaded: 0 });
        this.update();
    }

    /** Leaves the line to something that somebody wants, until that has ended. */
    giveWayTo(wish: Promise<unknown>): void {
        this.wishes++;
        this.update();
        void promiseWorks(wish).then(() => {
            this.wishes--;
            this.update();
        });
    }

    /** For whoever makes room on the device. */
    forget(): void {
        this.waiting.clear();
        this.running?.abort();
    }

    private update(): void {
        if (this.wishes || !this.app.isDataFree()) {
            this.running?.abort();
        } else if (!this.running && this.waiting.size) {
            void this.fetchAll();
        }
    }

    private async fetchAll(): Promise<void> {
        const { signal } = (this.running = new AbortController());
        // Whoever has just got something may be about to want more.
        await whenSettled();
        let hasCome = false;
        for (const [id, film] of this.waiting) {
            if (signal.aborted) {
                break;
            }
            if ((await this.files.calculateFreeSpace().catch(() => Infinity)) < MIN_FREE) {
                this.waiting.clear();
                break;
            }
            let beginsAnew = false;
            let isOver = true;
            try {
                await film.fetch(signal, ({ loaded }) => {
                    // Some sites give no rest of a file: each tap would have all of it come again.
                    beginsAnew ||= loaded < film.loaded;
                    film.loaded = loaded;
                });
                hasCome = true;
            } catch (error) {
                const isLost = error instanceof DeviceFileTransferError && error.isLost;
                isOver = beginsAnew || !(signal.aborted || isLost);
            }
            if (isOver) {
                this.waiting.delete(id);
            }
        }
        this.running = undefined;
        // What got lost in a dead spot can go on where others have come.
        if (signal.aborted || hasCome) {
            this.update();
        }
    }
}

/** Completes when a player plays no more, also because its page has gone. */
const hasStopped = (player: EventTarget): Promise<unknown> =>
    new Promise((resolve) => ['pause', 'emptied'].forEach((type) => player.addEventListener(type, resolve, { once: true })));
