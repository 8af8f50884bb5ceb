/*
 * Answers web service calls about a user's notifications: listing them, marking them as read and
 * telling which ways of delivery are switched on. Listing and marking both work on the entries
 * that `notificationsOf` gives for the call, where `read` holds the time of reading and 0 stands
 * for unread. The preferences change nothing: they are put together from two fixed tables and the
 * user's stored settings.
 */
import type { Call } from '../call.ts';
import { notAllowed, notFound } from '../errors.ts';
import { bool, fn, int, oneOf, optional } from '../functions.ts';
import { notificationRecord, notificationsOf } from '../notifications.ts';
import { now } from '../state.ts';

/**
 * `read` chooses by state: 2 takes everything, 1 what was read, another number what is unread. In
 * the filter `>` binds tighter than `===`, so two booleans are compared: with `read` 0, an entry
 * that has a time of reading gives `true === false` and drops out.
 */
export const core_message_get_messages = fn(
    {
        useridto: int,
        useridfrom: optional(int, 0),
        type: optional(oneOf('both', 'conversations', 'notifications'), 'both'),
        read: optional(int, 1),
        newestfirst: optional(bool, true),
        limitfrom: optional(int, 0),
        limitnum: optional(int, 0),
    },
    (call, { useridto, type, read, newestfirst, limitfrom, limitnum }) => {
        if (useridto !== call.user.id) {
            throw notAllowed("Read another user's messages");
        }
        // Conversations have functions of their own; here are only notifications.
        const found =
            type === 'conversations'
                ? []
                : notificationsOf(call).filter((entry) => read === 2 || entry.read > 0 === (read === 1));
        // The order rests on `notificationsOf` giving the newest first. Reversing in place is
        // harmless, as `found` is a new array in both cases.
        const sorted = newestfirst ? found : found.reverse();

        // A `limitnum` of 0 means no limit, hence the `undefined` end. From 20 with a limit of 10,
        // `slice(20, 30)` gives the 21st to the 30th entry.
        return {
            messages: sorted
                .slice(limitfrom, limitnum ? limitfrom + limitnum : undefined)
                .map((entry) => ({ ...notificationRecord(call, entry), notification: 1 })),
            warnings: [],
        };
    },
);

function markRead(call: Call, id: number, time: number): void {
    const entry = notificationsOf(call).find((candidate) => candidate.id === id);
    if (!entry) {
        throw notFound('notifications');
    }
    // The first time of reading stays: marking an entry again changes nothing. A `time` of 0
    // stands for the present moment.
    entry.read ||= time || now();
}

export const core_message_mark_notification_read = fn(
    { notificationid: int, timeread: optional(int, 0) },
    (call, { notificationid, timeread }) => {
        markRead(call, notificationid, timeread);

        return { notificationid, warnings: [] };
    },
);

/**
 * The listing above gives out nothing but notifications, so the `messageid` that comes back here
 * is looked up among them too.
 */
export const core_message_mark_message_read = fn(
    { messageid: int, timeread: optional(int, 0) },
    (call, { messageid, timeread }) => {
        markRead(call, messageid, timeread);

        return { messageid, warnings: [] };
    },
);

export const core_message_mark_all_notifications_as_read = fn(
    { useridto: int, useridfrom: optional(int, 0), timecreatedto: optional(int, 0) },
    (call, { useridto, useridfrom, timecreatedto }) => {
        if (useridto !== call.user.id) {
            throw notAllowed("Change another user's notifications");
        }
        // A filter of 0 lets everything through, and `timecreatedto` includes its own second.
        // Filtering copies the array but not the entries, so setting `read` reaches the very
        // objects that `notificationsOf` gave.
        notificationsOf(call)
            .filter((entry) => (!useridfrom || entry.from === useridfrom) && (!timecreatedto || entry.created <= timecreatedto))
            .forEach((entry) => (entry.read ||= now()));

        return true;
    },
);

/**
 * The names must match the words in the stored preferences, since `isOn` compares them literally.
 */
const processors = [
    { name: 'popup', displayname: 'Web' },
    { name: 'email', displayname: 'Email' },
    { name: 'airnotifier', displayname: 'Mobile' },
];

/**
 * `name` becomes part of the preference key: `mod_quiz_confirmation` is looked up as
 * `message_provider_mod_quiz_confirmation_loggedin` and `..._loggedoff`.
 */
const kinds = [
    { component: 'Forum', name: 'mod_forum_posts', displayname: 'Subscribed forum posts' },
    { component: 'Assignment', name: 'mod_assign_assign_notification', displayname: 'Assignment notifications' },
    { component: 'Quiz', name: 'mod_quiz_confirmation', displayname: 'Confirmation of your own quiz submissions' },
];

/** Which ways a kind of notification takes, as the user's preferences say: `popup,email`. */
export const core_message_get_user_notification_preferences = fn({ userid: optional(int, 0) }, ({ user }) => {
    // Without a stored preference, web and mobile are on and email is off. A stored `email`
    // replaces that default as a whole, so then web and mobile are off.
    const isOn = (key: string, processor: string, state: string) =>
        (user.preferences.get(`${key}_${state}`) ?? 'popup,airnotifier').split(',').includes(processor);

    return {
        preferences: {
            userid: user.id,
            disableall: user.preferences.get('emailstop') === '1' ? 1 : 0,
            processors: processors.map((processor) => ({
                ...processor,
                hassettings: processor.name === 'airnotifier',
                contextid: 1,
                userconfigured: 1,
            })),
            components: kinds.map((kind) => {
                const preferencekey = `message_provider_${kind.name}`;

                return {
                    displayname: kind.component,
                    notifications: [
                        {
                            displayname: kind.displayname,
                            preferencekey,
                            processors: processors.map((processor) => ({
                                ...processor,
                                locked: false,
                                userconfigured: 1,
                                loggedin: {
                                    name: 'loggedin',
                                    displayname: 'Online',
                                    checked: isOn(preferencekey, processor.name, 'loggedin'),
                                },
                                loggedoff: {
                                    name: 'loggedoff',
                                    displayname: 'Offline',
                                    checked: isOn(preferencekey, processor.name, 'loggedoff'),
                                },
                            })),
                        },
                    ],
                };
            }),
        },
        warnings: [],
    };
});
