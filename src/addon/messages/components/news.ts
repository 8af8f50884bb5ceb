import { DestroyRef, inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CoreUtilsProvider } from '@providers/utils/utils';

/**
 * Tells when new messages may have come: with a push, or while the app was in the background. To be called while a component is
 * constructed.
 */
export function onNews(siteId: string, tell: (reason: 'push' | 'resume') => void): void {
    const utils = inject(CoreUtilsProvider);
    const subscription = inject(Platform).resume.subscribe(() => tell('resume'));
    subscription.add(
        inject(CorePushNotificationsDelegate)
            .on('receive')
            .subscribe(({ notif, site }) => {
                if (utils.isFalseOrZero(notif) && site === siteId) {
                    tell('push');
                }
            }),
    );
    inject(DestroyRef).onDestroy(() => subscription.unsubscribe());
}
