import { inject, Service } from '@angular/core';
import { Subject } from 'rxjs';

import { DeviceNetwork } from '@device/network';

import type { CoreWSError } from '../ws';

/** How long a site may say nothing before people see what it said last time, in milliseconds. */
const PATIENCE = 2500;
/** The same once it is known to be silent: a site that is back answers in that time. */
const SHORT_PATIENCE = 300;
/** How long one question to a silent site keeps back the next, in milliseconds. It may be lost while the site is back. */
const PROBE_TIME = 8000;
/** For how long a site counts as silent after somebody waited for it in vain. */
const MEMORY = 60000;
/**
 * How many changes may be on their way to a silent site. They are waited for until they can't arrive any more, and older servers get no more
 * than six connections from a browser: people want to read meanwhile.
 */
const MAX_CHANGES = 3;
/** How often another connection to a quiet site is tried while a change is on its way there, in milliseconds. */
const KNOCK_PAUSE = 10000;

interface SiteState {
    /** When it last answered anything. */
    heardAt: number;
    /** When a piece of a file last came from it, or went there. */
    sentAt: number;
    silentUntil: number;
    /** Since when all requests have failed, as where there is no line behind a Wi-Fi; `Infinity` if it was heard since. */
    lostAt: number;
    /** The one question that a silent site is asked on behalf of all for which nobody waits. */
    probe?: PromiseWithResolvers<void>;
    /** When that question was asked. */
    probedAt: number;
    /** When it last answered after a silence, or might do so by another connection. */
    backAt: number;
    /** How many changes are on their way. */
    changes: number;
    /** Completes when one of them has ended, or the site has answered anything. */
    news: PromiseWithResolvers<void>;
    /** Tries new connections meanwhile. */
    knocking?: ReturnType<typeof setInterval>;
}

/**
 * Knows which sites can be reached but do not answer: a dead spot, or a server that hangs. Without it each request would wait for
 * its own time-out, and the few connections that a browser opens to a server would all be taken by lost questions.
 */
@Service()
export class CoreSiteSilence {
    /** Gives the address of a silent site that answers again. */
    readonly ended = new Subject<string>();
    /**
     * The same, and also where requests failed at once for a while. Where one always fails a site seems to return again and again, so this is
     * for those who ask it ever more seldom.
     */
    readonly returned = new Subject<string>();

    private readonly network = inject(DeviceNetwork);
    private readonly states = new Map<string, SiteState>();

    constructor() {
        // Another connection is another chance.
        this.network.onConnect().subscribe(() =>
            this.states.forEach((state) => {
                state.silentUntil = 0;
                state.backAt = performance.now();
            }),
        );
    }

    isSilent(siteUrl: string): boolean {
        return this.getState(siteUrl).silentUntil > performance.now();
    }

    isAnySilent(): boolean {
        return [...this.states.keys()].some((siteUrl) => this.isSilent(siteUrl));
    }

    /**
     * Whether a silent site was asked a while ago, so that nobody has to wait for it again.
     *
     * @param askedAt When it was asked for what is wanted now, as `performance.now()` gives it. That goes out after the one question.
     */
    isSilentStill(siteUrl: string, askedAt: number): boolean {
        const { probe, probedAt } = this.getState(siteUrl);
        const firstAskedAt = probe ? Math.min(probedAt, askedAt) : askedAt;

        return this.isSilent(siteUrl) && performance.now() - firstAskedAt >= SHORT_PATIENCE;
    }

    /** Whether a question from that time was lost, as far as one can tell: the site is back, but has not answered it. */
    hasLost(siteUrl: string, askedAt: number): boolean {
        return askedAt < this.getState(siteUrl).backAt && performance.now() - askedAt > PATIENCE;
    }

    /**
     * Completes with true once a site has said nothing for too long, or with false when the answer is there.
     *
     * @param usualPatience How long that is, in milliseconds, unless the site is known to be silent.
     */
    async outlasts(siteUrl: string, answer: Promise<unknown>, usualPatience = PATIENCE): Promise<boolean> {
        const state = this.getState(siteUrl);
        let isSettled = false;
        const settled = answer.then(
            () => (isSettled = true),
            () => (isSettled = true),
        );
        const wait = async (time: number): Promise<void> => {
            let timer: ReturnType<typeof setTimeout> | undefined;
            await Promise.race([settled, new Promise((resolve) => (timer = setTimeout(resolve, time)))]);
            clearTimeout(timer);
        };
        for (let start = performance.now(); !isSettled; start = state.heardAt) {
            const patience = this.isSilent(siteUrl) ? SHORT_PATIENCE : usualPatience;
            // Others hear of the silence in the usual time, however long this one waits.
            for (const time of patience > PATIENCE ? [PATIENCE, patience] : [patience]) {
                await wait(start + time - performance.now());
                if (!isSettled && state.heardAt <= start && state.sentAt <= start) {
                    state.silentUntil = performance.now() + MEMORY;
                }
            }
            // A site that answered others meanwhile is slow with this one, so the answer is worth waiting for.
            if (!isSettled && state.heardAt <= start) {
                return true;
            }
        }

        return false;
    }

    /**
     * Asks a site, and notes whether it answers.
     *
     * @param isUrgent Whether somebody waits for this answer. If not, a silent site is asked one such question at a time.
     */
    async ask<T>(siteUrl: string, isUrgent: boolean, ask: () => Promise<T>): Promise<T> {
        const state = this.getState(siteUrl);
        while (!isUrgent && state.probe && this.isSilent(siteUrl)) {
            await state.probe.promise;
        }

        const start = performance.now();
        const answer = ask();
        if (!isUrgent && this.isSilent(siteUrl)) {
            this.probe(state, answer);
        }
        try {
            const content = await answer;
            this.noteAnswer(siteUrl, state);

            return content;
        } catch (error) {
            if ((error as CoreWSError | undefined)?.errorcode) {
                this.noteAnswer(siteUrl, state);
            } else if (state.heardAt < start && state.sentAt < start) {
                state.lostAt = Math.min(state.lostAt, start);
                if (performance.now() - start > PATIENCE) {
                    state.silentUntil = performance.now() + MEMORY;
                }
            }
            throw error;
        }
    }

    /**
     * Has something leave that changes a site: in its turn, if others are on their way there and the site is silent.
     *
     * @param isUrgent Whether it would be too late after them.
     * @param end Fails if it is not to leave any more.
     */
    async change<T>(siteUrl: string, isUrgent: boolean, send: () => Promise<T>, end?: Promise<never>): Promise<T> {
        const state = this.getState(siteUrl);
        while (!isUrgent && state.changes >= MAX_CHANGES && this.isSilent(siteUrl)) {
            await Promise.race([state.news.promise, end ?? state.news.promise]);
        }
        state.changes++;
        state.knocking ??= setInterval(() => this.knock(siteUrl, state), KNOCK_PAUSE);
        try {
            return await send();
        } finally {
            if (!--state.changes) {
                clearInterval(state.knocking);
                state.knocking = undefined;
            }
            this.tellNews(state);
        }
    }

    /**
     * Notes that a piece of a file has come, or that one may be on its way there. The site is not silent then, but nobody should wait
     * for all of a film because of that.
     */
    noteFilePiece(siteUrl: string): void {
        this.getState(siteUrl).sentAt = performance.now();
    }

    private probe(state: SiteState, answer: Promise<unknown>): void {
        const probe = Promise.withResolvers<void>();
        state.probe = probe;
        state.probedAt = performance.now();
        const timer = setTimeout(probe.resolve, PROBE_TIME);
        answer.then(
            () => probe.resolve(),
            () => probe.resolve(),
        );
        void probe.promise.then(() => {
            clearTimeout(timer);
            state.probe = state.probe === probe ? undefined : state.probe;
        });
    }

    /**
     * A connection that was begun while the line was gone takes up to half a minute to notice that it is back. Browsers give the first one
     * that stands to what has waited longest, whoever asked for it. So this asks for a file, which costs a site next to nothing.
     */
    private knock(siteUrl: string, state: SiteState): void {
        if (performance.now() - Math.max(state.heardAt, state.sentAt) > PATIENCE) {
            const signal = AbortSignal.timeout(KNOCK_PAUSE);
            fetch(`${siteUrl}/favicon.ico`, { mode: 'no-cors', cache: 'no-store', signal }).catch(() => undefined);
        }
    }

    private tellNews(state: SiteState): void {
        state.news.resolve();
        state.news = Promise.withResolvers();
    }

    private noteAnswer(siteUrl: string, state: SiteState): void {
        // Also if nobody has asked it since.
        const wasSilent = state.silentUntil > 0;
        state.heardAt = performance.now();
        const wasLost = state.heardAt - state.lostAt > PATIENCE;
        state.silentUntil = 0;
        state.lostAt = Infinity;
        state.probe?.resolve();
        this.tellNews(state);
        if (wasSilent) {
            state.backAt = state.heardAt;
            this.ended.next(siteUrl);
        }
        if (wasSilent || wasLost) {
            this.returned.next(siteUrl);
        }
    }

    private getState(siteUrl: string): SiteState {
        let state = this.states.get(siteUrl);
        if (!state) {
            const news = Promise.withResolvers<void>();
            state = { heardAt: 0, sentAt: 0, silentUntil: 0, lostAt: Infinity, probedAt: 0, backAt: 0, changes: 0, news };
            this.states.set(siteUrl, state);
        }

        return state;
    }
}
