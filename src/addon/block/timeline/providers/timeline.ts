import { inject, Service } from '@angular/core';

import { CoreCoursesDashboardProvider } from '@core/courses/providers/dashboard';
import { CoreSitesProvider } from '@providers/sites';

/** Reads what is due next in the user's courses. */
@Service()
export class AddonBlockTimelineProvider {
    private readonly dashboardProvider = inject(CoreCoursesDashboardProvider);
    private readonly sites = inject(CoreSitesProvider);

    async isAvailable(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return (
            !this.dashboardProvider.isDisabledInSite(site) &&
            site.wsAvailable('core_calendar_get_action_events_by_courses') &&
            site.wsAvailable('core_calendar_get_action_events_by_timesort')
        );
    }
}
