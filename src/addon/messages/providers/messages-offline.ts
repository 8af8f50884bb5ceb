import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineRow, CoreOfflineTable, integer, text } from '@providers/sync/offline-table';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import type { AddonMessagesConversation } from './records';

/** A message that waits for a user. */
export type AddonMessagesOfflineMessageEntry = CoreOfflineRow<AddonMessagesOfflineProvider['messages']>;
/** A message that waits for a conversation. */
export type AddonMessagesOfflineConversationMessageEntry = CoreOfflineRow<AddonMessagesOfflineProvider['conversationMessages']>;

/** What lists show of a conversation that they may not have loaded. */
export interface AddonMessagesOfflineConversationSnapshot {
    name: string;
    subname: string;
    imageurl: string;
    isfavourite: 0 | 1;
    type?: AddonMessagesConversation['type'];
}

/** The same row with its snapshot as a record. */
export type AddonMessagesOfflineConversationMessage = Omit<AddonMessagesOfflineConversationMessageEntry, 'conversation'> & {
    conversation: Partial<AddonMessagesOfflineConversationSnapshot>;
};

/** A conversation as far as a message that waits for it must know it. */
export type AddonMessagesAddressee = Pick<AddonMessagesConversation, 'id'> &
    Partial<Pick<AddonMessagesConversation, 'name' | 'subname' | 'imageurl' | 'isfavourite' | 'type' | 'userid'>>;

/** Keeps messages until the site has them. Times are in milliseconds. */
@Service()
export class AddonMessagesOfflineProvider {
    static readonly MESSAGES_TABLE = 'addon_messages_offline_messages';
    static readonly CONVERSATION_MESSAGES_TABLE = 'addon_messages_offline_conversation_messages';

    readonly messages = new CoreOfflineTable(
        AddonMessagesOfflineProvider.MESSAGES_TABLE,
        {
            touserid: integer,
            useridfrom: integer,
            /** HTML. */
            smallmessage: text,
            timecreated: integer,
            /** 1 if it was written without a connection. */
            deviceoffline: integer,
        },
        ['touserid', 'smallmessage', 'timecreated'],
    );

    readonly conversationMessages = new CoreOfflineTable(
        AddonMessagesOfflineProvider.CONVERSATION_MESSAGES_TABLE,
        {
            conversationid: integer,
            /** HTML. */
            text,
            timecreated: integer,
            /** 1 if it was written without a connection. */
            deviceoffline: integer,
            /** JSON text of what lists show of the conversation. */
            conversation: text,
        },
        ['conversationid', 'text', 'timecreated'],
    );

    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    /** The time of the latest row. */
    private lastTime = 0;

    /** A row for a message to a user, not stored yet. */
    async createMessage(toUserId: number, message: string, siteId?: string): Promise<AddonMessagesOfflineMessageEntry> {
        const site = await this.sites.getSite(siteId);

        return {
            touserid: toUserId,
            useridfrom: site.getUserId(),
            smallmessage: message,
            timecreated: this.getTime(await this.messages.getAll({ touserid: toUserId }, site.getId())),
            deviceoffline: this.app.isOnline() ? 0 : 1,
        };
    }

    /** A row for a message to a conversation, not stored yet. */
    async createConversationMessage(
        { id, name, subname, imageurl, isfavourite, type }: AddonMessagesAddressee,
        message: string,
        siteId?: string,
    ): Promise<AddonMessagesOfflineConversationMessageEntry> {
        const snapshot: AddonMessagesOfflineConversationSnapshot = {
            name: name || '',
            subname: subname || '',
            imageurl: imageurl || '',
            isfavourite: isfavourite ? 1 : 0,
            type,
        };

        return {
            conversationid: id,
            text: message,
            timecreated: this.getTime(await this.conversationMessages.getAll({ conversationid: id }, siteId)),
            deviceoffline: this.app.isOnline() ? 0 : 1,
            conversation: JSON.stringify(snapshot),
        };
    }

    getMessages(toUserId: number, siteId?: string): Promise<AddonMessagesOfflineMessageEntry[]> {
        return this.messages.getAll({ touserid: toUserId }, siteId);
    }

    async getConversationMessages(conversationId: number, siteId?: string): Promise<AddonMessagesOfflineConversationMessage[]> {
        return this.parseConversationMessages(await this.conversationMessages.getAll({ conversationid: conversationId }, siteId));
    }

    /** All that waits in an account, to users first. */
    getAllMessages(siteId?: string): Promise<(AddonMessagesOfflineMessageEntry | AddonMessagesOfflineConversationMessage)[]> {
        return this.getAll({}, siteId);
    }

    /** The same, of what was written without a connection. */
    getAllDeviceOfflineMessages(
        siteId?: string,
    ): Promise<(AddonMessagesOfflineMessageEntry | AddonMessagesOfflineConversationMessage)[]> {
        return this.getAll({ deviceoffline: 1 }, siteId);
    }

    hasMessages(toUserId: number, siteId?: string): Promise<boolean> {
        return this.messages.has({ touserid: toUserId }, siteId);
    }

    deleteConversationMessages(conversationId: number, siteId?: string): Promise<void> {
        return this.conversationMessages.delete({ conversationid: conversationId }, siteId);
    }

    parseConversationMessages(
        rows: readonly AddonMessagesOfflineConversationMessageEntry[],
    ): AddonMessagesOfflineConversationMessage[] {
        return rows.map((row) => ({ ...row, conversation: this.textUtils.parseJSON(row.conversation, {}) }));
    }

    private async getAll(
        conditions: { deviceoffline?: number },
        siteId?: string,
    ): Promise<(AddonMessagesOfflineMessageEntry | AddonMessagesOfflineConversationMessage)[]> {
        const [toUsers, toConversations] = await Promise.all([
            this.messages.getAll(conditions, siteId),
            this.conversationMessages.getAll(conditions, siteId),
        ]);

        return [...toUsers, ...this.parseConversationMessages(toConversations)];
    }

    /**
     * Messages are sent in the order of their times, and told apart by them, so each gets a later one than those before it, also
     * when the clock was set back.
     */
    private getTime(waiting: readonly { timecreated: number }[]): number {
        this.lastTime = Math.max(Date.now(), this.lastTime + 1, ...waiting.map(({ timecreated }) => timecreated + 1));

        return this.lastTime;
    }
}
