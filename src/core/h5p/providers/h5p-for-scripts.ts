import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { treatH5PUrl } from '../classes/display-options';
import { CoreH5PProvider } from './h5p';

/** What scripts of sites find in `CoreH5PProvider` besides its own operations. */
@Service()
export class CoreH5PProviderForScripts {
    private readonly h5p = inject(CoreH5PProvider);
    private readonly sites = inject(CoreSitesProvider);

    async canGetTrustedH5PFile(siteId?: string): Promise<boolean> {
        return this.h5p.canGetTrustedH5PFileInSite(await this.sites.getSite(siteId));
    }

    async isOfflineDisabled(siteId?: string): Promise<boolean> {
        return this.h5p.isOfflineDisabledInSite(await this.sites.getSite(siteId));
    }

    treatH5PUrl(url: string, siteUrl: string): string {
        return treatH5PUrl(url, siteUrl);
    }
}
