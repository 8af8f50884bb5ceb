import { inject, NgModule } from '@angular/core';

import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CorePushNotificationsDelegate, CorePushNotificationsNotificationData } from '@core/pushnotifications/providers/delegate';
import { CoreSettingsDelegate } from '@core/settings/providers/delegate';
import { CorePages } from '@navigation/pages';
import { CoreCronDelegate } from '@providers/cron';
import { CoreInitDelegate } from '@providers/init';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';

import { AddonNotificationsCronHandler } from './providers/cron-handler';
import { AddonNotificationsMainMenuHandler } from './providers/mainmenu-handler';
import { AddonNotificationsProvider } from './providers/notifications';
import { AddonNotificationsHelperProvider } from './providers/notifications-helper';
import { AddonNotificationsPushClickHandler } from './providers/push-click-handler';
import { AddonNotificationsSettingsHandler } from './providers/settings-handler';

const PAGES = {
    AddonNotificationsListPage: () => import('./pages/list/list').then((m) => m.AddonNotificationsListPage),
    AddonNotificationsSettingsPage: () => import('./pages/settings/settings').then((m) => m.AddonNotificationsSettingsPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_NOTIFICATIONS_PROVIDERS = [AddonNotificationsProvider, AddonNotificationsHelperProvider] as const;

@NgModule()
export class AddonNotificationsModule {
    constructor() {
        const init = inject(CoreInitDelegate);
        const pushDelegate = inject(CorePushNotificationsDelegate);

        inject(CorePages).register(PAGES);
        inject(CoreMainMenuDelegate).registerHandler(inject(AddonNotificationsMainMenuHandler));
        inject(CoreSettingsDelegate).registerHandler(inject(AddonNotificationsSettingsHandler));
        inject(CoreCronDelegate).register(inject(AddonNotificationsCronHandler));
        pushDelegate.registerClickHandler(inject(AddonNotificationsPushClickHandler));

        inject(CoreLocalNotificationsProvider).registerClick<CorePushNotificationsNotificationData>(
            AddonNotificationsProvider.PUSH_SIMULATION_COMPONENT,
            (notification) => void init.ready().then(() => pushDelegate.clicked(notification)),
        );
    }
}
