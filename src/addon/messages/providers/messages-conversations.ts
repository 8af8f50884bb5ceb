import { CoreSite, CoreSiteReadPreSets } from '@providers/site';
import type { CoreSitesReadingStrategy } from '@providers/sites/records';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import type { CoreWSError } from '@providers/ws';

import { AddonMessagesSite } from './messages-site';
import * as orders from './orders';
import type {
    AddonMessagesConversation,
    AddonMessagesConversationCounts,
    AddonMessagesConversationMessagesOptions,
    AddonMessagesConversationOptions,
    AddonMessagesConversationPage,
    AddonMessagesConversationType,
    AddonMessagesMember,
    AddonMessagesSiteConversation,
    AddonMessagesSiteMessage,
} from './records';

/** Numbers by the type of conversation. */
interface CountsAnswer {
    favourites: number;
    types: Record<number, number>;
}

interface MessagesAnswer {
    members?: AddonMessagesMember[];
    messages: AddonMessagesSiteMessage[];
}

const CONVERSATION_SHAPE = {
    id: 0,
    type: 0,
    'members?': [{ id: 0, fullname: '' }],
    'messages?': [{ id: 0, useridfrom: 0, text: '', timecreated: 0 }],
} as const;

/** The site knows these for conversations with others only. */
const getMemberParams = ({
    includeContactRequests = false,
    includePrivacyInfo = false,
    memberOffset = 0,
    memberLimit = 2,
}: AddonMessagesConversationOptions) => ({
    includecontactrequests: Number(includeContactRequests),
    includeprivacyinfo: Number(includePrivacyInfo),
    memberoffset: memberOffset,
    memberlimit: memberLimit,
});

/** Reads and changes conversations. Without a user these are the account's own. */
export abstract class AddonMessagesConversations extends AddonMessagesSite {
    readonly formatConversation = orders.formatConversation;
    readonly sortConversations = orders.sortConversations;
    readonly sortMessages = orders.sortMessages;

    /**
     * One page of a list of conversations, in the site's order.
     *
     * @param favourites Whether to get only favourites, or only others; both when absent.
     * @param readingStrategy In place of `forceCache` and `ignoreCache`.
     */
    async getConversations(
        type?: AddonMessagesConversationType,
        favourites?: boolean,
        limitFrom = 0,
        siteId?: string,
        userId?: number,
        forceCache?: boolean,
        ignoreCache?: boolean,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<{ conversations: AddonMessagesConversation[]; canLoadMore: boolean }> {
        const site = await this.sites.getSite(siteId);
        userId ??= site.getUserId();
        const data = {
            userid: userId,
            limitfrom: limitFrom,
            limitnum: AddonMessagesSite.LIMIT_MESSAGES + 1,
            ...(type === undefined ? {} : { type }),
            ...(favourites === undefined ? {} : { favourites: Number(favourites) }),
        };
        const preSets: CoreSiteReadPreSets<{ conversations: AddonMessagesSiteConversation[] }> = {
            cacheKey: this.getCacheKeyForConversations(userId, type, favourites),
            shape: { conversations: [CONVERSATION_SHAPE] },
            ...getCachePreSets(ignoreCache, forceCache),
            ...this.sites.getReadingStrategyPreSets(readingStrategy),
        };
        const read = (more = {}) =>
            site.read<{ conversations: AddonMessagesSiteConversation[] }>(
                'core_message_get_conversations',
                { ...data, ...more },
                preSets,
            );

        // Answers from before the site had this parameter are stored without it.
        const hasSelf = site.isVersionGreaterEqualThan('3.7') && type !== AddonMessagesSite.MESSAGE_CONVERSATION_TYPE_GROUP;
        const { conversations: found } = await (hasSelf ? read({ mergeself: 1 }).catch(() => read()) : read());

        const conversations = found
            .slice(0, AddonMessagesSite.LIMIT_MESSAGES)
            .map((conversation) => this.formatConversation(conversation, userId));
        const [newest] = conversations;
        const isOfAll = type === undefined && favourites === undefined;
        if (limitFrom === 0 && (isOfAll || newest)) {
            const message = newest?.sentfromcurrentuser ? undefined : newest?.messages?.[0];
            const received = message && { id: message.id, timecreated: Number(message.timecreated) * 1000 };
            void this.utils.ignoreErrors(this.storeLastReceivedMessageIfNeeded(isOfAll ? 0 : newest.id, received, site.getId()));
        }

        return { conversations, canLoadMore: found.length > AddonMessagesSite.LIMIT_MESSAGES };
    }

    async getConversationCounts(
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonMessagesConversationCounts> {
        return this.readCounts(
            'core_message_get_conversation_counts',
            this.getCacheKeyForConversationCounts(),
            await this.sites.getSite(siteId),
            readingStrategy,
        );
    }

    getConversation(conversationId: number, options: AddonMessagesConversationOptions = {}): Promise<AddonMessagesConversation> {
        return this.readConversation(
            'core_message_get_conversation',
            { conversationid: conversationId, ...getMemberParams(options) },
            (userId) => this.getCacheKeyForConversation(userId, conversationId),
            options,
        );
    }

    /** The conversation of two people alone. Fails with the code "errorconversationdoesnotexist" if they have none yet. */
    getConversationBetweenUsers(
        otherUserId: number,
        options: AddonMessagesConversationOptions = {},
    ): Promise<AddonMessagesConversation> {
        return this.readConversation(
            'core_message_get_conversation_between_users',
            { otheruserid: otherUserId, ...getMemberParams(options) },
            (userId) => this.getCacheKeyForConversationBetweenUsers(userId, otherUserId),
            options,
        );
    }

    /** The user's conversation with themselves, for notes. */
    getSelfConversation(options: AddonMessagesConversationOptions = {}): Promise<AddonMessagesConversation> {
        return this.readConversation(
            'core_message_get_self_conversation',
            {},
            (userId) => this.getCacheKeyForSelfConversation(userId),
            options,
        );
    }

    /** @param limitTo 0 for all. */
    async getConversationMembers(
        conversationId: number,
        limitFrom = 0,
        limitTo = AddonMessagesSite.LIMIT_MESSAGES,
        includeContactRequests = false,
        siteId?: string,
        userId?: number,
    ): Promise<{ members: AddonMessagesMember[]; canLoadMore: boolean }> {
        const site = await this.sites.getSite(siteId);
        userId ??= site.getUserId();
        const found = await site.read<AddonMessagesMember[]>(
            'core_message_get_conversation_members',
            {
                userid: userId,
                conversationid: conversationId,
                limitfrom: limitFrom,
                limitnum: this.getLimit(limitTo),
                includecontactrequests: Number(includeContactRequests),
                includeprivacyinfo: 1,
            },
            {
                cacheKey: this.getCacheKeyForConversationMembers(userId, conversationId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: [{ id: 0, fullname: '' }],
            },
        );
        const [members, canLoadMore] = this.cutPage(found, limitTo);

        return { members, canLoadMore };
    }

    /** One page of the messages of a conversation, with what waits to be sent to it at the end. */
    async getConversationMessages(
        conversationId: number,
        options: AddonMessagesConversationMessagesOptions = {},
    ): Promise<AddonMessagesConversationPage> {
        const site = await this.sites.getSite(options.siteId);
        const { userId = site.getUserId(), limitFrom = 0, timeFrom = 0 } = options;
        const limitTo = options.limitTo ?? AddonMessagesSite.LIMIT_MESSAGES;
        const reading = site.read<MessagesAnswer>(
            'core_message_get_conversation_messages',
            {
                currentuserid: userId,
                convid: conversationId,
                limitfrom: limitFrom,
                limitnum: this.getLimit(limitTo),
                newest: Number(options.newestFirst ?? true),
                timefrom: timeFrom,
            },
            {
                cacheKey: this.getCacheKeyForConversationMessages(userId, conversationId),
                shape: {
                    'members?': [{ id: 0, fullname: '' }],
                    messages: [{ id: 0, useridfrom: 0, text: '', timecreated: 0 }],
                },
                ...(limitFrom > 0 || timeFrom > 0
                    ? this.getLaterPagePreSets()
                    : this.sites.getReadingStrategyPreSets(options.readingStrategy)),
            },
        );
        const answer = await reading.catch((error: Partial<CoreWSError>): MessagesAnswer => {
            // So sites say that there is nothing.
            if (error?.errorcode === 'invalidresponse') {
                return { messages: [] };
            }
            throw error;
        });
        const [page, canLoadMore] = this.cutPage(answer.messages, limitTo);
        const messages = page.map((message) => ({ ...message, timecreated: (Number(message.timecreated) || 0) * 1000 }));
        const received = messages.find(({ useridfrom }) => Number(useridfrom) !== userId);
        if (limitFrom === 0 && received) {
            void this.utils.ignoreErrors(this.storeLastReceivedMessageIfNeeded(conversationId, received, site.getId()));
        }

        const waiting = options.excludePending ? [] : await this.offline.getConversationMessages(conversationId, site.getId());

        return {
            members: answer.members ?? [],
            messages: [...messages, ...waiting.map((message) => ({ ...message, pending: true, useridfrom: userId }))],
            canLoadMore,
        };
    }

    /** Deletes them for the user alone, with what waits to be sent to them. */
    async deleteConversations(conversationIds: number[], siteId?: string, userId?: number): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const userid = userId ?? site.getUserId();
        const data = { userid, conversationids: conversationIds };
        await site.write('core_message_delete_conversations_by_id', data, { responseExpected: false });
        await Promise.allSettled([
            ...conversationIds.map((id) => this.offline.deleteConversationMessages(id, site.getId())),
            ...conversationIds.map((id) =>
                site.changeStored<MessagesAnswer>(
                    this.getCacheKeyForConversationMessages(userid, id),
                    (answer) => (answer.messages = []),
                ),
            ),
            this.changeStoredLists(site, userid, (conversations) =>
                conversations.filter(({ id }) => !conversationIds.includes(Number(id))),
            ),
        ]);
    }

    deleteConversation(conversationId: number, siteId?: string, userId?: number): Promise<void> {
        return this.deleteConversations([conversationId], siteId, userId);
    }

    async setFavouriteConversations(conversations: number[], set: boolean, siteId?: string, userId?: number): Promise<void> {
        const method = `core_message_${set ? 'set' : 'unset'}_favourite_conversations`;
        const site = await this.sites.getSite(siteId);
        userId ??= site.getUserId();
        await site.write(method, { userid: userId, conversations }, { responseExpected: false });
        await this.invalidateChanged(conversations, site, userId);
    }

    setFavouriteConversation(conversationId: number, set: boolean, siteId?: string, userId?: number): Promise<void> {
        return this.setFavouriteConversations([conversationId], set, siteId, userId);
    }

    async muteConversations(conversations: number[], set: boolean, siteId?: string, userId?: number): Promise<void> {
        const method = `core_message_${set ? 'mute' : 'unmute'}_conversations`;
        const site = await this.sites.getSite(siteId);
        userId ??= site.getUserId();
        await site.write(method, { userid: userId, conversationids: conversations }, { responseExpected: false });
        await this.invalidateChanged(conversations, site, userId);
    }

    muteConversation(conversationId: number, set: boolean, siteId?: string, userId?: number): Promise<void> {
        return this.muteConversations([conversationId], set, siteId, userId);
    }

    /** Makes all lists of conversations old. */
    async invalidateConversations(siteId?: string, userId?: number): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getPrefixForConversations(userId ?? site.getUserId()));
    }

    invalidateConversation(conversationId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidate((site) => this.getCacheKeyForConversation(userId ?? site.getUserId(), conversationId), siteId);
    }

    invalidateConversationMembers(conversationId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidate(
            (site) => this.getCacheKeyForConversationMembers(userId ?? site.getUserId(), conversationId),
            siteId,
        );
    }

    invalidateConversationMessages(conversationId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidate(
            (site) => this.getCacheKeyForConversationMessages(userId ?? site.getUserId(), conversationId),
            siteId,
        );
    }

    invalidateConversationCounts(siteId?: string): Promise<void> {
        return this.invalidate(() => this.getCacheKeyForConversationCounts(), siteId);
    }

    /** How many rows to ask for: one more than the page has tells whether there is another page. */
    protected getLimit(limit: number): number {
        return limit > 0 ? limit + 1 : 0;
    }

    /** The rows of the page, and whether there is another one. */
    protected cutPage<T>(rows: T[], limit: number): [T[], boolean] {
        return limit > 0 ? [rows.slice(0, limit), rows.length > limit] : [rows, false];
    }

    protected async readCounts(
        method: string,
        cacheKey: string,
        site: CoreSite,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonMessagesConversationCounts> {
        const { favourites, types } = await site.read<CountsAnswer>(
            method,
            {},
            {
                cacheKey,
                shape: { favourites: 0, types: { 1: 0, 2: 0 } },
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );

        return {
            favourites: Number(favourites),
            individual: Number(types[AddonMessagesSite.MESSAGE_CONVERSATION_TYPE_INDIVIDUAL]),
            group: Number(types[AddonMessagesSite.MESSAGE_CONVERSATION_TYPE_GROUP]),
            self: Number(types[AddonMessagesSite.MESSAGE_CONVERSATION_TYPE_SELF]) || 0,
        };
    }

    /** Changes the stored lists, so that they do not show again how things were before. Never fails. */
    protected async changeStoredLists(
        site: CoreSite,
        userId: number,
        change: (conversations: AddonMessagesSiteConversation[]) => AddonMessagesSiteConversation[],
    ): Promise<void> {
        await Promise.allSettled(
            AddonMessagesSite.LISTS.map(([type, favourites]) =>
                site.changeStored<{ conversations: AddonMessagesSiteConversation[] }>(
                    this.getCacheKeyForConversations(userId, type, favourites),
                    (answer) => (answer.conversations = change(answer.conversations)),
                ),
            ),
        );
    }

    private async invalidateChanged(conversationIds: number[], site: CoreSite, userId: number): Promise<void> {
        await Promise.allSettled(conversationIds.map((id) => this.invalidateConversation(id, site.getId(), userId)));
    }

    private async readConversation(
        method: string,
        params: Record<string, number>,
        getCacheKey: (userId: number) => string,
        {
            messageOffset = 0,
            messageLimit = 1,
            newestFirst = true,
            siteId,
            readingStrategy,
            ...options
        }: AddonMessagesConversationOptions,
    ): Promise<AddonMessagesConversation> {
        const site = await this.sites.getSite(siteId);
        const { userId = site.getUserId() } = options;
        const conversation = await site.read<AddonMessagesSiteConversation>(
            method,
            {
                userid: userId,
                ...params,
                messageoffset: messageOffset,
                messagelimit: messageLimit,
                newestmessagesfirst: Number(newestFirst),
            },
            {
                cacheKey: getCacheKey(userId),
                shape: CONVERSATION_SHAPE,
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );

        return this.formatConversation(conversation, userId);
    }
}
