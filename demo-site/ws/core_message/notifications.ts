/*
 * Marks notifications as read, one by its id or all that fit a sender and a time, for the user who
 * makes the call.
 */
import { notAllowed } from '../../errors.ts';
import { fn, int, optional } from '../../functions.ts';
import { markNotificationRead, notificationsOf } from '../../notifications.ts';
import { now } from '../../state.ts';

export const core_message_mark_notification_read = fn(
    { notificationid: int, timeread: optional(int, 0) },
    (call, { notificationid, timeread }) => {
        markNotificationRead(call, notificationid, timeread);

        return { notificationid, warnings: [] };
    },
);

export const core_message_mark_all_notifications_as_read = fn(
    { useridto: int, useridfrom: optional(int, 0), timecreatedto: optional(int, 0) },
    (call, { useridto, useridfrom, timecreatedto }) => {
        if (useridto !== call.user.id) {
            throw notAllowed("Change another user's notifications");
        }
        // A filter of 0 lets everything through, and `timecreatedto` includes its own second.
        // Entries that were read before keep their first time of reading, as `||=` sets only what
        // is still 0.
        notificationsOf(call)
            .filter((entry) => (!useridfrom || entry.from === useridfrom) && (!timecreatedto || entry.created <= timecreatedto))
            .forEach((entry) => (entry.read ||= now()));

        return true;
    },
);
