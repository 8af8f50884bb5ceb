/*
 * Decides who may write to whom and turns users into the records that the searches return.
 * Permission has two layers: admits weighs contacts, the recipient's own setting and shared
 * courses, and canMessage adds the recipient's blocks on top. member joins both results to
 * summary, so a caller gets identity, contact state and permission together. Relations come from
 * the site's Messaging store, the setting from the user's preferences.
 */
import type { Call } from '../../call.ts';
import { notFound } from '../../errors.ts';
import { fullName } from '../../people.ts';
import { now, type User } from '../../state.ts';
import { messagingOf } from './store.ts';

/** Who may write to somebody, as they chose it themselves. */
const Privacy = { courseMembers: 0, contacts: 1, site: 2 } as const;

/**
 * An unset preference counts as 0, so by default people from a shared course may write.
 */
export const privacyOf = (user: User): number => Number(user.preferences.get('message_blocknoncontacts') ?? 0);

const onlineFor = 5 * 60;

/**
 * The comparison is strict: with a difference of 299 the user is online, with 300 no longer.
 */
export const isOnline = (user: User): boolean => now() - user.lastaccess < onlineFor;

/**
 * The user is the recipient and call.user the sender. Blocks are left to canMessage, so that
 * member can tell "requires contact" apart from "blocked".
 */
function admits(call: Call, user: User): boolean {
    if (user.id === call.user.id || messagingOf(call.site).areContacts(user.id, call.user.id)) {
        return true;
    }
    switch (privacyOf(user)) {
        case Privacy.site:
            return true;
        // Contacts have already passed above, so whoever gets here is not one.
        case Privacy.contacts:
            return false;
        // Takes 0 and every value outside the table: one course of the recipient's in which the
        // sender is enrolled is enough.
        default:
            return call.site.coursesOf(user.id).some(({ id }) => call.site.enrolment(call.user.id, id));
    }
}

/** Whether the user may write to somebody. */
export const canMessage = (call: Call, user: User): boolean =>
    admits(call, user) && !messagingOf(call.site).hasBlocked(user.id, call.user.id);

export function person(call: Call, id: number): User {
    const user = call.site.users.get(id);
    if (!user) {
        throw notFound('user');
    }

    return user;
}

/** Somebody as a list of people shows them. */
export const summary = (call: Call, user: User): Record<string, unknown> => ({
    id: user.id,
    fullname: fullName(user),
    profileimageurl: call.userPicture(user),
    profileimageurlsmall: call.userPicture(user),
});

/** Somebody as a partner in conversations. */
export function member(call: Call, user: User, withRequests = false): Record<string, unknown> {
    const messaging = messagingOf(call.site);
    const isContact = messaging.areContacts(user.id, call.user.id);

    // The two block checks look in opposite directions: isblocked says that the caller has blocked
    // this user, while canmessage turns false when this user has blocked the caller.
    return {
        ...summary(call, user),
        profileurl: `${call.url}/user/profile.php?id=${user.id}`,
        isonline: isOnline(user),
        showonlinestatus: isContact,
        isblocked: messaging.hasBlocked(call.user.id, user.id),
        iscontact: isContact,
        isdeleted: false,
        canmessageevenifblocked: false,
        canmessage: canMessage(call, user),
        requirescontact: !admits(call, user),
        ...(withRequests
            ? {
                  contactrequests: messaging.requests.filter(
                      ({ userid, requesteduserid }) =>
                          [userid, requesteduserid].includes(user.id) && [userid, requesteduserid].includes(call.user.id),
                  ),
              }
            : {}),
    };
}

export const byName = (one: User, other: User): number => fullName(one).localeCompare(fullName(other));

/** The people, but oneself, whose name holds a text. */
export const findPeople = (call: Call, search: string): User[] =>
    [...call.site.users.values()]
        .filter(
            (user) =>
                user !== call.user &&
                user !== call.site.guest &&
                fullName(user).toLocaleLowerCase().includes(search.trim().toLocaleLowerCase()),
        )
        .sort(byName);
