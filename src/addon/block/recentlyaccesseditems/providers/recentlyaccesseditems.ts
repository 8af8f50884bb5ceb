import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** An activity or resource that the user opened not long ago. */
export interface AddonBlockRecentlyAccessedItem {
    id: number;
    cmid: number;
    courseid: number;
    coursename: string;
    modname: string;
    name: string;
    viewurl: string;
    /** HTML of the site's icon. */
    icon?: string;
    /** The icon to show; added by the app. */
    iconUrl: string;
}

type SiteItem = Omit<AddonBlockRecentlyAccessedItem, 'iconUrl'>;

/** Knows what the user opened last. */
@Service()
export class AddonBlockRecentlyAccessedItemsProvider {
    static readonly ROOT_CACHE_KEY = 'AddonBlockRecentlyAccessedItems:';

    private readonly course = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly sites = inject(CoreSitesProvider);

    async getRecentItems(siteId?: string): Promise<AddonBlockRecentlyAccessedItem[]> {
        const site = await this.sites.getSite(siteId);
        const items = await site.read<SiteItem[]>(
            'block_recentlyaccesseditems_get_recent_items',
            {},
            {
                cacheKey: this.getRecentItemsCacheKey(),
                shape: [{ cmid: 0, courseid: 0, coursename: '', modname: '', name: '', viewurl: '' }],
            },
        );

        return items.map((item) => {
            const icon = item.icon ? this.domUtils.getHTMLElementAttribute(item.icon, 'src') : undefined;

            return { ...item, iconUrl: this.course.getModuleIconSrc(item.modname, icon ?? undefined) };
        });
    }

    async invalidateRecentItems(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getRecentItemsCacheKey());
    }

    private getRecentItemsCacheKey(): string {
        return `${AddonBlockRecentlyAccessedItemsProvider.ROOT_CACHE_KEY}:recentitems`;
    }
}
