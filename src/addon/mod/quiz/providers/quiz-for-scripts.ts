import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import { CoreGradesHelperProvider } from '@core/grades/providers/grades-helper';
import type { CoreQuestionAnswers } from '@core/question/providers/records';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModQuizProvider } from './quiz';
import { getAbout } from './quiz-reading';
import type {
    AddonModQuizAttemptWSData,
    AddonModQuizPlay,
    AddonModQuizPreflightData,
    AddonModQuizQuestionWSData,
    AddonModQuizQuizWSData,
} from './records';

type AttemptsOptions = CoreActivityWSOptions & { userId?: number; status?: string; includePreviews?: boolean };

/** What scripts of sites find in `AddonModQuizProvider` besides its own operations, or in another form. */
@Service()
export class AddonModQuizProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModQuizQuizWSData> {
    private readonly gradebook = inject(CoreGradesHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);

    constructor() {
        super(inject(AddonModQuizProvider).records);
    }

    getQuizByField(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModQuizQuizWSData> {
        return this.find(courseId, key, value, options);
    }

    /** @param format "question" for the mark of a question; false for the bare figure, which is absent where there is no grade. */
    rescaleGrade(
        rawGrade: number | string | null,
        quiz: AddonModQuizQuizWSData,
        format: boolean | 'question' = true,
    ): string | undefined {
        const grade = this.quizzes.rescaleGrade(rawGrade, quiz);
        if (!format) {
            return grade === undefined ? undefined : String(grade);
        }
        const decimals = format === 'question' ? this.quizzes.getGradeDecimals(quiz) : Number(quiz.decimalpoints ?? 2);

        return this.quizzes.formatGrade(grade, decimals);
    }

    /** @param options `status` may be "finished" or "unfinished", and `includePreviews` false. */
    async getUserAttempts(
        quizId: number,
        { status = 'all', includePreviews = true, ...options }: AttemptsOptions = {},
    ): Promise<AddonModQuizAttemptWSData[]> {
        const attempts = await this.quizzes.getUserAttempts(quizId, options);

        return attempts.filter(
            ({ preview, state }) =>
                (includePreviews || !preview) &&
                (status === 'all' || this.quizzes.isAttemptFinished(state) === (status === 'finished')),
        );
    }

    /** All questions of an attempt, by their slots. */
    async getAllQuestionsData(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        preflightData: AddonModQuizPreflightData,
        { pages, ...options }: CoreActivityWSOptions & { pages?: number[] } = {},
    ): Promise<Record<number, AddonModQuizQuestionWSData>> {
        const isSequential = this.quizzes.isNavigationSequential(quiz);
        const wanted = (pages ?? this.quizzes.getPagesFromLayout(attempt.layout ?? '')).filter(
            (page) => !isSequential || page >= Number(attempt.currentpage),
        );
        const answers = await Promise.all(
            wanted.map((page) => this.quizzes.getAttemptData(attempt.id, page, preflightData, options)),
        );

        return Object.fromEntries(answers.flatMap(({ questions }) => questions.map((question) => [question.slot, question])));
    }

    processAttempt(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        data: CoreQuestionAnswers,
        preflightData: AddonModQuizPreflightData,
        finish?: boolean,
        timeUp?: boolean,
        offline = false,
        siteId?: string,
    ): Promise<void> {
        return this.quizzes.processAttempt({ quiz, attempt, preflightData, offline, siteId }, data, { finish, timeUp });
    }

    processAttemptOnline(
        attemptId: number,
        data: CoreQuestionAnswers,
        preflightData: AddonModQuizPreflightData,
        finish?: boolean,
        timeUp?: boolean,
        siteId?: string,
    ): Promise<string> {
        return this.quizzes.processAttemptOnline(attemptId, data, preflightData, { finish, timeUp }, siteId);
    }

    processAttemptOffline(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        data: CoreQuestionAnswers,
        preflightData: AddonModQuizPreflightData,
        finish?: boolean,
        siteId?: string,
    ): Promise<void> {
        return this.quizzes.processAttemptOffline({ quiz, attempt, preflightData, offline: true, siteId }, data, { finish });
    }

    saveAttempt(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        data: CoreQuestionAnswers,
        preflightData: AddonModQuizPreflightData,
        offline = false,
        siteId?: string,
    ): Promise<void> {
        return this.quizzes.saveAttempt({ quiz, attempt, preflightData, offline, siteId }, data);
    }

    /** @param quiz Needed where the attempt is made offline, to go on there. */
    async logViewAttempt(
        attemptId: number,
        page = 0,
        preflightData: AddonModQuizPreflightData = {},
        offline = false,
        quiz?: AddonModQuizQuizWSData,
        siteId?: string,
    ): Promise<void> {
        if (!quiz) {
            return this.quizzes.turnPage(attemptId, page, preflightData, siteId);
        }
        const play = { attempt: { id: attemptId }, quiz, preflightData, offline, siteId } as AddonModQuizPlay;

        return this.quizzes.logViewAttempt(play, page);
    }

    logViewAttemptSummary(
        attemptId: number,
        preflightData: AddonModQuizPreflightData,
        quizId: number,
        name: string,
        siteId?: string,
    ): Promise<void> {
        const play = { attempt: { id: attemptId }, quiz: { id: quizId, name }, preflightData, siteId };

        return this.quizzes.logViewAttemptSummary(play as AddonModQuizPlay);
    }

    /** Makes old all that the quiz's screen shows. */
    override invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.quizzes.invalidateContent(moduleId, courseId, siteId);
    }

    invalidateQuizData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    invalidateQuizAccessInformation(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(quizId, 'mod_quiz_get_quiz_access_information', siteId);
    }

    invalidateAttemptAccessInformation(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(quizId, 'mod_quiz_get_attempt_access_information', siteId);
    }

    invalidateUserAttemptsForUser(quizId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidateAnswer(getAbout(quizId, userId), 'mod_quiz_get_user_attempts', siteId);
    }

    invalidateUserBestGradeForUser(quizId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidateAnswer(getAbout(quizId, userId), 'mod_quiz_get_user_best_grade', siteId);
    }

    invalidateFeedback(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(quizId, 'mod_quiz_get_quiz_feedback_for_grade', siteId);
    }

    invalidateCombinedReviewOptionsForUser(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(quizId, 'mod_quiz_get_combined_review_options', siteId);
    }

    invalidateQuizRequiredQtypes(quizId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(quizId, 'mod_quiz_get_quiz_required_qtypes', siteId);
    }

    /** That of all pages. */
    invalidateAttemptData(attemptId: number, siteId?: string): Promise<void> {
        return this.quizzes.invalidateAttempt(attemptId, siteId);
    }

    invalidateAttemptSummary(attemptId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(`attempt${attemptId}`, 'mod_quiz_get_attempt_summary', siteId);
    }

    invalidateAttemptReview(attemptId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`review${attemptId}`, siteId);
    }

    invalidateAttemptReviewForPage(attemptId: number, page: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`review${attemptId}:${page}`, siteId);
    }

    invalidateGradeFromGradebook(courseId: number, siteId?: string, userId?: number): Promise<void> {
        return this.gradebook.invalidateGradeModuleItems(courseId, userId, undefined, siteId);
    }

    logViewQuiz(quizid: number, name: string, siteId?: string): Promise<void> {
        return this.quizzes.records.logActivityView(quizid, name, siteId);
    }
}
