/*
 * Answers web service calls about how people stand with each other: contacts, requests to become
 * one, and blocking. The functions that are sent the user's own id pass it to `checkOwn` before
 * they touch the store that `messagingOf` gives for the site. A request goes into that store when
 * it is created, is found again through `received`, and leaves it when it is confirmed or
 * declined; confirming also makes the two people contacts. Two small factories, `answer` and
 * `change`, hold the steps that several functions share.
 */
import type { Call } from '../../call.ts';
import { notFound } from '../../errors.ts';
import { bool, fn, int, list, optional, text } from '../../functions.ts';
import type { User } from '../../state.ts';
import { byName, findPeople, isOnline, member, person, summary } from './people.ts';
import { checkOwn, cut, messagingOf, page, unreadOf } from './store.ts';

export const core_message_get_member_info = fn(
    {
        referenceuserid: int,
        userids: list(int),
        includecontactrequests: optional(bool, false),
        includeprivacyinfo: optional(bool, false),
    },
    (call, { referenceuserid, userids, includecontactrequests }) => {
        checkOwn(call, referenceuserid);

        // Ids that the site does not know are left out without an error, so the answer can be
        // shorter than `userids`. What remains keeps the order asked for.
        return userids
            .map((id) => call.site.users.get(id))
            .filter((user) => user !== undefined)
            .map((user) => member(call, user, includecontactrequests));
    },
);

export const core_message_get_user_contacts = fn({ userid: int, ...page }, (call, { userid, ...part }) => {
    checkOwn(call, userid);

    // Sorting comes before cutting; otherwise each page would be sorted by itself and the names
    // would not run on from one page to the next.
    return cut(messagingOf(call.site).contactsOf(call.user.id).sort(byName), part).map((user) => member(call, user, true));
});

/**
 * The filter makes a new array, which is why the list of requests may reverse it in place without
 * disturbing the store.
 */
const received = (call: Call) =>
    messagingOf(call.site).requests.filter(({ requesteduserid }) => requesteduserid === call.user.id);

export const core_message_get_contact_requests = fn({ userid: int, ...page }, (call, { userid, ...part }) => {
    checkOwn(call, userid);

    // What goes out are the people who asked, not the requests: a client answers with the id of
    // the asker.
    return cut(received(call).reverse(), part).map((request) => member(call, person(call, request.userid)));
});

export const core_message_get_received_contact_requests_count = fn({ userid: int }, (call, { userid }) => {
    checkOwn(call, userid);

    return received(call).length;
});

export const core_message_create_contact_request = fn(
    { userid: int, requesteduserid: int },
    (call, { userid, requesteduserid }) => {
        checkOwn(call, userid);
        // The lookup comes before anything is stored, so if it throws, no request is left behind.
        person(call, requesteduserid);
        const messaging = messagingOf(call.site);
        // The order of the arguments matters: the first person is the one who blocks, the second
        // the one who is blocked. A refusal here is a warning in a normal answer, not an error.
        if (messaging.hasBlocked(requesteduserid, userid)) {
            const message = 'You are unable to send a contact request to this person';

            return { warnings: [{ item: 'user', itemid: requesteduserid, warningcode: 'cannotcreatecontactrequest', message }] };
        }
        // Asking the same person twice gives back the request that is still open instead of
        // storing a second one.
        const earlier = messaging.requests.find(
            (request) => request.userid === call.user.id && request.requesteduserid === requesteduserid,
        );

        return { request: earlier ?? messaging.request(call.user.id, requesteduserid), warnings: [] };
    },
);

/** Answers the request that somebody sent to the user. */
const answer = (apply: (call: Call, asker: number) => void) =>
    fn({ userid: int, requesteduserid: int }, (call, { userid, requesteduserid }) => {
        // The roles are turned round here: the user is the one who was asked, and `userid` is the
        // asker.
        checkOwn(call, requesteduserid);
        const messaging = messagingOf(call.site);
        const request = received(call).find((entry) => entry.userid === userid);
        if (!request) {
            throw notFound('message_contact_requests');
        }
        // The list is replaced, not changed in place, so code that kept the old array would still
        // see the request. Both answers take the request away; `apply` adds what differs.
        messaging.requests = messaging.requests.filter((entry) => entry !== request);
        apply(call, userid);

        return [];
    });

export const core_message_confirm_contact_request = answer((call, asker) =>
    messagingOf(call.site).setContacts(asker, call.user.id),
);
/**
 * Taking the request out of the list is all that declining needs.
 */
export const core_message_decline_contact_request = answer(() => undefined);

export const core_message_block_user = fn({ userid: int, blockeduserid: int }, (call, { userid, blockeduserid }) => {
    checkOwn(call, userid);
    messagingOf(call.site).setBlocked(call.user.id, person(call, blockeduserid).id);

    return [];
});

export const core_message_unblock_user = fn({ userid: int, unblockeduserid: int }, (call, { userid, unblockeduserid }) => {
    checkOwn(call, userid);
    // The third argument turns the block off; left out, as in blocking, it turns it on.
    messagingOf(call.site).setBlocked(call.user.id, unblockeduserid, false);

    return [];
});

/** A function that changes how the user stands with several people. */
const change = (apply: (call: Call, userId: number) => void, result: [] | null = []) =>
    fn({ userids: list(int), userid: optional(int, 0) }, (call, { userids, userid }) => {
        checkOwn(call, userid);
        userids.forEach((id) => apply(call, person(call, id).id));

        return result;
    });

/**
 * The explicit `null` is needed because a default steps in for `undefined` alone; without it the
 * answer would be an empty list.
 */
export const core_message_delete_contacts = change(
    (call, id) => messagingOf(call.site).setContacts(call.user.id, id, false),
    null,
);

// From here on, the functions of sites that know no conversations.

export const core_message_create_contacts = change((call, id) => messagingOf(call.site).setContacts(call.user.id, id));
export const core_message_block_contacts = change((call, id) => messagingOf(call.site).setBlocked(call.user.id, id));
export const core_message_unblock_contacts = change(
    (call, id) => messagingOf(call.site).setBlocked(call.user.id, id, false),
    null,
);

export const core_message_get_contacts = fn({}, (call) => {
    const messaging = messagingOf(call.site);
    // Two people who never wrote to each other have no conversation, and the empty one in its
    // place makes the count 0.
    const describe = (user: User) => ({
        ...summary(call, user),
        unread: unreadOf(call.user.id, messaging.between(call.user.id, user.id) ?? { messages: [] }).length,
    });
    const contacts = messaging
        .contactsOf(call.user.id)
        .filter((user) => !messaging.hasBlocked(call.user.id, user.id))
        .sort(byName);
    // Strangers are people who are no contacts but have written something still unread. A contact
    // whom the user has blocked is therefore in none of the three lists: the filter above drops
    // them, and `areContacts` keeps them out here.
    const strangers = [...call.site.users.values()].filter(
        (user) => user.id !== call.user.id && !messaging.areContacts(user.id, call.user.id) && describe(user).unread > 0,
    );

    return {
        online: contacts.filter(isOnline).map(describe),
        offline: contacts.filter((user) => !isOnline(user)).map(describe),
        strangers: strangers.map(describe),
    };
});

export const core_message_get_blocked_users = fn({ userid: int }, (call, { userid }) => {
    checkOwn(call, userid);
    const messaging = messagingOf(call.site);

    return {
        users: [...call.site.users.values()]
            .filter((user) => messaging.hasBlocked(call.user.id, user.id))
            .map((user) => summary(call, user)),
        warnings: [],
    };
});

export const core_message_search_contacts = fn(
    { searchtext: text, onlymycourses: optional(bool, false) },
    (call, { searchtext }) => findPeople(call, searchtext).map((user) => summary(call, user)),
);
