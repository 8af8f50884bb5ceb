import { inject, NgModule } from '@angular/core';

import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CorePushNotificationsDelegate, CorePushNotificationsNotificationData } from '@core/pushnotifications/providers/delegate';
import { CoreSettingsDelegate } from '@core/settings/providers/delegate';
import { CorePages } from '@navigation/pages';
import { CoreCronDelegate } from '@providers/cron';
import { CoreInitDelegate } from '@providers/init';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';

import { AddonMessagesMainMenuHandler } from './providers/mainmenu-handler';
import { AddonMessagesProvider } from './providers/messages';
import { AddonMessagesOfflineProvider } from './providers/messages-offline';
import { AddonMessagesSyncProvider } from './providers/messages-sync';
import { AddonMessagesSettingsHandler } from './providers/settings-handler';

const PAGES = {
    AddonMessagesDiscussionPage: () => import('./pages/discussion/discussion').then((m) => m.AddonMessagesDiscussionPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The services that scripts of sites may use. */
export const ADDON_MESSAGES_PROVIDERS = [AddonMessagesProvider, AddonMessagesOfflineProvider, AddonMessagesSyncProvider] as const;

@NgModule()
export class AddonMessagesModule {
    constructor() {
        const init = inject(CoreInitDelegate);
        const menuHandler = inject(AddonMessagesMainMenuHandler);
        const pushDelegate = inject(CorePushNotificationsDelegate);

        inject(CorePages).register(PAGES);
        inject(CoreMainMenuDelegate).registerHandler(menuHandler);
        inject(CoreCronDelegate).register(menuHandler);
        inject(CoreSettingsDelegate).registerHandler(inject(AddonMessagesSettingsHandler));
        inject(CoreLocalNotificationsProvider).registerClick<CorePushNotificationsNotificationData>(
            AddonMessagesProvider.PUSH_SIMULATION_COMPONENT,
            (notification) => void init.ready().then(() => pushDelegate.clicked(notification)),
        );
        // What waits is sent from the start, also if nobody looks at messages.
        inject(AddonMessagesSyncProvider);
    }
}
