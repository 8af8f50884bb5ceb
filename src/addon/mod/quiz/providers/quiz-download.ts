import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/course/downloads/activity-download';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';

import { AddonModQuizProvider } from './quiz';
import type { AddonModQuizQuizWSData } from './records';

/** Downloads quizzes to read: what the user's attempts came to. Attempts themselves need the site. */
@Service()
export class AddonModQuizPrefetchHandler extends CoreCourseActivityDownload<AddonModQuizQuizWSData> {
    override readonly updatesNames = /^configuration$|^.*files$|^grades$|^gradeitems$|^questions$|^attempts$/;

    private readonly questions = inject(CoreQuestionHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);

    constructor() {
        super(inject(AddonModQuizProvider).records);
    }

    protected async downloadAnswers({ id }: AddonModQuizQuizWSData, options: CoreCourseDownloadOptions): Promise<void> {
        const [attempts] = await Promise.all([
            this.quizzes.getUserAttempts(id, options),
            this.quizzes.getQuizAccessInformation(id, options),
            this.quizzes.getAttemptAccessInformation(id, 0, options),
            this.quizzes.getQuizRequiredQtypes(id, options),
            this.quizzes.getUserBestGrade(id, options),
        ]);
        const finished = attempts.filter(({ state }) => this.quizzes.isAttemptFinished(state));
        await Promise.all(
            finished.map(async ({ id: attemptId, uniqueid }) => {
                // The site may show it later, or never.
                const review = await this.quizzes.getAttemptReview(attemptId, options).catch(() => undefined);
                await Promise.all(
                    (review?.questions ?? []).map((question) =>
                        this.questions.prefetchQuestionFiles(
                            question,
                            AddonModQuizProvider.COMPONENT,
                            options.cmId,
                            options.siteId,
                            uniqueid,
                        ),
                    ),
                );
            }),
        );
    }
}
