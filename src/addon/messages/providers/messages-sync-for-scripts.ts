import { inject, Service } from '@angular/core';

import { AddonMessagesSyncProvider } from './messages-sync';

/** What scripts of sites find in `AddonMessagesSyncProvider` besides its own operations. */
@Service()
export class AddonMessagesSyncProviderForScripts {
    private readonly service = inject(AddonMessagesSyncProvider);

    /** Sends all that waits, in one account or in every one that is logged in. */
    syncAllDiscussions(siteId?: string): Promise<void> {
        return this.service.syncOnSites('all discussions', (id) => this.service.syncWaiting(id), [], siteId);
    }
}
