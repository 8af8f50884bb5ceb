import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreCourseLogHelperProvider } from '@core/course/providers/log-helper';
import { DeviceCredentials } from '@device/credentials';
import { CoreEventsProvider, type CoreEventSiteData } from '@providers/events';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreOfflineTable, integer, text } from '@providers/sync/offline-table';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import { isSet } from '../classes/flag';
import { LESSON_OTHER_ANSWERS, LessonJump, LessonPageKind, LessonPageType, MULTIANSWER_DELIMITER } from '../constants';
import type {
    AddonModLessonAccessInfo,
    AddonModLessonAnswerRecord,
    AddonModLessonAttemptsOverview,
    AddonModLessonContentPageViewedRecord,
    AddonModLessonEolPageDataEntry,
    AddonModLessonFinishRetakeResult,
    AddonModLessonFormData,
    AddonModLessonLessonRecord,
    AddonModLessonMessageRecord,
    AddonModLessonPageDataResult,
    AddonModLessonPageListEntry,
    AddonModLessonPossibleJumps,
    AddonModLessonPreventAccessReason,
    AddonModLessonProcessPageResult,
    AddonModLessonQuestionAttemptRecord,
    AddonModLessonReadOptions,
    AddonModLessonUserRetakeResult,
    AddonModLessonUserTimerRecord,
} from './records';

declare module '@providers/events' {
    interface CoreEventsData {
        /** The site has taken something of a lesson. */
        addon_mod_lesson_data_sent: CoreEventSiteData & SentData;
    }
}

interface SentData {
    lessonId: number;
    type: 'launch' | 'process' | 'finish';
    /** The page that was answered, if it was one. */
    pageId?: number;
    courseId?: number;
    review?: boolean;
}

const PASSWORD_REASON = 'passwordprotectedlesson';

/** Asks the site about lessons, and tells it what learners do in them. */
@Service()
export class AddonModLessonProvider {
    static readonly COMPONENT = 'bvaModLesson';
    static readonly PASSWORD_TABLE = 'addon_mod_lesson_password';
    static readonly DATA_SENT_EVENT = 'addon_mod_lesson_data_sent';

    // Scripts of sites know what stands in `constants.ts` by these names.
    static readonly TYPE_QUESTION = LessonPageType.question;
    static readonly TYPE_STRUCTURE = LessonPageType.structure;
    static readonly LESSON_PAGE_SHORTANSWER = LessonPageKind.shortAnswer;
    static readonly LESSON_PAGE_TRUEFALSE = LessonPageKind.trueFalse;
    static readonly LESSON_PAGE_MULTICHOICE = LessonPageKind.multichoice;
    static readonly LESSON_PAGE_MATCHING = LessonPageKind.matching;
    static readonly LESSON_PAGE_NUMERICAL = LessonPageKind.numerical;
    static readonly LESSON_PAGE_ESSAY = LessonPageKind.essay;
    static readonly LESSON_PAGE_BRANCHTABLE = LessonPageKind.branchTable;
    static readonly LESSON_PAGE_ENDOFBRANCH = LessonPageKind.endOfBranch;
    static readonly LESSON_PAGE_CLUSTER = LessonPageKind.cluster;
    static readonly LESSON_PAGE_ENDOFCLUSTER = LessonPageKind.endOfCluster;
    static readonly LESSON_NEXTPAGE = LessonJump.nextPage;
    static readonly LESSON_UNSEENBRANCHPAGE = LessonJump.unseenBranchPage;
    static readonly LESSON_RANDOMPAGE = LessonJump.randomPage;
    static readonly LESSON_CLUSTERJUMP = LessonJump.clusterJump;
    static readonly LESSON_EOL = LessonJump.endOfLesson;
    static readonly MULTIANSWER_DELIMITER = MULTIANSWER_DELIMITER;
    static readonly LESSON_OTHER_ANSWERS = LESSON_OTHER_ANSWERS;

    readonly records = new CoreCourseActivityRecords<AddonModLessonLessonRecord>({
        type: 'lesson',
        component: AddonModLessonProvider.COMPONENT,
        method: 'mod_lesson_get_lessons_by_courses',
        list: 'lessons',
    });

    /** The passwords that the site took, unreadable for others. */
    private readonly passwords = new CoreOfflineTable(
        AddonModLessonProvider.PASSWORD_TABLE,
        {
            lessonid: integer,
            password: text,
            /** Milliseconds. */
            timemodified: integer,
        },
        ['lessonid'],
        { name: 'AddonModLessonProvider', version: 1 },
    );

    private readonly credentials = inject(DeviceCredentials);
    private readonly events = inject(CoreEventsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        inject(CoreCourseLogHelperProvider).addSecrets('mod_lesson_view_lesson', async (params, siteId) => {
            const password = await this.getStoredPassword((params as { lessonid: number }).lessonid, siteId).catch(
                () => undefined,
            );

            return this.withPassword({}, { password });
        });
    }

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return this.records.isAvailable(await this.sites.getSite(siteId));
    }

    getLesson(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModLessonLessonRecord> {
        return this.records.get(courseId, cmId, options);
    }

    getLessonById(courseId: number, lessonId: number, options?: CoreActivityWSOptions): Promise<AddonModLessonLessonRecord> {
        return this.records.find(courseId, 'id', lessonId, options);
    }

    /**
     * All that the site tells of a lesson to those who know its password.
     *
     * @param options.validatePassword Whether to fail if this is not it, as by default.
     */
    async getLessonWithPassword(
        lessonId: number,
        { validatePassword = true, ...options }: AddonModLessonReadOptions & { validatePassword?: boolean } = {},
    ): Promise<AddonModLessonLessonRecord> {
        const method = 'mod_lesson_get_lesson';
        const { lesson } = await this.read<{ lesson: AddonModLessonLessonRecord }>(
            lessonId,
            method,
            {},
            { lesson: { id: 0 } },
            options,
        );
        if (lesson.ongoing === undefined) {
            void this.utils.ignoreErrors(this.removeStoredPassword(lessonId, options.siteId));
            if (!validatePassword) {
                return lesson;
            }
            const site = await this.sites.getSite(options.siteId);
            await this.utils.ignoreErrors(site.invalidateWsCacheForKey(this.records.getAnswerKey(lessonId, method)));
            throw CoreWSError.refused(this.translate.instant('addon.mod_lesson.loginfail'));
        }

        return lesson;
    }

    getAccessInformation(lessonId: number, options?: CoreActivityWSOptions): Promise<AddonModLessonAccessInfo> {
        return this.records.read<AddonModLessonAccessInfo>(
            lessonId,
            'mod_lesson_get_lesson_access_information',
            { lessonid: lessonId },
            { attemptscount: 0, firstpageid: 0, preventaccessreasons: [{ reason: '', message: '' }] },
            { updateFrequency: CoreSite.FREQUENCY_OFTEN, ...options },
        );
    }

    async getPages(lessonId: number, options: AddonModLessonReadOptions = {}): Promise<AddonModLessonPageListEntry[]> {
        const { pages } = await this.read<{ pages: AddonModLessonPageListEntry[] }>(
            lessonId,
            'mod_lesson_get_pages',
            {},
            { 'pages!': [{ page: { id: 0, qtype: 0, type: 0, nextpageid: 0 } }] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return pages;
    }

    /** A page with its answers. While a retake is reviewed, only the site can say what it looks like. */
    async getPageData(
        { id: lessonId }: Pick<AddonModLessonLessonRecord, 'id'>,
        pageId: number,
        { review, ...options }: AddonModLessonReadOptions & { review?: boolean } = {},
    ): Promise<AddonModLessonPageDataResult> {
        const method = 'mod_lesson_get_page_data';
        const params = { pageid: Number(pageId), review: Number(!!review), returncontents: 1 };
        if (review) {
            const site = await this.sites.getSite(options.siteId);

            return site.write<AddonModLessonPageDataResult>(
                method,
                this.withPassword({ lessonid: lessonId, ...params }, options),
                { isUrgent: true },
            );
        }

        return this.read<AddonModLessonPageDataResult>(
            lessonId,
            method,
            params,
            { 'page?': { id: 0, qtype: 0, type: 0 }, 'answers!': [{ id: 0, 'jumpto?': 0 }], messages: [] },
            options,
        );
    }

    /** The answers of some pages by their ids, each with its page. Learners keep them with a downloaded lesson. */
    async getPagesAnswers(
        lesson: Pick<AddonModLessonLessonRecord, 'id'>,
        pageIds: readonly number[],
        { readingStrategy = CoreSitesReadingStrategy.PreferCache, ...options }: AddonModLessonReadOptions = {},
    ): Promise<Map<number, AddonModLessonAnswerRecord>> {
        const pages = await Promise.all(
            pageIds.map(async (pageid) => {
                const { answers } = await this.getPageData(lesson, pageid, { ...options, readingStrategy });

                return answers.map((answer) => ({ ...answer, pageid }));
            }),
        );

        return new Map(pages.flat().map((answer) => [answer.id, answer]));
    }

    async getPagesPossibleJumps(lessonId: number, options?: CoreActivityWSOptions): Promise<AddonModLessonPossibleJumps> {
        const { jumps } = await this.records.read<{ jumps: { pageid: number; jumpto: number; calculatedjump: number }[] }>(
            lessonId,
            'mod_lesson_get_pages_possible_jumps',
            { lessonid: lessonId },
            { 'jumps!': [{ pageid: 0, jumpto: 0, calculatedjump: 0 }] },
            options,
        );
        const byPage: AddonModLessonPossibleJumps = {};
        for (const { calculatedjump, jumpto, pageid } of jumps) {
            (byPage[pageid] ??= {})[jumpto] = calculatedjump;
        }

        return byPage;
    }

    async getContentPagesViewedOnline(
        lessonId: number,
        retake: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModLessonContentPageViewedRecord[]> {
        const { pages } = await this.records.read<{ pages: AddonModLessonContentPageViewedRecord[] }>(
            this.getRetakePart(lessonId, retake),
            'mod_lesson_get_content_pages_viewed',
            { lessonid: lessonId, lessonattempt: retake },
            { 'pages!': [{ pageid: 0, timeseen: 0 }] },
            options,
        );

        return pages;
    }

    /** The answers that the site has of a retake, of the current user if nobody else is named. */
    async getQuestionsAttemptsOnline(
        lessonId: number,
        retake: number,
        { userId, ...options }: CoreActivityWSOptions & { userId?: number } = {},
    ): Promise<AddonModLessonQuestionAttemptRecord[]> {
        const site = await this.sites.getSite(options.siteId);
        const { attempts } = await this.records.read<{ attempts: AddonModLessonQuestionAttemptRecord[] }>(
            this.getRetakePart(lessonId, retake),
            'mod_lesson_get_questions_attempts',
            { lessonid: lessonId, attempt: retake, userid: userId || site.getUserId() },
            { 'attempts!': [{ pageid: 0, answerid: 0, timeseen: 0 }] },
            options,
        );

        return attempts;
    }

    /** The latest retake last. */
    async getTimers(
        lessonId: number,
        { userId, ...options }: CoreActivityWSOptions & { userId?: number } = {},
    ): Promise<AddonModLessonUserTimerRecord[]> {
        const site = await this.sites.getSite(options.siteId);
        const { timers } = await this.records.read<{ timers: AddonModLessonUserTimerRecord[] }>(
            lessonId,
            'mod_lesson_get_user_timers',
            { lessonid: lessonId, userid: userId || site.getUserId() },
            { 'timers!': [{ starttime: 0 }] },
            options,
        );

        return timers;
    }

    /** Nothing as long as nobody has begun the lesson. */
    async getRetakesOverview(
        lessonId: number,
        { groupId = 0, ...options }: CoreActivityWSOptions & { groupId?: number } = {},
    ): Promise<AddonModLessonAttemptsOverview | undefined> {
        const { data } = await this.records.read<{ data?: AddonModLessonAttemptsOverview }>(
            lessonId,
            'mod_lesson_get_attempts_overview',
            { lessonid: lessonId, groupid: groupId },
            { 'data?': { numofattempts: 0, 'students?': [{ id: 0, attempts: [{ try: 0 }] }] } },
            { updateFrequency: CoreSite.FREQUENCY_OFTEN, ...options },
        );

        return data;
    }

    async getUserRetake(
        lessonId: number,
        retake: number,
        { userId, ...options }: CoreActivityWSOptions & { userId?: number } = {},
    ): Promise<AddonModLessonUserRetakeResult> {
        const site = await this.sites.getSite(options.siteId);

        return this.records.read<AddonModLessonUserRetakeResult>(
            lessonId,
            'mod_lesson_get_user_attempt',
            { lessonid: lessonId, userid: userId || site.getUserId(), lessonattempt: retake },
            { userstats: {}, answerpages: [{ qtype: '' }] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );
    }

    /** Begins a retake, or goes on with the one under way. For a lesson with a time limit, the clock begins to run. */
    async launchRetake(
        lessonId: number,
        options: Pick<AddonModLessonReadOptions, 'password' | 'siteId'> & { pageId?: number } = {},
    ): Promise<AddonModLessonMessageRecord[]> {
        const { pageId, siteId } = options;
        const site = await this.sites.getSite(siteId);
        const params = { lessonid: lessonId, review: 0, ...(pageId && pageId > 0 && { pageid: pageId }) };
        const { messages = [] } = await site.write<{ messages?: AddonModLessonMessageRecord[] }>(
            'mod_lesson_launch_attempt',
            this.withPassword(params, options),
        );
        this.announce({ lessonId, type: 'launch' }, site);

        return messages;
    }

    async processPageOnline(
        lessonId: number,
        pageId: number,
        form: AddonModLessonFormData,
        {
            courseId,
            review = false,
            ...options
        }: Pick<AddonModLessonReadOptions, 'password' | 'siteId'> & { courseId?: number; review?: boolean } = {},
    ): Promise<AddonModLessonProcessPageResult> {
        const site = await this.sites.getSite(options.siteId);
        const data = this.utils.objectToArrayOfObjects(form, 'name', 'value', true);
        const params = { lessonid: lessonId, pageid: pageId, data, review: Number(review) };
        const result = await site.write<AddonModLessonProcessPageResult>(
            'mod_lesson_process_page',
            this.withPassword(params, options),
        );
        this.announce({ lessonId, type: 'process', courseId, pageId, review }, site);

        return { ...result, sent: true };
    }

    async finishRetakeOnline(
        lessonId: number,
        {
            outOfTime,
            review,
            ...options
        }: Pick<AddonModLessonReadOptions, 'password' | 'siteId'> & { outOfTime?: boolean; review?: boolean } = {},
    ): Promise<AddonModLessonFinishRetakeResult> {
        const site = await this.sites.getSite(options.siteId);
        const params = { lessonid: lessonId, outoftime: Number(!!outOfTime), review: Number(!!review) };
        const { data, messages = [] } = await site.write<{
            data: AddonModLessonEolPageDataEntry[];
            messages?: AddonModLessonMessageRecord[];
        }>('mod_lesson_finish_attempt', this.withPassword(params, options), { isUrgent: outOfTime });
        this.announce({ lessonId, type: 'finish' }, site);

        return { data: Object.fromEntries(data.map((entry) => [entry.name, this.decode(entry)])), messages };
    }

    async logViewLesson(lessonId: number, name?: string, siteId?: string): Promise<void> {
        await this.records.logView('mod_lesson_view_lesson', { lessonid: lessonId }, lessonId, name, siteId);
    }

    async storePassword(lessonid: number, password: string, siteId?: string): Promise<void> {
        const hidden = await this.credentials.protect(password);
        await this.passwords.put({ lessonid, password: hidden, timemodified: Date.now() }, siteId);
    }

    /** Fails when none is stored. */
    async getStoredPassword(lessonid: number, siteId?: string): Promise<string> {
        return this.credentials.reveal((await this.passwords.get({ lessonid }, siteId)).password);
    }

    removeStoredPassword(lessonid: number, siteId?: string): Promise<void> {
        return this.passwords.delete({ lessonid }, siteId);
    }

    /** The reason to show to somebody who cannot enter. */
    getPreventAccessReason(
        { preventaccessreasons: reasons }: Pick<AddonModLessonAccessInfo, 'preventaccessreasons'>,
        ignorePassword = false,
        isReview = false,
    ): AddonModLessonPreventAccessReason | undefined {
        const others = reasons.filter(({ reason }) => reason !== PASSWORD_REASON && !(reason === 'noretake' && isReview));

        return (
            others.find(({ reason }) => reason === 'lessonopen' || reason === 'lessonclosed') ??
            (ignorePassword ? undefined : reasons.find(({ reason }) => reason === PASSWORD_REASON)) ??
            others[0]
        );
    }

    isPasswordProtected({ preventaccessreasons }: AddonModLessonAccessInfo): boolean {
        return preventaccessreasons.some(({ reason }) => reason === PASSWORD_REASON);
    }

    /** Whether some jumps work for learners only. */
    lessonDisplayTeacherWarning(jumps: AddonModLessonPossibleJumps = {}): boolean {
        const special = [LessonJump.clusterJump, LessonJump.unseenBranchPage].map(String);

        return Object.values(jumps).some((ofPage) => special.some((jump) => jump in ofPage));
    }

    isQuestionPage(type: number): boolean {
        return Number(type) === LessonPageType.question;
    }

    /** Whether a lesson may be taken without the site, and the site lets the app store what that needs. */
    isLessonOffline({ allowofflineattempts }: AddonModLessonLessonRecord): boolean {
        return isSet(allowofflineattempts) && !this.sites.getCurrentSite()?.isOfflineDisabled();
    }

    /** Whether the user has left a retake unfinished. */
    leftDuringTimed({ leftduringtimedsession }: AddonModLessonAccessInfo): boolean {
        return isSet(leftduringtimedsession);
    }

    /** The part of a lesson's answers that is about one retake of the user: see `AddonModLessonProvider.records`. */
    getRetakePart(lessonId: number, retake: number): string {
        return `${lessonId}:retake${retake}`;
    }

    private read<Answer>(
        lessonId: number,
        method: string,
        params: Record<string, unknown>,
        shape: Parameters<typeof this.records.read<Answer>>[3],
        options: AddonModLessonReadOptions & { updateFrequency?: number },
    ): Promise<Answer> {
        const { password: _, ...others } = options;

        return this.records.read<Answer>(
            lessonId,
            method,
            this.withPassword({ lessonid: lessonId, ...params }, options),
            shape,
            others,
        );
    }

    private withPassword<Params extends object>(params: Params, { password }: { password?: string }) {
        return { ...params, ...(password !== undefined && { password }) };
    }

    private announce(data: SentData, site: CoreSite): void {
        this.events.trigger(AddonModLessonProvider.DATA_SENT_EVENT, data, site.getId());
    }

    /** Sites write flags as "1", and everything else as JSON. */
    private decode(entry: AddonModLessonEolPageDataEntry): AddonModLessonEolPageDataEntry {
        const { value } = entry;
        const isJson = typeof value === 'string' && value !== '' && value !== '1';

        // What is no JSON after all is a plain text.
        return isJson ? { ...entry, value: this.textUtils.parseJSON<unknown>(value, value) } : entry;
    }
}
