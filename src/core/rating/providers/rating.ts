import { inject, Service } from '@angular/core';

import { CoreUserProvider } from '@core/user/providers/user';
import { CoreEventsProvider } from '@providers/events';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { inParts } from '@providers/utils/promises';

import { CoreGivenRating, CoreRatingOfflineProvider } from './rating-offline';
import { CoreRatingSync } from './rating-sync';
import type { CoreRatingAnswer, CoreRatingInfo, CoreRatingItem, CoreRatingItemRating } from './records';

export interface CoreRatingReadOptions {
    courseId?: number;
    siteId?: string;
    readingStrategy?: CoreSitesReadingStrategy;
}

const ADD_RATING = 'core_rating_add_rating';

/** The item that a stored rating is about. */
export const itemOf = (row: CoreGivenRating): CoreRatingItem => ({
    contextLevel: row.contextlevel,
    instanceId: row.instanceid,
    component: row.component,
    ratingArea: row.ratingarea,
    itemId: row.itemid,
});

/** Rates what people made in activities, and tells how others rated it. */
@Service()
export class CoreRatingProvider {
    // As the site numbers them.
    static readonly AGGREGATE_AVERAGE = 1;
    static readonly AGGREGATE_COUNT = 2;
    static readonly AGGREGATE_MAXIMUM = 3;
    static readonly AGGREGATE_MINIMUM = 4;
    static readonly AGGREGATE_SUM = 5;
    /** Takes a rating back. */
    static readonly UNSET_RATING = -999;

    static readonly AGGREGATE_CHANGED_EVENT = 'core_rating_aggregate_changed';
    static readonly RATING_SAVED_EVENT = 'core_rating_rating_saved';

    private readonly events = inject(CoreEventsProvider);
    private readonly offline = inject(CoreRatingOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly users = inject(CoreUserProvider);

    isRatingDisabledInSite(site = this.sites.getCurrentSite()): boolean {
        return site?.isFeatureDisabled('NoDelegate_CoreRating') ?? false;
    }

    isAddRatingWSAvailable(site = this.sites.getCurrentSite()): boolean {
        return site?.wsAvailable(ADD_RATING) ?? false;
    }

    /**
     * Gives what the site says, or null if the rating waits to be sent. Fails if the site refuses it. What the site said is not known if the
     * rating turned out to be there.
     */
    async addRating(
        rating: CoreGivenRating,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreRatingAnswer | undefined | null> {
        const earlier = await this.offline.getRating(itemOf(rating), siteId).catch(() => undefined);
        // What the user has seen since then is what waits here.
        const { shown = null } = earlier ?? rating;
        const submission = await CoreRatingSync.instance.outbox.submit({ ...rating, shown }, siteId);
        if (submission.sent) {
            return submission.answer;
        }
        this.events.trigger(
            CoreRatingProvider.RATING_SAVED_EVENT,
            { ...itemOf(rating), itemSetId: rating.itemsetid, siteId },
            siteId,
        );

        return null;
    }

    async addRatingOnline(rating: CoreGivenRating, siteId = this.sites.getCurrentSiteId()): Promise<CoreRatingAnswer> {
        const site = await this.sites.getSite(siteId);
        const { component, contextlevel, instanceid, ratingarea, itemid, scaleid, rateduserid, aggregation } = rating;
        const answer = await site.write<CoreRatingAnswer>(ADD_RATING, {
            contextlevel,
            instanceid,
            component,
            ratingarea,
            itemid,
            scaleid,
            rating: rating.rating,
            rateduserid,
            aggregation,
        });
        const item = itemOf(rating);
        await this.invalidateRatingItems(item, scaleid, undefined, siteId);
        this.events.trigger(CoreRatingProvider.AGGREGATE_CHANGED_EVENT, { ...item, ...answer, siteId }, siteId);

        return answer;
    }

    /** Who rated an item, and how. */
    async getItemRatings(
        item: CoreRatingItem,
        scaleId: number,
        sort = 'timemodified',
        { courseId, siteId, readingStrategy }: CoreRatingReadOptions = {},
    ): Promise<CoreRatingItemRating[]> {
        const site = await this.sites.getSite(siteId);
        const { ratings } = await site.read<{ ratings: CoreRatingItemRating[] }>(
            'core_rating_get_item_ratings',
            {
                contextlevel: item.contextLevel,
                instanceid: item.instanceId,
                component: item.component,
                ratingarea: item.ratingArea,
                itemid: item.itemId,
                scaleid: scaleId,
                sort,
            },
            {
                cacheKey: this.getItemRatingsKey(item, scaleId, sort),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                shape: { ratings: [{ userid: 0 }] },
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );

        const people = await this.users.getNamesAndPictures(
            ratings.map(({ userid }) => userid),
            courseId,
            site.getId(),
        );

        // Pictures that come along are for other sizes, and not kept on the device.
        return ratings.map((rating) => ({ ...rating, userpictureurl: people.get(rating.userid)?.profileimageurl ?? null }));
    }

    async invalidateRatingItems(item: CoreRatingItem, scaleId: number, sort = 'timemodified', siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getItemRatingsKey(item, scaleId, sort));
    }

    /** Joins what several answers say of ratings. Of two that speak of the same, the later one holds. */
    mergeRatingInfos(infos: readonly (CoreRatingInfo | null | undefined)[]): CoreRatingInfo | null {
        const known = infos.filter((info) => !!info);
        const join = <T>(entries: T[], getId: (entry: T) => number) =>
            [...new Map(entries.map((entry) => [Number(getId(entry)), entry])).values()].sort((a, b) => getId(a) - getId(b));

        return known.length
            ? {
                  ...known[0],
                  scales: join(
                      known.flatMap(({ scales }) => scales ?? []),
                      ({ id }) => id,
                  ),
                  ratings: join(
                      known.flatMap(({ ratings }) => ratings ?? []),
                      ({ itemid }) => itemid,
                  ),
              }
            : null;
    }

    /** Downloads who rated the items of an answer. */
    async prefetchRatings(
        { contextLevel, instanceId }: Pick<CoreRatingItem, 'contextLevel' | 'instanceId'>,
        scaleId: number,
        info: CoreRatingInfo | undefined,
        courseId: number,
        siteId?: string,
    ): Promise<void> {
        const { component = '', ratingarea: ratingArea = '', canviewall, ratings = [] } = info ?? {};
        // Nobody else is shown them.
        const shown = canviewall ? ratings.filter(({ count }) => count > 0) : [];
        const given = await inParts(shown, ({ itemid: itemId }) => {
            const item = { contextLevel, instanceId, component, ratingArea, itemId };
            const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;

            return this.getItemRatings(item, scaleId, undefined, { courseId, siteId, readingStrategy });
        });
        const people = given.flat().map(({ userid }) => userid);
        await this.users.prefetchProfiles(people, courseId, siteId);
    }

    private getItemRatingsKey(item: CoreRatingItem, scaleId: number, sort: string): string {
        const { contextLevel, instanceId, component, ratingArea, itemId } = item;

        return `CoreRating:${[contextLevel, instanceId, component, ratingArea, itemId, scaleId, sort].join(':')}`;
    }
}
