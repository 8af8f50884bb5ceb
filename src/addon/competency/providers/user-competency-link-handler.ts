import { Service } from '@angular/core';

import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { AddonCompetencyLinkHandlerBase } from '../classes/link-handler';

/** Opens the links to what a competency is. */
@Service()
export class AddonCompetencyUserCompetencyLinkHandler extends AddonCompetencyLinkHandlerBase {
    override name = 'AddonCompetencyUserCompetencyLinkHandler';
    override pattern = /\/admin\/tool\/lp\/user_competency\.php.*[?&]id=\d+/;

    override getActions(_siteIds: string[], _url: string, { id }: Record<string, string>): CoreContentLinksAction[] {
        return [
            {
                action: (siteId, navCtrl) =>
                    this.linkHelper.goInSite(navCtrl, 'AddonCompetencyCompetencySummaryPage', { competencyId: id }, siteId),
            },
        ];
    }
}
