import { inject, Service } from '@angular/core';

import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';

export interface AddonModForumData {
    id: number;
    course: number;
    /** Id of the course module. */
    cmid: number;
    /** Such as "news" or "qanda". */
    type: string;
    name: string;
    /** HTML. */
    intro?: string;
}

/** Reads forums. */
@Service()
export class AddonModForumProvider {
    static readonly COMPONENT = 'bvaModForum';
    static readonly ROOT_CACHE_KEY = 'bvaModForum:';

    private readonly sites = inject(CoreSitesProvider);

    async getCourseForums(courseId: number, options: CoreActivityWSOptions = {}): Promise<AddonModForumData[]> {
        const site = await this.sites.getSite(options.siteId);

        return site.read(
            'mod_forum_get_forums_by_courses',
            { courseids: [courseId] },
            {
                cacheKey: this.getForumDataCacheKey(courseId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                component: AddonModForumProvider.COMPONENT,
                shape: [{ id: 0, cmid: 0, type: '' }],
                ...this.sites.getReadingStrategyPreSets(options.readingStrategy),
            },
        );
    }

    async invalidateForumData(courseId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getForumDataCacheKey(courseId));
    }

    protected getForumDataCacheKey(courseId: number): string {
        return `${AddonModForumProvider.ROOT_CACHE_KEY}forum:${courseId}`;
    }
}
