import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCoursesPushOpener } from './push-opener';

/** Opens the course of a notification about enrolments that run out. */
@Service()
export class CoreCoursesEnrolPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'CoreCoursesEnrolPushClickHandler';
    readonly priority = 200;

    private readonly opener = inject(CoreCoursesPushOpener);
    private readonly utils = inject(CoreUtilsProvider);

    handles({ notif, brelvocomponent, name }: CorePushNotificationsNotificationData): boolean {
        return this.utils.isTrueOrOne(notif) && !!brelvocomponent?.startsWith('enrol_') && name === 'expiry_notification';
    }

    async handleClick(notification: CorePushNotificationsNotificationData, nav?: NavController): Promise<void> {
        // A teacher is told whose enrolments run out, and sees them in the list of participants.
        const tab = notification.contexturl?.includes('user/index.php') ? 'CoreUserParticipants' : undefined;
        await this.opener.open(notification, nav, tab);
    }
}
