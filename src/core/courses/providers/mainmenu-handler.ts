import { inject, Service } from '@angular/core';

import { CoreBlockDelegate } from '@core/block/providers/delegate';
import type { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';
import { CoreSiteHomeProvider } from '@core/sitehome/providers/sitehome';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCoursesTimeline } from './asked';
import { CoreCoursesProvider } from './courses';
import { CoreCoursesDashboardProvider } from './dashboard';

/** The home tab. It is there as long as the site leaves anything to show on it. */
@Service()
export class CoreDashboardMainMenuHandler implements CoreMainMenuHandler {
    readonly name = 'CoreHome';
    readonly priority = 1100;

    private readonly blockDelegate = inject(CoreBlockDelegate);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly dashboardProvider = inject(CoreCoursesDashboardProvider);
    private readonly siteHomeProvider = inject(CoreSiteHomeProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly timelineProvider = inject(CoreCoursesTimeline);

    isEnabled(): Promise<boolean> {
        return this.isEnabledForSite();
    }

    async isEnabledForSite(siteId = this.sites.getCurrentSiteId()): Promise<boolean> {
        const [areBlocksDisabled, isDashboardAvailable] = await Promise.all([
            this.blockDelegate.areBlocksDisabled(siteId),
            this.dashboardProvider.isAvailable(siteId),
        ]);
        if (!areBlocksDisabled && (isDashboardAvailable || (await this.timelineProvider.isAvailable(siteId)))) {
            return true;
        }
        // The site home may have to ask the site, so it comes after what is known already.
        const site = await this.sites.getSite(siteId);

        return !this.coursesProvider.isMyCoursesDisabledInSite(site) || this.siteHomeProvider.isAvailable(siteId);
    }

    getDisplayData(): CoreMainMenuHandlerData {
        return {
            icon: 'home',
            title: 'core.courses.mybrelvo',
            page: 'CoreCoursesDashboardPage',
            class: 'core-dashboard-handler',
        };
    }
}
