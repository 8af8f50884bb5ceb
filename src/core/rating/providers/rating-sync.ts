import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { askSite, CoreOutboxQuestion } from '@providers/sync/arrival';
import { CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxSending } from '@providers/sync/outbox';
import { CoreWSError } from '@providers/ws/error';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreRatingProvider, itemOf } from './rating';
import { CoreRatingFilter, CoreRatingOfflineProvider, CoreRatingOfflineRecord } from './rating-offline';
import type { CoreRatingAnswer, CoreRatingInfo, CoreRatingItemSet } from './records';

export interface CoreRatingSyncItemResult extends CoreSyncResult {
    itemSet: CoreRatingItemSet;
}

/** How an activity shows ratings. */
export interface CoreRatingPlace {
    /** The cache keys under which its answers are stored that show a rating in their `ratinginfo`. */
    getKeys(rating: CoreRatingOfflineRecord): string[];
    /** Reads one of these answers. */
    read(rating: CoreRatingOfflineRecord, options: CoreOutboxQuestion): Promise<{ ratinginfo?: CoreRatingInfo }>;
}

/** Sends the ratings that were given offline. */
@Service()
export class CoreRatingSyncProvider extends CoreSyncBaseProvider {
    static readonly COMPONENT = 'CoreRatingSyncProvider';
    static readonly SYNCED_EVENT = 'core_rating_synced';

    private readonly courses = inject(CoreCourseProvider);
    private readonly offline = inject(CoreRatingOfflineProvider);
    private readonly ratings = inject(CoreRatingProvider);
    private readonly readings = inject(CoreSharedReadings);
    private readonly users = inject(CoreUserProvider);
    private readonly places = new Map<string, CoreRatingPlace>();

    readonly outbox = this.createOutbox<CoreRatingOfflineRecord, CoreRatingAnswer | undefined>({
        getLabel: () => this.translate.instant('core.rating.ratings'),
        table: this.offline.ratings,
        getItemId: (row) => this.getItemSetSyncId(itemSetOf(row)),
        getActivityId: ({ instanceid }) => instanceid,
        send: (row, sending) => this.send(row, sending),
        // The user would hear that it was refused if the time for rating has ended since.
        hasArrived: async (row, siteId) => (await this.findRating(row, askSite(siteId))) === row.rating,
        getChange: ({ courseid }) => ({ courseId: courseid }),
        updateStored: (row, { answer, change }) =>
            this.places
                .get(row.component)
                ?.getKeys(row)
                .forEach((key) =>
                    change<{ ratinginfo?: CoreRatingInfo }>(key, ({ ratinginfo }) => {
                        const entry = ratinginfo?.ratings?.find(({ itemid }) => Number(itemid) === row.itemid);
                        if (entry) {
                            entry.rating = row.rating === CoreRatingProvider.UNSET_RATING ? null : row.rating;
                            entry.aggregatestr = answer?.aggregate ?? entry.aggregatestr;
                            entry.count = answer?.count ?? entry.count;
                        }
                    }),
                ),
        describe: async (row, siteId) => {
            const [module, text] = await Promise.all([
                this.courses.getModuleBasicInfo(row.instanceid, siteId).catch(() => undefined),
                this.describeRating(row, siteId),
            ]);

            return { name: module?.name ?? this.translate.instant('core.notavailable'), text };
        },
        event: CoreRatingSyncProvider.SYNCED_EVENT,
        getEventData: itemSetOf,
    });

    constructor() {
        super('CoreRatingSyncProvider', CoreRatingSyncProvider.COMPONENT);
    }

    registerPlace(component: string, place: CoreRatingPlace): void {
        this.places.set(component, place);
    }

    /** All ratings of a discussion look at the same answer before they go. */
    override runSync(
        id: string | number,
        label: string,
        work: () => Promise<CoreSyncResult>,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreSyncResult> {
        return super.runSync(id, label, () => this.readings.share(siteId, work), siteId);
    }

    /** Sends what waits of some ratings. */
    async syncRatings(filter: CoreRatingFilter, siteId?: string): Promise<CoreRatingSyncItemResult[]> {
        const itemSets = await this.offline.getItemSets(filter, siteId);

        return Promise.all(
            itemSets.map(async (itemSet) => ({
                itemSet,
                ...(await this.outbox.sync(this.getItemSetSyncId(itemSet), siteId)),
            })),
        );
    }

    getItemSetSyncId({
        component,
        ratingArea,
        contextLevel,
        instanceId,
        itemSetId,
    }: Omit<CoreRatingItemSet, 'courseId'>): string {
        return ['itemSet', component, ratingArea, contextLevel, instanceId, itemSetId].join('#');
    }

    /** Whom somebody rated, and how, as HTML. */
    private async describeRating(row: CoreRatingOfflineRecord, siteId: string): Promise<string> {
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        const [people, answer] = await Promise.all([
            this.users.getNamesAndPictures([row.rateduserid], row.courseid, siteId),
            this.places
                .get(row.component)
                ?.read(row, stored)
                .catch(() => undefined),
        ]);
        const scale = answer?.ratinginfo?.scales?.find(({ id }) => Number(id) === row.scaleid);
        const given =
            row.rating === CoreRatingProvider.UNSET_RATING
                ? this.translate.instant('core.rating.norating')
                : scale?.items?.find(({ value }) => Number(value) === row.rating)?.name;
        const label = people.get(row.rateduserid)?.fullname ?? this.translate.instant('core.rating.rating');
        const text = this.translate.instant('core.labelled', { label, value: given ?? row.rating });

        return `<p>${this.textUtils.escapeHTML(text)}</p>`;
    }

    private async send(
        row: CoreRatingOfflineRecord,
        { siteId, fresh, wasTaken, isAwaited }: CoreOutboxSending<CoreRatingOfflineRecord>,
    ): Promise<CoreRatingAnswer> {
        if (row.shown !== null && !wasTaken && !isAwaited) {
            const current = await this.findRating(row, fresh);
            if (current !== undefined && current !== row.shown && current !== row.rating) {
                throw CoreWSError.refused(this.translate.instant('core.course.warningmanualcompletionmodified'));
            }
        }

        return this.ratings.addRatingOnline(row, siteId);
    }

    /** How the user has rated an item on the site; nothing if that does not tell. */
    private async findRating(row: CoreRatingOfflineRecord, question: CoreOutboxQuestion): Promise<number | undefined> {
        const place = this.places.get(row.component);
        const key = JSON.stringify([place?.getKeys(row), question]);
        const answer = await (place && this.readings.read(key, () => place.read(row, question)));
        const item = answer?.ratinginfo?.ratings?.find(({ itemid }) => Number(itemid) === row.itemid);

        return item && Number(item.rating ?? CoreRatingProvider.UNSET_RATING);
    }
}

function itemSetOf(row: CoreRatingOfflineRecord): CoreRatingItemSet {
    const { itemId: _itemId, ...place } = itemOf(row);

    return { ...place, itemSetId: row.itemsetid, courseId: row.courseid };
}

export class CoreRatingSync extends makeSingleton(CoreRatingSyncProvider) {}
