import { inject, Service } from '@angular/core';

import type { CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModWorkshopSyncProvider } from './workshop-sync';

/** What scripts of sites call the operations of `AddonModWorkshopSyncProvider`. */
@Service()
export class AddonModWorkshopSyncProviderForScripts {
    private readonly sync = inject(AddonModWorkshopSyncProvider);

    syncAllWorkshops(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }

    syncWorkshop(workshopId: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(workshopId, siteId);
    }

    /** What waits is always due. */
    syncWorkshopIfNeeded(workshopId: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(workshopId, siteId);
    }
}
