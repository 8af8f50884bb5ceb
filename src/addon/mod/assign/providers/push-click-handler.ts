/*
 * Claims the push notifications that assignments send and, on a click, takes the module from the
 * link, invalidates what is stored of it and only then navigates there.
 */
import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModAssignProvider } from './assign';

/** Opens the assignment of a notification about something handed in, or graded. */
@Service()
export class AddonModAssignPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonModAssignPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModAssign';

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly courseNavigation = inject(CoreCourseNavigation);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    handles({ notif, brelvocomponent, name }: CorePushNotificationsNotificationData): boolean {
        // All three must hold, so a notification of `mod_assign` under another name is not claimed
        // here.
        return this.utils.isTrueOrOne(notif) && brelvocomponent === 'mod_assign' && name === 'assign_notification';
    }

    async handleClick(
        { contexturl = '', courseid, site }: CorePushNotificationsNotificationData,
        nav?: NavController,
    ): Promise<void> {
        // The link carries the course module's id: one ending in `?id=57` gives 57, and one
        // without that parameter gives NaN.
        const moduleId = Number(this.urls.extractUrlParams(contexturl).id);
        // What is stored was read before that happened.
        await this.utils.ignoreErrors(this.assignments.invalidateContent(moduleId, Number(courseid), site));
        // Reached even if invalidating failed, as its errors are ignored; `site` goes along so
        // that the module opens on the site the notification names.
        await this.courseNavigation.navigateToModule(moduleId, { siteId: site, courseId: Number(courseid), navCtrl: nav });
    }
}
