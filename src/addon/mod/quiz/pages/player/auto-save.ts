import { signal } from '@angular/core';

import type { CoreLoggerInstance } from '@providers/logger';

/** The page of an attempt whose answers are saved. */
export interface AddonModQuizAnswersPage {
    /** Whether something would be lost now. */
    hasUnsaved(): boolean;
    /** Whether some of that can be saved already. */
    hasSavable(): boolean;
    save(): Promise<unknown>;
    /** Whether the site wants answers that nobody hands in. */
    canSave(): boolean;
    /** Seconds from a change until it is saved; nothing if that would be too late. */
    getDelay(): number | undefined;
    /** Has the device keep what is not saved yet. */
    keep(): void;
}

/** Milliseconds between two looks at the answers. */
const CHECK_CHANGES_INTERVAL = 5000;
/** What costs no request is done so soon after a change: who is on the road may lose the app at any moment. */
const SOON = 500;

/**
 * Saves what people answer on the way, until they hand the page in. Looks at the answers from the first touch on: a page that is only
 * read costs nothing.
 */
export class AddonModQuizAutoSave {
    /** Whether the last try failed. There is another one until one succeeds. */
    readonly hasFailed = signal(false);

    /** There from the first touch on. */
    private looks?: ReturnType<typeof setInterval>;
    private pending?: ReturnType<typeof setTimeout>;
    private keeping?: ReturnType<typeof setTimeout>;
    /** Savings go one after another, so that older answers never arrive last. */
    private running = Promise.resolve();
    /** Counts the pages. What comes back late from one says nothing about the next. */
    private round = 0;

    constructor(
        private readonly page: AddonModQuizAnswersPage,
        private readonly logger: CoreLoggerInstance,
    ) {}

    /** To be called at the first touch. */
    startCheckChangesProcess(): void {
        if (!this.isTouched()) {
            this.looks = setInterval(() => this.checkChanges(), CHECK_CHANGES_INTERVAL);
            document.addEventListener('visibilitychange', this.saveWhenHidden);
        }
    }

    /** To be called when an answer changes. */
    noteChange(): void {
        this.startCheckChangesProcess();
        if (this.pending === undefined && this.page.getDelay() === 0) {
            this.setAutoSaveTimer(SOON);
        }
        this.keeping ??= setTimeout(() => this.keep(), SOON);
    }

    /** Ends the work on a page: what it holds is handed in, or given up. */
    stopCheckChangesProcess(): void {
        this.cancelAutoSave();
        clearTimeout(this.keeping);
        this.keeping = undefined;
        clearInterval(this.looks);
        this.looks = undefined;
        document.removeEventListener('visibilitychange', this.saveWhenHidden);
        this.round++;
        this.hasFailed.set(false);
    }

    cancelAutoSave(): void {
        clearTimeout(this.pending);
        this.pending = undefined;
    }

    isTouched(): boolean {
        return this.looks !== undefined;
    }

    /** Whether something would be lost now. */
    hasChanges(): boolean {
        return this.isTouched() && this.page.hasUnsaved();
    }

    /** Saves at once what is not saved yet. Never fails. */
    saveNow(): Promise<void> {
        this.running = this.running.then(() => (this.canSaveMore() ? this.save() : undefined));

        return this.running;
    }

    /**
     * Hands the answers over for good, after those that are on their way. None are saved meanwhile, not even when the app is left.
     *
     * @param isUrgent Whether there is no time to wait for others.
     */
    handOver<T>(send: () => Promise<T>, isUrgent = false): Promise<T> {
        this.cancelAutoSave();
        const handingOver = (isUrgent ? Promise.resolve() : this.running).then(() => this.noteSaved(send));
        this.running = handingOver.then(
            () => undefined,
            () => undefined,
        );

        return handingOver;
    }

    private canSaveMore(): boolean {
        return this.isTouched() && this.page.hasSavable();
    }

    private keep(): void {
        clearTimeout(this.keeping);
        this.keeping = undefined;
        this.page.keep();
    }

    private checkChanges(): void {
        this.keep();
        if (this.pending === undefined && this.canSaveMore()) {
            this.setAutoSaveTimer();
        }
    }

    private setAutoSaveTimer(atLeast = 0): void {
        const delay = this.page.canSave() ? this.page.getDelay() : undefined;
        if (delay !== undefined) {
            this.pending = setTimeout(
                () => {
                    this.pending = undefined;
                    void this.saveNow();
                },
                Math.max(delay * 1000, atLeast),
            );
        }
    }

    private async save(): Promise<void> {
        this.cancelAutoSave();
        const { round } = this;
        try {
            await this.noteSaved(() => this.page.save());
        } catch (error) {
            this.logger.warn('Error auto-saving data.', error);
            if (round === this.round) {
                this.hasFailed.set(true);
                this.setAutoSaveTimer(CHECK_CHANGES_INTERVAL);
            }
        }
    }

    private async noteSaved<T>(send: () => Promise<T>): Promise<T> {
        const { round } = this;
        const result = await send();
        if (round === this.round) {
            this.hasFailed.set(false);
        }

        return result;
    }

    /** A phone may end an app that is not on screen at any time. */
    private readonly saveWhenHidden = () => {
        if (!document.hidden) {
            return;
        }
        this.keep();
        if (this.page.canSave()) {
            void this.saveNow();
        }
    };
}
