import { inject, Service } from '@angular/core';

import {
    type AddonMessagesAddressee,
    type AddonMessagesOfflineConversationMessageEntry,
    type AddonMessagesOfflineMessageEntry,
    AddonMessagesOfflineProvider,
} from './messages-offline';

/** What scripts of sites find in `AddonMessagesOfflineProvider` besides its own operations. */
@Service()
export class AddonMessagesOfflineProviderForScripts {
    private readonly service = inject(AddonMessagesOfflineProvider);

    async saveMessage(toUserId: number, message: string, siteId?: string): Promise<AddonMessagesOfflineMessageEntry> {
        const row = await this.service.createMessage(toUserId, message, siteId);
        await this.service.messages.put(row, siteId);

        return row;
    }

    async saveConversationMessage(
        conversation: AddonMessagesAddressee,
        message: string,
        siteId?: string,
    ): Promise<AddonMessagesOfflineConversationMessageEntry> {
        const row = await this.service.createConversationMessage(conversation, message, siteId);
        await this.service.conversationMessages.put(row, siteId);

        return row;
    }

    hasConversationMessages(conversationId: number, siteId?: string): Promise<boolean> {
        return this.service.conversationMessages.has({ conversationid: conversationId }, siteId);
    }

    deleteMessage(toUserId: number, message: string, timeCreated: number, siteId?: string): Promise<void> {
        return this.service.messages.delete({ touserid: toUserId, smallmessage: message, timecreated: timeCreated }, siteId);
    }

    deleteConversationMessage(conversationId: number, message: string, timeCreated: number, siteId?: string): Promise<void> {
        const key = { conversationid: conversationId, text: message, timecreated: timeCreated };

        return this.service.conversationMessages.delete(key, siteId);
    }
}
