import { inject, signal } from '@angular/core';

import { CoreAppProvider } from '@providers/app';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { readFeedback } from '../../classes/feedback';
import { isSet } from '../../classes/flag';
import { LessonJump, LessonPageKind } from '../../constants';
import { AddonModLessonProvider } from '../../providers/lesson';
import {
    AddonModLessonEngine,
    AddonModLessonOutcome,
    AddonModLessonPlay,
    AddonModLessonShownPage,
} from '../../providers/lesson-engine';
import { AddonModLessonOfflineProvider } from '../../providers/lesson-offline';
import { AddonModLessonSyncProvider } from '../../providers/lesson-sync';
import type {
    AddonModLessonAccessInfo,
    AddonModLessonFinishRetakeResult,
    AddonModLessonFormData,
    AddonModLessonMessageRecord,
    AddonModLessonPageListEntry,
    AddonModLessonPossibleJumps,
    AddonModLessonProcessPageResult,
    AddonModLessonQuestionAttemptRecord,
} from '../../providers/records';

const ONLY_NETWORK = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
const PREFER_CACHE = { readingStrategy: CoreSitesReadingStrategy.PreferCache };

/**
 * One way through a lesson: with the site, and where the lesson allows that, without it as soon as it cannot be reached. To be made in
 * an injection context.
 */
export class AddonModLessonRetake {
    readonly isOffline;

    private readonly app = inject(CoreAppProvider);
    private readonly clock = inject(CoreSiteClockProvider);
    private readonly engine = inject(AddonModLessonEngine);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly offline = inject(AddonModLessonOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModLessonSyncProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /** Whether the site was asked to end the retake, and has not replied. */
    private isEnding = false;
    /** When the site was asked to begin, by the clock of the device. */
    private launchedAt = 0;
    /** Whether the time may be up, and only the site knows. */
    private isEndUnsure = false;
    /** Completes when the device knows all that the site has of the retake. Gives the answers, if the site has told them. */
    private upToDate: Promise<AddonModLessonQuestionAttemptRecord[] | undefined> = Promise.resolve(undefined);
    /** The answer whose reply got lost. */
    private unsure?: string;

    constructor(
        readonly play: AddonModLessonPlay,
        isOffline: boolean,
        public isReview = false,
    ) {
        this.isOffline = signal(isOffline);
    }

    /** Whether the learner has come to the end already, and the site does not know it yet. */
    async isFinished(): Promise<boolean> {
        return this.isOffline() && (await this.offline.hasFinishedRetake(this.play.lesson.id, this.play.siteId));
    }

    /** Begins the retake, or goes on with it. Gives what the site says to that. */
    async launch(pageId?: number): Promise<AddonModLessonMessageRecord[]> {
        const { lesson, password, siteId } = this.play;
        this.launchedAt = Date.now();
        const messages = await this.reach(
            () => this.lessons.launchRetake(lesson.id, { password, pageId, siteId }),
            async () => [],
        );
        this.keepUpToDate();

        return messages;
    }

    /** When the time is up, in seconds by the clock of the device; 0 if there is no limit, or nobody but the site knows. */
    async getEndTime(): Promise<number> {
        const { accessInfo, earlierStart, lesson, siteId } = this.play;
        const limit = lesson.timelimit ?? 0;
        if (!limit || isSet(accessInfo.canmanage)) {
            return 0;
        }
        const wasBegun = this.lessons.leftDuringTimed(accessInfo);
        const options = { cmId: lesson.coursemodule, siteId };
        const timers = await this.reach(
            () => this.lessons.getTimers(lesson.id, { ...options, ...ONLY_NETWORK }),
            () => this.lessons.getTimers(lesson.id, { ...options, ...PREFER_CACHE }).catch(() => []),
        );
        const now = this.time.timestamp();
        const started = timers.at(-1)?.starttime;
        if (!wasBegun && this.isOffline()) {
            return (await this.engine.startRetake(this.play)) + limit;
        }
        if (!wasBegun) {
            // Without a connection, the clock goes on.
            await this.utils.ignoreErrors(this.enterAccess({ leftduringtimedsession: true }));
        }
        // Who left before the first page had come goes on with the clock that began then.
        if (!wasBegun && earlierStart !== null && started !== earlierStart) {
            if (started && !this.clock.isKnown(siteId)) {
                this.clock.set(started, siteId, this.launchedAt);
            }

            // The clock of the device may be wrong, but who has just begun has all of the time.
            return now + limit;
        }

        // Sites also list starts of which nothing came, so only the latest is sure to be that of this retake.
        const lead = this.clock.getLastSecond(siteId, started, started && started + limit) - now;
        const end = Math.min((started ?? now + lead) - lead, now) + limit;
        // A wrong clock must not end a lesson for good.
        this.isEndUnsure = end <= now && !this.isOffline() && !this.clock.isKnown(siteId);

        return this.isEndUnsure ? 0 : end;
    }

    /** Whether the site may have refused an answer because the time is up. */
    mayBeOver(error: unknown): boolean {
        return this.isEndUnsure && this.utils.isWebServiceError(error);
    }

    /** The page to show when one is asked for; nothing at the end of the lesson. */
    getPage(pageId: number): Promise<AddonModLessonShownPage | undefined> {
        return this.reach(
            async () => {
                if (this.isEnding) {
                    await this.takeBackEnd();
                }
                const shown = await this.getPageOnline(pageId);
                if (shown && !this.isReview && !isSet(this.play.accessInfo.canmanage)) {
                    // Who comes back goes on here, also without a connection.
                    const standing = { lastpageseen: shown.page.id, leftduringtimedsession: true };
                    void this.utils.ignoreErrors(this.enterAccess(standing));
                }

                return shown;
            },
            () => this.engine.getPage(this.play, pageId),
        );
    }

    /** Hands in an answer, or presses a button of a page. */
    process(page: AddonModLessonShownPage, form: AddonModLessonFormData): Promise<AddonModLessonOutcome> {
        const { courseId, lesson, password, siteId } = this.play;

        return this.reach(
            async () => {
                const answer = JSON.stringify([page.page.id, form]);
                if (this.unsure && this.unsure !== answer) {
                    // The one before may have arrived: that there is one more would say nothing about this one.
                    this.upToDate = Promise.resolve(undefined);
                }
                // Should the reply get lost, what came before tells whether the answer arrived. Nobody waits for that for long.
                const site = await this.sites.getSite(siteId);
                const earlier = (await site.outlasts(this.upToDate)) ? undefined : await this.upToDate;
                const known =
                    earlier && !this.isReview && this.unsure === answer ? await this.findOutcome(page, earlier) : undefined;
                this.unsure = known ? undefined : answer;
                const options = { password, courseId, review: this.isReview, siteId };
                const send = () => this.lessons.processPageOnline(lesson.id, page.page.id, form, options);
                const { feedback, ...result } = known ?? (await this.sync.sendDirectly(lesson.id, siteId, send));
                this.unsure = undefined;
                this.keepUpToDate();

                return { ...result, feedback: readFeedback(feedback) };
            },
            (isUnsure) => this.engine.processPage(this.play, page, form, isUnsure),
        );
    }

    finish(outOfTime = false): Promise<AddonModLessonFinishRetakeResult> {
        const { accessInfo, lesson, password, siteId } = this.play;

        return this.reach(
            async () => {
                const access = { cmId: lesson.coursemodule, siteId, ...ONLY_NETWORK };
                const now = this.isEnding ? await this.lessons.getAccessInformation(lesson.id, access) : accessInfo;
                this.isEnding = true;
                // What is over already ends no second time, and its result can still be looked at.
                const review = this.isReview || now.attemptscount > accessInfo.attemptscount;
                const end = () => this.lessons.finishRetakeOnline(lesson.id, { outOfTime, password, review, siteId });
                const result = await (review || isSet(accessInfo.canmanage) ? end() : this.endNoted(end, outOfTime));
                this.isEnding = false;
                if (!this.isReview && !this.isOffline()) {
                    await this.utils.ignoreErrors(this.enterFinished());
                    if (isSet(lesson.retake)) {
                        // The next one may begin without a connection.
                        this.keepUpToDate(accessInfo.attemptscount + 1);
                    }
                }

                return result;
            },
            (isUnsure) => this.engine.finishRetake(this.play, { outOfTime, isUnsure }),
        );
    }

    /** The app may be closed before the site replies, or while it cannot be reached. */
    private async endNoted<Result>(end: () => Promise<Result>, outOfTime: boolean): Promise<Result> {
        const { lesson, siteId } = this.play;
        await this.utils.ignoreErrors(this.engine.noteEnd(this.play, { outOfTime, isUnsure: true }));
        try {
            const result = await this.sync.sendDirectly(lesson.id, siteId, end);
            await this.takeBackEnd();

            return result;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                await this.takeBackEnd();
            }
            throw error;
        }
    }

    /** Once the lesson goes on without the site, the end waits like all the rest. */
    private async takeBackEnd(): Promise<void> {
        if (!this.isOffline()) {
            await this.utils.ignoreErrors(this.offline.removeEnd(this.play.lesson.id, this.play.siteId));
        }
    }

    getPages(): Promise<AddonModLessonPageListEntry[]> {
        const { lesson, password, siteId } = this.play;
        const options = { cmId: lesson.coursemodule, password, siteId };

        return this.reach(
            () => this.lessons.getPages(lesson.id, { ...options, ...ONLY_NETWORK }),
            () => this.lessons.getPages(lesson.id, { ...options, ...PREFER_CACHE }),
        );
    }

    /** Does something with the site, or without it from the moment on in which it cannot be reached. */
    private async reach<Result>(ask: () => Promise<Result>, manage: (isUnsure: boolean) => Promise<Result>): Promise<Result> {
        if (this.isOffline()) {
            return manage(false);
        }
        const wasOnline = this.app.isOnline();
        const canGoOn = !this.isReview && this.lessons.isLessonOffline(this.play.lesson);
        const asking = ask();
        // Once the lesson goes on without it, nobody waits for what comes of it.
        asking.catch(() => undefined);
        try {
            const site = await this.sites.getSite(this.play.siteId);
            if (!canGoOn || !(await site.outlasts(asking))) {
                return await asking;
            }
        } catch (error) {
            if (!canGoOn || this.utils.isWebServiceError(error)) {
                throw error;
            }
        }
        this.isOffline.set(true);
        try {
            return await manage(wasOnline);
        } catch {
            // The lesson was never downloaded, so only the site can help.
            this.isOffline.set(false);

            return asking;
        }
    }

    private async getPageOnline(pageId: number): Promise<AddonModLessonShownPage | undefined> {
        const { lesson, password, siteId } = this.play;
        const options = { cmId: lesson.coursemodule, password, review: this.isReview, siteId, ...ONLY_NETWORK };
        const visited = new Set<number>();
        // Some pages have nothing to show, but name another one.
        while (pageId !== LessonJump.endOfLesson && !visited.has(pageId)) {
            visited.add(pageId);
            const { page, ...data } = await this.lessons.getPageData(lesson, pageId, options);
            if (page && data.newpageid !== LessonJump.endOfLesson) {
                return { ...data, page };
            }
            pageId = Number(data.newpageid ?? LessonJump.endOfLesson);
        }

        return undefined;
    }

    /** Without a connection, the lesson goes on from what is known of the retake. The next page need not wait for that. */
    private keepUpToDate(retake = this.play.accessInfo.attemptscount): void {
        const { lesson, siteId } = this.play;
        if (!this.isReview && !this.isOffline()) {
            const options = { cmId: lesson.coursemodule, siteId, ...ONLY_NETWORK };
            const canGoOn = this.lessons.isLessonOffline(lesson);
            this.upToDate = Promise.all([
                this.utils.ignoreErrors(this.lessons.getQuestionsAttemptsOnline(lesson.id, retake, options)),
                canGoOn && this.utils.ignoreErrors(this.lessons.getContentPagesViewedOnline(lesson.id, retake, options)),
            ]).then(([given]) => given);
        }
    }

    /**
     * What came of an answer whose reply got lost: given again, it would count for another try. Nothing if the site has not got it, or
     * nobody can tell where it leads.
     */
    private async findOutcome(
        { answers, page: { id, qtype } }: AddonModLessonShownPage,
        earlier: AddonModLessonQuestionAttemptRecord[],
    ): Promise<AddonModLessonProcessPageResult | undefined> {
        const { accessInfo, lesson, siteId } = this.play;
        const options = { cmId: lesson.coursemodule, siteId, ...ONLY_NETWORK };
        const [now, jumps] = await Promise.all([
            this.lessons.getQuestionsAttemptsOnline(lesson.id, accessInfo.attemptscount, options),
            this.lessons.getPagesPossibleJumps(lesson.id, options).catch((): AddonModLessonPossibleJumps => ({})),
        ]);
        const [before, given] = [earlier, now].map((all) => all.filter(({ pageid }) => Number(pageid) === id));
        if (given.length <= before.length) {
            return undefined;
        }
        const { answerid, correct } = given.at(-1)!;
        const isessayquestion = Number(qtype) === LessonPageKind.essay;
        const ways = jumps[id] ?? {};
        const jump = answers.find((answer) => answer.id === Number(answerid))?.jumpto;
        // Some sites do not tell learners which answer leads where. Then who is right goes on, and who is wrong stays.
        const onwards = [...new Set(Object.values(ways))].filter((target) => target && target !== id);
        const guessed = isSet(correct) || isessayquestion ? (onwards.length === 1 ? onwards[0] : undefined) : id;
        const newpageid = jump === undefined ? guessed : ways[jump];

        return newpageid === undefined
            ? undefined
            : { newpageid, correctanswer: correct, isessayquestion, nodefaultresponse: !isSet(lesson.feedback), sent: true };
    }

    /** Who takes the lesson again without a connection begins a new retake. */
    private enterFinished(): Promise<void> {
        const attemptscount = this.play.accessInfo.attemptscount + 1;

        return this.enterAccess({ attemptscount, lastpageseen: 0, leftduringtimedsession: false });
    }

    private async enterAccess(changes: Partial<AddonModLessonAccessInfo>): Promise<void> {
        const { lesson, siteId } = this.play;
        const site = await this.sites.getSite(siteId);
        const key = this.lessons.records.getAnswerKey(lesson.id, 'mod_lesson_get_lesson_access_information');
        await site.changeStored<AddonModLessonAccessInfo>(key, (stored) => Object.assign(stored, changes));
    }
}
