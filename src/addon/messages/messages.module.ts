import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CorePushNotificationsDelegate, CorePushNotificationsNotificationData } from '@core/pushnotifications/providers/delegate';
import { CoreSettingsDelegate } from '@core/settings/providers/delegate';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';
import { CorePages } from '@navigation/pages';
import { CoreCronDelegate } from '@providers/cron';
import { CoreInitDelegate } from '@providers/init';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';

import {
    AddonMessagesContactRequestLinkHandler,
    AddonMessagesDiscussionLinkHandler,
    AddonMessagesIndexLinkHandler,
} from './providers/link-handlers';
import { AddonMessagesMainMenuHandler } from './providers/mainmenu-handler';
import { AddonMessagesProvider } from './providers/messages';
import { AddonMessagesOfflineProvider } from './providers/messages-offline';
import { AddonMessagesSyncProvider } from './providers/messages-sync';
import { AddonMessagesPushClickHandler } from './providers/push-click-handler';
import { AddonMessagesSettingsHandler } from './providers/settings-handler';
import { AddonMessagesAddContactUserHandler, AddonMessagesBlockContactUserHandler } from './providers/user-contact-handlers';
import { AddonMessagesSendMessageUserHandler } from './providers/user-send-message-handler';

const PAGES = {
    AddonMessagesContactsPage: () => import('./pages/contacts/contacts').then((m) => m.AddonMessagesContactsPage),
    AddonMessagesConversationInfoPage: () =>
        import('./pages/conversation-info/conversation-info').then((m) => m.AddonMessagesConversationInfoPage),
    AddonMessagesDiscussionPage: () => import('./pages/discussion/discussion').then((m) => m.AddonMessagesDiscussionPage),
    AddonMessagesGroupConversationsPage: () =>
        import('./pages/group-conversations/group-conversations').then((m) => m.AddonMessagesGroupConversationsPage),
    AddonMessagesIndexPage: () => import('./pages/index/index').then((m) => m.AddonMessagesIndexPage),
    AddonMessagesSearchPage: () => import('./pages/search/search').then((m) => m.AddonMessagesSearchPage),
    AddonMessagesSettingsPage: () => import('./pages/settings/settings').then((m) => m.AddonMessagesSettingsPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MESSAGES_PROVIDERS = [AddonMessagesProvider, AddonMessagesOfflineProvider, AddonMessagesSyncProvider] as const;

@NgModule()
export class AddonMessagesModule {
    constructor() {
        const links = inject(CoreContentLinksDelegate);
        const profiles = inject(CoreUserDelegate);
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
        links.registerHandler(inject(AddonMessagesIndexLinkHandler));
        links.registerHandler(inject(AddonMessagesDiscussionLinkHandler));
        links.registerHandler(inject(AddonMessagesContactRequestLinkHandler));
        profiles.registerHandler(inject(AddonMessagesSendMessageUserHandler));
        profiles.registerHandler(inject(AddonMessagesAddContactUserHandler));
        profiles.registerHandler(inject(AddonMessagesBlockContactUserHandler));
        pushDelegate.registerClickHandler(inject(AddonMessagesPushClickHandler));

        // What waits is sent from the start, also if nobody looks at messages.
        inject(AddonMessagesSyncProvider);
    }
}
