import { inject, signal } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesProvider } from '../providers/messages';
import { compareMessages } from '../providers/orders';
import type { AddonMessagesConversation, AddonMessagesDiscussionMessage } from '../providers/records';

/** Finds what the user has not read of an open conversation, and tells the site once it was seen. */
export class AddonMessagesReadMarks {
    private readonly messages = inject(AddonMessagesProvider);
    private readonly userId = inject(CoreSitesProvider).getCurrentSiteUserId();

    /** The first message that was unread when the conversation was opened. */
    readonly unreadFrom = signal<number | undefined>(undefined);

    private isFirst = true;
    /** The newest message of somebody else that is known to be read; 0 while they have written none. */
    private readUpTo?: number;

    /**
     * @param page The newest messages of the site.
     * @param other The conversation, or the other user on sites without any.
     * @return Whether something is read now that was not.
     */
    async mark(
        page: readonly AddonMessagesDiscussionMessage[],
        other: AddonMessagesConversation | number,
        siteId: string,
    ): Promise<boolean> {
        const received = page.filter(({ useridfrom }) => Number(useridfrom) !== this.userId).sort(compareMessages);
        const newest = Number(received.at(-1)?.id ?? 0);
        const unread = this.findUnread(received, other);
        if (this.isFirst) {
            this.isFirst = false;
            // A mark at the top would say nothing. On sites without conversations only what the other one wrote counts.
            const others = typeof other === 'number' ? received : page;
            const hasEarlier = unread.length > 0 && others.some((message) => compareMessages(message, unread[0]) < 0);
            this.unreadFrom.set(hasEarlier ? unread[0].id : undefined);
        }
        if (unread.length) {
            const marks = await Promise.allSettled(this.tellSite(unread, other, siteId));
            if (!marks.some(({ status }) => status === 'fulfilled')) {
                return false;
            }
        }
        this.readUpTo = newest;

        return unread.length > 0;
    }

    private findUnread(
        received: readonly AddonMessagesDiscussionMessage[],
        other: AddonMessagesConversation | number,
    ): readonly AddonMessagesDiscussionMessage[] {
        if (typeof other === 'number') {
            return received.filter(({ read }) => !read);
        }
        const newer = received.filter(({ id }) => Number(id) > (this.readUpTo ?? Infinity)).length;
        const count = Math.max(newer, other.unreadcount ?? 0);

        return count ? received.slice(-count) : [];
    }

    private tellSite(
        unread: readonly AddonMessagesDiscussionMessage[],
        other: AddonMessagesConversation | number,
        siteId: string,
    ): Promise<unknown>[] {
        if (!this.messages.isMarkAllMessagesReadEnabled()) {
            return unread.map(({ id }) => this.messages.markMessageRead(id!, siteId));
        }

        return [
            typeof other === 'number'
                ? this.messages.markAllMessagesRead(other, siteId)
                : this.messages.markAllConversationMessagesRead(other.id, siteId, other.userid),
        ];
    }
}
