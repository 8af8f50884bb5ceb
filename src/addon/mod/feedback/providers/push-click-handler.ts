import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModFeedbackProvider } from './feedback';
import { AddonModFeedbackHelperProvider } from './feedback-helper';

/** Opens what somebody has answered when its notification is tapped, or the questionnaire that a notification is about. */
@Service()
export class AddonModFeedbackPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonModFeedbackPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModFeedback';

    private readonly courseNavigation = inject(CoreCourseNavigation);
    private readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly helper = inject(AddonModFeedbackHelperProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async handles({ notif, brelvocomponent, name, site }: CorePushNotificationsNotificationData): Promise<boolean> {
        const isMeant =
            this.utils.isTrueOrOne(notif) && brelvocomponent === 'mod_feedback' && (name === 'submission' || name === 'message');

        return isMeant && this.feedbacks.isPluginEnabled(site);
    }

    async handleClick(
        { contexturl = '', name, courseid, site }: CorePushNotificationsNotificationData,
        nav?: NavController,
    ): Promise<void> {
        const params = this.urls.extractUrlParams(contexturl);
        await (name === 'submission'
            ? this.helper.handleShowEntriesLink(nav, params, site)
            : this.courseNavigation.navigateToModule(Number(params.id), {
                  siteId: site,
                  courseId: Number(courseid) || undefined,
                  navCtrl: nav,
              }));
    }
}
