import { inject, Service } from '@angular/core';

import { CoreCronHandler } from '../cron';
import { CoreSitesProvider } from '../sites';

/** Keeps what the app knows about sites and their users up to date. */
@Service()
export class CoreSiteInfoCronHandler implements CoreCronHandler {
    readonly name = 'CoreSiteInfoCronHandler';
    private readonly sites = inject(CoreSitesProvider);

    async execute(siteId?: string): Promise<void> {
        const siteIds = siteId ? [siteId] : await this.sites.getSitesIds();

        await Promise.all(siteIds.map((id) => this.sites.keepSiteInfo(id)));
    }

    getInterval(): number {
        return 10800000;
    }

    isSync(): boolean {
        return false;
    }
}
