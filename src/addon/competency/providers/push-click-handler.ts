import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { AddonCompetencyProvider } from './competency';

const PLAN_COMMENT = 'competencyplancomment';
const COMPETENCY_COMMENT = 'competencyusercompcomment';

/** Opens the plan or competency that somebody commented on. */
@Service()
export class AddonCompetencyPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonCompetencyPushClickHandler';
    readonly priority = 200;

    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async handles({ notif, brelvocomponent, name, site }: CorePushNotificationsNotificationData): Promise<boolean> {
        return (
            this.utils.isTrueOrOne(notif) &&
            brelvocomponent === 'brelvo' &&
            (name === PLAN_COMMENT || name === COMPETENCY_COMMENT) &&
            !(await this.competencies.allCompetenciesDisabled(site))
        );
    }

    async handleClick(
        { name, contexturl = '', course, site }: CorePushNotificationsNotificationData,
        nav?: NavController,
    ): Promise<void> {
        const params = this.urls.extractUrlParams(contexturl);
        const userId = toId(params['userid']);

        if (name === PLAN_COMMENT) {
            const planId = toId(params['id']);
            await this.utils.ignoreErrors(this.competencies.invalidateLearningPlan(planId!, site));
            await this.links.goInSite(nav, 'AddonCompetencyPlanPage', { planId }, site);
        } else if (contexturl.includes('user_competency_in_plan.php')) {
            const planId = toId(params['planid']);
            const competencyId = toId(params['competencyid']);
            await this.utils.ignoreErrors(this.competencies.invalidateCompetencyInPlan(planId!, competencyId!, site));
            const pageParams = { planId, competencyId, courseId: toId(course), userId };
            await this.links.goInSite(nav, 'AddonCompetencyCompetencyPage', pageParams, site);
        } else {
            await this.utils.ignoreErrors(this.competencies.invalidateLearningPlans(userId, site));
            await this.links.goInSite(nav, 'AddonCompetencyPlanListPage', { userId }, site);
        }
    }
}
