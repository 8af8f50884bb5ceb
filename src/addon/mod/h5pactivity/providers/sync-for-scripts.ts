import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import type { CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModH5PActivitySyncProvider } from './sync';

/** What scripts of sites find in `AddonModH5PActivitySyncProvider` besides its own operations. They name an activity by its context. */
@Service()
export class AddonModH5PActivitySyncProviderForScripts {
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModH5PActivitySyncProvider);

    syncAllActivities(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }

    syncActivity(contextId: number, siteId = this.sites.getCurrentSiteId()): Promise<CoreSyncResult> {
        return this.sync.outbox.sync(contextId, siteId);
    }

    syncActivityIfNeeded(contextId: number, siteId?: string): Promise<CoreSyncResult | undefined> {
        return this.sync.outbox.syncIfNeeded(contextId, siteId);
    }
}
