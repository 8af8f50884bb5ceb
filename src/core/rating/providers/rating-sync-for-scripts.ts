import { inject, Service } from '@angular/core';

import { CoreRatingOfflineProvider } from './rating-offline';
import { CoreRatingSyncProvider } from './rating-sync';
import type { CoreRatingItemSet } from './records';

/** What came of the ratings of some items. */
interface RatingSyncResult {
    /** The items whose ratings the site has taken or refused. */
    updated: number[];
    warnings: string[];
}

/** What scripts of sites find in `CoreRatingSyncProvider` in another form than the app. */
@Service()
export class CoreRatingSyncProviderForScripts {
    private readonly offline = inject(CoreRatingOfflineProvider);
    private readonly sync = inject(CoreRatingSyncProvider);

    async syncRatings(
        component: string,
        ratingArea: string,
        contextLevel?: string,
        instanceId?: number,
        itemSetId?: number,
        _force?: boolean,
        siteId?: string,
    ): Promise<(RatingSyncResult & { itemSet: CoreRatingItemSet })[]> {
        const filter = { component, ratingArea, contextLevel, instanceId, itemSetId };
        const itemSets = await this.offline.getItemSets(filter, siteId);

        return Promise.all(itemSets.map(async (itemSet) => ({ itemSet, ...(await this.syncSet(itemSet, siteId)) })));
    }

    /** Gives nothing when no rating waits. */
    async syncItemSet(
        component: string,
        ratingArea: string,
        contextLevel: string,
        instanceId: number,
        itemSetId: number,
        siteId?: string,
    ): Promise<RatingSyncResult | undefined> {
        const itemSet = { component, ratingArea, contextLevel, instanceId, itemSetId };

        return (await this.offline.hasRatings(itemSet, siteId)) ? this.syncSet(itemSet, siteId) : undefined;
    }

    /** What waits is always due. */
    syncItemSetIfNeeded(
        ...itemSet: Parameters<CoreRatingSyncProviderForScripts['syncItemSet']>
    ): Promise<RatingSyncResult | undefined> {
        return this.syncItemSet(...itemSet);
    }

    getItemSetSyncId(component: string, ratingArea: string, contextLevel: string, instanceId: number, itemSetId: number): string {
        return this.sync.getItemSetSyncId({ component, ratingArea, contextLevel, instanceId, itemSetId });
    }

    private async syncSet(itemSet: Omit<CoreRatingItemSet, 'courseId'>, siteId?: string): Promise<RatingSyncResult> {
        const getItems = async () => (await this.offline.getRatings(itemSet, siteId)).map(({ itemid }) => itemid);
        const items = await getItems();
        const { warnings } = await this.sync.outbox.sync(this.sync.getItemSetSyncId(itemSet), siteId);
        const left = await getItems();

        return { updated: items.filter((id) => !left.includes(id)), warnings };
    }
}
