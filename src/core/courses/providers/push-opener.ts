import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseOpening } from '@core/course/opening/opening';
import type { CorePushNotificationsNotificationData } from '@core/pushnotifications/providers/delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** Opens the course that a notification is about, in its account. */
@Service()
export class CoreCoursesPushOpener {
    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly sites = inject(CoreSitesProvider);

    /**
     * Never fails: what went wrong is shown.
     *
     * @param selectedTab The part of the course to open, which is there even for somebody who is not enrolled.
     * @param prepare What comes before the course is looked up.
     */
    async open(
        notification: CorePushNotificationsNotificationData,
        nav?: NavController,
        selectedTab?: string,
        prepare?: () => Promise<unknown>,
    ): Promise<void> {
        const siteId = notification.site || this.sites.getCurrentSiteId();
        const loading = this.domUtils.showModalLoading();
        try {
            await prepare?.();
            const { course, enrolled } = await loading.orCancel(
                this.courseOpening.getCourse(Number(notification.courseid), siteId),
            );
            await this.links.goInSite(
                nav,
                enrolled || selectedTab ? 'CoreCourseSectionPage' : 'CoreCoursesCoursePreviewPage',
                selectedTab ? { course, selectedTab } : { course },
                siteId,
            );
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.courses.errorgetcourse', true);
        } finally {
            loading.dismiss();
        }
    }
}
