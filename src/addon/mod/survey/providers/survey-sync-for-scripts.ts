import { inject, Service } from '@angular/core';

import type { CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModSurveySyncProvider } from './survey-sync';

/** What scripts of sites find in `AddonModSurveySyncProvider` besides its own operations. */
@Service()
export class AddonModSurveySyncProviderForScripts {
    private readonly sync = inject(AddonModSurveySyncProvider);

    async syncSurveyIfNeeded(surveyId: number, userId: number, siteId?: string): Promise<CoreSyncResult | undefined> {
        const isNeeded = await this.sync.isSyncNeeded(this.sync.getSyncId(surveyId, userId), siteId);

        return isNeeded ? this.sync.syncSurvey(surveyId, userId, siteId) : undefined;
    }
}
