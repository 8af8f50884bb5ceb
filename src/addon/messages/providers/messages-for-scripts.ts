import { inject, Service } from '@angular/core';

import { CoreSitesReadingStrategy } from '@providers/sites';

import { AddonMessagesProvider } from './messages';
import type {
    AddonMessagesConversation,
    AddonMessagesConversationMessagesOptions,
    AddonMessagesConversationPage,
} from './records';

type MessagesOptions = AddonMessagesConversationMessagesOptions & { forceCache?: boolean; ignoreCache?: boolean };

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

    /** One page of the messages. `ignoreCache` asks the site itself, and `forceCache` takes what is stored, however old. */
    getConversationMessages(
        conversationId: number,
        { forceCache, ignoreCache, ...options }: MessagesOptions = {},
    ): Promise<AddonMessagesConversationPage> {
        const { OnlyNetwork, PreferCache } = CoreSitesReadingStrategy;
        const readingStrategy = ignoreCache ? OnlyNetwork : forceCache ? PreferCache : undefined;

        return this.messages.getConversationMessages(conversationId, { readingStrategy, ...options });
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
