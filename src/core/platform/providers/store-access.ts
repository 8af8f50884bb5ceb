import { inject, Service, signal } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { DeviceAppWindow } from '@device/app-window';
import { DeviceInformation } from '@device/information';
import { hasUnkeptForm } from '@navigation/unsaved-form';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { injectLazy } from '@singletons/lazy-service';

import { isInstalled } from '../classes/installed';
import { STORE_CHANNEL, type StoreMessage } from '../classes/sqlite-messages';
import { leaveTabNote, readTabNote, takeTabNote } from '../classes/tab-notes';

/** What holds the stored data while they belong to this tab. */
export interface CoreStoreHolder {
    /**
     * Opens the files.
     *
     * @return Whether there are any. Without them each tab has data of its own.
     */
    take(): Promise<boolean>;
    /**
     * Finishes what is under way, and lets go of the files.
     *
     * @return Whether all of it is finished. What is not may be done again in the other tab, so it must not go on here later.
     */
    release(): Promise<boolean>;
    /** Whether something is under way, or was asked for since this was asked last. */
    isBusy(): boolean;
}

/**
 * - `starting`: not known yet who has the data.
 * - `here`: this tab has them.
 * - `elsewhere`: another tab has them, and this one offers to take them over.
 * - `taking`: the other tab was asked to let go.
 * - `asleep`: it was, and does not answer. Browsers put tabs to sleep together with their workers and their files.
 * - `failed`: there are data, but they cannot be opened.
 */
export type CoreStoreState = 'starting' | 'here' | 'elsewhere' | 'taking' | 'asleep' | 'failed';

/** Of the lock that the tab with the data holds. */
const NAME = 'quenlark-store';

/** Set in a tab that had the data as its page ended. Another page of the same tab goes on with them. */
const LEFT_WITH_DATA = 'quenlark-left-with-data';

/** Holds the account that a tab shows, for its next page: by then, another tab may have opened that of somebody else. */
const SHOWN_ACCOUNT = 'quenlark-shown-account';

/** How long a tab that is closing, being loaded again or just left may keep the data before another one is taken to have them. */
const CLOSING_TIME = 3000;

/** How long a tab may say nothing when it is asked to let go, in milliseconds. Where only its page hangs, its worker does sooner. */
const SLEEP_TIME = 12000;

/** How often a tab that nobody sees looks whether it needs the data, in milliseconds. */
const LOOK_INTERVAL = 500;

/**
 * The stored data belong to one tab at a time. This is where the tabs agree on which.
 *
 * A tab without the data waits in a queue for them all the time, so it has them as soon as the one before it is closed. If the user
 * wants them in one of the waiting tabs, the one that has them lets go, and the others step back behind that one.
 *
 * iPhones put a tab to sleep soon after people have left it, and no other one gets what it holds. There a tab that nobody sees has the data
 * only as long as it needs them, and does not wait for them.
 */
@Service()
export class CoreStoreAccess {
    private readonly appWindow = inject(DeviceAppWindow);
    /** An installed app has no other tab. */
    private readonly mayFallAsleep = inject(DeviceInformation).system === 'ios' && !isInstalled();
    private readonly events = inject(CoreEventsProvider);
    private readonly router = injectLazy(() => import('@core/mainmenu/providers/router').then((m) => m.CoreRouter));
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreStoreAccess');
    private readonly currentState = signal<CoreStoreState>('starting');

    readonly state = this.currentState.asReadonly();

    private holder!: CoreStoreHolder;
    private channel?: BroadcastChannel;
    private request?: AbortController;
    private sleepTimer?: ReturnType<typeof setTimeout>;
    /** Set as long as this tab has the data, and nobody has asked for them. */
    private letGo?: () => void;
    private taking: Promise<void> = Promise.resolve();

    private hadData = false;
    /** Whether the data went to another tab only because this one was loaded again, or came back from elsewhere. */
    private isBack = false;
    /** Whether what this tab shows and does does not fit the data any more. */
    private isOutdated = false;
    /** A build after this one that runs in another tab. */
    private laterBuild = 0;

    /** Starts to ask for the data. */
    connect(holder: CoreStoreHolder): void {
        this.holder = holder;
        if (!navigator.locks) {
            // Then there is nothing to share either.
            this.taking = this.take();

            return;
        }

        const early = window.quenlarkDatabases?.data;
        if (early) {
            void early.then((letGo) => this.begin(letGo));
        } else {
            this.begin();
        }
    }

    /** @param letGo Given if the page itself has taken the data already. */
    private begin(letGo?: () => void): void {
        this.channel = new BroadcastChannel(STORE_CHANNEL);
        this.channel.onmessage = ({ data }: MessageEvent<StoreMessage>) => this.receive(data);
        this.watchAccounts();
        this.returnToData();
        if (letGo) {
            this.letGo = letGo;
            this.taking = this.take();
        } else {
            this.requestData();
        }
        this.askWhoHasData();
        window.addEventListener('pageshow', ({ persisted }) => persisted && this.channel && void this.comeBack());
        if (this.mayFallAsleep) {
            setInterval(() => this.isLeft() && this.restOrWake(), LOOK_INTERVAL);
            document.addEventListener('visibilitychange', () => this.channel && !this.letGo && this.followEyes());
        }
    }

    /** Whoever has them answers, and is asked for them if they were this tab's. */
    private askWhoHasData(): void {
        this.send({ type: 'ask', build: CoreConfigConstants.compilationtime });
        setTimeout(() => void this.lookForOtherTab(), CLOSING_TIME);
    }

    /** Safari may show a page again as it was left. What it held has gone meanwhile, and it has heard of no other tab. */
    private async comeBack(): Promise<void> {
        if (this.letGo) {
            void this.release(this.letGo, false).then(() => this.followEyes());
        }
        if (!hasUnkeptForm()) {
            (await this.router()).keepPlace();
            this.appWindow.reload();
        }
    }

    /** Data that are only in memory nobody waits for. */
    private isLeft(): boolean {
        return this.mayFallAsleep && !!this.channel && document.hidden;
    }

    private restOrWake(): void {
        const isBusy = this.holder.isBusy();
        if (this.currentState() !== 'here') {
            return;
        }
        if (!this.letGo && isBusy) {
            this.requestData();
        } else if (this.letGo && !isBusy) {
            void this.release(this.letGo, false);
        }
    }

    /** Waits for the data only while somebody looks. */
    private followEyes(): void {
        if (document.hidden) {
            this.request?.abort();

            return;
        }
        if (['elsewhere', 'taking', 'asleep'].includes(this.currentState())) {
            this.currentState.set('starting');
        }
        this.requestData();
        this.askWhoHasData();
    }

    /** Waiting tabs get the data as soon as this page ends. If it was only loaded again, they give them back. */
    private returnToData(): void {
        // It is there only while no page is: a copy of the tab would take it along.
        this.isBack = !!takeTabNote(LEFT_WITH_DATA);
        // A tab that nobody has turned to may be loaded again as it gets the data.
        const hasData = () => this.letGo && this.currentState() !== 'elsewhere';
        window.addEventListener('pagehide', () => hasData() && leaveTabNote(LEFT_WITH_DATA, 'true'));
    }

    /** The account that this tab shows, or showed before it was loaded again. Empty if it is none. */
    getShownId(): string {
        return readTabNote(SHOWN_ACCOUNT) ?? '';
    }

    noteShownId(siteId: string): void {
        leaveTabNote(SHOWN_ACCOUNT, siteId);
    }

    /** Asks the tab that has the data to let go of them. */
    takeOver(): void {
        this.currentState.set('taking');
        this.send({ type: 'claim' });
        clearTimeout(this.sleepTimer);
        this.sleepTimer = setTimeout(() => this.currentState() === 'taking' && this.currentState.set('asleep'), SLEEP_TIME);
    }

    /** Whether this tab has asked for the data, and waits for them still. */
    private isTaking(): boolean {
        return !this.isLeft() && (this.isBack || ['taking', 'asleep'].includes(this.currentState()));
    }

    private receive(message: StoreMessage): void {
        switch (message.type) {
            case 'ask':
                if (message.build > CoreConfigConstants.compilationtime) {
                    this.laterBuild = message.build;
                }
                // One that was left is about to let go.
                if (this.letGo && !this.isLeft()) {
                    this.send({ type: 'present' });
                }
                break;
            case 'present':
                if (this.isTaking()) {
                    // It was still starting when it was asked.
                    this.send({ type: 'claim' });
                } else {
                    this.noteOtherTab();
                }
                break;
            case 'claim':
                if (this.letGo) {
                    this.send({ type: 'releasing' });
                    void this.release(this.letGo);
                } else if (this.currentState() !== 'failed') {
                    this.isBack = false;
                    this.currentState.set('elsewhere');
                    this.requestData();
                }
                break;
            case 'releasing':
                clearTimeout(this.sleepTimer);
                if (this.currentState() === 'asleep') {
                    this.currentState.set('taking');
                }
                break;
            case 'freed':
                if (this.isTaking() && !this.letGo) {
                    this.requestData(true);
                }
                break;
            case 'account':
                this.noteAccounts(message.siteId !== this.getShownId());
                break;
            case 'accounts':
                this.noteAccounts(true);
                break;
        }
    }

    /** A tab remembers the accounts that it has seen, and would let people into one that another tab has closed. */
    private noteAccounts(haveChanged: boolean): void {
        this.isOutdated ||= haveChanged && this.hadData && this.currentState() !== 'here';
    }

    /** A tab that is too busy to answer shows by what it holds. Time alone proves nothing: this tab may be the busy one. */
    private async lookForOtherTab(): Promise<void> {
        const { held } = await navigator.locks.query().catch((): LockManagerSnapshot => ({}));
        if (!this.letGo && held?.some(({ name }) => name === NAME)) {
            this.noteOtherTab();
        }
    }

    private noteOtherTab(): void {
        const state = this.currentState();
        if (state === 'starting' || (state === 'here' && !this.letGo)) {
            this.currentState.set('elsewhere');
        }
    }

    /** What a tab was doing while it hung may be done again in the one that took the data from it. */
    noteLoss(): void {
        this.isOutdated = true;
    }

    /**
     * Waits for the data, behind all tabs that wait already. A tab that was left has them at once or not at all.
     *
     * @param takes Whether to take them from a tab that hangs, and has let go of the files.
     */
    private requestData(takes = false): void {
        this.request?.abort();
        const request = (this.request = new AbortController());

        const options = takes ? { steal: true } : this.isLeft() ? { ifAvailable: true } : { signal: request.signal };

        navigator.locks
            .request(NAME, options, async (lock) => {
                // A request that was given up may be granted all the same.
                if (!lock || request.signal.aborted) {
                    return;
                }
                const held = Promise.withResolvers<void>();
                this.letGo = held.resolve;
                this.taking = this.take();
                await held.promise;
            })
            .catch((error: Error) => {
                if (error.name === 'SecurityError') {
                    // The page may store nothing, so nobody shares anything with it.
                    this.taking = this.take();
                } else if (error.name !== 'AbortError') {
                    this.fail(error);
                }
            });
    }

    private async take(): Promise<void> {
        if (this.isOutdated) {
            this.appWindow.reload();

            return;
        }
        // Two builds should not take turns with the same data.
        if (this.laterBuild && !hasUnkeptForm() && this.appWindow.reloadOnce('Build', this.laterBuild)) {
            if (this.hadData) {
                (await this.router()).keepPlace();
            }

            return;
        }

        try {
            const isShared = await this.holder.take();
            this.hadData = true;
            this.isBack = false;
            this.currentState.set('here');
            if (isShared) {
                // For those who asked before this tab could answer.
                this.send({ type: 'present' });
            } else {
                this.channel?.close();
                this.channel = undefined;
                this.letGo?.();
            }
        } catch (error) {
            this.fail(error);
        }
    }

    /** @param isWanted Whether another tab has asked for the data. Otherwise this one is still taken to have them. */
    private async release(letGo: () => void, isWanted = true): Promise<void> {
        this.letGo = undefined;
        await this.taking;
        if (this.currentState() === 'here') {
            if (isWanted) {
                this.currentState.set('elsewhere');
            }
            try {
                this.isOutdated = !(await this.holder.release());
            } catch (error) {
                this.logger.error('The databases could not be closed.', error);
            }
        }
        letGo();
        if (isWanted && this.currentState() !== 'failed') {
            this.requestData();
        }
    }

    /** Says that there are data which cannot be opened. */
    fail(error: unknown): void {
        this.logger.error('The stored data cannot be opened.', error);
        this.currentState.set('failed');
        this.letGo?.();
    }

    private send(message: StoreMessage): void {
        this.channel?.postMessage(message);
    }

    private watchAccounts(): void {
        const setAccount = (siteId: string) => {
            this.noteShownId(siteId);
            this.send({ type: 'account', siteId });
        };
        this.events.on(CoreEventsProvider.LOGIN, ({ siteId }) => {
            setAccount(siteId);
            // Now there is something to lose: ask the browser not to delete it when the device runs out of space.
            void navigator.storage?.persist?.().catch(() => undefined);
        });
        this.events.on(CoreEventsProvider.LOGOUT, () => setAccount(''));
        this.events.onMultiple(
            [CoreEventsProvider.SITE_ADDED, CoreEventsProvider.SITE_DELETED, CoreEventsProvider.SITE_LOGGED_OUT],
            () => this.send({ type: 'accounts' }),
        );
    }
}
