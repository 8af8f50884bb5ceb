import { inject } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreGradesHelperProvider } from '@core/grades/providers/grades-helper';
import type { CoreGradesModuleGrade } from '@core/grades/providers/records';
import { CoreSite } from '@providers/site';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModQuizWords } from './quiz-words';
import type {
    AddonModQuizAccessInformation,
    AddonModQuizAttemptAccessInformation,
    AddonModQuizAttemptWSData,
    AddonModQuizBestGrade,
    AddonModQuizCombinedReviewOptions,
    AddonModQuizFeedback,
    AddonModQuizQuizWSData,
} from './records';

interface ReviewOption {
    name: string;
    value: number;
}

export const ATTEMPT_SHAPE = { id: 0, state: '' } as const;

/** Whose attempts are meant: the account's user's by default. */
type UserOptions = CoreActivityWSOptions & { userId?: number };

/** What is stored of the user's own attempts changes with what they do. */
export const getAbout = (quizId: number, userId?: number): number | string => (userId ? `${quizId}:${userId}` : quizId);

/** Reads quizzes, and what is known of the user's attempts together. */
export abstract class AddonModQuizReading extends AddonModQuizWords {
    readonly records = new CoreCourseActivityRecords<AddonModQuizQuizWSData>({
        type: 'quiz',
        component: AddonModQuizWords.COMPONENT,
        method: 'mod_quiz_get_quizzes_by_courses',
        list: 'quizzes',
    });

    private readonly gradebook = inject(CoreGradesHelperProvider);

    /** Whether a site has quizzes; the current one by default. */
    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return this.records.isAvailable(await this.sites.getSite(siteId));
    }

    getQuiz(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModQuizQuizWSData> {
        return this.records.get(courseId, cmId, options);
    }

    getQuizById(courseId: number, quizId: number, options?: CoreActivityWSOptions): Promise<AddonModQuizQuizWSData> {
        return this.records.find(courseId, 'id', quizId, options);
    }

    getQuizAccessInformation(quizid: number, options?: CoreActivityWSOptions): Promise<AddonModQuizAccessInformation> {
        return this.records.read<AddonModQuizAccessInformation>(
            quizid,
            'mod_quiz_get_quiz_access_information',
            { quizid },
            { activerulenames: [], preventaccessreasons: [] },
            options,
        );
    }

    /** @param attemptid 0 for the user's last one, if there is any. */
    getAttemptAccessInformation(
        quizid: number,
        attemptid = 0,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModQuizAttemptAccessInformation> {
        return this.records.read<AddonModQuizAttemptAccessInformation>(
            quizid,
            'mod_quiz_get_attempt_access_information',
            { quizid, attemptid },
            { preventnewattemptreasons: [] },
            options,
        );
    }

    /** All of them, the latest last. */
    async getUserAttempts(quizid: number, { userId, ...options }: UserOptions = {}): Promise<AddonModQuizAttemptWSData[]> {
        const userid = userId ?? (await this.getUserId(options));
        const { attempts } = await this.records.read<{ attempts: AddonModQuizAttemptWSData[] }>(
            getAbout(quizid, userId),
            'mod_quiz_get_user_attempts',
            { quizid, userid, status: 'all', includepreviews: 1 },
            { 'attempts!': [ATTEMPT_SHAPE] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return attempts;
    }

    getUserAttemptsCacheKey(quizId: number): string {
        return this.records.getAnswerKey(quizId, 'mod_quiz_get_user_attempts');
    }

    async getUserBestGrade(quizid: number, { userId, ...options }: UserOptions = {}): Promise<AddonModQuizBestGrade> {
        const data = { quizid, userid: userId ?? (await this.getUserId(options)) };
        const about = getAbout(quizid, userId);

        return this.records.read<AddonModQuizBestGrade>(about, 'mod_quiz_get_user_best_grade', data, {}, options);
    }

    /** What the teacher says to those who have this grade. */
    getFeedbackForGrade(quizid: number, grade: number, options?: CoreActivityWSOptions): Promise<AddonModQuizFeedback> {
        return this.records.read<AddonModQuizFeedback>(
            quizid,
            'mod_quiz_get_quiz_feedback_for_grade',
            { quizid, grade },
            { feedbacktext: '' },
            { updateFrequency: CoreSite.FREQUENCY_RARELY, ...options },
        );
    }

    /** What somebody may see of their attempts; the account's user by default. */
    async getCombinedReviewOptions(
        quizid: number,
        { userId, ...options }: UserOptions = {},
    ): Promise<AddonModQuizCombinedReviewOptions> {
        const { someoptions, alloptions } = await this.records.read<{ someoptions: ReviewOption[]; alloptions: ReviewOption[] }>(
            quizid,
            'mod_quiz_get_combined_review_options',
            { quizid, userid: userId ?? (await this.getUserId(options)) },
            { someoptions: [{ name: '' }], alloptions: [{ name: '' }] },
            options,
        );
        const toMap = (list: ReviewOption[]) => Object.fromEntries(list.map(({ name, value }) => [name, value]));

        return { someoptions: toMap(someoptions), alloptions: toMap(alloptions) };
    }

    async getQuizRequiredQtypes(quizid: number, options?: CoreActivityWSOptions): Promise<string[]> {
        const { questiontypes } = await this.records.read<{ questiontypes: string[] }>(
            quizid,
            'mod_quiz_get_quiz_required_qtypes',
            { quizid },
            { questiontypes: [''] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return questiontypes;
    }

    /** The quiz's own grade, not that of an outcome. Fails when there is none. */
    async getGradeFromGradebook(
        courseId: number,
        moduleId: number,
        ignoreCache = false,
        siteId?: string,
    ): Promise<CoreGradesModuleGrade> {
        const items = await this.gradebook.getGradeModuleItems(courseId, moduleId, undefined, undefined, siteId, ignoreCache);
        const item = items.find(({ itemtype, outcomeid }) => !outcomeid && itemtype !== 'outcome');
        if (!item) {
            throw new CoreError();
        }

        return item;
    }

    /** Makes old what is known of the user's attempts, and of one of them in particular. */
    async invalidateAllQuizData(
        quizId: number,
        courseId?: number,
        attemptId?: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        await this.utils.allPromises([
            this.records.invalidateAnswers(quizId, siteId),
            attemptId && this.invalidateAttempt(attemptId, siteId),
            courseId && this.gradebook.invalidateGradeModuleItems(courseId, undefined, undefined, siteId),
        ]);
    }

    /** Makes old all that is known of a quiz and one attempt at it. Never fails. */
    async invalidateWithAttempt(quizId: number, courseId: number, attemptId: number, siteId?: string): Promise<void> {
        await Promise.allSettled([
            this.records.invalidate(courseId, siteId),
            this.invalidateAllQuizData(quizId, courseId, attemptId, siteId),
        ]);
    }

    /** Makes old all that the quiz's screen shows, and the attempt that the user would go on with. */
    async invalidateContent(moduleId: number, courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        const { id } = await this.getQuiz(courseId, moduleId, stored);
        const attempts = await this.getUserAttempts(id, { ...stored, cmId: moduleId }).catch(() => []);
        await this.utils.allPromises([
            this.records.invalidateContent(moduleId, courseId, siteId),
            this.invalidateAllQuizData(id, courseId, attempts.at(-1)?.id, siteId),
        ]);
    }

    private async getUserId(options?: CoreActivityWSOptions): Promise<number> {
        return (await this.sites.getSite(options?.siteId)).getUserId();
    }

    async invalidateAttempt(attemptId: number, siteId?: string): Promise<void> {
        await Promise.all(['attempt', 'review'].map((part) => this.records.invalidateAnswers(`${part}${attemptId}`, siteId)));
    }
}
