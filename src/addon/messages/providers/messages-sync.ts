import { inject, Service } from '@angular/core';

import { CoreUserProvider } from '@core/user/providers/user';
import type { CoreEventSiteData } from '@providers/events';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonMessagesProvider } from './messages';
import {
    AddonMessagesOfflineConversationMessageEntry,
    AddonMessagesOfflineMessageEntry,
    AddonMessagesOfflineProvider,
} from './messages-offline';
import type { AddonMessagesSendToUserAnswer, AddonMessagesSiteConversation, AddonMessagesSiteMessage } from './records';
import { AddonMessagesSentMarks, type AddonMessagesSending } from './sent-marks';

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

    private readonly clock = inject(CoreSiteClockProvider);
    private readonly marks = inject(AddonMessagesSentMarks);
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
        send: (row, { siteId }) =>
            this.marks.keepDuring(
                this.marks.ofConversation(row, siteId),
                () => this.messages.sendMessageToConversationOnline(row.conversationid, row.text, siteId),
                (sent) => sent,
            ),
        hasArrived: (row, siteId) => this.marks.hasArrived(this.marks.ofConversation(row, siteId)),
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
        hasArrived: async (row, siteId) => this.marks.hasArrived(await this.marks.ofUser(row, siteId)),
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

    /** Sends all that waits, in one account or in every one that is logged in. */
    syncAllDiscussions(siteId?: string): Promise<void> {
        return this.syncOnSites('all discussions', (id) => this.syncWaiting(id), [], siteId);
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

        const sending = await this.marks.ofUser(row, siteId);

        return this.marks.keepDuring(
            sending,
            () =>
                this.messages
                    .sendMessageOnline(row.touserid, row.smallmessage, siteId)
                    // The site may have it without an answer, too.
                    .finally(() => this.lastSent.set(siteId, Date.now())),
            async ({ msgid, timecreated }) => ({
                id: msgid,
                timecreated: timecreated ? timecreated * 1000 : await this.findTime(sending),
            }),
        );
    }

    /** When the last message reached the site, by its clock. Older ones tell that only with the messages. */
    private async findTime({ siteId, read }: AddonMessagesSending): Promise<number> {
        const now = this.clock.getLastSecond(siteId) * 1000;
        // Once read, it also shows if the connection goes again.
        const { messages } = await read(0, true).catch(() => ({ messages: [] }));

        return messages.length ? Math.max(...messages.map(({ timecreated }) => timecreated)) : now;
    }

    /** Puts a message that the site has taken where people look for it without a connection. */
    private async enterMessage(
        { conversationid, conversation }: AddonMessagesOfflineConversationMessageEntry,
        { answer, siteId, change }: CoreOutboxStoredAnswers<AddonMessagesSiteMessage>,
    ): Promise<void> {
        if (!answer) {
            // It was found among the messages of the site, and stored with them.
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
