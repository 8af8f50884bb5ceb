import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { CoreTagProvider } from './tag';

/** Opens the links to the search for tags. */
@Service()
export class CoreTagSearchLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreTagSearchLinkHandler';
    override pattern = /\/tag\/search\.php/;

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly tags = inject(CoreTagProvider);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.tags.areTagsAvailable(siteId);
    }

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        const pageParams = { collectionId: parseInt(params['tc'], 10) || 0, query: params['query'] || '' };

        return [{ action: (siteId, navCtrl) => this.linkHelper.goInSite(navCtrl, 'CoreTagSearchPage', pageParams, siteId) }];
    }
}
