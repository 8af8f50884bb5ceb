import { inject, Service } from '@angular/core';

import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { promiseWorks } from '@providers/utils/promises';
import { CoreConstants } from '@singletons/constants';

import { AddonModQuizProvider } from './quiz';

/** Knows whether a quiz counts as downloaded: only if there is an attempt to go on with on the train. */
@Service()
export class AddonModQuizDownloadStatus {
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly quizzes = inject(AddonModQuizProvider);

    async isDownloaded(cmId: number, siteId: string): Promise<boolean> {
        const status = await this.packages.getPackageStatus(siteId, AddonModQuizProvider.COMPONENT, cmId);

        return status === CoreConstants.DOWNLOADED;
    }

    /** Corrects the status of a quiz that was downloaded before. */
    async setStatusAfterPrefetch(
        quizId: number,
        options: CoreActivityWSOptions & { cmId: number; siteId: string },
    ): Promise<void> {
        const { cmId, siteId } = options;
        const { COMPONENT } = AddonModQuizProvider;
        const attempts = await this.quizzes.getUserAttempts(quizId, options);
        const open = this.quizzes.getOpenAttempt(attempts);
        // One whose password nobody could be asked for was left out.
        const stored = { cmId, siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const isThere = !!open && (await promiseWorks(this.quizzes.getAttemptSummary(open.id, {}, stored)));
        const correct = isThere ? CoreConstants.DOWNLOADED : CoreConstants.NOT_DOWNLOADED;
        await this.packages.correctPackageStatus(siteId, correct, COMPONENT, cmId);
    }
}
