import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreSitesProvider } from '@providers/sites';

import { CoreSiteHomeProvider } from './sitehome';

/** Opens the links to the site home, which for the site is a course. */
@Service()
export class CoreSiteHomeIndexLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreSiteHomeIndexLinkHandler';
    override featureName = 'CoreMainMenuDelegate_CoreSiteHome';
    override pattern = /\/course\/view\.php.*([?&]id=\d+)/;

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly siteHomeProvider = inject(CoreSiteHomeProvider);
    private readonly sites = inject(CoreSitesProvider);

    override getActions(): CoreContentLinksAction[] {
        return [{ action: (siteId, navCtrl) => this.linkHelper.goInSite(navCtrl, 'CoreSiteHomeIndexPage', {}, siteId) }];
    }

    override async isEnabled(siteId: string, _url: string, params: Record<string, string>): Promise<boolean> {
        const courseId = parseInt(params['id'], 10);

        return !!courseId && courseId === (await this.sites.getSiteHomeId(siteId)) && this.siteHomeProvider.isAvailable(siteId);
    }
}
