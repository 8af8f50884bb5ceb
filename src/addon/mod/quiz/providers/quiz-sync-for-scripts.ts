import { inject, Service } from '@angular/core';

import { AddonModQuizSyncProvider, type AddonModQuizSyncResult } from './quiz-sync';
import type { AddonModQuizQuizWSData } from './records';

/** What scripts of sites find in `AddonModQuizSyncProvider` besides its own operations. */
@Service()
export class AddonModQuizSyncProviderForScripts {
    private readonly service = inject(AddonModQuizSyncProvider);

    syncAllQuizzes(siteId?: string): Promise<void> {
        return this.service.syncAll(siteId);
    }

    async syncQuizIfNeeded(
        quiz: AddonModQuizQuizWSData,
        askPreflight?: boolean,
        siteId?: string,
    ): Promise<AddonModQuizSyncResult | undefined> {
        return (await this.service.isSyncNeeded(quiz.id, siteId)) ? this.service.syncQuiz(quiz, askPreflight, siteId) : undefined;
    }
}
