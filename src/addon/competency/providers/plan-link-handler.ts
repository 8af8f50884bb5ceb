import { Service } from '@angular/core';

import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { AddonCompetencyLinkHandlerBase } from '../classes/link-handler';

/** Opens the links to one learning plan. */
@Service()
export class AddonCompetencyPlanLinkHandler extends AddonCompetencyLinkHandlerBase {
    override name = 'AddonCompetencyPlanLinkHandler';
    override pattern = /\/admin\/tool\/lp\/plan\.php.*[?&]id=\d+/;

    override getActions(_siteIds: string[], _url: string, { id }: Record<string, string>): CoreContentLinksAction[] {
        return [
            {
                action: (siteId, navCtrl) => this.linkHelper.goInSite(navCtrl, 'AddonCompetencyPlanPage', { planId: id }, siteId),
            },
        ];
    }
}
