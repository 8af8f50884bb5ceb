import { inject, Service } from '@angular/core';

import { CoreSite } from '@providers/site';
import { CoreCourseBlock } from '@core/block/providers/records';
import { CoreSitesProvider } from '@providers/sites';

/** The blocks that a site puts on a user's dashboard. */
@Service()
export class CoreCoursesDashboardProvider {
    protected static readonly ROOT_CACHE_KEY = 'CoreCoursesDashboard:';

    private readonly sites = inject(CoreSitesProvider);

    /** @param userId The current user when absent. */
    async getDashboardBlocks(userId?: number, siteId?: string): Promise<CoreCourseBlock[]> {
        const site = await this.sites.getSite(siteId);
        const { blocks } = await site.read<{ blocks: CoreCourseBlock[] }>(
            'core_block_get_dashboard_blocks',
            { returncontents: 1, ...(userId ? { userid: userId } : {}) },
            {
                cacheKey: this.getDashboardBlocksCacheKey(userId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                // A site that cannot give the contents of blocks will not learn it soon.
                cacheErrors: ['invalidparameter'],
                shape: { blocks: [{ instanceid: 0, name: '' }] },
            },
        );

        return blocks;
    }

    async invalidateDashboardBlocks(userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getDashboardBlocksCacheKey(userId));
    }

    async isAvailable(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return !this.isDisabledInSite(site) && site.wsAvailable('core_block_get_dashboard_blocks');
    }

    isDisabledInSite(site = this.sites.getCurrentSite()): boolean {
        return site?.isFeatureDisabled('CoreMainMenuDelegate_CoreCoursesDashboard') ?? false;
    }

    getDashboardBlocksCacheKey(userId = 0): string {
        return `${CoreCoursesDashboardProvider.ROOT_CACHE_KEY}blocks:${userId}`;
    }
}
