import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from './sites';
import { type CoreSyncRecord, SYNC_TABLE } from './sync/tables';

/** What scripts of sites find in `CoreSyncProvider` besides its own operations. */
@Service()
export class CoreSyncProviderForScripts {
    private readonly sites = inject(CoreSitesProvider);

    /** Replaces the item's whole record: what is not given is lost. */
    async insertOrUpdateSyncRecord(
        component: string,
        id: string | number,
        data: Partial<CoreSyncRecord>,
        siteId?: string,
    ): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.insertRecord(SYNC_TABLE, Object.assign(data, { component, id: String(id) }));
    }
}
