import { inject, Service } from '@angular/core';

import { CoreUserSyncProvider } from './sync';

/** What scripts of sites find in `CoreUserSyncProvider` besides its own operations. */
@Service()
export class CoreUserSyncProviderForScripts {
    private readonly service = inject(CoreUserSyncProvider);

    async syncPreferences(siteId?: string): Promise<void> {
        await this.service.syncOnSites('all user preferences', (id) => this.service.syncPreferencesFunc(id), [], siteId);
    }
}
