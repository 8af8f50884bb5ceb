import { inject, Service } from '@angular/core';

import { CoreCronHandler } from '@providers/cron';
import { CoreSitesProvider } from '@providers/sites';

/** Finds out whether a site has begun to ask for a newer app, or has moved, while the app stays open. */
@Service()
export class CoreLoginCronHandler implements CoreCronHandler {
    readonly name = 'CoreLoginCronHandler';

    private readonly sites = inject(CoreSitesProvider);

    async execute(siteId: string = this.sites.getCurrentSiteId()): Promise<void> {
        if (!siteId) {
            return;
        }

        const site = await this.sites.getSite(siteId);
        const address = site.getURL();
        const config = await site.getPublicConfig().catch(() => undefined);
        if (site.getURL() !== address) {
            // The next start tries it again.
            await this.sites.followSite(siteId, site.getURL()).catch(() => undefined);
        }
        // It tells the user by itself, who may take their time.
        this.sites.checkApplication(config, siteId).catch(() => undefined);
    }

    isSync(): boolean {
        return true;
    }
}
