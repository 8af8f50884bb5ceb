import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { CoreSiteHomeProvider } from './sitehome';

/** What scripts of sites find in `CoreSiteHomeProvider` besides its own operations. */
@Service()
export class CoreSiteHomeProviderForScripts {
    private readonly service = inject(CoreSiteHomeProvider);
    private readonly sites = inject(CoreSitesProvider);

    async isDisabled(siteId?: string): Promise<boolean> {
        return this.service.isDisabledInSite(await this.sites.getSite(siteId));
    }
}
