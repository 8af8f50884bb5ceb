import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

/** Opens the links to profiles. */
@Service()
export class CoreUserProfileLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreUserProfileLinkHandler';
    // The people of a grade report have links of the same form.
    override pattern = /((\/user\/view\.php)|(\/user\/profile\.php)).*([?&]id=\d+)/;

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);

    override isEnabled(_siteId: string, url: string): boolean {
        return !url.includes('/grade/report/');
    }

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        return [
            {
                action: (siteId, navCtrl) =>
                    this.linkHelper.goInSite(
                        navCtrl,
                        'CoreUserProfilePage',
                        { userId: parseInt(params['id'], 10), courseId: params['course'] },
                        siteId,
                    ),
            },
        ];
    }
}
