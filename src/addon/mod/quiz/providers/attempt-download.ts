import { inject, Service } from '@angular/core';

import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { AddonModQuizProvider } from './quiz';
import type {
    AddonModQuizAttemptWSData,
    AddonModQuizFeedback,
    AddonModQuizPreflightData,
    AddonModQuizQuestionWSData,
    AddonModQuizQuizWSData,
} from './records';

type Options = Pick<CoreCourseDownloadOptions, 'cmId' | 'siteId' | 'readingStrategy'>;

/** Downloads attempts: to go on with, or to look back at. */
@Service()
export class AddonModQuizAttemptDownload {
    private readonly filepool = inject(CoreFilepoolProvider);
    private readonly questions = inject(CoreQuestionHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async prefetchAttempt(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        preflightData: AddonModQuizPreflightData,
        options: Options,
    ): Promise<void> {
        const { id, state } = attempt;
        if (this.quizzes.isAttemptFinished(state)) {
            await this.prefetchReview(attempt, options);

            return;
        }
        await Promise.all([
            this.quizzes.getAttemptAccessInformation(quiz.id, id, options),
            this.quizzes.getAttemptSummary(id, preflightData, options),
            // One that is overdue can only be handed in.
            state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && this.prefetchPages(quiz, attempt, preflightData, options),
        ]);
    }

    /** What the teacher says to the grades of these attempts; gives the files in it. */
    async getAttemptsFeedbackFiles(
        quiz: AddonModQuizQuizWSData,
        attempts: readonly AddonModQuizAttemptWSData[],
        options: Partial<Options>,
    ): Promise<CoreWSExternalFile[]> {
        const finished = attempts.filter(({ state }) => this.quizzes.isAttemptFinished(state));
        const grades = finished.flatMap(({ sumgrades }) => this.quizzes.rescaleGrade(sumgrades, quiz) ?? []);
        const feedbacks = await Promise.all(
            [...new Set(grades)].map((grade) => this.quizzes.getFeedbackForGrade(quiz.id, grade, options)),
        );

        return feedbacks.flatMap((feedback) => this.getFiles(feedback));
    }

    private getFiles({ feedbackinlinefiles, feedbacktext }: AddonModQuizFeedback): CoreWSExternalFile[] {
        // Old sites do not list them.
        return feedbackinlinefiles ?? this.filepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(feedbacktext);
    }

    private async prefetchPages(
        quiz: AddonModQuizQuizWSData,
        { currentpage, id, layout, uniqueid }: AddonModQuizAttemptWSData,
        preflightData: AddonModQuizPreflightData,
        options: Options,
    ): Promise<void> {
        const pages = this.quizzes.getPagesFromLayout(layout);
        const open = this.quizzes.isNavigationSequential(quiz) ? pages.filter((page) => page >= currentpage) : pages;
        await Promise.all(
            open.map(async (page) => {
                const { questions } = await this.quizzes.getAttemptData(id, page, preflightData, options);
                await this.prefetchFiles(questions, uniqueid, options);
            }),
        );
    }

    private async prefetchReview({ id, layout, uniqueid }: AddonModQuizAttemptWSData, options: Options): Promise<void> {
        // Not every attempt may be looked at.
        const read = (page: number) => this.utils.ignoreErrors(this.quizzes.getAttemptReview(id, { ...options, page }));
        const [all] = await Promise.all([read(-1), ...this.quizzes.getPagesFromLayout(layout).map(read)]);
        await this.prefetchFiles(all?.questions ?? [], uniqueid, options);
    }

    private async prefetchFiles(
        questions: readonly AddonModQuizQuestionWSData[],
        usageId: number,
        { cmId, siteId }: Options,
    ): Promise<void> {
        await Promise.all(
            questions.map((question) =>
                this.questions.prefetchQuestionFiles(question, AddonModQuizProvider.COMPONENT, cmId, siteId, usageId),
            ),
        );
    }
}
