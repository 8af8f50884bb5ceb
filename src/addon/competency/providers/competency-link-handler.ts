import { Service } from '@angular/core';

import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { AddonCompetencyLinkHandlerBase } from '../classes/link-handler';

/** Opens the links to a competency of a person, in a plan or a course. */
@Service()
export class AddonCompetencyCompetencyLinkHandler extends AddonCompetencyLinkHandlerBase {
    override name = 'AddonCompetencyCompetencyLinkHandler';
    override pattern = /\/admin\/tool\/lp\/user_competency_in_(course|plan)\.php/;

    override getActions(
        _siteIds: string[],
        _url: string,
        { planid, competencyid, userid, courseid, cid }: Record<string, string>,
        courseId?: number,
    ): CoreContentLinksAction[] {
        const params = { planId: planid, competencyId: competencyid, courseId: courseId || courseid || cid, userId: userid };

        return [
            { action: (siteId, navCtrl) => this.linkHelper.goInSite(navCtrl, 'AddonCompetencyCompetencyPage', params, siteId) },
        ];
    }
}
