import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import type {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { AddonMessagesProvider } from './messages';

/** Opens the conversation that a push is about. */
@Service()
export class AddonMessagesPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonMessagesPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreMainMenuDelegate_AddonMessages';

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Requests to become a contact are notifications, but answered where people talk. */
    handles({ notif, name, site }: CorePushNotificationsNotificationData): boolean | Promise<boolean> {
        return this.utils.isTrueOrOne(notif) && name !== 'messagecontactrequests' ? false : this.messages.isPluginEnabled(site);
    }

    async handleClick({ site, convid, userfromid }: CorePushNotificationsNotificationData, nav?: NavController): Promise<void> {
        await this.utils.ignoreErrors(this.messages.invalidateDiscussionsCache(site));
        const discussionUserId = toId(userfromid);
        if (await this.messages.isGroupMessagingEnabledInSite(site)) {
            const conversationId = toId(convid);
            const params = conversationId ? { conversationId } : { discussionUserId };
            await this.linkHelper.goInSite(nav, 'AddonMessagesGroupConversationsPage', params, site);
        } else {
            await this.linkHelper.goInSite(nav, 'AddonMessagesIndexPage', { discussionUserId }, site);
        }
    }
}
