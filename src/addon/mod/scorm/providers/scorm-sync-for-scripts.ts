/*
 * Passes requests to synchronise on to `AddonModScormSyncProvider`, for one package, for one that
 * needs it, or for a whole site.
 */
import { inject, Service } from '@angular/core';

import type { AddonModScormRecord } from './records';
import { AddonModScormSyncProvider, type AddonModScormSyncResult } from './scorm-sync';

/** What scripts of sites find in `AddonModScormSyncProvider` besides its own operations. */
@Service()
export class AddonModScormSyncProviderForScripts {
    private readonly sync = inject(AddonModScormSyncProvider);

    syncScorm({ id }: AddonModScormRecord, siteId?: string): Promise<AddonModScormSyncResult> {
        return this.sync.syncActivity(id, siteId);
    }

    /**
     * Undefined means that no sync was needed and none was started; a sync that fails rejects
     * instead.
     */
    async syncScormIfNeeded(scorm: AddonModScormRecord, siteId?: string): Promise<AddonModScormSyncResult | undefined> {
        return (await this.sync.isSyncNeeded(scorm.id, siteId)) ? this.syncScorm(scorm, siteId) : undefined;
    }

    syncAllScorms(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }
}
