import type { Signal } from '@angular/core';
import { Observable } from 'rxjs';

export interface DeviceNotificationTrigger {
    type?: 'calendar' | 'location';
    /** When the notification is shown: a date, or milliseconds. */
    at?: Date | number;
    firstAt?: Date | number;
    date?: Date | number;
    before?: Date | number;
    after?: Date | number;
    /** An interval such as "day", or a number of minutes. */
    every?: string | number;
    /** How many of a unit from now. */
    in?: number;
    unit?: string;
    count?: number;
    center?: number[];
    radius?: number;
    notifyOnEntry?: boolean;
    notifyOnExit?: boolean;
    single?: boolean;
}

export interface DeviceNotificationAction {
    id?: string | number;
    title?: string;
}

export interface DeviceNotificationProgress {
    enabled?: boolean;
    value?: number;
    maxValue?: number;
    indeterminate?: boolean | null;
}

/** One line of a conversation that a notification shows. */
export interface DeviceNotificationMessage {
    message: string;
    person?: string;
}

/** A notification of this device. What a device cannot show it ignores. */
export interface DeviceLocalNotification {
    id: number;
    title?: string;
    text?: string | DeviceNotificationMessage[];
    /** What the one who is told of a click gets. Some devices give it back as JSON text. */
    data?: Record<string, unknown> | string | null;
    /** Absent for a notification that is shown at once. */
    trigger?: DeviceNotificationTrigger;
    /** When what it is about is over, in milliseconds. A device that slept until then need not show it any more. */
    until?: number;
    /** Absent for the device's own sound, null for silence. */
    sound?: string | boolean | null;
    /** Whether to show it while the app is in front, too. */
    foreground?: boolean | null;
    icon?: string | null;
    iconType?: string;
    summary?: string;
    attachments?: string[];
    /** The channel of Android's settings to which it belongs. */
    channel?: string;
    smallIcon?: string | null;
    color?: string | null;
    led?: boolean | { color?: string; on?: number; off?: number };
    priority?: number | string;
    prio?: number | string;
    badge?: number | null;
    defaults?: number;
    sticky?: boolean;
    ongoing?: boolean;
    autoClear?: boolean;
    timeoutAfter?: number | boolean | null;
    clock?: boolean | string;
    actions?: DeviceNotificationAction[] | string;
    progressBar?: DeviceNotificationProgress | boolean;
    every?: string | number;
    at?: Date | number;
    firstAt?: Date | number;
    date?: Date | number;
}

/** The text of a notification, for a device that shows no conversations. */
export function getPlainText({ text = '' }: DeviceLocalNotification): string {
    return typeof text === 'string' ? text : text.map(({ message }) => message).join('\n');
}

export type DeviceLocalNotificationEvent =
    'schedule' | 'trigger' | 'click' | 'update' | 'clear' | 'clearall' | 'cancel' | 'cancelall';

/** Notifications that the app itself shows, at once or at a given time. */
export abstract class DeviceLocalNotifications {
    /** Whether there is anything to show them with. */
    abstract isSupported(): boolean;
    /** Whether the user lets the app show them; "default" before they were asked. */
    abstract readonly permission: Signal<NotificationPermission>;
    /** Asks them, if nobody has yet: only when they have just wished for one. */
    abstract requestPermission(): Promise<void>;
    /** Replaces notifications of the same ids. */
    abstract schedule(notifications: DeviceLocalNotification | DeviceLocalNotification[]): Promise<void>;
    abstract cancel(ids: number | number[]): Promise<void>;
    /** Whether a notification has been shown. */
    abstract isTriggered(id: number): Promise<boolean>;
    abstract getAllScheduled(): Promise<DeviceLocalNotification[]>;
    abstract on(event: DeviceLocalNotificationEvent): Observable<DeviceLocalNotification>;
}
