/*
 * Answers calls from scripts of sites with positional arguments and plain arrays or objects, and
 * leaves the work to the lesson provider, the engine and the two offline providers. Reads of a
 * retake ask the site and the offline table side by side, and other methods here merge the two
 * lists into ids or a latest page. Playing a page or ending a retake takes one of two ways by
 * `options.offline`: a request to the site, or the engine working on a play that `getPlay` builds.
 * After a page sent online, the attempts and viewed pages are read again, so that later offline
 * work has a current base.
 */
import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { writeFeedback } from '../classes/feedback';
import { isSet } from '../classes/flag';
import { answerPageIsQuestion, readAnswer } from '../classes/report';
import { LessonPageType } from '../constants';
import { AddonModLessonProvider } from './lesson';
import { AddonModLessonEngine, AddonModLessonPlay, AddonModLessonShownPage } from './lesson-engine';
import { AddonModLessonOfflineProvider, AddonModLessonPageAttemptRecord } from './lesson-offline';
import { AddonModLessonOfflineProviderForScripts } from './lesson-offline-for-scripts';
import type {
    AddonModLessonAccessInfo,
    AddonModLessonAnswerRecord,
    AddonModLessonContentPageViewedRecord,
    AddonModLessonFinishRetakeResult,
    AddonModLessonFormData,
    AddonModLessonLessonRecord,
    AddonModLessonMessageRecord,
    AddonModLessonPageIndex,
    AddonModLessonPageRecord,
    AddonModLessonProcessPageResult,
    AddonModLessonQuestionAttemptRecord,
    AddonModLessonReadOptions,
    AddonModLessonUserRetakePageRecord,
} from './records';

/** What the site has of a retake, and what waits of it. */
interface Both<Online> {
    online: Online[];
    offline: AddonModLessonPageAttemptRecord[];
}

interface AttemptOptions extends CoreActivityWSOptions {
    /**
     * Reaches only the request to the site, since waiting steps have no column for a user.
     */
    userId?: number;
    /**
     * Leaving it out, or giving 0, means all pages.
     */
    pageId?: number;
    /** Whether to leave wrong answers out. */
    correct?: boolean;
}

interface PlayOptions {
    password?: string;
    siteId?: string;
    review?: boolean;
    /** Whether to do it without the site, to be sent later. */
    offline?: boolean;
    /**
     * Spares `getPlay` a request if given. It must be current, as its `attemptscount` says which
     * retake is read again after a page.
     */
    accessInfo?: AddonModLessonAccessInfo;
}

/** What scripts of sites find in `AddonModLessonProvider` besides its own operations, or in another form. */
@Service()
export class AddonModLessonProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModLessonLessonRecord> {
    private readonly engine = inject(AddonModLessonEngine);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly offline = inject(AddonModLessonOfflineProvider);
    private readonly steps = inject(AddonModLessonOfflineProviderForScripts);

    constructor() {
        // Injected here directly because `this.lessons` gets its value only after `super` returns.
        // Both classes thus work on the same records object.
        super(inject(AddonModLessonProvider).records);
    }

    getLessonByField(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModLessonLessonRecord> {
        return this.find(courseId, key, value, options);
    }

    async getPageAnswers(
        lesson: AddonModLessonLessonRecord,
        pageId: number,
        options?: AddonModLessonReadOptions,
    ): Promise<AddonModLessonAnswerRecord[]> {
        return [...(await this.lessons.getPagesAnswers(lesson, [pageId], options)).values()];
    }

    /**
     * Scripts get a plain object in place of a map. Its integer keys are listed in ascending order
     * whatever the order of the map: entries 7 and 3 come out as 3 and 7.
     */
    async getPagesAnswers(
        lesson: AddonModLessonLessonRecord,
        pageIds: number[],
        options?: AddonModLessonReadOptions,
    ): Promise<Record<number, AddonModLessonAnswerRecord>> {
        return Object.fromEntries(await this.lessons.getPagesAnswers(lesson, pageIds, options));
    }

    async getQuestionsAttemptsOnline(
        lessonId: number,
        retake: number,
        { correct, pageId, ...options }: AttemptOptions = {},
    ): Promise<AddonModLessonQuestionAttemptRecord[]> {
        // `correct` and `pageId` are taken out of the options, so the provider is asked for the
        // whole retake and the narrowing happens below.
        const attempts = await this.lessons.getQuestionsAttemptsOnline(lessonId, retake, options);

        // Both page ids are made numbers, so that a script passing '12' still matches page 12.
        return attempts.filter(
            (attempt) => (!correct || isSet(attempt.correct)) && (!pageId || Number(attempt.pageid) === Number(pageId)),
        );
    }

    async getQuestionsAttempts(
        lessonId: number,
        retake: number,
        options: AttemptOptions = {},
    ): Promise<Both<AddonModLessonQuestionAttemptRecord>> {
        const { correct, pageId, siteId } = options;
        // The online call takes the options whole and separates the filters itself, while the
        // offline one needs them one by one. If either fails, the whole call fails.
        const [online, offline] = await Promise.all([
            this.getQuestionsAttemptsOnline(lessonId, retake, options),
            this.steps.getQuestionsAttempts(lessonId, retake, correct, pageId, siteId),
        ]);

        return { online, offline };
    }

    async getContentPagesViewed(
        lessonId: number,
        retake: number,
        options: CoreActivityWSOptions = {},
    ): Promise<Both<AddonModLessonContentPageViewedRecord>> {
        // An offline table that cannot be read gives an empty list here, whereas a failed online
        // read rejects the call.
        const [online, offline] = await Promise.all([
            this.lessons.getContentPagesViewedOnline(lessonId, retake, options),
            this.offline.getRetakeAttemptsForType(lessonId, retake, LessonPageType.structure, options.siteId),
        ]);

        return { online, offline };
    }

    async getContentPagesViewedIds(lessonId: number, retake: number, options?: CoreActivityWSOptions): Promise<number[]> {
        const { offline, online } = await this.getContentPagesViewed(lessonId, retake, options);
        // A page may be viewed both on the site and offline. Numbers in a set make it count once:
        // online 12 and 5 with offline 5 give [5, 12].
        const ids = new Set([...online, ...offline].map(({ pageid }) => Number(pageid)));

        // Without the comparison the sort would go by text and put 10 before 9.
        return [...ids].toSorted((a, b) => a - b);
    }

    /** Never fails. */
    async getLastContentPageViewed(
        lessonId: number,
        retake: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModLessonContentPageViewedRecord | AddonModLessonPageAttemptRecord | undefined> {
        const viewed = await this.getContentPagesViewed(lessonId, retake, options).catch(() => ({ online: [], offline: [] }));
        // Views from the site carry `timeseen`, waiting steps `timemodified`. `Object` lets both
        // be read from either type.
        const timeOf = (view: object): number => Number(Object(view).timeseen ?? Object(view).timemodified);

        // Views with no usable time (0 or NaN) are dropped, as they would upset the order. Online
        // views at 100 and 300 and a waiting one at 250 give the one at 300. On equal times the
        // online view wins, since the sort is stable and online comes first. With nothing left the
        // result is undefined.
        return [...viewed.online, ...viewed.offline].filter(timeOf).toSorted((a, b) => timeOf(b) - timeOf(a))[0];
    }

    async getLastPageSeen(lessonId: number, retake: number, options: CoreActivityWSOptions = {}): Promise<number | undefined> {
        const siteId = options.siteId ?? this.sites.getCurrentSiteId();
        const waiting = await this.engine.getLastPageSeen({ id: lessonId }, retake, siteId);

        // What the engine finds among waiting work goes first. The viewed content pages are
        // consulted only if it gives null or undefined.
        return waiting ?? (await this.getLastContentPageViewed(lessonId, retake, options))?.pageid;
    }

    async launchRetake(
        lessonId: number,
        password?: string,
        pageId?: number,
        review?: boolean,
        siteId?: string,
    ): Promise<{ messages: AddonModLessonMessageRecord[] }> {
        // Looking back begins nothing.
        return { messages: review ? [] : await this.lessons.launchRetake(lessonId, { password, pageId, siteId }) };
    }

    async processPage(
        lesson: AddonModLessonLessonRecord,
        courseId: number,
        pageData: AddonModLessonShownPage,
        data: AddonModLessonFormData,
        options: PlayOptions = {},
    ): Promise<AddonModLessonProcessPageResult> {
        // Built before the answer goes out, also when online: its access information then still
        // names the retake that the answer belongs to, which the refresh below needs.
        const play = await this.getPlay(lesson, courseId, options);
        if (!options.offline) {
            // If the site refuses or cannot be reached, the error goes to the caller. Nothing is
            // stored offline instead, and the refresh is left out.
            const result = await this.lessons.processPageOnline(lesson.id, pageData.page.id, data, { courseId, ...options });
            await this.keepUpToDate(play);

            return result;
        }
        const outcome = await this.engine.processPage(play, pageData, data);

        // The engine gives feedback in a form of its own, which `writeFeedback` turns into what
        // the result type holds.
        return { ...outcome, feedback: writeFeedback(outcome.feedback) };
    }

    async finishRetake(
        lesson: AddonModLessonLessonRecord,
        courseId: number,
        options: PlayOptions & { outOfTime?: boolean } = {},
    ): Promise<AddonModLessonFinishRetakeResult> {
        // Only the offline way needs a play, and with it the course and access information.
        // Online, the lesson id and the options are enough.
        return options.offline
            ? this.engine.finishRetake(await this.getPlay(lesson, courseId, options), options)
            : this.lessons.finishRetakeOnline(lesson.id, options);
    }

    createPagesIndex(pages: { page: AddonModLessonPageRecord }[]): AddonModLessonPageIndex {
        // If two entries have the same page id, the later one stays.
        return Object.fromEntries(pages.map(({ page }) => [page.id, page]));
    }

    // Of the pages that `getUserRetake` gives.

    answerPageIsQuestion(page: AddonModLessonUserRetakePageRecord): boolean {
        // Calls the imported function of the same name, not this method, so there is no recursion.
        return answerPageIsQuestion(page);
    }

    answerPageIsContent(page: AddonModLessonUserRetakePageRecord): boolean {
        // Undefined if the page has no answer data or no answers, which makes the result false.
        const first = page.answerdata?.answers?.[0]?.[0];

        return !answerPageIsQuestion(page) && !!first && readAnswer(first).kind === 'button';
    }

    /** The password that the site took goes with it by itself, and is kept in no log. */
    logViewLesson(lessonId: number, _password?: string, name?: string, siteId?: string): Promise<void> {
        // `_password` holds its place in the signature so that `name` and `siteId` stay third and
        // fourth for scripts.
        return this.lessons.logViewLesson(lessonId, name, siteId);
    }

    invalidateLessonData(courseId: number, siteId?: string): Promise<void> {
        // Goes by the course, unlike the other invalidations here, which go by the lesson.
        return this.records.invalidate(courseId, siteId);
    }

    invalidateAccessInformation(lessonId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(lessonId, 'mod_lesson_get_lesson_access_information', siteId);
    }

    invalidatePages(lessonId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(lessonId, 'mod_lesson_get_pages', siteId);
    }

    invalidateLessonWithPassword(lessonId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(lessonId, 'mod_lesson_get_lesson', siteId);
    }

    invalidateTimers(lessonId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(lessonId, 'mod_lesson_get_user_timers', siteId);
    }

    invalidateContentPagesViewed(lessonId: number, siteId?: string): Promise<void> {
        // Viewed pages and question attempts share the name 'retake', so this and
        // `invalidateQuestionsAttempts` do the same.
        return this.invalidateAnswer(lessonId, 'retake', siteId);
    }

    invalidateQuestionsAttempts(lessonId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(lessonId, 'retake', siteId);
    }

    invalidateRetakesOverview(lessonId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(lessonId, 'mod_lesson_get_attempts_overview', siteId);
    }

    invalidateUserRetakesForUser(lessonId: number, _userId?: number, siteId?: string): Promise<void> {
        // The user makes no difference: the same call is made whoever is given.
        return this.invalidateAnswer(lessonId, 'mod_lesson_get_user_attempt', siteId);
    }

    /** What is done without the site later goes on from there. */
    private async keepUpToDate({ accessInfo, lesson, siteId }: AddonModLessonPlay): Promise<void> {
        // A stored answer would lack the page just sent, so only the network will do.
        const options = { cmId: lesson.coursemodule, siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        // Retakes count from 0, so the number of attempts made is the number of the current one:
        // after 2 attempts, retake 2 is read.
        const retake = accessInfo.attemptscount;
        // Each read has its own catch. One failing neither stops the other nor makes `processPage`
        // fail for an answer that the site already took.
        await Promise.all([
            this.lessons.getQuestionsAttemptsOnline(lesson.id, retake, options).catch(() => undefined),
            this.lessons.getContentPagesViewedOnline(lesson.id, retake, options).catch(() => undefined),
        ]);
    }

    private async getPlay(
        lesson: AddonModLessonLessonRecord,
        courseId: number,
        { accessInfo, password, siteId = this.sites.getCurrentSiteId() }: PlayOptions,
    ): Promise<AddonModLessonPlay> {
        // Access information from the caller is used as it is; otherwise it is read for the same
        // site that the play will name.
        const access = accessInfo ?? (await this.lessons.getAccessInformation(lesson.id, { siteId }));

        return { lesson, courseId, accessInfo: access, password, siteId };
    }
}
