import { inject, NgModule } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CoreCronDelegate } from '@providers/cron';
import { CoreEventsProvider } from '@providers/events';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite } from '@providers/site';

import { CorePushNotificationsRegisterCronHandler, CorePushNotificationsUnregisterCronHandler } from './providers/cron-handlers';
import { CorePushNotificationsDelegate, CorePushNotificationsNotificationData } from './providers/delegate';
import { CorePushNotificationsProvider } from './providers/pushnotifications';

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_PUSHNOTIFICATIONS_PROVIDERS = [CorePushNotificationsProvider, CorePushNotificationsDelegate] as const;

@NgModule()
export class CorePushNotificationsModule {
    constructor() {
        const cron = inject(CoreCronDelegate);
        const events = inject(CoreEventsProvider);
        const localNotifications = inject(CoreLocalNotificationsProvider);
        const logger = inject(CoreLoggerProvider).getInstance('CorePushNotificationsModule');
        const pushNotifications = inject(CorePushNotificationsProvider);
        const warn = (message: string) => (error: unknown) => logger.warn(message, error);
        const registerDevice = () => pushNotifications.registerDevice().catch(warn('Pushes cannot be received'));

        cron.register(inject(CorePushNotificationsRegisterCronHandler));
        cron.register(inject(CorePushNotificationsUnregisterCronHandler));

        void inject(Platform).ready().then(registerDevice);
        events.on(CoreEventsProvider.NOTIFICATION_SOUND_CHANGED, () => void registerDevice());
        events.on(
            CoreEventsProvider.LOGIN,
            () => void pushNotifications.registerDeviceOnBrelvo().catch(warn("Can't register device")),
        );
        events.on(CoreEventsProvider.SITE_DELETED, (site) => {
            if (site instanceof CoreSite) {
                pushNotifications.unregisterDeviceOnBrelvo(site).catch(warn("Can't unregister device"));
                pushNotifications.cleanSiteCounters(site.getId()).catch(warn('Old counts could not be deleted'));
            }
        });

        const component = CorePushNotificationsProvider.COMPONENT;
        localNotifications.registerClick<CorePushNotificationsNotificationData>(component, (data) => {
            void pushNotifications.logEvent('brelvo_notification_open', data, true);
            void pushNotifications.notificationClicked(data);
        });
        localNotifications.registerObserver<CorePushNotificationsNotificationData>('clear', component, (data) => {
            void pushNotifications.logEvent('brelvo_notification_dismiss', data, true);
        });
    }
}
