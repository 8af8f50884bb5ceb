import { DestroyRef, inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { Subscription } from 'rxjs';

import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';

/**
 * Enrolment on the site's own page, such as by paying: it opens over the app, which looks again once the user is back. To be made while
 * its component is constructed.
 */
export class CoreCoursesSiteEnrolment {
    private readonly app = inject(CoreAppProvider);
    private readonly platform = inject(Platform);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private subscription?: Subscription;

    constructor(private readonly onReturn: () => void) {
        inject(DestroyRef).onDestroy(() => this.subscription?.unsubscribe());
    }

    async start(courseId: number): Promise<void> {
        const { site } = this;
        if (!site) {
            return;
        }
        const courseUrl = site.createSiteUrl('/course/view.php', { id: courseId });
        const returnUrl = site.createSiteUrl('/enrol/paypal/return.php');
        const browser = await site.openInAppWithAutoLogin(site.createSiteUrl('/enrol/index.php', { id: courseId }));
        this.subscription?.unsubscribe();
        const subscription = new Subscription();
        this.subscription = subscription;
        let hasPaid = false;

        const finish = (): void => {
            subscription.unsubscribe();
            this.onReturn();
        };
        const pageLoaded = ({ url }: { url: string }): void => {
            if (url.includes(returnUrl)) {
                hasPaid = true;
            } else if (hasPaid && url.includes(courseUrl)) {
                finish();
                browser?.close();
            }
        };
        subscription.add(browser?.on('loadstart').subscribe(pageLoaded));
        subscription.add(browser?.on('exit').subscribe(finish));
        if (!this.app.isMobile()) {
            // Some pages there report no start, and the user may come back by changing windows.
            subscription.add(browser?.on('loadstop').subscribe(pageLoaded));
            subscription.add(this.platform.resume.subscribe(() => this.onReturn()));
        }
    }
}
