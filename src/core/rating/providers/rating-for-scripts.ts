import { inject, Service } from '@angular/core';

import { CoreSitesReadingStrategy } from '@providers/sites';

import { CoreRatingProvider } from './rating';
import type { CoreRatingAnswer, CoreRatingInfo, CoreRatingItemRating } from './records';

/** What scripts of sites find in `CoreRatingProvider` in another form than the app. */
@Service()
export class CoreRatingProviderForScripts {
    private readonly ratings = inject(CoreRatingProvider);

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
    ): Promise<CoreRatingAnswer | undefined | null> {
        const item = { component, ratingarea, contextlevel, instanceid, itemid, itemsetid, courseid };

        return this.ratings.addRating({ ...item, scaleid, rating, rateduserid, aggregation }, siteId);
    }

    addRatingOnline(
        component: string,
        ratingarea: string,
        contextlevel: string,
        instanceid: number,
        itemid: number,
        scaleid: number,
        rating: number,
        rateduserid: number,
        aggregation: number,
        siteId?: string,
    ): Promise<CoreRatingAnswer> {
        const item = { component, ratingarea, contextlevel, instanceid, itemid, itemsetid: 0, courseid: 0 };

        return this.ratings.addRatingOnline({ ...item, scaleid, rating, rateduserid, aggregation }, siteId);
    }

    getItemRatings(
        contextLevel: string,
        instanceId: number,
        component: string,
        ratingArea: string,
        itemId: number,
        scaleId: number,
        sort?: string,
        courseId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CoreRatingItemRating[]> {
        const item = { contextLevel, instanceId, component, ratingArea, itemId };
        const readingStrategy = ignoreCache ? CoreSitesReadingStrategy.OnlyNetwork : undefined;

        return this.ratings.getItemRatings(item, scaleId, sort, { courseId, siteId, readingStrategy });
    }

    invalidateRatingItems(
        contextLevel: string,
        instanceId: number,
        component: string,
        ratingArea: string,
        itemId: number,
        scaleId: number,
        sort?: string,
        siteId?: string,
    ): Promise<void> {
        const item = { contextLevel, instanceId, component, ratingArea, itemId };

        return this.ratings.invalidateRatingItems(item, scaleId, sort, siteId);
    }

    prefetchRatings(
        contextLevel: string,
        instanceId: number,
        scaleId: number,
        courseId: number,
        info?: CoreRatingInfo,
        siteId?: string,
    ): Promise<void> {
        return this.ratings.prefetchRatings({ contextLevel, instanceId }, scaleId, info, courseId, siteId);
    }
}
