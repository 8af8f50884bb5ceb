import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { CoreCoursesDashboardProvider } from './dashboard';

/** What scripts of sites find in `CoreCoursesDashboardProvider` besides its own operations. */
@Service()
export class CoreCoursesDashboardProviderForScripts {
    private readonly service = inject(CoreCoursesDashboardProvider);
    private readonly sites = inject(CoreSitesProvider);

    async isDisabled(siteId?: string): Promise<boolean> {
        return this.service.isDisabledInSite(await this.sites.getSite(siteId));
    }
}
