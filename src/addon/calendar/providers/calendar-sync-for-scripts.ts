import { inject, Service } from '@angular/core';

import type { CoreSyncResult } from '@providers/sync/base-sync';

import { AddonCalendarSyncProvider } from './calendar-sync';

/** What scripts of sites find in `AddonCalendarSyncProvider` besides its own operations. */
@Service()
export class AddonCalendarSyncProviderForScripts {
    private readonly sync = inject(AddonCalendarSyncProvider);

    async syncEventsIfNeeded(siteId?: string): Promise<CoreSyncResult | undefined> {
        const isNeeded = await this.sync.isSyncNeeded(AddonCalendarSyncProvider.SYNC_ID, siteId);

        return isNeeded ? this.sync.syncEvents(siteId) : undefined;
    }

    syncAllEvents(siteId?: string): Promise<void> {
        return this.sync.syncOnSites('all calendar events', (id) => this.sync.syncWaiting(id), [], siteId);
    }
}
