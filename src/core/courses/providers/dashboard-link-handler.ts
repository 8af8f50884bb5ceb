import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreSitesProvider } from '@providers/sites';

import { CoreDashboardMainMenuHandler } from './mainmenu-handler';

/** Opens the links to the dashboard. */
@Service()
export class CoreCoursesDashboardLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesMyOverviewLinkHandler';
    override pattern = /\/my\/?$/;

    private readonly router = inject(CoreRouter);
    private readonly mainMenuHandler = inject(CoreDashboardMainMenuHandler);
    private readonly sites = inject(CoreSitesProvider);

    override getActions(): CoreContentLinksAction[] {
        return [
            {
                action: (siteId = this.sites.getCurrentSiteId()) =>
                    this.router.goTo({ siteId, page: 'CoreCoursesDashboardPage' }),
            },
        ];
    }

    override isEnabled(siteId: string): Promise<boolean> {
        return this.mainMenuHandler.isEnabledForSite(siteId);
    }
}
