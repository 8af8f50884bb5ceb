import { AsyncVariable } from '@singletons/async-context';

import type { CoreWSError } from '../ws';

import type { CoreSiteAnswer } from './answer';
import { isAmong } from './cache-keys';
import type { CoreSiteRequestPreSets } from './records';

/** What a screen is doing when it asks a site. */
export interface CoreSiteReading {
    readonly reader: CoreSiteReader;
    /** Whether it only takes over what is stored by now, which nobody has asked for. */
    isTakingOver: boolean;
}

/** Which function was called, and where its answer is stored. */
export type CoreSiteAskedAnswer = Pick<CoreSiteRequestPreSets, 'cacheKey' | 'component' | 'componentId'> & { method?: string };

const reading = new AsyncVariable<CoreSiteReading>();

/**
 * Knows what one screen has asked sites, through whatever services it did so, and also after it has waited.
 */
export class CoreSiteReader {
    private readonly asked = new Map<string, CoreSiteAskedAnswer>();
    /** What the site said that is stored nowhere, so that it need not be asked again. */
    private readonly answers = new Map<string, Promise<CoreSiteAnswer>>();
    /** Functions of which only what was stored since a time will do, in milliseconds. */
    private wanted: { methods: readonly string[]; since: number } = { methods: [], since: 0 };
    private isGone = false;

    /** On whose behalf the running code asks; nobody's for background work. */
    static getReading(): CoreSiteReading | undefined {
        return reading.get();
    }

    /** Notes what the function asks. */
    read<T>(run: () => T): T {
        return CoreSiteReader.getReading()?.reader === this ? run() : reading.run({ reader: this, isTakingOver: false }, run);
    }

    /** The same; but calls that were made before are not repeated, unless what they brought was made old since. */
    async takeOver(run: () => unknown): Promise<void> {
        const takingOver: CoreSiteReading = { reader: this, isTakingOver: true };
        try {
            await reading.run(takingOver, run);
        } finally {
            // What nobody waits for goes on with it.
            takingOver.isTakingOver = false;
        }
    }

    hasAsked(cacheId: string): boolean {
        return this.asked.has(cacheId);
    }

    /** What its calls are stored under: all, or those of some functions. */
    getAsked(methods?: readonly string[]): string[] {
        return [...this.asked].flatMap(([cacheId, { method = '' }]) => ((methods?.includes(method) ?? true) ? cacheId : []));
    }

    /** Has what some functions say asked for anew when it is taken over, unless it was stored since a time. Nobody else waits for that. */
    want(methods: readonly string[], since: number): void {
        this.wanted = { methods, since };
    }

    /** How long ago an answer that is taken over may have been stored, in milliseconds. */
    getLifetime(method: string): number {
        const { methods, since } = this.wanted;

        return methods.includes(method) ? Date.now() - since : Infinity;
    }

    /** The calls whose answers are stored under some keys. */
    findAsked(cacheKeys: readonly string[]): (CoreSiteAskedAnswer & { cacheId: string })[] {
        return [...this.asked]
            .filter(([, { cacheKey }]) => isAmong(cacheKey ?? '', cacheKeys))
            .map(([cacheId, { cacheKey, component, componentId }]) => ({ cacheId, cacheKey, component, componentId }));
    }

    /** What the site said to a call whose answer is not stored, if this reader has made it. */
    recall(cacheId: string): Promise<CoreSiteAnswer> | undefined {
        return this.answers.get(cacheId);
    }

    /** Has answers that are stored nowhere asked for anew when they are wanted again. */
    forgetAnswers(): void {
        this.answers.clear();
    }

    /** @param unstored The answer, if it will be stored nowhere. */
    note(cacheId: string, asked: CoreSiteAskedAnswer = {}, unstored?: Promise<CoreSiteAnswer>): void {
        if (this.isGone) {
            return;
        }
        this.asked.set(cacheId, asked);
        if (unstored) {
            this.answers.set(cacheId, unstored);
            // A refusal is an answer too; what was lost on its way is none.
            unstored.catch((error?: CoreWSError) => {
                if (!error?.errorcode && this.answers.get(cacheId) === unstored) {
                    this.answers.delete(cacheId);
                }
            });
        }
    }

    end(): void {
        this.isGone = true;
        this.asked.clear();
        this.answers.clear();
    }
}
