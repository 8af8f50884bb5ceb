/*
 * Answers web service calls about conversations: listing and counting them, reading their
 * messages, and marking, muting or deleting. Nearly everything is kept per person as sets of user
 * ids, `favourite` and `muted` on a conversation, `unread` and `hidden` on a message, so one
 * user's change leaves the others' view alone. Reading goes from a lookup in the site's store
 * through `describe`, which turns a conversation into the record that the client gets. The list
 * and both counts start from `listed`, so that they agree on which conversations exist for the
 * user.
 */
import type { Call } from '../../call.ts';
import { notAllowed, SiteError } from '../../errors.ts';
import { bool, fn, int, list, optional } from '../../functions.ts';
import { member, person } from './people.ts';
import {
    checkOwn,
    ConversationType,
    conversationOf,
    cut,
    findMessage,
    messageRecord,
    messagingOf,
    page,
    unreadOf,
    visibleTo,
    type Conversation,
} from './store.ts';

/** Teachers tidy up for everybody. */
const mayDeleteForAll = (call: Call): boolean => call.user.admin || call.user.username === 'teacher';

/**
 * How much of a conversation `describe` puts into its record. The two limits treat 0 differently,
 * as noted below.
 */
interface Extract {
    includecontactrequests: boolean;
    /**
     * Here 0 means no limit: the conversation list passes 0 and still gets the members.
     */
    memberlimit: number;
    memberoffset: number;
    /**
     * Here 0 means no messages at all.
     */
    messagelimit: number;
    messageoffset: number;
    newestmessagesfirst: boolean;
}

/**
 * In a talk of two the user is left out, so that the member who remains is the one to show. Groups
 * and the conversation with oneself keep everybody.
 */
function membersOf(call: Call, { type, members }: Conversation): number[] {
    return type === ConversationType.individual ? members.filter((id) => id !== call.user.id) : members;
}

/**
 * `membercount` counts everybody, while `members` goes through `membersOf`: a talk of two has a
 * count of 2 and one member in the list. With nothing unread, `unreadcount` is null, not 0.
 * Messages are turned round before they are sliced, so with the newest first an offset of 20 and a
 * limit of 10 give the 21st to the 30th newest. `toReversed` works on a copy and leaves the array
 * as it was.
 */
function describe(call: Call, conversation: Conversation, extract: Extract): Record<string, unknown> {
    const { id, name, subname, image, type, members, favourite, muted } = conversation;
    const { messagelimit, messageoffset, memberlimit, memberoffset } = extract;
    const unreadcount = unreadOf(call.user.id, conversation).length;
    const messages = visibleTo(call.user.id, conversation);

    return {
        id,
        name: call.name(name),
        subname: call.name(subname) || null,
        imageurl: image ? call.fileUrl(image) : null,
        type,
        membercount: members.length,
        ismuted: muted.has(call.user.id),
        isfavourite: favourite.has(call.user.id),
        isread: !unreadcount,
        unreadcount: unreadcount || null,
        members: cut(membersOf(call, conversation), { limitfrom: memberoffset, limitnum: memberlimit }).map((userId) =>
            member(call, person(call, userId), extract.includecontactrequests),
        ),
        messages: messagelimit
            ? (extract.newestmessagesfirst ? messages.toReversed() : messages)
                  .slice(messageoffset, messageoffset + messagelimit)
                  .map(messageRecord)
            : [],
        candeletemessagesforallusers: mayDeleteForAll(call),
    };
}

/** The conversations that lists show: a talk of two of which nothing is left is none. */
function listed(call: Call): Conversation[] {
    const last = (conversation: Conversation) =>
        conversation.messages.findLast(({ hidden }) => !hidden.has(call.user.id)) ?? { created: 0, id: 0 };

    // The newest message is found once for each conversation and carried along, since both the
    // filter and the sort need it. Between messages of the same second the higher id counts as
    // newer.
    return [...messagingOf(call.site).conversations.values()]
        .filter(({ members }) => members.includes(call.user.id))
        .map((conversation) => ({ conversation, newest: last(conversation) }))
        .filter(({ conversation, newest }) => conversation.type !== ConversationType.individual || newest.id)
        .sort((one, other) => other.newest.created - one.newest.created || other.newest.id - one.newest.id)
        .map(({ conversation }) => conversation);
}

export const core_message_get_conversations = fn(
    { userid: int, ...page, type: optional(int), favourites: optional(bool), mergeself: optional(bool, false) },
    (call, { userid, type, favourites, mergeself, ...part }) => {
        checkOwn(call, userid);
        // Without `favourites` or `type`, that filter lets everything through. The conversation
        // with oneself follows a rule of its own: it appears only with `mergeself`, among the
        // talks of two, and never when groups are asked for. So type 1 with `mergeself` gives the
        // talks of two and the user's own conversation.
        const wanted = listed(call).filter(
            (conversation) =>
                (favourites === undefined || conversation.favourite.has(call.user.id) === favourites) &&
                (conversation.type === ConversationType.self
                    ? mergeself && type !== ConversationType.group
                    : type === undefined || conversation.type === type),
        );

        // Cutting comes first, so that only the conversations of the wanted page are described.
        return {
            conversations: cut(wanted, part).map((conversation) => {
                // One message with the newest first is the last message, which the list shows as a
                // preview.
                const record = describe(call, conversation, {
                    includecontactrequests: false,
                    memberlimit: 0,
                    memberoffset: 0,
                    messagelimit: 1,
                    messageoffset: 0,
                    newestmessagesfirst: true,
                });
                // Of a group the list needs only who wrote last.
                const [newest] = record['messages'] as { useridfrom: number }[];
                // The writer comes from the preview message. A group in which the user can see no
                // message gets an empty list of members.
                if (conversation.type === ConversationType.group) {
                    record['members'] = newest ? [member(call, person(call, newest.useridfrom))] : [];
                }

                return record;
            }),
        };
    },
);

/**
 * A favourite counts as such and no longer under its type, so that no conversation is counted
 * twice. Of five talks of two with two favourites, `favourites` is 2 and type 1 is 3.
 */
function count(call: Call, conversations: Conversation[]) {
    const isStarred = ({ favourite }: Conversation) => favourite.has(call.user.id);
    const ofType = (wanted: ConversationType) =>
        conversations.filter((conversation) => conversation.type === wanted && !isStarred(conversation)).length;

    return { favourites: conversations.filter(isStarred).length, types: { 1: ofType(1), 2: ofType(2), 3: ofType(3) } };
}

export const core_message_get_conversation_counts = fn({ userid: optional(int, 0) }, (call, { userid }) => {
    checkOwn(call, userid);

    return count(call, listed(call));
});

export const core_message_get_unread_conversation_counts = fn({ userid: optional(int, 0) }, (call, { userid }) => {
    checkOwn(call, userid);

    // What is counted are conversations with something unread, not the unread messages in them.
    return count(
        call,
        listed(call).filter((conversation) => unreadOf(call.user.id, conversation).length),
    );
});

/**
 * Shared by two functions that hand the values on to `describe` unchanged, so the names must stay
 * those of `Extract`. The first two have no default and must be sent.
 */
const extract = {
    includecontactrequests: bool,
    includeprivacyinfo: bool,
    memberlimit: optional(int, 0),
    memberoffset: optional(int, 0),
    messagelimit: optional(int, 100),
    messageoffset: optional(int, 0),
    newestmessagesfirst: optional(bool, true),
};

export const core_message_get_conversation = fn(
    { userid: int, conversationid: int, ...extract },
    (call, { userid, conversationid, ...wanted }) => {
        checkOwn(call, userid);

        return describe(call, conversationOf(call, conversationid), wanted);
    },
);

export const core_message_get_conversation_between_users = fn(
    { userid: int, otheruserid: int, ...extract },
    (call, { userid, otheruserid, ...wanted }) => {
        checkOwn(call, userid);
        const conversation = messagingOf(call.site).between(call.user.id, otheruserid);
        if (!conversation) {
            throw new SiteError('errorconversationdoesnotexist', 'Conversation does not exist');
        }

        return describe(call, conversation, wanted);
    },
);

export const core_message_get_self_conversation = fn(
    { userid: int, messagelimit: optional(int, 100), messageoffset: optional(int, 0), newestmessagesfirst: optional(bool, true) },
    (call, { userid, ...wanted }) => {
        checkOwn(call, userid);

        // The request has no settings for members, so they are filled in here.
        return describe(call, messagingOf(call.site).self(call.user.id), {
            ...wanted,
            includecontactrequests: false,
            memberlimit: 0,
            memberoffset: 0,
        });
    },
);

export const core_message_get_conversation_members = fn(
    {
        userid: int,
        conversationid: int,
        includecontactrequests: optional(bool, false),
        includeprivacyinfo: optional(bool, false),
        ...page,
    },
    (call, { userid, conversationid, includecontactrequests, ...part }) => {
        checkOwn(call, userid);

        // Taken straight from the conversation and not through `membersOf`: here the user is in
        // the list too, even in a talk of two.
        return cut(conversationOf(call, conversationid).members, part).map((id) =>
            member(call, person(call, id), includecontactrequests),
        );
    },
);

export const core_message_get_conversation_messages = fn(
    { currentuserid: int, convid: int, ...page, newest: optional(bool, false), timefrom: optional(int, 0) },
    (call, { currentuserid, convid, newest, timefrom, ...part }) => {
        checkOwn(call, currentuserid);
        // `timefrom` includes its own second. The filter gives a new array, so the `reverse` below
        // cannot disturb the stored order.
        const all = visibleTo(call.user.id, conversationOf(call, convid)).filter(({ created }) => created >= timefrom);
        const messages = cut(newest ? all.reverse() : all, part);
        // An offset past the last message ends here as well, not only an empty conversation.
        if (!messages.length) {
            // A real site has no members to name then, and stumbles over that.
            throw new SiteError('invalidresponse', 'Invalid response value detected');
        }
        // Names each writer once, and only those whose messages are on this page. Members who
        // wrote nothing on it are missing.
        const writers = new Set(messages.map(({ from }) => from));

        return {
            id: convid,
            members: [...writers].map((id) => member(call, person(call, id))),
            messages: messages.map(messageRecord),
        };
    },
);

/** A function that changes how conversations stand for the user. */
const change = (name: string, apply: (conversation: Conversation, userId: number) => void) =>
    fn({ userid: int, [name]: list(int) }, (call, values) => {
        checkOwn(call, values.userid as number);
        // All conversations are looked up before the first is changed, so an id for which the
        // lookup throws leaves everything as it was.
        (values[name] as number[])
            .map((id) => conversationOf(call, id))
            .forEach((conversation) => apply(conversation, call.user.id));

        return [];
    });

/**
 * The parameter is called `conversations` for favourites and `conversationids` for the others,
 * which is why `change` takes its name. Repeating a call does no harm, as a set holds an id once.
 */
export const core_message_set_favourite_conversations = change('conversations', ({ favourite }, id) => favourite.add(id));
export const core_message_unset_favourite_conversations = change('conversations', ({ favourite }, id) => favourite.delete(id));
export const core_message_mute_conversations = change('conversationids', ({ muted }, id) => muted.add(id));
export const core_message_unmute_conversations = change('conversationids', ({ muted }, id) => muted.delete(id));

/** The others keep their messages. */
export const core_message_delete_conversations_by_id = change('conversationids', ({ messages }, id) =>
    messages.forEach(({ hidden }) => hidden.add(id)),
);

export const core_message_mark_all_conversation_messages_as_read = fn(
    { userid: int, conversationid: int },
    (call, { userid, conversationid }) => {
        checkOwn(call, userid);
        conversationOf(call, conversationid).messages.forEach(({ unread }) => unread.delete(call.user.id));

        return null;
    },
);

function deleteMessage(call: Call, id: number, forAll: boolean): { status: boolean; warnings: [] } {
    const found = findMessage(call, id);
    if (!found) {
        throw notAllowed('You do not have permission to delete this message');
    }
    // A message is never taken out of its conversation, only hidden, from the user alone or from
    // every member. Hiding it twice changes nothing.
    (forAll ? found.conversation.members : [call.user.id]).forEach((userId) => found.message.hidden.add(userId));

    return { status: true, warnings: [] };
}

export const core_message_delete_message = fn(
    { messageid: int, userid: int, read: optional(bool, true) },
    (call, { messageid, userid }) => {
        checkOwn(call, userid);

        return deleteMessage(call, messageid, false);
    },
);

/**
 * The right is checked before the message is looked up. `describe` reports the same
 * `mayDeleteForAll` to the client, so what it offers and what is allowed here stay in step.
 */
export const core_message_delete_message_for_all_users = fn({ messageid: int, userid: int }, (call, { messageid, userid }) => {
    checkOwn(call, userid);
    if (!mayDeleteForAll(call)) {
        throw notAllowed('Delete messages for all users');
    }

    return deleteMessage(call, messageid, true);
});
