import { inject, Service } from '@angular/core';

import { CoreUserProvider } from '@core/user/providers/user';
import type { CoreEventSiteData } from '@providers/events';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreOutboxCandidates, CoreOutboxQuestion } from '@providers/sync/arrival';
import { CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonMessagesProvider } from './messages';
import {
    AddonMessagesOfflineConversationMessageEntry,
    AddonMessagesOfflineMessageEntry,
    AddonMessagesOfflineProvider,
} from './messages-offline';
import type {
    AddonMessagesMessage,
    AddonMessagesSendToUserAnswer,
    AddonMessagesSiteConversation,
    AddonMessagesSiteMessage,
} from './records';

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonMessagesSyncProvider.AUTO_SYNCED]: CoreEventSiteData &
            CoreSyncResult & { activityId: string; conversationId?: number; userId?: number };
    }
}

/** Sites without conversations tell the order of messages only by the second. */
const PAUSE = 1000;

/** Sends messages, those of one conversation in the order in which they were written. */
@Service()
export class AddonMessagesSyncProvider extends CoreSyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_messages_autom_synced';
    /** Component under which refused messages are kept. */
    static readonly COMPONENT = 'AddonMessages';

    private readonly messages = inject(AddonMessagesProvider);
    private readonly offline = inject(AddonMessagesOfflineProvider);
    private readonly users = inject(CoreUserProvider);
    /** When a message last went to a site without conversations, by account. */
    private readonly lastSent = new Map<string, number>();

    private readonly common = {
        getLabel: (): string => this.translate.instant('addon.messages.messages'),
        compare: (a: { timecreated: number }, b: { timecreated: number }) => a.timecreated - b.timecreated,
        event: AddonMessagesSyncProvider.AUTO_SYNCED,
    } as const;

    readonly toConversations = this.createOutbox<AddonMessagesOfflineConversationMessageEntry, AddonMessagesSiteMessage>({
        ...this.common,
        table: this.offline.conversationMessages,
        getItemId: ({ conversationid }) => this.getSyncId(conversationid),
        getEventData: ({ conversationid }) => ({ conversationId: conversationid }),
        send: ({ conversationid, text }, { siteId }) =>
            this.messages.sendMessageToConversationOnline(conversationid, text, siteId),
        findOnSite: (row, options) => this.findInConversation(row, options),
        updateStored: (row, stored) => this.enterMessage(row, stored),
        describe: ({ text, conversation, conversationid }) => ({
            name: '',
            text,
            getWarning: (error) =>
                this.translate.instant('addon.messages.warningconversationmessagenotsent', {
                    conversation: this.textUtils.parseJSON<{ name?: string }>(conversation, {}).name || conversationid,
                    error,
                }),
        }),
    });

    readonly toUsers = this.createOutbox<AddonMessagesOfflineMessageEntry, AddonMessagesSendToUserAnswer>({
        ...this.common,
        table: this.offline.messages,
        getItemId: ({ touserid }) => this.getSyncId(undefined, touserid),
        getEventData: ({ touserid }) => ({ userId: touserid }),
        send: (row, { siteId }) => this.sendToUser(row, siteId),
        findOnSite: (row, options) => this.findToUser(row, options),
        // Older sites give a message another id once it was read.
        getEntryId: ({ msgid, conversationid, timecreated }) => (conversationid ? msgid : timecreated),
        describe: async ({ touserid, smallmessage }, siteId) => {
            const profile = await this.users.getProfile(touserid, undefined, true, siteId).catch(() => undefined);

            return {
                name: '',
                text: smallmessage,
                getWarning: (error) =>
                    this.translate.instant('addon.messages.warningmessagenotsent', {
                        user: profile?.fullname || touserid,
                        error,
                    }),
            };
        },
    });

    constructor() {
        super('AddonMessagesSync', AddonMessagesSyncProvider.COMPONENT);
    }

    /** What waits for a conversation, or for a user, is one item under this id. */
    getSyncId(conversationId?: number, userId?: number): string {
        return conversationId ? `conversation-${conversationId}` : `user-${userId}`;
    }

    /** Sends what waits for a conversation, if one is given, or for a user. Gives the warnings. */
    async syncDiscussion(conversationId?: number, userId?: number, siteId?: string): Promise<string[]> {
        const id = this.getSyncId(conversationId, userId);
        const { warnings } = await (conversationId ? this.toConversations : this.toUsers).sync(id, siteId);

        return warnings;
    }

    /** Completes when nothing is being synchronised there. */
    async waitForSyncConversation(conversationId?: number, userId?: number, siteId?: string): Promise<void> {
        await this.waitForSync(this.getSyncId(conversationId, userId), siteId);
    }

    private async sendToUser(row: AddonMessagesOfflineMessageEntry, siteId: string): Promise<AddonMessagesSendToUserAnswer> {
        const hasConversations = await this.messages.isGroupMessagingEnabledInSite(siteId);
        if (!hasConversations) {
            await this.utils.wait(Math.max(0, (this.lastSent.get(siteId) ?? 0) + PAUSE - Date.now()));
        }

        const answer = await this.messages
            .sendMessageOnline(row.touserid, row.smallmessage, siteId)
            // The site may have it without an answer, too.
            .finally(() => this.lastSent.set(siteId, Date.now()));
        if (answer.timecreated) {
            return answer;
        }
        // Older sites tell the time only with the messages. Once read, it also shows if the connection goes again.
        const { OnlyNetwork } = CoreSitesReadingStrategy;
        const sent = await this.readSent(row, { siteId, readingStrategy: OnlyNetwork }).catch(() => []);

        return sent.length ? { ...answer, timecreated: Math.max(...sent.map(({ timecreated }) => timecreated)) / 1000 } : answer;
    }

    private async findInConversation(
        { conversationid, text }: AddonMessagesOfflineConversationMessageEntry,
        { siteId, readingStrategy, since }: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<AddonMessagesSiteMessage>> {
        const { messages } = await this.messages.getConversationMessages(conversationid, {
            ...(since && { timeFrom: since, limitTo: 0 }),
            excludePending: true,
            readingStrategy,
            siteId,
        });

        return {
            sent: { userId: (await this.sitesProvider.getSite(siteId)).getUserId(), texts: [text] },
            found: messages.map(({ id, useridfrom, text: found, timecreated }) => {
                const answer = { id: Number(id), useridfrom, text: found, timecreated: timecreated / 1000 };

                return { id: answer.id, time: answer.timecreated, userId: useridfrom, texts: [found], answer };
            }),
        };
    }

    private async findToUser(
        row: AddonMessagesOfflineMessageEntry,
        options: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<AddonMessagesSendToUserAnswer>> {
        const hasLastingIds = await this.messages.isGroupMessagingEnabledInSite(options.siteId);
        const messages = await this.readSent(row, options);

        return {
            sent: { userId: row.useridfrom, texts: [row.smallmessage] },
            found: messages.map(({ id = 0, useridfrom, text, timecreated }) => ({
                id: hasLastingIds ? Number(id) : timecreated / 1000,
                time: timecreated / 1000,
                userId: useridfrom,
                texts: [text],
                answer: { msgid: Number(id), timecreated: timecreated / 1000 },
            })),
        };
    }

    /** The newest messages to a user. */
    private readSent(
        { touserid, useridfrom }: AddonMessagesOfflineMessageEntry,
        { siteId, readingStrategy }: CoreOutboxQuestion,
    ): Promise<AddonMessagesMessage[]> {
        return this.messages.getRecentMessages(
            { useridfrom, useridto: touserid, limitnum: AddonMessagesProvider.LIMIT_MESSAGES },
            {
                cacheKey: this.messages.getCacheKeyForDiscussion(touserid),
                ...this.sitesProvider.getReadingStrategyPreSets(readingStrategy),
            },
            0,
            0,
            false,
            siteId,
            // What a lost answer left out would be sent again.
            readingStrategy === CoreSitesReadingStrategy.OnlyNetwork,
        );
    }

    /** Puts a message that the site has taken where people look for it without a connection. */
    private async enterMessage(
        { conversationid, conversation }: AddonMessagesOfflineConversationMessageEntry,
        { answer, siteId, change }: CoreOutboxStoredAnswers<AddonMessagesSiteMessage>,
    ): Promise<void> {
        if (!answer) {
            return;
        }
        const userId = (await this.sitesProvider.getSite(siteId)).getUserId();
        const { type, isfavourite } = this.textUtils.parseJSON<{ type?: 1 | 2 | 3; isfavourite?: number }>(conversation, {});
        const addNewest = ({ messages }: { messages: AddonMessagesSiteMessage[] }) => {
            if (!messages.some(({ id }) => Number(id) === Number(answer.id))) {
                messages.unshift(answer);
            }
        };

        change(this.messages.getCacheKeyForConversationMessages(userId, conversationid), addNewest);
        const list = isfavourite ? undefined : type === 2 ? 2 : 1;
        change<{ conversations: AddonMessagesSiteConversation[] }>(
            this.messages.getCacheKeyForConversations(userId, list, !!isfavourite),
            ({ conversations }) => {
                const listed = conversations.find(({ id }) => Number(id) === conversationid);
                if (listed) {
                    listed.messages = [answer];
                }
            },
        );
    }
}

export class AddonMessagesSync extends makeSingleton(AddonMessagesSyncProvider) {}
