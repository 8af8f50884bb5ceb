import { inject, Service } from '@angular/core';

import { CoreRatingOfflineProvider, type CoreRatingOfflineRecord } from './rating-offline';
import type { CoreRatingItemSet } from './records';

/** What scripts of sites find in `CoreRatingOfflineProvider` in another form than the app. */
@Service()
export class CoreRatingOfflineProviderForScripts {
    private readonly offline = inject(CoreRatingOfflineProvider);

    addRating(
        component: string,
        ratingarea: string,
        contextlevel: string,
        instanceid: number,
        itemid: number,
        itemsetid: number,
        courseid: number,
        scaleid: number,
        rating: number,
        rateduserid: number,
        aggregation: number,
        siteId?: string,
    ): Promise<void> {
        const item = { component, ratingarea, contextlevel, instanceid, itemid, itemsetid, courseid };

        return this.offline.addRating({ ...item, scaleid, rating, rateduserid, aggregation }, siteId);
    }

    /** Fails when none waits. */
    getRating(
        contextLevel: string,
        instanceId: number,
        component: string,
        ratingArea: string,
        itemId: number,
        siteId?: string,
    ): Promise<CoreRatingOfflineRecord> {
        return this.offline.getRating({ contextLevel, instanceId, component, ratingArea, itemId }, siteId);
    }

    getRatings(
        component: string,
        ratingArea: string,
        contextLevel: string,
        instanceId: number,
        itemSetId: number,
        siteId?: string,
    ): Promise<CoreRatingOfflineRecord[]> {
        return this.offline.getRatings({ component, ratingArea, contextLevel, instanceId, itemSetId }, siteId);
    }

    deleteRating(
        component: string,
        ratingArea: string,
        contextLevel: string,
        instanceId: number,
        itemId: number,
        siteId?: string,
    ): Promise<void> {
        return this.offline.deleteRating({ component, ratingArea, contextLevel, instanceId, itemId }, siteId);
    }

    getItemSets(
        component: string,
        ratingArea: string,
        contextLevel?: string,
        instanceId?: number,
        itemSetId?: number,
        siteId?: string,
    ): Promise<CoreRatingItemSet[]> {
        return this.offline.getItemSets({ component, ratingArea, contextLevel, instanceId, itemSetId }, siteId);
    }

    hasRatings(
        component: string,
        ratingArea: string,
        contextLevel?: string,
        instanceId?: number,
        itemSetId?: number,
        siteId?: string,
    ): Promise<boolean> {
        return this.offline.hasRatings({ component, ratingArea, contextLevel, instanceId, itemSetId }, siteId);
    }
}
