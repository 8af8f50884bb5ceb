import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { CoreSettingsHelper } from './settings-helper';

/** What scripts of sites find in `CoreSettingsHelper` besides its own operations. */
@Service()
export class CoreSettingsHelperForScripts {
    private readonly service = inject(CoreSettingsHelper);
    private readonly sites = inject(CoreSitesProvider);

    async isColorSchemeDisabled(siteId: string): Promise<boolean> {
        return this.service.isColorSchemeDisabledInSite(await this.sites.getSite(siteId));
    }
}
