import { inject, Service, signal } from '@angular/core';

import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';

/** What holds the stored data while they belong to this tab. */
export interface CoreStoreHolder {
    /** Opens the files. */
    take(): Promise<void>;
    /** Finishes what is under way, and lets go of the files. */
    release(): Promise<void>;
}

/**
 * - `starting`: not known yet who has the data.
 * - `here`: this tab has them.
 * - `elsewhere`: another tab has them, and this one offers to take them over.
 * - `taking`: the other tab was asked to let go.
 * - `failed`: this browser cannot keep data, or refuses to.
 */
export type CoreStoreState = 'starting' | 'here' | 'elsewhere' | 'taking' | 'failed';

type Message = { type: 'ask' } | { type: 'present' } | { type: 'claim' } | { type: 'account'; siteId?: string };

const NAME = 'quenlark-store';

/** How long a tab that is closing, or being loaded again, may keep the data before another one is taken to have them. */
const CLOSING_TIME = 3000;

/** The stored data belong to one tab at a time. This is where the tabs agree on which. */
@Service()
export class CoreStoreAccess {
    private readonly events = inject(CoreEventsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreStoreAccess');
    private readonly currentState = signal<CoreStoreState>('starting');

    readonly state = this.currentState.asReadonly();

    private holder!: CoreStoreHolder;
    private channel?: BroadcastChannel;
    private here = Promise.withResolvers<void>();
    private request?: AbortController;
    private letGo?: () => void;
    private taking: Promise<void> = Promise.resolve();

    private hadData = false;
    /** The account that this tab shows, and whether another tab has left it since. */
    private siteId?: string;
    private isOutdated = false;

    /** Starts to ask for the data. */
    connect(holder: CoreStoreHolder): void {
        this.holder = holder;
        if (!navigator.locks) {
            this.fail(new Error('This page was not loaded over a secure connection.'));

            return;
        }

        this.channel = new BroadcastChannel(NAME);
        this.channel.onmessage = ({ data }: MessageEvent<Message>) => this.receive(data);
        document.addEventListener('visibilitychange', () => {
            if (!document.hidden && this.currentState() === 'elsewhere') {
                // The other tab may be gone by now, or going.
                this.requestForAWhile();
            }
        });

        this.watchAccounts();
        this.requestForAWhile();
        this.send({ type: 'ask' });
    }

    isHere(): boolean {
        return this.currentState() === 'here';
    }

    /** Completes once the data belong to this tab, and fails when this browser cannot keep any. */
    async whenHere(): Promise<void> {
        while (!this.isHere()) {
            await this.here.promise;
        }
    }

    /** Asks the tab that has the data to let go of them. */
    takeOver(): void {
        this.currentState.set('taking');
        this.requestData();
        this.send({ type: 'claim' });
    }

    private receive(message: Message): void {
        switch (message.type) {
            case 'ask':
                if (this.letGo) {
                    this.send({ type: 'present' });
                }
                break;
            case 'present':
                this.giveWay();
                break;
            case 'claim':
                if (this.letGo) {
                    void this.release();
                } else {
                    this.stopWaiting();
                }
                break;
            case 'account':
                this.isOutdated ||= this.hadData && !this.isHere() && message.siteId !== this.siteId;
                break;
        }
    }

    private requestForAWhile(): void {
        this.requestData();
        setTimeout(() => this.giveWay(), CLOSING_TIME);
    }

    /** Leaves the data to the tab that has them, unless the user wants them here. */
    private giveWay(): void {
        if (this.currentState() !== 'taking') {
            this.stopWaiting();
        }
    }

    private stopWaiting(): void {
        if (!this.letGo && this.currentState() !== 'failed') {
            this.request?.abort();
            this.currentState.set('elsewhere');
        }
    }

    private requestData(): void {
        this.request?.abort();
        const request = (this.request = new AbortController());

        navigator.locks
            .request(NAME, { signal: request.signal }, async () => {
                // A request that was given up may be granted all the same.
                if (request.signal.aborted) {
                    return;
                }
                const held = Promise.withResolvers<void>();
                this.letGo = held.resolve;
                this.taking = this.take();
                await held.promise;
            })
            .catch((error: Error) => {
                if (error.name !== 'AbortError') {
                    this.fail(error);
                }
            });
    }

    private async take(): Promise<void> {
        if (this.isOutdated) {
            // What is on screen belongs to an account that was left in another tab.
            location.reload();

            return;
        }

        try {
            await this.holder.take();
            this.hadData = true;
            this.currentState.set('here');
            this.here.resolve();
        } catch (error) {
            this.fail(error);
        }
    }

    private async release(): Promise<void> {
        const letGo = this.letGo;
        this.letGo = undefined;
        await this.taking;
        if (this.currentState() === 'here') {
            this.here = Promise.withResolvers();
            this.currentState.set('elsewhere');
            await this.holder.release().catch((error) => this.logger.error('The databases could not be closed.', error));
        }
        letGo?.();
    }

    private fail(error: unknown): void {
        this.logger.error('The stored data cannot be opened.', error);
        this.currentState.set('failed');
        // Whoever waits gets the failure; nobody may.
        this.here.promise.catch(() => undefined);
        this.here.reject(error);
    }

    private send(message: Message): void {
        this.channel?.postMessage(message);
    }

    private watchAccounts(): void {
        const setAccount = (siteId?: string) => {
            this.siteId = siteId;
            this.send({ type: 'account', siteId });
        };
        this.events.on(CoreEventsProvider.LOGIN, ({ siteId }) => {
            setAccount(siteId);
            // Now there is something to lose: ask the browser not to delete it when the device runs out of space.
            void navigator.storage.persist?.().catch(() => undefined);
        });
        this.events.on(CoreEventsProvider.LOGOUT, () => setAccount(undefined));
    }
}
