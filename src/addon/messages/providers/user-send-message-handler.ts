import { inject, Service } from '@angular/core';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';
import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesProvider } from './messages';

/** Leads from a profile to the conversation with that person. */
@Service()
export class AddonMessagesSendMessageUserHandler implements CoreUserProfileHandler {
    readonly name = 'AddonMessages:sendMessage';
    readonly priority = 1000;
    readonly type = CoreUserDelegate.TYPE_COMMUNICATION;

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly sites = inject(CoreSitesProvider);

    isEnabled(): Promise<boolean> {
        return this.messages.isPluginEnabled();
    }

    /** People write to themselves too, where the site lets them. */
    isEnabledForUser({ id }: CoreUserProfile): boolean {
        const site = this.sites.getCurrentSite();

        return !!site && (Number(id) !== site.getUserId() || site.isVersionGreaterEqualThan('3.7'));
    }

    getDisplayData(): CoreUserProfileHandlerData {
        return {
            icon: 'send',
            title: 'addon.messages.message',
            class: 'addon-messages-send-message-handler',
            action: (event, navCtrl, { id }) => {
                event.preventDefault();
                event.stopPropagation();
                const params = { userId: Number(id), showKeyboard: true };
                void this.linkHelper.goInSite(navCtrl, 'AddonMessagesDiscussionPage', params);
            },
        };
    }
}
