/*
 * Completes notifications and works out when they are due. Defaults are laid beneath the given
 * fields, empty fields are dropped, and convertProperties then settles the types, leaving
 * priority, trigger and progress bar to converters of their own. getTriggerTime stands apart: it
 * looks at nothing but the trigger's at, in, unit and every, so a date given elsewhere counts only
 * once completion has moved it to at.
 */
import { CoreConstants } from '@singletons/constants';
import { DeviceLocalNotification, DeviceNotificationProgress, DeviceNotificationTrigger } from '@device/local-notifications';

const defaults: Partial<Record<keyof DeviceLocalNotification | string, unknown>> = {
    actions: [],
    attachments: [],
    autoClear: true,
    clock: true,
    defaults: 0,
    groupSummary: false,
    id: 0,
    launch: true,
    led: true,
    lockscreen: true,
    number: 0,
    priority: 0,
    progressBar: false,
    silent: false,
    smallIcon: 'res://icon',
    sound: true,
    sticky: false,
    text: '',
    timeoutAfter: false,
    title: '',
    trigger: { type: 'calendar' },
    vibrate: false,
    wakeup: true,
};

/**
 * A month counts as 31 days and a quarter as 91.25, a fourth of 365, so three months last longer
 * than a quarter.
 */
const intervals: Record<string, number> = {
    second: 1000,
    minute: 60000,
    hour: 3600000,
    day: 86400000,
    week: 604800000,
    month: 2678400000,
    quarter: 7884000000,
    year: CoreConstants.SECONDS_YEAR * 1000,
};

const priorities: Record<string, number> = { min: -2, low: -1, high: 1, max: 2 };

/**
 * Reads leading digits and falls back to 0: '12.7' gives 12, and true gives 0.
 */
const toInteger = (value: unknown) => Number.parseInt(String(value), 10) || 0;

/** Milliseconds of an interval: a word such as "day", or a number of minutes. */
export function parseInterval(interval?: string | number): number {
    const word = String(interval ?? '').toLowerCase();

    // Words go before numbers: 'Day' gives 86400000, 15 gives 15 * 60000 = 900000, and a missing
    // interval gives 0.
    return intervals[word] ?? toInteger(word) * 60000;
}

/** Gives a notification the form in which phones keep it: complete, and with every field in one of its possible types. */
export function completeNotification(notification: DeviceLocalNotification): DeviceLocalNotification {
    const sticky = notification.sticky ?? notification.ongoing;
    // The default for autoClear is true, so a sticky notification must bring its own false, unless
    // the caller asked for true outright.
    const given = { ...notification, sticky, ...(sticky && notification.autoClear !== true && { autoClear: false }) };
    // The clone keeps notifications from sharing the arrays and the trigger of the defaults. A
    // given null replaces the default here and is dropped in the next step, so it removes a field
    // instead of restoring the default.
    const complete = { ...structuredClone(defaults), ...given };
    const present = Object.entries(complete).filter(([, value]) => value !== null && value !== undefined);

    return convertProperties(Object.fromEntries(present) as unknown as DeviceLocalNotification);
}

/** When a notification is to be shown, in milliseconds. */
export function getTriggerTime({ trigger }: DeviceLocalNotification): number {
    if (trigger?.at !== undefined) {
        return Number(trigger.at);
    }

    // An interval of 2 with the unit 'hour' gives now plus 7200000. Without one, the first time is
    // one repetition from now, or now itself if nothing repeats.
    return Date.now() + (trigger?.in ? trigger.in * parseInterval(trigger.unit ?? 'minute') : parseInterval(trigger?.every));
}

function convertProperties(notification: DeviceLocalNotification): DeviceLocalNotification {
    const { id, badge, defaults: flags, title, timeoutAfter, actions, progressBar, clock } = notification;
    // These four leave the top level, but convertTrigger is handed the whole notification and
    // still finds them there.
    const { every: _every, at: _at, firstAt: _firstAt, date: _date, ...rest } = notification;
    const progress = progressBar === undefined ? undefined : convertProgressBar(progressBar);

    // Converted fields must follow the rest to replace it. A timeoutAfter of true becomes 3600000,
    // '5000' becomes 5000, and false becomes null. Actions without an id are dropped.
    return {
        ...rest,
        id: toInteger(id),
        ...(badge && { badge: toInteger(badge) }),
        ...(flags && { defaults: toInteger(flags) }),
        title: String(title),
        timeoutAfter: timeoutAfter ? (timeoutAfter === true ? 3600000 : toInteger(timeoutAfter)) : null,
        priority: convertPriority(notification),
        ...(notification.trigger && { trigger: convertTrigger(notification, notification.trigger) }),
        ...(Array.isArray(actions) && {
            actions: actions.filter((action) => action.id).map((action) => ({ ...action, id: String(action.id) })),
        }),
        ...(progress && { progressBar: progress }),
        ...(progress?.enabled && clock === true && { clock: 'chronometer' }),
    };
}

function convertPriority({ priority, prio, foreground }: DeviceLocalNotification): number {
    // The default priority is 0, which has to give way to prio; hence no ?? here.
    const given = priority || prio || 0;
    const number = typeof given === 'string' ? (priorities[given] ?? 0) : given;

    // True lifts the priority to 1 at least, so 'low' goes from -1 to 1; false caps it at 0, so
    // 'max' goes from 2 to 0 while 'min' stays -2.
    if (foreground === true) {
        return Math.max(number, 1);
    }

    return foreground === false ? Math.min(number, 0) : number;
}

function convertTrigger(notification: DeviceLocalNotification, given: DeviceNotificationTrigger): DeviceNotificationTrigger {
    // Changes go into a copy, as the trigger belongs to the caller.
    const trigger = { ...given };
    const toTime = (date: Date | number) => Math.round(Number(date));

    trigger.type ??= trigger.center ? 'location' : 'calendar';
    if (trigger.type === 'calendar') {
        const date =
            trigger.at ?? trigger.firstAt ?? trigger.date ?? notification.at ?? notification.firstAt ?? notification.date;
        trigger.every ??= notification.every;
        // A date becomes the fixed time only if neither a delay nor a repetition is given. The
        // trigger's own dates go before those of the notification.
        if (date !== undefined && !trigger.in && !trigger.every) {
            trigger.at = toTime(date);
        }
        for (const name of ['firstAt', 'before', 'after'] as const) {
            if (trigger[name] !== undefined) {
                trigger[name] = toTime(trigger[name]);
            }
        }
    }

    // Has to come before the deletion of every further down, on which it depends.
    trigger.count ??= trigger.every ? 5 : 1;
    if (trigger.type === 'location') {
        trigger.notifyOnEntry = !!trigger.notifyOnEntry;
        trigger.notifyOnExit = trigger.notifyOnExit === true;
        trigger.radius ??= 5;
        trigger.single = !!trigger.single;
    }
    // From here on, at and every do not occur together, and a location has no every.
    if (trigger.type === 'location' || trigger.at !== undefined) {
        delete trigger.every;
    }

    return trigger;
}

function convertProgressBar(progressBar: DeviceNotificationProgress | boolean): DeviceNotificationProgress {
    const progress = typeof progressBar === 'boolean' ? { enabled: progressBar } : progressBar;
    // An object that does not say whether it is enabled is judged by its other fields: { value: 30
    // } counts as enabled.
    const { enabled, value, maxValue, indeterminate } = progress;

    return {
        ...progress,
        enabled: typeof enabled === 'boolean' ? enabled : !!value || !!maxValue || indeterminate !== null,
        value: value || 0,
    };
}
