/*
 * Searches people by name and the caller's own messages by text. Both calls first make sure that
 * the caller asks for themselves, then collect and order all matches, and cut out the wanted page
 * last. Each hit is the record from member, widened with facts about the conversation.
 */
import { plainText } from '../../filters.ts';
import { fn, int, text } from '../../functions.ts';
import type { User } from '../../state.ts';
import { findPeople, member, person } from './people.ts';
import { checkOwn, ConversationType, cut, messagingOf, page, unreadOf, visibleTo } from './store.ts';

export const core_message_message_search_users = fn(
    { userid: int, search: text, ...page },
    (call, { userid, search, ...part }) => {
        checkOwn(call, userid);
        const messaging = messagingOf(call.site);
        // Already sorted by name and without the caller; the filters below keep that order. An
        // empty search finds everybody but the caller and the guest.
        const people = findPeople(call, search);
        const isContact = (user: User) => messaging.areContacts(user.id, call.user.id);
        const describe = (user: User) => {
            // Finds one-to-one conversations only, so a shared group does not show up here.
            const conversation = messaging.between(call.user.id, user.id);

            return {
                ...member(call, user),
                conversations: conversation ? [{ id: conversation.id, type: conversation.type, name: null, timecreated: 0 }] : [],
            };
        };

        // The page applies to each list separately: a limitnum of 10 can bring 10 contacts and 10
        // others.
        return {
            contacts: cut(people.filter(isContact), part).map(describe),
            noncontacts: cut(
                people.filter((user) => !isContact(user)),
                part,
            ).map(describe),
        };
    },
);

/** Newest first. */
export const core_message_data_for_messagearea_search_messages = fn(
    { userid: int, search: text, ...page },
    (call, { userid, search, ...part }) => {
        checkOwn(call, userid);
        const wanted = search.trim().toLocaleLowerCase();
        // Membership is checked before any text is read, and messages the caller has hidden are
        // left out. The search runs over plain text, so the name of a tag is no match. Messages of
        // the same time are ordered by id, highest first.
        const matches = [...messagingOf(call.site).conversations.values()]
            .filter(({ members }) => members.includes(call.user.id))
            .flatMap((conversation) =>
                visibleTo(call.user.id, conversation)
                    .filter((message) => plainText(message.text).toLocaleLowerCase().includes(wanted))
                    .map((message) => ({ conversation, message })),
            )
            .sort((one, other) => other.message.created - one.message.created || other.message.id - one.message.id);

        // Cutting before mapping means that member records are built only for the hits on this
        // page.
        return {
            contacts: cut(matches, part).map(({ conversation, message }) => {
                const isTalk = conversation.type === ConversationType.individual;
                // A one-to-one hit shows the partner even if the caller wrote the message. Groups
                // and notes to oneself show the author.
                const other = isTalk ? conversation.members.find((id) => id !== call.user.id)! : message.from;
                const { id, ...about } = member(call, person(call, other));
                // Counts the whole conversation, not this message: a message read long ago has
                // isread false while a newer one waits. Zero is sent as null.
                const unreadcount = unreadOf(call.user.id, conversation).length;

                return {
                    userid: id,
                    ...about,
                    messageid: message.id,
                    ismessaging: false,
                    sentfromcurrentuser: message.from === call.user.id,
                    lastmessage: plainText(message.text),
                    lastmessagedate: message.created,
                    isread: !unreadcount,
                    unreadcount: unreadcount || null,
                    conversationid: conversation.id,
                };
            }),
        };
    },
);
