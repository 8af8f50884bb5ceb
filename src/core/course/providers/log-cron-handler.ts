import { inject, Service } from '@angular/core';

import { CoreCronHandler } from '@providers/cron';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCourseProvider } from './course';

/** Views the front page while the app is open: a site shows a user as online for five minutes after each access. */
@Service()
export class CoreCourseLogCronHandler implements CoreCronHandler {
    name = 'CoreCourseLogCronHandler';

    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly sites = inject(CoreSitesProvider);

    async execute(siteId?: string): Promise<void> {
        if (!siteId && !this.sites.isLoggedIn()) {
            return;
        }
        const site = await this.sites.getSite(siteId);

        return this.courseProvider.logView(site.getSiteHomeId(), undefined, site.getId(), site.getInfo()?.sitename);
    }

    isSync(): boolean {
        return false;
    }

    getInterval(): number {
        return 240000;
    }
}
