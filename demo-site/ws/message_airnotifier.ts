/*
 * Answers for push notifications: both configuration checks report success, and callers can list
 * and switch the devices registered under their own id.
 */
import { devices } from '../devices.ts';
import { notFound } from '../errors.ts';
import { bool, fn, int, list, optional, text } from '../functions.ts';

export const message_airnotifier_is_system_configured = fn({}, () => 1);

export const message_airnotifier_are_notification_preferences_configured = fn({ userids: list(int) }, (_call, { userids }) => ({
    users: userids.map((userid) => ({ userid, configured: true })),
    warnings: [],
}));

/**
 * An empty appid matches the devices of all apps; the owner's id is dropped from each entry.
 */
export const message_airnotifier_get_user_devices = fn(
    { appid: text, userid: optional(int, 0) },
    ({ site, user }, { appid }) => ({
        devices: devices(site)
            .filter((device) => device.user === user.id && (!appid || device.appid === appid))
            .map(({ user: _user, ...device }) => device),
        warnings: [],
    }),
);

export const message_airnotifier_enable_device = fn({ deviceid: int, enable: bool }, ({ site, user }, { deviceid, enable }) => {
    // A device of another user counts as not found.
    const device = devices(site).find((entry) => entry.id === deviceid && entry.user === user.id);
    if (!device) {
        throw notFound('message_airnotifier_devices');
    }
    device.enable = enable;

    return { success: true, warnings: [] };
});
