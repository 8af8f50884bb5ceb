import { inject, Service } from '@angular/core';

import { CoreSiteClockProvider } from '@providers/site-clock';
import type { CoreSiteGuard } from '@providers/site/guards';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { AsyncVariable } from '@singletons/async-context';

import { AddonModQuizProvider } from './quiz';
import { AddonModQuizAttemptDBRecord, AddonModQuizOfflineProvider } from './quiz-offline';
import type { AddonModQuizAttemptWSData, AddonModQuizQuizWSData } from './records';

/** How long something is on its way at most, in milliseconds. So long after the end most sites still take it. */
export const ON_THE_WAY = 10_000;
/** So many milliseconds after the end most sites still take answers. */
export const GRACE = 60_000;

/** For so many milliseconds nobody has to ask anew when an attempt ends. */
const RECENT = 25_000;

/**
 * Whether the site counts an attempt whose time is up. Where it would abandon it, or does not say so, nobody asks shortly before the end, nor
 * with the last answers: a question may come late.
 */
export const isForgiving = ({ overduehandling }: AddonModQuizQuizWSData): boolean =>
    overduehandling === 'autosubmit' || overduehandling === 'graceperiod';

/** What lets a site look at an attempt. That closes one whose time is up. */
const LOOKS = /_attempts?(_|$)|_review_options$/;

/** Whether the time for an attempt is up right now, by the milliseconds that are left. */
export const isEnding = (left: number): boolean => left < ON_THE_WAY && left > -GRACE;

/**
 * Sites take answers for a minute after the end of an attempt, but close it without them when they are asked anything about it. So nobody
 * asks until they have arrived, or the minute has passed. Who brings them decides for himself.
 */
@Service()
export class AddonModQuizEndings implements CoreSiteGuard {
    readonly functions = 'mod_quiz_';

    private readonly clock = inject(CoreSiteClockProvider);
    private readonly offline = inject(AddonModQuizOfflineProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly bringing = new AsyncVariable<true>();
    /** When sites were asked for the ends of attempts, by account and attempt. */
    private readonly asked = new Map<string, number>();

    /** Does what brings answers to the site, and may ask it whatever that needs. */
    bring<Result>(work: () => Result): Result {
        return this.bringing.run(true, work);
    }

    /** Notes that the site was just asked when an attempt ends, and has answered. */
    noteAsked(attemptId: number, siteId?: string): void {
        this.asked.set(getKey(attemptId, siteId), Date.now());
    }

    /** Whether there may be more time for an attempt than the device knows, and the site can be asked for it with the last answers. */
    mayHaveMoved(attemptId: number, quiz: AddonModQuizQuizWSData, siteId?: string): boolean {
        const age = Date.now() - (this.asked.get(getKey(attemptId, siteId)) ?? 0);

        return isForgiving(quiz) && !(age >= 0 && age < RECENT);
    }

    /**
     * Whether an attempt has to be handed in without asking, since its time is up, and the site would abandon it. The record of the quiz can be
     * read by then: it tells whether there is more time, and the site its own. If it says nothing, what it told before counts, unless the
     * clock of the device was set right since. Better some seconds early than never.
     *
     * @param endtime As far as the device knows, by the clock of the site, in seconds.
     */
    async mustEnd(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        endtime: number,
        siteId: string,
    ): Promise<boolean> {
        if (quiz.overduehandling !== 'autoabandon') {
            return false;
        }
        const site = await this.sites.getSite(siteId);
        const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const reading = this.quizzes.getQuizById(quiz.course, quiz.id, options).catch(() => undefined);
        const current = (await site.outlasts(reading, ON_THE_WAY)) ? undefined : await reading;
        const end = Math.max(endtime, current ? this.quizzes.getAttemptDueDate(current, attempt) / 1000 || Infinity : 0);
        const nearly = end - ON_THE_WAY / 1000;

        return this.clock.getLastSecond(siteId, 0, nearly) >= nearly && this.clock.getTime(siteId) < end * 1000 + GRACE;
    }

    async getObstacle(method: string, data: Record<string, unknown>, siteId: string): Promise<string | undefined> {
        const { attemptid, quizid } = data;
        const isHandIn = method === 'mod_quiz_process_attempt' && (!!Number(data['finishattempt']) || hasAnswers(data));
        if (this.bringing.get() || isHandIn || !LOOKS.test(method)) {
            return undefined;
        }
        try {
            const unsent = await this.offline.getAllAttempts(siteId);
            const concerned = unsent.filter((attempt) =>
                quizid === undefined ? attempt.id === Number(attemptid) : attempt.quizid === Number(quizid),
            );
            const left = await Promise.all(concerned.map((attempt) => this.getTimeLeft(attempt, siteId)));

            return left.some(isEnding) ? 'addon.mod_quiz.finishnotsynced' : undefined;
        } catch {
            return undefined;
        }
    }

    /** Milliseconds until the next attempt ends of which answers wait in the device's store; less than 0 if one ends right now. */
    async getNextEnd(siteId: string): Promise<number> {
        const waiting = await this.offline.getAllAttempts(siteId);
        const left = await Promise.all(waiting.map((attempt) => this.getTimeLeft(attempt, siteId)));

        return Math.min(...left.filter((time) => time > -GRACE));
    }

    /** Milliseconds until the time for an attempt is up, by default as far as the device knows. */
    async getTimeLeft(
        { id, quizid }: Pick<AddonModQuizAttemptDBRecord, 'id' | 'quizid'>,
        siteId: string,
        readingStrategy = CoreSitesReadingStrategy.OnlyCache,
    ): Promise<number> {
        const options = { siteId, readingStrategy };
        const access = await this.quizzes.getAttemptAccessInformation(quizid, id, options).catch(() => undefined);

        return access?.endtime ? access.endtime * 1000 - this.clock.now(siteId) : Infinity;
    }
}

const getKey = (attemptId: number, siteId?: string): string => `${siteId}#${attemptId}`;

const hasAnswers = ({ data }: Record<string, unknown>): boolean => Array.isArray(data) && data.length > 0;
