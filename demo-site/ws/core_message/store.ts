/*
 * Holds a site's conversations, messages, contacts, requests and blocks in memory, and the checks
 * and views that the message calls share. messagingOf hands out the site's one Messaging, which is
 * built and filled with sample data on first use. Callers reach a conversation through
 * conversationOf or findMessage, which check membership, change it through Messaging, and read it
 * through visibleTo and unreadOf. Messages are never sorted here, so their order depends on being
 * written in order of time.
 */
import type { Call } from '../../call.ts';
import { notAllowed, notFound } from '../../errors.ts';
import { int, optional } from '../../functions.ts';
import { now, type SiteFile, type SiteState, type User } from '../../state.ts';
import { fillMessaging } from './school.ts';

export const ConversationType = { individual: 1, group: 2, self: 3 } as const;
export type ConversationType = (typeof ConversationType)[keyof typeof ConversationType];

export interface Message {
    id: number;
    from: number;
    /** HTML. */
    text: string;
    created: number;
    /** Who has not read it yet. */
    unread: Set<number>;
    /** Who does not want to see it any more. */
    hidden: Set<number>;
}

/**
 * The sets hold user ids, so starring and muting are each member's own affair and do not touch the
 * others.
 */
export interface Conversation {
    id: number;
    type: ConversationType;
    name: string;
    subname: string;
    image?: SiteFile;
    members: number[];
    /** Oldest first. */
    messages: Message[];
    /** Who has starred it. */
    favourite: Set<number>;
    muted: Set<number>;
}

/**
 * userid asks, requesteduserid is asked.
 */
export interface ContactRequest {
    id: number;
    userid: number;
    requesteduserid: number;
    timecreated: number;
}

/**
 * Puts the smaller id first, so 11 and 3 give `3:11` whichever comes first.
 */
const pair = (one: number, other: number): string => [one, other].sort((a, b) => a - b).join(':');

/** Who talks with whom on the site, and who may. */
export class Messaging {
    readonly conversations = new Map<number, Conversation>();
    /**
     * setContacts replaces this array, so read it afresh instead of keeping a reference.
     */
    requests: ContactRequest[] = [];
    /** `who:whom` */
    private readonly blocks = new Set<string>();
    /**
     * Keys from pair, the same for both sides, unlike the blocks, which have a direction.
     */
    private readonly contacts = new Set<string>();
    /**
     * Counts across all conversations; the first message gets 10001. That makes an id unique
     * within the site, so findMessage needs no conversation to go with it.
     */
    private lastId = 10_000;
    private readonly site: SiteState;

    constructor(site: SiteState) {
        this.site = site;
    }

    /**
     * Whatever is in more overrides the defaults, as it is spread last. The members array is kept,
     * not copied, so changing it later changes the conversation.
     */
    add(type: ConversationType, members: number[], name = '', more: Partial<Conversation> = {}): Conversation {
        const conversation: Conversation = {
            id: this.site.idFor('conversation', type, name, ...members),
            type,
            name,
            subname: '',
            members,
            messages: [],
            favourite: new Set(),
            muted: new Set(),
            ...more,
        };
        this.conversations.set(conversation.id, conversation);

        return conversation;
    }

    write(conversation: Conversation, from: number, text: string, created = now(), isRead = false): Message {
        // Text that begins with `<`, after any white space, is stored as it is; other text gets a
        // paragraph: `e4` becomes `<p>e4</p>`. Who counts as unread is fixed now, from the present
        // members without the author.
        const message = {
            id: ++this.lastId,
            from,
            text: /^\s*</.test(text) ? text : `<p>${text}</p>`,
            created,
            unread: new Set(isRead ? [] : conversation.members.filter((id) => id !== from)),
            hidden: new Set<number>(),
        };
        // Goes to the end whatever its created time, so a message with an older time must be
        // written before the newer ones.
        conversation.messages.push(message);

        return message;
    }

    /**
     * The order of the two ids does not matter, but they must differ: the same id twice matches
     * any one-to-one conversation of that user.
     */
    between(one: number, other: number): Conversation | undefined {
        return [...this.conversations.values()].find(
            ({ type, members }) => type === ConversationType.individual && members.includes(one) && members.includes(other),
        );
    }

    /**
     * Makes the conversation on first request, starred by its owner, so even a mere look can add
     * one.
     */
    self(userId: number): Conversation {
        const found = [...this.conversations.values()].find(
            ({ type, members }) => type === ConversationType.self && members.includes(userId),
        );

        return found ?? this.add(ConversationType.self, [userId], '', { favourite: new Set([userId]) });
    }

    areContacts = (one: number, other: number): boolean => this.contacts.has(pair(one, other));

    setContacts(one: number, other: number, on = true): void {
        this.contacts[on ? 'add' : 'delete'](pair(one, other));
        // Drops open requests between the two in either direction, both when the contact is made
        // and when it is removed.
        this.requests = this.requests.filter(({ userid, requesteduserid }) => pair(userid, requesteduserid) !== pair(one, other));
    }

    contactsOf = (userId: number): User[] =>
        [...this.site.users.values()].filter((user) => user.id !== userId && this.areContacts(user.id, userId));

    /**
     * One direction only: a block by 13 against 2 is `13:2` and says nothing about `2:13`.
     */
    hasBlocked = (who: number, whom: number): boolean => this.blocks.has(`${who}:${whom}`);

    setBlocked(who: number, whom: number, on = true): void {
        this.blocks[on ? 'add' : 'delete'](`${who}:${whom}`);
    }

    request(userid: number, requesteduserid: number, timecreated = now()): ContactRequest {
        const entry = { id: this.site.newId(), userid, requesteduserid, timecreated };
        this.requests.push(entry);

        return entry;
    }
}

/** What people write to each other: filled when somebody first asks, so that sites start fast. */
export const messagingOf = (site: SiteState): Messaging =>
    site.store('core_message', () => {
        // The unfinished store is handed over directly, because asking messagingOf for it during
        // the filling would ask for what is still being built. The module school.ts imports this
        // one in turn, which works as long as neither uses the other's values outside functions.
        const messaging = new Messaging(site);
        fillMessaging(site, messaging);

        return messaging;
    });

/** The messages that a user still sees, oldest first. */
export const visibleTo = (userId: number, { messages }: Conversation): Message[] =>
    messages.filter(({ hidden }) => !hidden.has(userId));

export const unreadOf = (userId: number, { messages }: Pick<Conversation, 'messages'>): Message[] =>
    messages.filter(({ unread, hidden }) => unread.has(userId) && !hidden.has(userId));

/** Apps name the user for whom they ask: only ever the one who is logged in. */
export function checkOwn(call: Call, userId: number): void {
    // Zero passes and stands for the caller.
    if (userId && userId !== call.user.id) {
        throw notAllowed("Read another user's messages");
    }
}

/** The conversation, if the user takes part in it. */
export function conversationOf(call: Call, id: number): Conversation {
    const conversation = messagingOf(call.site).conversations.get(id);
    if (!conversation) {
        throw notFound('message_conversations');
    }
    if (!conversation.members.includes(call.user.id)) {
        throw notAllowed('User is not a member of the conversation');
    }

    return conversation;
}

/** The message and its conversation, if the user takes part in it. */
export function findMessage(call: Call, id: number): { conversation: Conversation; message: Message } | undefined {
    for (const conversation of messagingOf(call.site).conversations.values()) {
        // Becomes false where the caller is no member, so those conversations are skipped without
        // searching their messages.
        const message = conversation.members.includes(call.user.id) && conversation.messages.find((entry) => entry.id === id);
        if (message) {
            return { conversation, message };
        }
    }

    return undefined;
}

/**
 * Leaves out the unread and hidden sets, so the answer does not tell who has read or hidden the
 * message.
 */
export const messageRecord = ({ id, from, text, created }: Message) => ({ id, useridfrom: from, text, timecreated: created });

export const page = { limitfrom: optional(int, 0), limitnum: optional(int, 0) };

/**
 * With limitfrom 20 and limitnum 10 this gives the entries at 20 to 29. A limitnum of 0 means no
 * limit, and a start past the end gives an empty list.
 */
export const cut = <T>(entries: T[], { limitfrom, limitnum }: { limitfrom: number; limitnum: number }): T[] =>
    entries.slice(limitfrom, limitnum > 0 ? limitfrom + limitnum : undefined);
