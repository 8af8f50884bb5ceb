import { inject, Service } from '@angular/core';

import type { CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModSurveySyncProvider } from './survey-sync';

type SurveySyncResult = CoreSyncResult & { answersSent: boolean };

/** What scripts of sites find in `AddonModSurveySyncProvider` besides its own operations. */
@Service()
export class AddonModSurveySyncProviderForScripts {
    private readonly sync = inject(AddonModSurveySyncProvider);

    async syncSurvey(surveyId: number, userId?: number, siteId?: string): Promise<SurveySyncResult> {
        const result = await this.sync.syncSurvey(surveyId, userId, siteId);

        return { ...result, answersSent: result.updated };
    }

    async syncSurveyIfNeeded(surveyId: number, userId: number, siteId?: string): Promise<SurveySyncResult | undefined> {
        const isNeeded = await this.sync.isSyncNeeded(this.sync.getSyncId(surveyId, userId), siteId);

        return isNeeded ? this.syncSurvey(surveyId, userId, siteId) : undefined;
    }

    syncAllSurveys(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }
}
