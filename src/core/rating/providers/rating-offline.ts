import { Service } from '@angular/core';

import { CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';

import type { CoreRatingItem, CoreRatingItemSet } from './records';

export type CoreRatingOfflineRecord = CoreOfflineRow<CoreRatingOfflineProvider['ratings']>;

/** A rating as it is given. */
export type CoreGivenRating = Omit<CoreRatingOfflineRecord, 'shown'> & Partial<Pick<CoreRatingOfflineRecord, 'shown'>>;

/** Some of the ratings that wait. Instances count only together with the level of their context. */
export interface CoreRatingFilter extends Pick<CoreRatingItem, 'component' | 'ratingArea'> {
    contextLevel?: string | null;
    instanceId?: number | null;
    itemSetId?: number | null;
}

/** Keeps ratings until the site has them: one for each item. */
@Service()
export class CoreRatingOfflineProvider {
    readonly ratings = new CoreOfflineTable(
        'core_rating_ratings',
        {
            component: text,
            ratingarea: text,
            contextlevel: text,
            instanceid: integer,
            itemid: integer,
            itemsetid: integer,
            courseid: integer,
            scaleid: integer,
            rating: integer,
            /** Who made the item. */
            rateduserid: integer,
            aggregation: integer,
            /** The rating that the site had, as the user saw it. Nothing where that is not known. */
            shown: json<number | null>(),
        },
        ['component', 'ratingarea', 'contextlevel', 'instanceid', 'itemid'],
        { name: 'CoreRatingOfflineProvider', version: 1 },
    );

    addRating(rating: CoreGivenRating, siteId?: string): Promise<void> {
        return this.ratings.put({ shown: null, ...rating }, siteId);
    }

    /** Fails when none waits. */
    getRating(item: CoreRatingItem, siteId?: string): Promise<CoreRatingOfflineRecord> {
        return this.ratings.get(this.getKey(item), siteId);
    }

    getRatings(filter: CoreRatingFilter, siteId?: string): Promise<CoreRatingOfflineRecord[]> {
        return this.ratings.getAll(this.getConditions(filter), siteId);
    }

    deleteRating(item: CoreRatingItem, siteId?: string): Promise<void> {
        return this.ratings.delete(this.getKey(item), siteId);
    }

    async getItemSets(filter: CoreRatingFilter, siteId?: string): Promise<CoreRatingItemSet[]> {
        const rows = await this.getRatings(filter, siteId);
        const sets = rows.map(({ contextlevel, instanceid, itemsetid, courseid }) => ({
            component: filter.component,
            ratingArea: filter.ratingArea,
            contextLevel: contextlevel,
            instanceId: instanceid,
            itemSetId: itemsetid,
            courseId: courseid,
        }));

        return [...new Map(sets.map((set) => [Object.values(set).join(), set])).values()];
    }

    hasRatings(filter: CoreRatingFilter, siteId?: string): Promise<boolean> {
        return this.ratings.has(this.getConditions(filter), siteId);
    }

    private getKey({
        component,
        ratingArea,
        contextLevel,
        instanceId,
        itemId,
    }: CoreRatingItem): Partial<CoreRatingOfflineRecord> {
        return {
            component,
            ratingarea: ratingArea,
            contextlevel: contextLevel,
            instanceid: Number(instanceId),
            itemid: Number(itemId),
        };
    }

    private getConditions({ component, ratingArea, contextLevel, instanceId, itemSetId }: CoreRatingFilter) {
        const conditions: Partial<CoreRatingOfflineRecord> = { component, ratingarea: ratingArea };
        if (contextLevel && instanceId) {
            Object.assign(conditions, { contextlevel: contextLevel, instanceid: Number(instanceId) });
        }
        if (itemSetId !== undefined && itemSetId !== null) {
            conditions.itemsetid = Number(itemSetId);
        }

        return conditions;
    }
}
