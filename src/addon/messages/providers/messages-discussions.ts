import type { CoreSiteReadPreSets, CoreSiteWSPreSets } from '@providers/site';
import type { CoreSitesReadingStrategy } from '@providers/sites/records';
import { getCachePreSets } from '@providers/sites/reading-strategies';

import { AddonMessagesPeople } from './messages-people';
import { AddonMessagesSite } from './messages-site';
import type {
    AddonMessagesDiscussionMessage,
    AddonMessagesDiscussions,
    AddonMessagesMessagesPage,
    AddonMessagesUnreadCounts,
} from './records';

/** Which messages to read. A user of 0 stands for anybody. */
export interface AddonMessagesGetMessagesParams {
    useridto: number;
    useridfrom: number;
    /** 0 for the unread ones. */
    read?: 0 | 1;
    limitfrom?: number;
    limitnum: number;
}

export interface AddonMessagesMessagesAnswer {
    messages: AddonMessagesDiscussionMessage[];
}

/** Messages of sites without conversations, which know only who wrote to whom, and what is unread on any site. */
export abstract class AddonMessagesDiscussionsReading extends AddonMessagesPeople {
    /**
     * Reads messages, newest first, and converts their times to milliseconds.
     *
     * @param toDisplay Whether people will see them, so that they are no news any more.
     */
    async getMessages(
        params: AddonMessagesGetMessagesParams,
        preSets: CoreSiteWSPreSets = {},
        toDisplay = true,
        siteId?: string,
    ): Promise<AddonMessagesMessagesAnswer> {
        const site = await this.sites.getSite(siteId);
        const options: CoreSiteReadPreSets<AddonMessagesMessagesAnswer> = {
            ...preSets,
            shape: { messages: [{ id: 0, useridfrom: 0, 'timecreated?': 0 }] },
        };
        const data = { ...params, type: 'conversations', newestfirst: 1 };
        const answer = await site.read<AddonMessagesMessagesAnswer>('core_message_get_messages', data, options);
        const read: 0 | 1 = params.read === 0 ? 0 : 1;
        const toMilliseconds = (seconds?: number) => (Number(seconds) || 0) * 1000;
        const messages = answer.messages.map((message) => ({
            ...message,
            read,
            timecreated: toMilliseconds(message.timecreated),
            timeread: toMilliseconds(message.timeread),
        }));

        if (toDisplay && !read && params.useridto === site.getUserId() && !params.limitfrom) {
            void this.utils.ignoreErrors(this.storeLastReceivedMessageIfNeeded(params.useridfrom, messages[0], site.getId()));
        }

        return { ...answer, messages };
    }

    /**
     * The unread messages first, then read ones, up to the limit.
     *
     * @param mustBeWhole Whether to fail where the read ones cannot be had. People are shown the others at least.
     */
    async getRecentMessages(
        params: AddonMessagesGetMessagesParams,
        preSets?: CoreSiteWSPreSets,
        limitFromUnread = 0,
        limitFromRead = 0,
        toDisplay = true,
        siteId?: string,
        mustBeWhole = false,
    ): Promise<AddonMessagesDiscussionMessage[]> {
        const read = (state: 0 | 1, limitfrom: number, limitnum: number) =>
            this.getMessages({ ...params, read: state, limitfrom, limitnum }, preSets, toDisplay, siteId);

        const { messages: unread } = await read(0, limitFromUnread, params.limitnum);
        if (unread.length >= params.limitnum) {
            return unread;
        }
        const reading = read(1, limitFromRead, params.limitnum - unread.length);
        const { messages: rest } = await (mustBeWhole ? reading : reading.catch(() => ({ messages: [] })));

        return [...unread, ...rest];
    }

    /**
     * One page of what the user and another one wrote to each other, with what waits to be sent at the end. The numbers tell how many
     * messages of each kind are on the pages before.
     */
    async getDiscussion(
        userId: number,
        excludePending = false,
        lfReceivedUnread = 0,
        lfReceivedRead = 0,
        lfSentUnread = 0,
        lfSentRead = 0,
        toDisplay = true,
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonMessagesMessagesPage<AddonMessagesDiscussionMessage>> {
        const site = await this.sites.getSite(siteId);
        const ownId = site.getUserId();
        const limitnum = AddonMessagesSite.LIMIT_MESSAGES;
        const isFirst = !lfReceivedUnread && !lfReceivedRead && !lfSentUnread && !lfSentRead;
        const preSets = {
            cacheKey: this.getCacheKeyForDiscussion(userId),
            ...(isFirst ? this.sites.getReadingStrategyPreSets(readingStrategy) : this.getLaterPagePreSets()),
        };
        const read = (useridfrom: number, useridto: number, unread: number, alreadyRead: number) =>
            this.getRecentMessages({ useridfrom, useridto, limitnum }, preSets, unread, alreadyRead, toDisplay, site.getId());

        const [received, sent] = await Promise.all([
            read(userId, ownId, lfReceivedUnread, lfReceivedRead),
            read(ownId, userId, lfSentUnread, lfSentRead),
        ]);
        const found = this.sortMessages([...received, ...sent]);
        // A direction that is full may have more.
        const canLoadMore = found.length > limitnum || received.length >= limitnum || sent.length >= limitnum;
        const waiting = excludePending ? [] : await this.offline.getMessages(userId, site.getId());

        return {
            messages: [
                ...found.slice(-limitnum),
                ...waiting.map((message) => ({ ...message, pending: true, text: message.smallmessage })),
            ],
            canLoadMore,
        };
    }

    async getDiscussions(siteId?: string, readingStrategy?: CoreSitesReadingStrategy): Promise<AddonMessagesDiscussions> {
        const site = await this.sites.getSite(siteId);
        siteId = site.getId();
        const ownId = site.getUserId();
        const limitnum = AddonMessagesSite.LIMIT_MESSAGES;
        const preSets = {
            cacheKey: this.getCacheKeyForDiscussions(),
            ...this.sites.getReadingStrategyPreSets(readingStrategy),
        };
        const [received, sent, waiting] = await Promise.all([
            this.getRecentMessages({ useridto: ownId, useridfrom: 0, limitnum }, preSets, 0, 0, true, siteId),
            this.getRecentMessages({ useridto: 0, useridfrom: ownId, limitnum }, preSets, 0, 0, true, siteId),
            this.offline.messages.getAll({}, siteId),
        ]);

        const discussions: AddonMessagesDiscussions = {};
        const add = (userId: number, fullname: string, message: AddonMessagesDiscussionMessage) => {
            const isUnread = !message.timeread && !message.pending && Number(message.useridfrom) !== ownId;
            const discussion = (discussions[userId] ??= {
                fullname,
                profileimageurl: '',
                ...(isUnread ? { unread: true } : {}),
            });
            const { id, text, timecreated, pending = false } = message;
            const latest = discussion.message;
            const isNewer =
                !latest ||
                (pending === latest.pending
                    ? timecreated > latest.timecreated || (timecreated === latest.timecreated && (id ?? 0) > (latest.id ?? 0))
                    : pending);
            if (isNewer) {
                discussion.message = { id, user: userId, message: text, timecreated, pending };
            }
        };
        received.forEach((message) => add(message.useridfrom, message.userfromfullname ?? '', message));
        sent.forEach((message) => add(message.useridto!, message.usertofullname ?? '', message));
        waiting.forEach((row) => add(row.touserid, '', { ...row, text: row.smallmessage, pending: true }));

        await this.getDiscussionsUserImg(discussions, siteId);
        this.storeUsersFromDiscussions(discussions, siteId);

        return discussions;
    }

    /** Fills in the pictures, and the names of people who only get what waits. */
    async getDiscussionsUserImg(discussions: AddonMessagesDiscussions, siteId?: string): Promise<AddonMessagesDiscussions> {
        await Promise.allSettled(
            Object.entries(discussions).map(async ([userId, discussion]) => {
                if (!discussion.profileimageurl) {
                    const profile = await this.users.getProfile(Number(userId), undefined, true, siteId);
                    discussion.profileimageurl = profile.profileimageurl ?? '';
                    discussion.fullname ||= profile.fullname;
                }
            }),
        );

        return discussions;
    }

    storeUsersFromDiscussions(discussions: AddonMessagesDiscussions, siteId = this.sites.getCurrentSiteId()): void {
        const users = Object.entries(discussions)
            // A name that nobody told must not take the place of one that is stored.
            .filter(([, { fullname }]) => fullname)
            .map(([id, { fullname, profileimageurl }]) => ({ id: Number(id), fullname, profileimageurl }));
        this.keepUsers(users, siteId);
    }

    /** The newest unread messages to the user, from anybody. */
    async getUnreadReceivedMessages(
        toDisplay = true,
        forceCache = false,
        ignoreCache = false,
        siteId?: string,
    ): Promise<AddonMessagesMessagesAnswer> {
        const site = await this.sites.getSite(siteId);
        const limitnum = AddonMessagesSite.LIMIT_MESSAGES;

        return this.getMessages(
            { read: 0, limitfrom: 0, limitnum, useridto: site.getUserId(), useridfrom: 0 },
            getCachePreSets(ignoreCache, forceCache),
            toDisplay,
            site.getId(),
        );
    }

    /** How many conversations have something unread. Tells the event too. */
    async getUnreadConversationCounts(
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonMessagesUnreadCounts> {
        const site = await this.sites.getSite(siteId);
        const userId = site.getUserId();
        let counts: AddonMessagesUnreadCounts;

        if (this.isGroupMessagingEnabled(site)) {
            const cacheKey = this.getCacheKeyForUnreadConversationCounts();
            counts = await this.readCounts('core_message_get_unread_conversation_counts', cacheKey, site, readingStrategy);
        } else if (this.isMessageCountEnabled(site)) {
            const individual = await site.read<number>(
                'core_message_get_unread_conversations_count',
                { useridto: userId },
                {
                    cacheKey: this.getCacheKeyForMessageCount(userId),
                    typeExpected: 'number',
                    ...this.sites.getReadingStrategyPreSets(readingStrategy),
                },
            );
            counts = { favourites: 0, individual: Number(individual), group: 0, self: 0 };
        } else {
            const limitnum = AddonMessagesSite.LIMIT_MESSAGES + 1;
            const params = { read: 0, limitfrom: 0, limitnum, useridto: userId, useridfrom: 0 } as const;
            const { messages } = await this.getMessages(params, undefined, false, site.getId());
            const individual = new Set(messages.map(({ useridfrom }) => useridfrom)).size;
            const orMore = individual > AddonMessagesSite.LIMIT_MESSAGES;
            counts = { favourites: 0, individual, group: 0, self: 0, orMore };
        }
        this.events.trigger(AddonMessagesSite.UNREAD_CONVERSATION_COUNTS_EVENT, counts, site.getId());

        return counts;
    }

    async invalidateUnreadConversationCounts(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        if (this.isGroupMessagingEnabled(site)) {
            await site.invalidateWsCacheForKey(this.getCacheKeyForUnreadConversationCounts());
        } else if (this.isMessageCountEnabled(site)) {
            await site.invalidateWsCacheForKey(this.getCacheKeyForMessageCount(site.getUserId()));
        }
    }

    async refreshUnreadConversationCounts(siteId?: string): Promise<AddonMessagesUnreadCounts> {
        siteId = siteId || this.sites.getCurrentSiteId();
        await this.invalidateUnreadConversationCounts(siteId);

        return this.getUnreadConversationCounts(siteId);
    }

    invalidateDiscussionCache(userId: number, siteId?: string): Promise<void> {
        return this.invalidate(() => this.getCacheKeyForDiscussion(userId), siteId);
    }

    async invalidateDiscussionsCache(siteId?: string): Promise<void> {
        siteId = siteId || this.sites.getCurrentSiteId();
        await Promise.all([
            this.invalidate(() => this.getCacheKeyForDiscussions(), siteId),
            this.invalidateContactsCache(siteId),
        ]);
    }
}
