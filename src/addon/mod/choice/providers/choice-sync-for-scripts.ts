import { inject, Service } from '@angular/core';

import type { CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModChoiceSyncProvider } from './choice-sync';

/** What scripts of sites find in `AddonModChoiceSyncProvider` besides its own operations. */
@Service()
export class AddonModChoiceSyncProviderForScripts {
    private readonly sync = inject(AddonModChoiceSyncProvider);

    async syncChoiceIfNeeded(choiceId: number, userId: number, siteId?: string): Promise<CoreSyncResult | undefined> {
        const isNeeded = await this.sync.isSyncNeeded(this.sync.getSyncId(choiceId, userId), siteId);

        return isNeeded ? this.sync.syncChoice(choiceId, userId, siteId) : undefined;
    }

    syncAllChoices(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }
}
