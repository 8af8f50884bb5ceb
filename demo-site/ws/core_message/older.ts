/*
 * Serves messages in the older form, in which each goes from one person to another and
 * notifications share the same list. Nothing is stored separately: the functions read the
 * conversations of the site's store and flatten the talks of two into single messages. Marking as
 * read takes the user out of the same `unread` sets that the conversations use, so both views
 * agree. Groups and the conversation with oneself have no place in this form and are left out by
 * `talksOf`.
 */
import type { Call } from '../../call.ts';
import { notAllowed } from '../../errors.ts';
import { plainText } from '../../filters.ts';
import { bool, fn, int, oneOf, optional } from '../../functions.ts';
import { markNotificationRead, notificationRecord, notificationsOf } from '../../notifications.ts';
import { fullName } from '../../people.ts';
import { person } from './people.ts';
import {
    checkOwn,
    ConversationType,
    cut,
    findMessage,
    messagingOf,
    page,
    unreadOf,
    visibleTo,
    type Conversation,
    type Message,
} from './store.ts';

// How sites without conversations speak of messages: each from one person to another.

const talksOf = (call: Call): Conversation[] =>
    [...messagingOf(call.site).conversations.values()].filter(
        ({ type, members }) => type === ConversationType.individual && members.includes(call.user.id),
    );

/**
 * A message knows its writer but not its receiver, so the caller passes `to`. When it was read is
 * not stored either: the time of writing stands in, and 0 means that the receiver has not read it.
 */
function describe(call: Call, { id, from, text, created, unread }: Message, to: number) {
    const plain = plainText(text);

    return {
        id,
        useridfrom: from,
        useridto: to,
        subject: `New message from ${fullName(person(call, from))}`,
        text,
        fullmessage: plain,
        fullmessageformat: 1,
        fullmessagehtml: text,
        smallmessage: text,
        notification: 0,
        contexturl: '',
        contexturlname: '',
        timecreated: created,
        timeread: unread.has(to) ? 0 : created,
        usertofullname: fullName(person(call, to)),
        userfromfullname: fullName(person(call, from)),
    };
}

export const core_message_get_messages = fn(
    {
        useridto: int,
        useridfrom: optional(int, 0),
        type: optional(oneOf('both', 'conversations', 'notifications'), 'both'),
        read: optional(int, 1),
        newestfirst: optional(bool, true),
        ...page,
    },
    (call, { useridto, useridfrom, type, read, newestfirst, ...part }) => {
        // It is enough to be on one side: as receiver the user gets what came in, as sender what
        // they wrote.
        if (![useridto, useridfrom].includes(call.user.id)) {
            throw notAllowed("Read another user's messages");
        }
        // 2 takes both states, 1 what was read, another number what is unread.
        const isWanted = (isRead: boolean) => read === 2 || isRead === (read === 1);
        const messages =
            type === 'notifications'
                ? []
                : talksOf(call).flatMap((conversation) => {
                      // A talk of two has exactly one other member. Whatever that person did not
                      // write was written by the user, which settles the receiver below.
                      const other = conversation.members.find((id) => id !== call.user.id)!;

                      return visibleTo(call.user.id, conversation)
                          .map((message) => describe(call, message, message.from === other ? call.user.id : other))
                          .filter(
                              (message) =>
                                  (!useridto || message.useridto === useridto) &&
                                  (!useridfrom || message.useridfrom === useridfrom) &&
                                  isWanted(message.timeread > 0),
                          );
                  });
        // Notifications go to the user, so they are left out when the messages received by
        // somebody else are asked for.
        const notifications =
            type === 'conversations' || useridto !== call.user.id
                ? []
                : notificationsOf(call)
                      .filter((entry) => isWanted(entry.read > 0))
                      .map(
                          (entry) => ({ ...notificationRecord(call, entry), notification: 1 }) as unknown as (typeof messages)[0],
                      );
        // Messages and notifications are merged and sorted before cutting; cut separately, a page
        // could miss newer entries of one kind. At equal times the higher id comes first.
        const sorted = [...messages, ...notifications].sort(
            (one, other) => other.timecreated - one.timecreated || other.id - one.id,
        );

        return { messages: cut(newestfirst ? sorted : sorted.reverse(), part), warnings: [] };
    },
);

export const core_message_get_unread_conversations_count = fn({ useridto: int }, (call, { useridto }) => {
    checkOwn(call, useridto);

    // Counts the people with something unread, not the messages: five unread from one person make
    // 1.
    return talksOf(call).filter((conversation) => unreadOf(call.user.id, conversation).length).length;
});

export const core_message_mark_message_read = fn(
    { messageid: int, timeread: optional(int, 0) },
    (call, { messageid, timeread }) => {
        // Messages are tried first, so the number is taken for a notification only if no message
        // has it.
        const found = findMessage(call, messageid);
        if (found) {
            found.message.unread.delete(call.user.id);
        } else {
            // Apps of older sites know no other way to mark a notification.
            markNotificationRead(call, messageid, timeread);
            // This must come after the marking, which looks for the old number. From here on the
            // entry is found only under its new one.
            if (call.site.withoutFunctions.has('core_message_mark_notification_read')) {
                // Their sites keep what was read elsewhere, under other numbers.
                notificationsOf(call).find(({ id }) => id === messageid)!.id = call.site.newId();
            }
        }

        return { messageid, warnings: [] };
    },
);

export const core_message_mark_all_messages_as_read = fn(
    { useridto: int, useridfrom: optional(int, 0) },
    (call, { useridto, useridfrom }) => {
        checkOwn(call, useridto);
        // A `useridfrom` of 0 marks the talks with everybody, another id just the talk with that
        // person.
        talksOf(call)
            .filter(({ members }) => !useridfrom || members.includes(useridfrom))
            .forEach(({ messages }) => messages.forEach(({ unread }) => unread.delete(call.user.id)));

        return true;
    },
);
