import { inject, Service } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { TranslateService } from '@ngx-translate/core';

import { CoreQueueRunner } from '@classes/queue-runner';
import { CoreConfigConstants } from '@configconstants';
import { CoreConstants } from '@singletons/constants';
import { DeviceInformation } from '@device/information';
import { DeviceLocalNotification, DeviceLocalNotificationEvent, DeviceLocalNotifications } from '@device/local-notifications';
import { DevicePush } from '@device/push';

import { CoreAppProvider } from './app';
import { CoreConfigProvider } from './config';
import { CoreEventObserver, CoreEventsProvider } from './events';
import { CoreLocalNotificationCodes, TRIGGERED_TABLE } from './local-notifications/codes';
import { CoreLoggerProvider } from './logger';
import { CoreTextUtilsProvider } from './utils/text';

export type CoreLocalNotification = DeviceLocalNotification;

/** What a feature is told of an event of its notifications: the data that it gave with the notification. */
export type CoreLocalNotificationData = Record<string, unknown> & { component: string; siteId: string };

type Observer = (data: never) => void;

/** Schedules notifications on this device for features, and tells them what becomes of these. */
@Service()
export class CoreLocalNotificationsProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly config = inject(CoreConfigProvider);
    private readonly device = inject(DeviceInformation);
    private readonly notifications = inject(DeviceLocalNotifications);
    private readonly push = inject(DevicePush);
    private readonly codes = inject(CoreLocalNotificationCodes);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreLocalNotificationsProvider');

    private readonly queueRunner = new CoreQueueRunner(10);
    /** By event and component. */
    private readonly observers = new Map<string, Set<Observer>>();

    constructor() {
        // Whoever uses the device next must not read them.
        inject(CoreEventsProvider).onMultiple([CoreEventsProvider.SITE_DELETED, CoreEventsProvider.SITE_LOGGED_OUT], (site) => {
            if (site?.siteId) {
                this.cancelSiteNotifications(site.siteId).catch(() => undefined);
            }
        });

        void inject(Platform)
            .ready()
            .then(() => this.listen());
    }

    isAvailable(): boolean {
        return this.notifications.isSupported();
    }

    /** Whether the user lets the app show them; "default" before they were asked. */
    readonly permission = this.notifications.permission;

    /** Asks them, if nobody has yet: only when they have just wished for one. Never fails. */
    async requestPermission(): Promise<void> {
        await this.notifications.requestPermission().catch(() => undefined);
    }

    /** Whether the app, rather than the system, decides whether notifications make a sound. */
    canDisableSound(): boolean {
        const version = Number.parseInt(this.device.systemVersion ?? '', 10);

        return this.isAvailable() && !this.app.isDesktop() && this.app.isAndroid() && version < 8;
    }

    /**
     * Schedules a notification, unless it was already shown for the same time.
     *
     * @param notification Its id is the feature's own, unless `alreadyUnique` says that no other notification has it.
     */
    async schedule(notification: CoreLocalNotification, component: string, siteId: string, alreadyUnique = false): Promise<void> {
        if (!alreadyUnique) {
            notification.id = await this.getUniqueNotificationId(notification.id, component, siteId);
        }
        notification.data = { ...this.getData(notification), component, siteId };

        if (this.app.isAndroid()) {
            const led = typeof notification.led === 'object' ? notification.led : {};
            notification.icon ||= 'res://icon';
            notification.smallIcon ||= 'res://smallicon';
            notification.color ||= CoreConfigConstants.notificoncolor;
            notification.led = { color: led.color || 'FF9900', on: led.on || 1000, off: led.off || 1000 };
        }

        await this.runJob(`schedule-${notification.id}`, () => this.scheduleNotification(notification));
    }

    /** Cancels the notification of an item. */
    async cancel(id: number, component: string, siteId: string): Promise<void> {
        const uniqueId = await this.getUniqueNotificationId(id, component, siteId);
        await this.runJob(`cancel-${uniqueId}`, () => this.notifications.cancel(uniqueId));
    }

    /** Cancels everything that an account has scheduled. */
    async cancelSiteNotifications(siteId: string): Promise<void> {
        if (!this.isAvailable()) {
            return;
        }
        if (!siteId) {
            throw new Error('No site ID supplied.');
        }

        const scheduled = await this.notifications.getAllScheduled();
        const ids = scheduled.filter((notification) => this.getData(notification)?.siteId === siteId).map(({ id }) => id);
        await this.runJob(`cancelSiteNotifications-${siteId}`, () => this.notifications.cancel(ids));
    }

    /** Schedules everything again, so that it follows a change of the sound setting. */
    async rescheduleAll(): Promise<void> {
        const scheduled = await this.notifications.getAllScheduled();

        await Promise.all(
            scheduled.map((notification) => {
                notification.data = this.getData(notification);

                return this.runJob(`schedule-${notification.id}`, () => this.scheduleNotification(notification));
            }),
        );
    }

    /** Whether a notification was already shown for the time that it has now. */
    async isTriggered(notification: CoreLocalNotification, useQueue = true): Promise<boolean> {
        const { id, trigger } = notification;
        await this.codes.dbReady;

        try {
            const { at } = await this.codes.db.getRecord<{ at: number }>(TRIGGERED_TABLE, { id });

            return at === Number(trigger?.at ?? 0);
        } catch {
            const ask = () => this.notifications.isTriggered(id);

            return useQueue ? this.runJob(`isTriggered-${id}`, ask) : ask();
        }
    }

    /** Notes that a notification was shown. */
    async trigger({ id, trigger }: CoreLocalNotification): Promise<void> {
        await this.codes.dbReady;
        await this.codes.db.insertRecord(TRIGGERED_TABLE, { id, at: Number(trigger?.at ?? Date.now()) });
    }

    async removeTriggered(id: number): Promise<void> {
        await this.codes.dbReady;
        await this.codes.db.deleteRecords(TRIGGERED_TABLE, { id });
    }

    /** Calls a feature when something happens to one of its notifications. */
    registerObserver<Data = CoreLocalNotificationData>(
        eventName: DeviceLocalNotificationEvent,
        component: string,
        callback: (data: Data) => void,
    ): CoreEventObserver {
        this.logger.debug(`Register observer '${component}' for event '${eventName}'.`);
        const key = `${eventName}#${component}`;
        const observers = this.observers.get(key) ?? new Set<Observer>();
        this.observers.set(key, observers);
        // The same callback may be registered twice.
        const observer: Observer = (data) => callback(data);
        observers.add(observer);

        return { off: () => void observers.delete(observer) };
    }

    registerClick<Data = CoreLocalNotificationData>(component: string, callback: (data: Data) => void): CoreEventObserver {
        return this.registerObserver('click', component, callback);
    }

    notifyEvent(eventName: DeviceLocalNotificationEvent, data: Record<string, unknown>): void {
        this.observers.get(`${eventName}#${data.component}`)?.forEach((observer) => observer(data as never));
    }

    getUniqueNotificationId(id: number, component: string, siteId: string): Promise<number> {
        return this.codes.getUniqueId(id, component, siteId);
    }

    /** Names the channel of Android's settings in the user's language. */
    async createDefaultChannel(): Promise<void> {
        if (!this.app.isAndroid()) {
            return;
        }

        await this.push
            .createChannel({
                id: 'default-channel-id',
                description: this.translate.instant('addon.calendar.calendarreminders'),
                importance: 4,
            })
            .catch((error) => this.logger.error('Error changing channel name', error));
    }

    /** Runs as a job of the queue. */
    private async scheduleNotification(notification: CoreLocalNotification): Promise<void> {
        const wasShown = await this.isTriggered(notification, false);
        const cancelled = this.notifications.cancel(notification.id);
        await cancelled.catch(() => undefined);

        if (!wasShown) {
            const hasSound =
                !this.canDisableSound() || (await this.config.get<number>(CoreConstants.SETTINGS_NOTIFICATION_SOUND, 1));
            if (hasSound) {
                delete notification.sound;
            } else {
                notification.sound = null;
            }
            notification.foreground = true;

            this.removeTriggered(notification.id).catch(() => undefined);
            this.notifications.schedule(notification).catch(() => undefined);
        }

        await cancelled;
    }

    private listen(): void {
        for (const eventName of ['trigger', 'click', 'clear', 'cancel', 'schedule', 'update'] as const) {
            this.notifications.on(eventName).subscribe((notification) => {
                if (eventName === 'trigger') {
                    this.trigger(notification).catch(() => undefined);
                }
                const data = this.getData(notification);
                if (data) {
                    this.notifyEvent(eventName, data);
                }
            });
        }

        void this.createDefaultChannel();
        this.translate.onLangChange.subscribe(() => void this.createDefaultChannel());
    }

    private getData({ data }: CoreLocalNotification): Record<string, unknown> | undefined {
        const record = typeof data === 'string' ? this.textUtils.parseJSON<unknown>(data) : data;

        return record && typeof record === 'object' ? (record as Record<string, unknown>) : undefined;
    }

    private runJob<T>(id: string, job: () => Promise<T>): Promise<T> {
        return this.queueRunner.run(id, job, { allowRepeated: true });
    }
}
