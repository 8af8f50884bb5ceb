import { inject, Service } from '@angular/core';

import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import { combineResults, type CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModGlossarySyncProvider } from './glossary-sync';

/** What scripts of sites call the operations of `AddonModGlossarySyncProvider`. */
@Service()
export class AddonModGlossarySyncProviderForScripts {
    private readonly ratings = inject(CoreRatingSyncProvider);
    private readonly sync = inject(AddonModGlossarySyncProvider);

    syncAllGlossaries(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }

    syncGlossaryEntries(glossaryId: number, _userId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(glossaryId, siteId);
    }

    /** What waits is always due. */
    syncGlossaryEntriesIfNeeded(glossaryId: number, _userId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(glossaryId, siteId);
    }

    async syncRatings(cmId?: number, _force?: boolean, siteId?: string): Promise<CoreSyncResult> {
        return combineResults(
            await this.ratings.syncRatings({ ...AddonModGlossarySyncProvider.RATED, instanceId: cmId }, siteId),
        );
    }
}
