import { inject, Service } from '@angular/core';

import type { CoreSiteReadPreSets } from '@providers/site';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { AddonMessagesDiscussionsReading } from './messages-discussions';
import type {
    AddonMessagesAddressee,
    AddonMessagesOfflineConversationMessageEntry,
    AddonMessagesOfflineMessageEntry,
} from './messages-offline';
import { AddonMessagesSync } from './messages-sync';
import type {
    AddonMessagesFoundMessage,
    AddonMessagesMember,
    AddonMessagesMessage,
    AddonMessagesSendToUserAnswer,
    AddonMessagesSiteMessage,
} from './records';

/** What became of a message: the site has it, or it waits. */
export type AddonMessagesSendResult<Answer, Row> = { sent: true; message: Answer } | { sent: false; message: Row };

/** What people write to each other. */
@Service()
export class AddonMessagesProvider extends AddonMessagesDiscussionsReading {
    private readonly time = inject(CoreTimeUtilsProvider);

    /**
     * Sends a message to a user, after all that waits for them, or keeps it until it can be sent. Fails if the site refuses it.
     *
     * @param message HTML.
     * @param isWaiting Whether somebody is there to be told of a refusal. Otherwise it is kept for them.
     */
    async sendMessage(
        toUserId: number,
        message: string,
        siteId = this.sites.getCurrentSiteId(),
        isWaiting?: () => boolean,
        draft?: CoreOutboxDraft,
    ): Promise<AddonMessagesSendResult<AddonMessagesSendToUserAnswer, AddonMessagesOfflineMessageEntry>> {
        const row = await this.offline.createMessage(toUserId, message, siteId);
        const result = await AddonMessagesSync.instance.toUsers.submit(row, siteId, isWaiting, draft);

        return result.sent ? { sent: true, message: result.answer } : { sent: false, message: row };
    }

    /** The same for a conversation. */
    async sendMessageToConversation(
        conversation: AddonMessagesAddressee,
        message: string,
        siteId = this.sites.getCurrentSiteId(),
        isWaiting?: () => boolean,
        draft?: CoreOutboxDraft,
    ): Promise<
        | AddonMessagesSendResult<AddonMessagesSiteMessage, AddonMessagesOfflineConversationMessageEntry>
        | AddonMessagesSendResult<AddonMessagesSendToUserAnswer, AddonMessagesOfflineMessageEntry>
    > {
        const { type, userid } = conversation;
        const isIndividual = type === AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_INDIVIDUAL;
        if (isIndividual && userid && (await this.offline.hasMessages(userid, siteId))) {
            // These were written before the two had a conversation, and must arrive first.
            return this.sendMessage(userid, message, siteId, isWaiting, draft);
        }
        const row = await this.offline.createConversationMessage(conversation, message, siteId);
        const result = await AddonMessagesSync.instance.toConversations.submit(row, siteId, isWaiting, draft);

        return result.sent ? { sent: true, message: result.answer } : { sent: false, message: row };
    }

    async sendMessageOnline(toUserId: number, message: string, siteId?: string): Promise<AddonMessagesSendToUserAnswer> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const [answer] = await this.sendMessagesOnline([{ touserid: toUserId, text: message, textformat: 1 }], siteId);
        if (answer.msgid === -1) {
            throw this.utils.createFakeWSError(answer.errormessage ?? '');
        }
        await this.utils.ignoreErrors(this.invalidateDiscussionCache(toUserId, siteId));

        return answer;
    }

    /** Gives what the site says to each message, in their order. */
    async sendMessagesOnline(
        messages: { touserid: number; text: string; textformat: number }[],
        siteId?: string,
    ): Promise<AddonMessagesSendToUserAnswer[]> {
        const site = await this.sites.getSite(siteId);

        return site.write<AddonMessagesSendToUserAnswer[]>('core_message_send_instant_messages', { messages });
    }

    async sendMessageToConversationOnline(
        conversationId: number,
        message: string,
        siteId?: string,
    ): Promise<AddonMessagesSiteMessage> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const [sent] = await this.sendMessagesToConversationOnline(conversationId, [{ text: message }], siteId);
        await this.utils.ignoreErrors(this.invalidateConversationMessages(conversationId, siteId));

        return sent;
    }

    async sendMessagesToConversationOnline(
        conversationId: number,
        messages: { text: string; textformat?: number }[],
        siteId?: string,
    ): Promise<AddonMessagesSiteMessage[]> {
        const site = await this.sites.getSite(siteId);

        return site.write<AddonMessagesSiteMessage[]>('core_message_send_messages_to_conversation', {
            conversationid: conversationId,
            messages: messages.map(({ text, textformat = 1 }) => ({ text, textformat })),
        });
    }

    /** Deletes a message of the current account, or one that waits. */
    async deleteMessage(
        message: Pick<AddonMessagesMessage, 'id' | 'text' | 'timecreated' | 'conversationid' | 'touserid' | 'smallmessage'> & {
            read?: number;
        },
        deleteForAll = false,
    ): Promise<void> {
        const { id, text, timecreated, conversationid, touserid, smallmessage } = message;
        if (id) {
            return deleteForAll ? this.deleteMessageForAllOnline(id) : this.deleteMessageOnline(id, message.read);
        }

        const { toConversations, toUsers } = AddonMessagesSync.instance;
        if (conversationid) {
            const [row] = await this.offline.conversationMessages.getAll({ conversationid, text, timecreated });
            await toConversations.discard(row);
        } else {
            const [row] = await this.offline.messages.getAll({ touserid, smallmessage, timecreated });
            await toUsers.discard(row);
        }
    }

    /** @param read Whether it was read, on sites that keep read messages apart. */
    async deleteMessageOnline(id: number, read?: number, userId?: number): Promise<void> {
        const site = await this.sites.getSite();
        const data = { messageid: id, userid: userId ?? site.getUserId(), ...(read === undefined ? {} : { read }) };
        await site.write('core_message_delete_message', data, { responseExpected: false });
    }

    async deleteMessageForAllOnline(id: number, userId?: number): Promise<void> {
        const site = await this.sites.getSite();
        const data = { messageid: id, userid: userId ?? site.getUserId() };
        await site.write('core_message_delete_message_for_all_users', data, { responseExpected: false });
    }

    async markMessageRead(messageId: number, siteId?: string): Promise<unknown> {
        const site = await this.sites.getSite(siteId);
        const data = { messageid: messageId, timeread: this.time.timestamp() };

        return site.write('core_message_mark_message_read', data, { isUrgent: true });
    }

    /** @param otherUserId Whom the user talks to there, if it is one person. */
    async markAllConversationMessagesRead(conversationId: number, siteId?: string, otherUserId?: number): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const userid = site.getUserId();
        const data = { userid, conversationid: conversationId };
        await site.write('core_message_mark_all_conversation_messages_as_read', data, {
            responseExpected: false,
            isUrgent: true,
        });
        const read = { isread: true, unreadcount: null };
        // It opens from these, and would show old messages as new.
        const keys = [this.getCacheKeyForConversation(userid, conversationId)];
        if (otherUserId) {
            keys.push(this.getCacheKeyForConversationBetweenUsers(userid, otherUserId));
        }
        await Promise.all([
            this.changeStoredLists(site, userid, (conversations) =>
                conversations.map((listed) => (Number(listed.id) === conversationId ? { ...listed, ...read } : listed)),
            ),
            ...keys.map((key) =>
                this.utils.ignoreErrors(site.changeStored<object>(key, (conversation) => Object.assign(conversation, read))),
            ),
        ]);
    }

    async markAllMessagesRead(userIdFrom: number, siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);
        const data = { useridto: site.getUserId(), useridfrom: userIdFrom };

        return site.write<boolean>('core_message_mark_all_messages_as_read', data, { typeExpected: 'boolean', isUrgent: true });
    }

    // Searches ask the site. Without it, what it said to the same words before will do.

    /** @param limit 0 for all. */
    async searchContacts(query: string, limit = 100, siteId?: string): Promise<AddonMessagesMember[]> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const found = await this.search<AddonMessagesMember[]>(
            'core_message_search_contacts',
            { searchtext: query, onlymycourses: 0 },
            [{ id: 0, fullname: '' }],
            siteId,
        );
        const users = limit ? found.slice(0, limit) : found;
        this.keepUsers(users, siteId);

        return users;
    }

    /** People by name, the contacts apart from the others. */
    async searchUsers(
        query: string,
        limitFrom = 0,
        limitNum = AddonMessagesProvider.LIMIT_SEARCH,
        siteId?: string,
    ): Promise<{
        contacts: AddonMessagesMember[];
        nonContacts: AddonMessagesMember[];
        canLoadMoreContacts: boolean;
        canLoadMoreNonContacts: boolean;
    }> {
        const site = await this.sites.getSite(siteId);
        const answer = await this.search<{ contacts: AddonMessagesMember[]; noncontacts: AddonMessagesMember[] }>(
            'core_message_message_search_users',
            { userid: site.getUserId(), search: query, limitfrom: limitFrom, limitnum: this.getLimit(limitNum) },
            { contacts: [{ id: 0, fullname: '' }], noncontacts: [{ id: 0, fullname: '' }] },
            site.getId(),
        );
        const [contacts, canLoadMoreContacts] = this.cutPage(answer.contacts, limitNum);
        const [nonContacts, canLoadMoreNonContacts] = this.cutPage(answer.noncontacts, limitNum);
        this.keepUsers([...contacts, ...nonContacts], site.getId());

        return { contacts, nonContacts, canLoadMoreContacts, canLoadMoreNonContacts };
    }

    /** @param userId Whose messages to search; those of the account when absent. */
    async searchMessages(
        query: string,
        userId?: number,
        limitFrom = 0,
        limitNum = AddonMessagesProvider.LIMIT_SEARCH,
        siteId?: string,
    ): Promise<{ messages: AddonMessagesFoundMessage[]; canLoadMore: boolean }> {
        const site = await this.sites.getSite(siteId);
        const { contacts = [] } = await this.search<{ contacts?: Omit<AddonMessagesFoundMessage, 'id'>[] }>(
            'core_message_data_for_messagearea_search_messages',
            {
                userid: userId ?? site.getUserId(),
                search: query,
                limitfrom: limitFrom,
                limitnum: this.getLimit(limitNum),
            },
            { 'contacts?': [{ userid: 0, fullname: '' }] },
            site.getId(),
        );
        const [page, canLoadMore] = this.cutPage(contacts, limitNum);
        const messages = page.map((message) => ({ ...message, id: message.userid }));
        this.keepUsers(messages, site.getId());

        return { messages, canLoadMore };
    }

    private async search<T>(
        method: string,
        data: object,
        shape: NonNullable<CoreSiteReadPreSets<NoInfer<T>>['shape']>,
        siteId?: string,
    ): Promise<T> {
        const site = await this.sites.getSite(siteId);

        return site.read<T>(method, data, { getFromCache: false, shape });
    }
}
