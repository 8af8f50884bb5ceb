import { inject, Service } from '@angular/core';

import { AddonMessagesProvider } from './messages';
import type { AddonMessagesConversation } from './records';

/** What scripts of sites find in `AddonMessagesProvider` in another form than the app. */
@Service()
export class AddonMessagesProviderForScripts {
    private readonly messages = inject(AddonMessagesProvider);

    getConversation(
        conversationId: number,
        includeContactRequests?: boolean,
        includePrivacyInfo?: boolean,
        messageOffset = 0,
        messageLimit = 1,
        memberOffset = 0,
        memberLimit = 2,
        newestFirst = true,
        siteId?: string,
        userId?: number,
    ): Promise<AddonMessagesConversation> {
        const parts = { messageOffset, messageLimit, memberOffset, memberLimit, newestFirst };

        return this.messages.getConversation(conversationId, {
            includeContactRequests,
            includePrivacyInfo,
            ...parts,
            siteId,
            userId,
        });
    }

    getConversationBetweenUsers(
        otherUserId: number,
        includeContactRequests?: boolean,
        includePrivacyInfo?: boolean,
        messageOffset = 0,
        messageLimit = 1,
        memberOffset = 0,
        memberLimit = 2,
        newestFirst = true,
        siteId?: string,
        userId?: number,
    ): Promise<AddonMessagesConversation> {
        const parts = { messageOffset, messageLimit, memberOffset, memberLimit, newestFirst };

        return this.messages.getConversationBetweenUsers(otherUserId, {
            includeContactRequests,
            includePrivacyInfo,
            ...parts,
            siteId,
            userId,
        });
    }

    getSelfConversation(
        messageOffset = 0,
        messageLimit = 1,
        newestFirst = true,
        siteId?: string,
        userId?: number,
    ): Promise<AddonMessagesConversation> {
        return this.messages.getSelfConversation({ messageOffset, messageLimit, newestFirst, siteId, userId });
    }
}
