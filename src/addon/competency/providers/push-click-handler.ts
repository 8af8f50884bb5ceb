import { inject, Service } from '@angular/core';

import { CoreRouter } from '@core/mainmenu/providers/router';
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
    private readonly router = inject(CoreRouter);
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

    async handleClick({ name, contexturl = '', course, site }: CorePushNotificationsNotificationData): Promise<void> {
        const params = this.urls.extractUrlParams(contexturl);
        const userId = toId(params['userid']);

        if (name === PLAN_COMMENT) {
            const planId = toId(params['id']);
            await this.utils.ignoreErrors(this.competencies.invalidateLearningPlan(planId!, site));
            await this.router.goTo({ siteId: site, page: 'AddonCompetencyPlanPage', params: { planId } });
        } else if (contexturl.includes('user_competency_in_plan.php')) {
            const planId = toId(params['planid']);
            const competencyId = toId(params['competencyid']);
            await this.utils.ignoreErrors(this.competencies.invalidateCompetencyInPlan(planId!, competencyId!, site));
            const pageParams = { planId, competencyId, courseId: toId(course), userId };
            await this.router.goTo({ siteId: site, page: 'AddonCompetencyCompetencyPage', params: pageParams });
        } else {
            await this.utils.ignoreErrors(this.competencies.invalidateLearningPlans(userId, site));
            await this.router.goTo({ siteId: site, page: 'AddonCompetencyPlanListPage', params: { userId } });
        }
    }
}
