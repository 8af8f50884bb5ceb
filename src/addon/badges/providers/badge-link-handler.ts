import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { AddonBadgesProvider } from './badges';

/** Opens the links to a badge that was issued. */
@Service()
export class AddonBadgesBadgeLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonBadgesBadgeLinkHandler';
    override pattern = /\/badges\/badge\.php.*([?&]hash=)/;

    private readonly badges = inject(AddonBadgesProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.badges.isPluginEnabled(siteId);
    }

    override getActions(_siteIds: string[], _url: string, { hash }: Record<string, string>): CoreContentLinksAction[] {
        const params = { courseId: 0, badgeHash: hash };

        return [{ action: (siteId, navCtrl) => this.linkHelper.goInSite(navCtrl, 'AddonBadgesIssuedBadgePage', params, siteId) }];
    }
}
