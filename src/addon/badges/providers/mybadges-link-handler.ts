import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { AddonBadgesProvider } from './badges';

/** Opens the links to the user's own badges. */
@Service()
export class AddonBadgesMyBadgesLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonBadgesMyBadgesLinkHandler';
    override featureName = 'CoreUserDelegate_AddonBadges';
    override pattern = /\/badges\/mybadges\.php/;

    private readonly badges = inject(AddonBadgesProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.badges.isPluginEnabled(siteId);
    }

    override getActions(): CoreContentLinksAction[] {
        return [{ action: (siteId, navCtrl) => this.linkHelper.goInSite(navCtrl, 'AddonBadgesUserBadgesPage', {}, siteId) }];
    }
}
