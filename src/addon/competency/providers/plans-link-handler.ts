import { Service } from '@angular/core';

import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { AddonCompetencyLinkHandlerBase } from '../classes/link-handler';

/** Opens the links to the learning plans of a person. */
@Service()
export class AddonCompetencyPlansLinkHandler extends AddonCompetencyLinkHandlerBase {
    override name = 'AddonCompetencyPlansLinkHandler';
    override pattern = /\/admin\/tool\/lp\/plans\.php/;

    override getActions(_siteIds: string[], _url: string, { userid }: Record<string, string>): CoreContentLinksAction[] {
        return [
            {
                action: (siteId, navCtrl) =>
                    // One's own may be a tab.
                    this.linkHelper.goInSite(navCtrl, 'AddonCompetencyPlanListPage', { userId: userid }, siteId, !userid),
            },
        ];
    }
}
