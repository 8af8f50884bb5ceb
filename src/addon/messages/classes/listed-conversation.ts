import { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../providers/messages';
import type { AddonMessagesConversation, AddonMessagesMessage } from '../providers/records';

/** What stored lists tell of a conversation that was never opened on this device. */
export async function findListedConversation(
    messages: AddonMessagesProvider,
    wanted: { conversationId?: number; userId?: number },
    siteId: string,
): Promise<AddonMessagesConversation | undefined> {
    const { OnlyCache } = CoreSitesReadingStrategy;
    const lists = await Promise.all(
        AddonMessagesProvider.LISTS.map(([type, favourites]) =>
            messages
                .getConversations(type, favourites, 0, siteId, undefined, undefined, undefined, OnlyCache)
                .catch(() => ({ conversations: [] })),
        ),
    );

    return lists
        .flatMap(({ conversations }) => conversations)
        .find(({ id, userid }) => (wanted.conversationId ? id === wanted.conversationId : !!userid && userid === wanted.userId));
}

/** The messages that came with the record of a conversation. */
export const getNewestMessages = ({ messages = [] }: AddonMessagesConversation): AddonMessagesMessage[] =>
    messages.map((message) => ({ ...message, timecreated: Number(message.timecreated) * 1000 }));
