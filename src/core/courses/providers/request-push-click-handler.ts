import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCoursesProvider } from './courses';
import { CoreCoursesPushOpener } from './push-opener';

/** Opens what notifications about requested courses are about. */
@Service()
export class CoreCoursesRequestPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'CoreCoursesRequestPushClickHandler';
    readonly priority = 200;

    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly opener = inject(CoreCoursesPushOpener);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    handles({ notif, brelvocomponent, name }: CorePushNotificationsNotificationData): boolean {
        return (
            this.utils.isTrueOrOne(notif) &&
            brelvocomponent === 'brelvo' &&
            (name === 'courserequested' || name === 'courserequestapproved')
        );
    }

    async handleClick(notification: CorePushNotificationsNotificationData, nav?: NavController): Promise<void> {
        if (notification.name === 'courserequested') {
            // The requests that wait for an answer have no screen in the app.
            const site = await this.sites.getSite(notification.site);

            return site.openInBrowserWithAutoLogin(this.textUtils.concatenatePaths(site.getURL(), 'course/pending.php'));
        }

        await this.opener.open(notification, nav, undefined, () =>
            this.utils.ignoreErrors(this.coursesProvider.invalidateUserCourses(notification.site)),
        );
    }
}
