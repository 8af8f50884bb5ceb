import { inject, Service } from '@angular/core';

import { CoreFilepoolProvider } from '@providers/filepool';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreConstants } from '@singletons/constants';

import { AddonModQuizProvider } from './quiz';

/** Knows whether a quiz counts as downloaded: only if there is an attempt to go on with on the train. */
@Service()
export class AddonModQuizDownloadStatus {
    private readonly filepool = inject(CoreFilepoolProvider);
    private readonly quizzes = inject(AddonModQuizProvider);

    /** Corrects the status of a quiz that was downloaded before. */
    async setStatusAfterPrefetch(
        quizId: number,
        options: CoreActivityWSOptions & { cmId: number; siteId: string },
    ): Promise<void> {
        const { cmId, siteId } = options;
        const { COMPONENT } = AddonModQuizProvider;
        const [attempts, status] = await Promise.all([
            this.quizzes.getUserAttempts(quizId, options),
            this.filepool.getPackageStatus(siteId, COMPONENT, cmId),
        ]);
        if (status !== CoreConstants.NOT_DOWNLOADED) {
            const last = attempts.at(-1);
            const isOpen = !!last && !this.quizzes.isAttemptFinished(last.state);
            const correct = isOpen ? CoreConstants.DOWNLOADED : CoreConstants.NOT_DOWNLOADED;
            await this.filepool.storePackageStatus(siteId, correct, COMPONENT, cmId);
        }
    }
}
