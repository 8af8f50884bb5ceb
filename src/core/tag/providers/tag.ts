import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSError } from '@providers/ws';

export interface CoreTagCollection {
    id: number;
    /** May be empty. */
    name: string;
    isdefault: boolean;
}

export interface CoreTagCloudTag {
    name: string;
    /** Says how large the tag is shown. */
    size: number;
    /** Address of the tag's page, encoded. */
    viewurl: string;
}

export interface CoreTagCloud {
    tags: CoreTagCloudTag[];
    totalcount: number;
}

/** What carries a tag, of one kind. */
export interface CoreTagIndex {
    /** Id of the kind. */
    ta: number;
    component: string;
    itemtype: string;
    /** One page of it as the site rendered it. */
    content: string;
    nextpageurl?: string;
}

/** A tag as it comes with the things that carry it. */
export interface CoreTagItem {
    id: number;
    taginstanceid: number;
    flag: number;
    isstandard: boolean;
    rawname: string;
    name: string;
    tagcollid: number;
    taginstancecontextid: number;
}

/** Reads the tags of a site, and what carries them. */
@Service()
export class CoreTagProvider {
    static readonly SEARCH_LIMIT = 150;
    private static readonly ROOT_CACHE_KEY = 'bvTag:';

    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);

    areTagsAvailableInSite(site = this.sites.getCurrentSite()): boolean {
        return (
            !!site &&
            site.wsAvailable('core_tag_get_tagindex_per_area') &&
            site.wsAvailable('core_tag_get_tag_cloud') &&
            site.wsAvailable('core_tag_get_tag_collections') &&
            !site.isFeatureDisabled('NoDelegate_CoreTag')
        );
    }

    async areTagsAvailable(siteId?: string): Promise<boolean> {
        return this.areTagsAvailableInSite(await this.sites.getSite(siteId));
    }

    async getTagCollections(siteId?: string): Promise<CoreTagCollection[]> {
        const site = await this.sites.getSite(siteId);
        const { collections } = await site.read<{ collections?: CoreTagCollection[] }>(
            'core_tag_get_tag_collections',
            {},
            {
                cacheKey: this.getTagCollectionsKey(),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
            },
        );
        if (!collections) {
            throw new CoreError();
        }

        return collections;
    }

    async getTagCloud(
        collectionId = 0,
        isStandard = false,
        sort = 'name',
        search = '',
        fromContextId = 0,
        contextId = 0,
        recursive = true,
        limit?: number,
        siteId?: string,
    ): Promise<CoreTagCloud> {
        const site = await this.sites.getSite(siteId);

        return site.read<CoreTagCloud>(
            'core_tag_get_tag_cloud',
            {
                tagcollid: collectionId,
                isstandard: isStandard,
                limit: limit || CoreTagProvider.SEARCH_LIMIT,
                sort,
                search,
                fromctx: fromContextId,
                ctx: contextId,
                rec: recursive,
            },
            {
                cacheKey: this.getTagCloudKey(collectionId, isStandard, sort, search, fromContextId, contextId, recursive),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                getFromCache: search === '',
            },
        );
    }

    /** @param page From 0. */
    async getTagIndexPerArea(
        id: number,
        name = '',
        collectionId = 0,
        areaId = 0,
        fromContextId = 0,
        contextId = 0,
        recursive = true,
        page = 0,
        siteId?: string,
    ): Promise<CoreTagIndex[]> {
        const site = await this.sites.getSite(siteId);
        const tagindex = {
            id,
            tag: name,
            tc: collectionId,
            ta: areaId,
            excl: true,
            from: fromContextId,
            ctx: contextId,
            rec: recursive,
            page,
        };
        let areas: CoreTagIndex[] | undefined;
        try {
            areas = await site.read<CoreTagIndex[] | undefined>(
                'core_tag_get_tagindex_per_area',
                { tagindex },
                {
                    cacheKey: this.getTagIndexKey(id, name, collectionId, areaId, fromContextId, contextId, recursive),
                    updateFrequency: CoreSite.FREQUENCY_OFTEN,
                },
            );
        } catch (error) {
            if (error instanceof CoreWSError && error.errorcode === 'notagsfound') {
                error.message = this.translate.instant('core.tag.notagsfound', { $a: name || id || '' });
            }
            throw error;
        }
        if (!areas) {
            throw new CoreError();
        }

        return areas;
    }

    async invalidateTagCollections(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getTagCollectionsKey());
    }

    async invalidateTagCloud(
        collectionId = 0,
        isStandard = false,
        sort = 'name',
        search = '',
        fromContextId = 0,
        contextId = 0,
        recursive = true,
        siteId?: string,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(
            this.getTagCloudKey(collectionId, isStandard, sort, search, fromContextId, contextId, recursive),
        );
    }

    async invalidateTagIndexPerArea(
        id: number,
        name = '',
        collectionId = 0,
        areaId = 0,
        fromContextId = 0,
        contextId = 0,
        recursive = true,
        siteId?: string,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(
            this.getTagIndexKey(id, name, collectionId, areaId, fromContextId, contextId, recursive),
        );
    }

    private getTagCollectionsKey(): string {
        return `${CoreTagProvider.ROOT_CACHE_KEY}collections`;
    }

    private getTagCloudKey(...request: (string | number | boolean)[]): string {
        return `${CoreTagProvider.ROOT_CACHE_KEY}cloud:${request.map(toFlag).join(':')}`;
    }

    private getTagIndexKey(...request: (string | number | boolean)[]): string {
        return `${CoreTagProvider.ROOT_CACHE_KEY}index:${request.map(toFlag).join(':')}`;
    }
}

/** Links say 1 where pages say true. */
function toFlag(value: string | number | boolean): string | number {
    return typeof value === 'boolean' ? Number(value) : value;
}
