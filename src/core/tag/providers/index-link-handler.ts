import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { CoreTagProvider } from './tag';

/** Opens the links to what carries a tag. */
@Service()
export class CoreTagIndexLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreTagIndexLinkHandler';
    override pattern = /\/tag\/index\.php/;

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly tags = inject(CoreTagProvider);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.tags.areTagsAvailable(siteId);
    }

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        const number = (name: string) => parseInt(params[name], 10) || 0;
        const pageParams = {
            tagId: number('id'),
            tagName: params['tag'] || '',
            collectionId: number('tc'),
            areaId: number('ta'),
            fromContextId: number('from'),
            contextId: number('ctx'),
            recursive: parseInt(params['rec'], 10) !== 0,
        };
        const { tagId, tagName, collectionId, areaId } = pageParams;

        return [
            {
                action: (siteId, navCtrl) => {
                    if (!tagId && (!tagName || !collectionId)) {
                        return this.linkHelper.goInSite(navCtrl, 'CoreTagSearchPage', {}, siteId);
                    }

                    return areaId
                        ? this.linkHelper.goInSite(navCtrl, 'CoreTagIndexAreaPage', pageParams, siteId)
                        : this.linkHelper.goInSite(navCtrl, 'CoreTagIndexPage', pageParams, siteId);
                },
            },
        ];
    }
}
