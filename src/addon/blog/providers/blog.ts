import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { makeSingleton } from '@singletons/core.singletons';

/** The blog of a site. */
@Service()
export class AddonBlogProvider {
    private readonly sites = inject(CoreSitesProvider);

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return site.wsAvailable('core_blog_get_entries') && site.canUseAdvancedFeature('enableblogs');
    }
}

export class AddonBlog extends makeSingleton(AddonBlogProvider) {}
