import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import type { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesProvider } from './messages';

/** Opens the links to all messages. */
@Service()
export class AddonMessagesIndexLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonMessagesIndexLinkHandler';
    override pattern = /\/message\/index\.php((?![?&](id|user1|user2)=\d).)*$/;

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly messages = inject(AddonMessagesProvider);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.messages.isPluginEnabled(siteId);
    }

    override getActions(): CoreContentLinksAction[] {
        return [
            {
                action: async (siteId, navCtrl) => {
                    const page = (await this.messages.isGroupMessagingEnabledInSite(siteId))
                        ? 'AddonMessagesGroupConversationsPage'
                        : 'AddonMessagesIndexPage';
                    await this.linkHelper.goInSite(navCtrl, page, {}, siteId);
                },
            },
        ];
    }
}

/** Opens the links to the messages with one person. */
@Service()
export class AddonMessagesDiscussionLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonMessagesDiscussionLinkHandler';
    override pattern = /\/message\/index\.php.*([?&](id|user1|user2)=\d+)/;
    // Only one of two people on the same device can open what they write to each other.
    override checkAllUsers = true;

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly sites = inject(CoreSitesProvider);

    override async isEnabled(siteId: string, _url: string, params: Record<string, string>): Promise<boolean> {
        const { id, user1, user2 } = params;
        if (!(id || user2) || !(await this.messages.isPluginEnabled(siteId))) {
            return false;
        }

        return !user1 || parseInt(user1, 10) === (await this.sites.getSite(siteId)).getUserId();
    }

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        const userId = parseInt(params['id'] || params['user2'], 10);

        return [
            {
                action: (siteId, navCtrl) => this.linkHelper.goInSite(navCtrl, 'AddonMessagesDiscussionPage', { userId }, siteId),
            },
        ];
    }
}

/** Opens the links to those who ask to become contacts. */
@Service()
export class AddonMessagesContactRequestLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonMessagesContactRequestLinkHandler';
    override pattern = /\/message\/pendingcontactrequests\.php/;

    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly messages = inject(AddonMessagesProvider);

    override async isEnabled(siteId: string): Promise<boolean> {
        return (await this.messages.isPluginEnabled(siteId)) && this.messages.isGroupMessagingEnabledInSite(siteId);
    }

    override getActions(): CoreContentLinksAction[] {
        return [{ action: (siteId, navCtrl) => this.linkHelper.goInSite(navCtrl, 'AddonMessagesContactsPage', {}, siteId) }];
    }
}
