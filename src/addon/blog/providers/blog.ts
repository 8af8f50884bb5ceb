import { inject, Service } from '@angular/core';

import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import type { CoreTagItem } from '@core/tag/providers/tag';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws';

/** Which entries are wanted: those of a user, a course ... Without any, all. */
export interface AddonBlogFilter {
    userid?: number;
    courseid?: number;
    cmid?: number;
    entryid?: number;
    groupid?: number;
    tagid?: number;
}

/** What somebody wrote. What else the site sends passes through. */
export interface AddonBlogEntry {
    id: number;
    userid: number;
    courseid?: number;
    /** Course modules that the entry is about. */
    moduleid?: number;
    coursemoduleid?: number;
    /** What of the site it belongs to. */
    module?: string;
    subject?: string;
    /** HTML. */
    summary?: string;
    summaryfiles?: CoreWSExternalFile[];
    attachmentfiles?: CoreWSExternalFile[];
    /** Who may read it: "draft", "site" or "public". */
    publishstate?: string;
    /** Seconds. */
    created: number;
    lastmodified?: number;
    tags?: CoreTagItem[];
}

export interface AddonBlogEntries {
    entries: AddonBlogEntry[];
    /** How many there are on all pages. */
    totalentries: number;
}

/** The blog of a site. */
@Service()
export class AddonBlogProvider {
    static readonly ROOT_CACHE_KEY = 'addonBlog:';
    static readonly ENTRIES_PER_PAGE = 10;
    static readonly COMPONENT = 'blog';

    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return site.wsAvailable('core_blog_get_entries') && site.canUseAdvancedFeature('enableblogs');
    }

    /** One key for all pages of a filter, whatever the order of its members. */
    getEntriesCacheKey(filter: AddonBlogFilter = {}): string {
        return AddonBlogProvider.ROOT_CACHE_KEY + this.utils.sortAndStringify(filter);
    }

    /** One page of the entries, the newest first. */
    async getEntries(filter: AddonBlogFilter = {}, page = 0, siteId?: string): Promise<AddonBlogEntries> {
        // Screens change their filter while this waits.
        const [cacheKey, filters] = [this.getEntriesCacheKey(filter), this.toParameter(filter)];
        const site = await this.sites.getSite(siteId);

        return site.read<AddonBlogEntries>(
            'core_blog_get_entries',
            { filters, page, perpage: AddonBlogProvider.ENTRIES_PER_PAGE },
            {
                cacheKey,
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { entries: [{ id: 0, userid: 0, 'summary?': '', created: 0 }], totalentries: 0 },
                ...(filter.entryid && { standIn: () => this.findInOthers(site, filter.entryid!) }),
            },
        );
    }

    /** Makes all pages of a filter old. */
    async invalidateEntries(filter: AddonBlogFilter = {}, siteId?: string): Promise<void> {
        const cacheKey = this.getEntriesCacheKey(filter);
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(cacheKey);
    }

    /** Tells the site that the user looked at the entries. */
    async logView(filter: AddonBlogFilter = {}, siteId?: string): Promise<void> {
        const method = 'core_blog_view_entries';
        const filters = this.toParameter(filter);
        void this.pushNotifications.logViewListEvent('blog', method, { ...filter }, siteId);
        const site = await this.sites.getSite(siteId);
        await site.write(method, { filters });
    }

    /** An entry out of a list in which it was read. */
    private findInOthers(site: CoreSite, entryId: number): Promise<AddonBlogEntries | undefined> {
        return site.findStored(AddonBlogProvider.ROOT_CACHE_KEY, String(entryId), ({ entries }: AddonBlogEntries) => {
            const entry = entries.find(({ id }) => id === entryId);

            return entry && { entries: [entry], totalentries: 1 };
        });
    }

    private toParameter(filter: AddonBlogFilter): { name: string; value: unknown }[] {
        return this.utils.objectToArrayOfObjects(filter, 'name', 'value');
    }
}
