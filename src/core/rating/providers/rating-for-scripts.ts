import { inject, Service } from '@angular/core';

import { CoreRatingProvider } from './rating';
import type { CoreRatingAnswer } from './records';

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
}
