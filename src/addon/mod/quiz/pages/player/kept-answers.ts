import { CoreCanceledError } from '@classes/canceled-error';
import type { DeviceDatabases } from '@device/databases';
import type { CoreLoggerInstance } from '@providers/logger';
import { promiseWorks, timeoutPromise } from '@providers/utils/promises';

import type { AddonModQuizChecks } from '../../providers/quiz-offline';

/** Milliseconds for which people wait until something is stored: a film may take minutes, and a device may never answer. */
const PATIENCE = 5000;

/** Waits until something is stored, but not for long. Never fails. */
export const awaitStorage = (storing: Promise<unknown>): Promise<boolean> => promiseWorks(timeoutPromise(storing, PATIENCE));

/** A question that would lose something if the app went now, with what tells its state from others. */
export interface AddonModQuizUnkept {
    slot: number;
    state: string;
}

/** The page of an attempt, and where its answers are kept. */
export interface AddonModQuizKeptPage {
    /** Gives nothing if that cannot be told now. */
    findUnkept(): AddonModQuizUnkept[] | undefined;
    /**
     * Gives what stores the answers to some questions as they are now, once that can be done.
     *
     * @param handIn Given to store with them that the attempt is handed in.
     */
    prepare(slots: readonly number[], handIn?: AddonModQuizChecks): Promise<() => Promise<void>>;
    forget(slots: readonly number[]): Promise<void>;
}

/** Keeps on the device what people answer online, as long as the site does not have it: they close the app to get the line back. */
export class AddonModQuizKeptAnswers {
    isOver = false;

    /** The state in which questions are kept; empty if that failed. */
    private readonly kept = new Map<number, string>();
    private running = Promise.resolve();
    private isGivenUp = false;

    constructor(
        private readonly page: AddonModQuizKeptPage,
        private readonly databases: DeviceDatabases,
        private readonly logger: CoreLoggerInstance,
    ) {}

    /**
     * Has the device keep what is new, and forget what the site has by now. Never fails.
     *
     * @param handIn Given if the attempt is about to be handed in: that is kept with it.
     * @return Whether nothing would be lost then.
     */
    async update(handIn?: AddonModQuizChecks): Promise<boolean> {
        const unkept = this.isOver ? [] : (this.page.findUnkept() ?? (handIn && []));
        if (!unkept) {
            await this.running;

            return false;
        }
        const changed = unkept.filter(({ slot, state }) => this.kept.get(slot) !== state);
        const arrived = [...this.kept.keys()].filter((kept) => !unkept.some(({ slot }) => slot === kept));
        if (changed.length || handIn) {
            changed.forEach(({ slot, state }) => this.kept.set(slot, state));
            const preparing = this.page.prepare(
                changed.map(({ slot }) => slot),
                handIn,
            );
            this.run(
                async () => (await preparing)(),
                () => changed.forEach(({ slot }) => this.kept.set(slot, '')),
            );
            preparing.catch(() => undefined);
        }
        if (arrived.length) {
            arrived.forEach((slot) => this.kept.delete(slot));
            this.run(
                () => this.page.forget(arrived),
                () => arrived.forEach((slot) => this.kept.set(slot, '')),
            );
        }
        await this.running;

        return unkept.every(({ slot }) => this.kept.get(slot));
    }

    /**
     * Another page is on screen. What the site has not got of the one before stays.
     *
     * @param isGone Whether its fields are gone already, so that nothing can be read from them.
     */
    leavePage(isGone = false): Promise<unknown> {
        const done = isGone ? this.running : this.update();
        this.kept.clear();

        return done;
    }

    /** Nothing more can be answered, and what the site has not got is kept at hand elsewhere. */
    end(): Promise<unknown> {
        this.isOver = true;

        return this.update();
    }

    /** What is on the device belongs to another tab of the browser from now on. What still waits to be stored here is older. */
    giveUp(): void {
        this.isOver = true;
        this.isGivenUp = true;
        this.kept.clear();
    }

    /** Changes what is on the device. Another tab of the browser that wants the data gets them only after that. */
    store<T>(work: () => Promise<T>): Promise<T> {
        return this.databases.keepDuring(async () => {
            if (this.isGivenUp) {
                throw new CoreCanceledError();
            }

            return work();
        });
    }

    private run(work: () => Promise<void>, noteFailure: () => void): void {
        const before = this.running;
        this.running = this.store(() => before.then(work)).catch((error) => {
            // Such as on a full device. The answers are on screen all the same, and on their way.
            this.logger.warn('Cannot keep answers on the device.', error);
            noteFailure();
        });
    }
}
