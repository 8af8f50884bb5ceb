import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import { isSameWriting } from '@providers/sync/arrival';
import { CoreOfflineTable, integer, text } from '@providers/sync/offline-table';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonMessagesProvider } from './messages';
import type { AddonMessagesOfflineConversationMessageEntry, AddonMessagesOfflineMessageEntry } from './messages-offline';
import type { AddonMessagesMessage, AddonMessagesMessagesPage } from './records';

type Placed = Pick<AddonMessagesMessage, 'id' | 'timecreated'>;

/** A message on its way, with what is needed to find it on the site. */
export interface AddonMessagesSending {
    siteId: string;
    /** What tells its conversation, or its addressee, from others. */
    discussion: string;
    /** HTML. */
    text: string;
    /** Milliseconds; no two messages of a discussion have the same. */
    timecreated: number;
    /** Reads the messages of the discussion, newest first, in pages. */
    read(from: number, mustAskSite: boolean): Promise<AddonMessagesMessagesPage>;
    /** A number that grows from message to message of the discussion. */
    getPlace(message: Placed): number;
}

/** Pages that are searched for a message, so that one cannot keep the rest waiting for long. */
const SEARCHED_PAGES = 20;

const getStrategy = (mustAskSite: boolean): CoreSitesReadingStrategy =>
    mustAskSite ? CoreSitesReadingStrategy.OnlyNetwork : CoreSitesReadingStrategy.PreferCache;

/**
 * Finds out whether a message is on the site already, when it was being sent and the answer got lost.
 *
 * People often write the same word twice, and the clocks of devices are wrong. So before each message it notes how far the discussion
 * had come: only what stands after that can be the message, and no message of the site can stand for two.
 */
@Service()
export class AddonMessagesSentMarks {
    private readonly marks = new CoreOfflineTable(
        'addon_messages_sent_marks',
        {
            discussion: text,
            /** The place of the newest message that is known to be none of those that wait. */
            place: integer,
            /** The time of the row that this message was; 0 if it was none. */
            timecreated: integer,
        },
        ['discussion'],
    );

    private readonly messages = inject(AddonMessagesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    ofConversation(row: AddonMessagesOfflineConversationMessageEntry, siteId: string): AddonMessagesSending {
        const { conversationid, timecreated } = row;

        return {
            siteId,
            discussion: `conversation-${conversationid}`,
            text: row.text,
            timecreated,
            read: (limitFrom, mustAskSite) =>
                this.messages.getConversationMessages(conversationid, {
                    limitFrom,
                    excludePending: true,
                    readingStrategy: getStrategy(mustAskSite),
                    siteId,
                }),
            getPlace: ({ id = 0 }) => Number(id),
        };
    }

    async ofUser(row: AddonMessagesOfflineMessageEntry, siteId: string): Promise<AddonMessagesSending> {
        const { touserid, useridfrom, smallmessage, timecreated } = row;
        // Older sites give a message another id once it was read.
        const hasLastingIds = await this.messages.isGroupMessagingEnabledInSite(siteId);

        return {
            siteId,
            discussion: `user-${touserid}`,
            text: smallmessage,
            timecreated,
            read: async (_from, mustAskSite) => {
                const limitnum = AddonMessagesProvider.LIMIT_MESSAGES;
                const messages = await this.messages.getRecentMessages(
                    { useridfrom, useridto: touserid, limitnum },
                    {
                        cacheKey: this.messages.getCacheKeyForDiscussion(touserid),
                        ...this.sites.getReadingStrategyPreSets(getStrategy(mustAskSite)),
                    },
                    0,
                    0,
                    false,
                    siteId,
                );

                return { messages, canLoadMore: false };
            },
            getPlace: ({ id = 0, timecreated: time }) => (hasLastingIds ? Number(id) : time),
        };
    }

    /** Runs what sends a message, between notes of how far the discussion had come before, and has come by it. */
    async keepDuring<T>(
        sending: AddonMessagesSending,
        send: () => Promise<T>,
        toMessage: (answer: T) => Placed | Promise<Placed>,
    ): Promise<T> {
        const { discussion, siteId, timecreated } = sending;
        const [mark, known] = await Promise.all([this.getMark(sending), this.readKnown(sending)]);
        const place = Math.max(mark?.place ?? 0, ...known.map(sending.getPlace));
        await this.marks.put({ discussion, place, timecreated: 0 }, siteId);

        const sent = await send();
        await this.marks.put({ discussion, place: sending.getPlace(await toMessage(sent)), timecreated }, siteId);

        return sent;
    }

    async hasArrived(sending: AddonMessagesSending): Promise<boolean> {
        const { discussion, siteId, timecreated } = sending;
        const mark = await this.getMark(sending);
        if (mark?.timecreated === timecreated) {
            return true;
        }

        const found = await this.find(sending, mark?.place ?? 0);
        if (found) {
            await this.marks.put({ discussion, place: sending.getPlace(found), timecreated }, siteId);
        }

        return !!found;
    }

    /** The first message of the user after a place that says the same. */
    private async find(sending: AddonMessagesSending, place: number): Promise<AddonMessagesMessage | undefined> {
        const userId = (await this.sites.getSite(sending.siteId)).getUserId();
        let first: AddonMessagesMessage | undefined;
        let seen = 0;
        for (let page = 0; page < SEARCHED_PAGES; page++) {
            const { messages, canLoadMore } = await sending.read(seen, true);
            const later = messages.filter((message) => sending.getPlace(message) > place);
            first =
                later.findLast(
                    ({ useridfrom, text: found }) => Number(useridfrom) === userId && isSameWriting(sending.text, found),
                ) ?? first;
            seen += messages.length;
            if (!canLoadMore || later.length < messages.length) {
                break;
            }
        }

        return first;
    }

    private getMark({ discussion, siteId }: AddonMessagesSending): Promise<{ place: number; timecreated: number } | undefined> {
        return this.marks.get({ discussion }, siteId).catch(() => undefined);
    }

    /** The newest messages that the device knows of. A site that refuses to tell them has none that matter. */
    private async readKnown(sending: AddonMessagesSending): Promise<AddonMessagesMessage[]> {
        try {
            return (await sending.read(0, false)).messages;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                return [];
            }
            throw error;
        }
    }
}
