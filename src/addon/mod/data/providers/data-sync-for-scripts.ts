/*
 * Passes calls with positional arguments on to the sync providers of databases and of ratings, and
 * merges the rating results into a single one.
 */
import { inject, Service } from '@angular/core';

import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import { combineResults, type CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModDataSyncProvider } from './data-sync';

/** What scripts of sites call the operations of `AddonModDataSyncProvider`. */
@Service()
export class AddonModDataSyncProviderForScripts {
    private readonly ratings = inject(CoreRatingSyncProvider);
    private readonly sync = inject(AddonModDataSyncProvider);

    syncAllDatabases(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }

    syncDatabase(dataId: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(dataId, siteId);
    }

    /** What waits is always due. */
    syncDatabaseIfNeeded(dataId: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(dataId, siteId);
    }

    /**
     * `_force` has no effect here. The ratings are narrowed to entries of databases by `RATED`,
     * and further to one module by `cmId`, which is undefined if the caller leaves it out.
     */
    async syncRatings(cmId?: number, _force?: boolean, siteId?: string): Promise<CoreSyncResult> {
        return combineResults(await this.ratings.syncRatings({ ...AddonModDataSyncProvider.RATED, instanceId: cmId }, siteId));
    }
}
