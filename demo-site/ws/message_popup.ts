/*
 * Serves the caller's notifications page by page, along with a count of the unread ones.
 */
import { notAllowed } from '../errors.ts';
import { bool, fn, int, optional } from '../functions.ts';
import { notificationRecord, notificationsOf } from '../notifications.ts';

export const message_popup_get_popup_notifications = fn(
    { useridto: int, newestfirst: optional(bool, true), limit: optional(int, 0), offset: optional(int, 0) },
    (call, { useridto, newestfirst, limit, offset }) => {
        // The id 0 stands for the caller.
        if (useridto && useridto !== call.user.id) {
            throw notAllowed("Read another user's notifications");
        }
        const all = notificationsOf(call);
        const sorted = newestfirst ? all : all.reverse();

        // With offset 20 and limit 10, entries 20 to 29 are returned; limit 0 returns all from the
        // offset on. The count covers the whole list, not the page.
        return {
            notifications: sorted
                .slice(offset, limit ? offset + limit : undefined)
                .map((entry) => notificationRecord(call, entry)),
            unreadcount: all.filter((entry) => !entry.read).length,
        };
    },
);

export const message_popup_get_unread_popup_notification_count = fn(
    { useridto: int },
    (call) => notificationsOf(call).filter((entry) => !entry.read).length,
);
