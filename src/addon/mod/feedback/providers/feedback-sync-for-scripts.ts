/*
 * Hands each call on to the sync provider or its outbox and returns the promise as is, so failures
 * reach the caller.
 */
import { inject, Service } from '@angular/core';

import type { CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModFeedbackSyncProvider } from './feedback-sync';

/** What scripts of sites find in `AddonModFeedbackSyncProvider` besides its own operations. */
@Service()
export class AddonModFeedbackSyncProviderForScripts {
    private readonly service = inject(AddonModFeedbackSyncProvider);

    syncAllFeedbacks(siteId?: string): Promise<void> {
        return this.service.syncAll(siteId);
    }

    /**
     * The outbox can be asked by feedback ID because its `getItemId` gives the `feedbackid` of a
     * page.
     */
    syncFeedbackIfNeeded(feedbackId: number, siteId?: string): Promise<CoreSyncResult | undefined> {
        return this.service.outbox.syncIfNeeded(feedbackId, siteId);
    }
}
