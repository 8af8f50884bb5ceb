import { inject, Service } from '@angular/core';

import { unlessUnreadable } from '@core/course/downloads/lost-requests';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreFilepoolTexts } from '@providers/filepool/texts';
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
    private readonly fileTexts = inject(CoreFilepoolTexts);
    private readonly questions = inject(CoreQuestionHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async prefetchAttempt(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        preflightData: AddonModQuizPreflightData,
        options: Options,
    ): Promise<void> {
        const isFinished = this.quizzes.isAttemptFinished(attempt.state);
        const questions = isFinished
            ? await this.readReview(attempt, options)
            : await this.readOpenAttempt(quiz, attempt, preflightData, options);
        await this.prefetchFiles(questions, attempt.uniqueid, options);
    }

    /** Brings an open attempt to the state that the site has. Who wants to go on with it does not wait for its pictures. */
    async refreshOpenAttempt(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        preflightData: AddonModQuizPreflightData,
        options: Options,
    ): Promise<void> {
        const questions = await this.readOpenAttempt(quiz, attempt, preflightData, options);
        void this.utils.ignoreErrors(this.prefetchFiles(questions, attempt.uniqueid, options));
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
        return this.fileTexts.getFilesOfText(feedbacktext, feedbackinlinefiles);
    }

    /** Gives the questions that can still be answered. */
    private async readOpenAttempt(
        quiz: AddonModQuizQuizWSData,
        { currentpage, id, layout, state }: AddonModQuizAttemptWSData,
        preflightData: AddonModQuizPreflightData,
        options: Options,
    ): Promise<AddonModQuizQuestionWSData[]> {
        // One that is overdue can only be handed in.
        const pages = state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS ? this.quizzes.getPagesFromLayout(layout) : [];
        const open = this.quizzes.isNavigationSequential(quiz) ? pages.filter((page) => page >= currentpage) : pages;
        const [contents] = await Promise.all([
            Promise.all(open.map((page) => this.quizzes.getAttemptData(id, page, preflightData, options))),
            this.quizzes.getAttemptAccessInformation(quiz.id, id, options),
            this.quizzes.getAttemptSummary(id, preflightData, options),
        ]);

        return contents.flatMap(({ questions }) => questions);
    }

    private async readReview({ id, layout }: AddonModQuizAttemptWSData, options: Options): Promise<AddonModQuizQuestionWSData[]> {
        // Not every attempt may be looked at.
        const read = (page: number) => unlessUnreadable(this.quizzes.getAttemptReview(id, { ...options, page }));
        const [all] = await Promise.all([read(-1), ...this.quizzes.getPagesFromLayout(layout).map(read)]);

        return all?.questions ?? [];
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
