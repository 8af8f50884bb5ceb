import { DestroyRef, inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, Observable, Subject } from 'rxjs';

import { CoreAppSchema } from '@classes/schemas';
import {
    DeviceLocalNotification,
    DeviceLocalNotificationEvent,
    DeviceLocalNotifications,
    getPlainText,
} from '@device/local-notifications';
import { CoreAppProvider } from '@providers/app';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { quoteName } from '@providers/utils/quote-name';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { completeNotification, getTriggerTime } from './notification-properties';
import { SystemNotices } from './system-notices';

const TABLE = 'desktop_local_notifications';
/** What was to be shown so long ago is scheduled without ever being shown. */
const MAX_AGE = 16 * 86400000;
/** A sleeping device holds its timers, but not its clock: so none runs for longer. */
const MAX_WAIT = 60000;
/** What is overdue by more than this is not worth showing any more. */
const MAX_DELAY = 3600000;

/** In milliseconds; on an old phone, and with a poor connection. */
const LONGEST_START = 30000;

const schema: CoreAppSchema = {
    name: 'BrowserLocalNotifications',
    version: 1,
    tables: [
        {
            name: TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'title', type: 'TEXT' },
                { name: 'text', type: 'TEXT' },
                { name: 'at', type: 'INTEGER' },
                { name: 'data', type: 'TEXT' },
                { name: 'triggered', type: 'INTEGER' },
            ],
        },
    ],
};

interface StoredNotification {
    id: number;
    title: string;
    text: string;
    at: number;
    data: string;
    triggered: number;
}

interface ScheduledNotification {
    notification: DeviceLocalNotification;
    /** When it is to be shown; nothing once it was. */
    time?: number;
}

/** Shows notifications through the browser, when their time comes while the app is open. */
@Service()
export class BrowserLocalNotifications extends DeviceLocalNotifications {
    private readonly app = inject(CoreAppProvider);
    private readonly init = inject(CoreInitDelegate);
    private readonly notices = inject(SystemNotices);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    override readonly permission = this.notices.permission.asReadonly();
    private readonly db = this.app.getDB();
    private readonly dbReady = this.app.createTablesFromSchema(schema).catch(() => undefined);

    private readonly scheduled = new Map<number, ScheduledNotification>();
    private readonly triggered = new Map<number, DeviceLocalNotification>();
    private readonly events = new Map<DeviceLocalNotificationEvent, Subject<DeviceLocalNotification>>();
    private timer?: ReturnType<typeof setTimeout>;

    constructor() {
        super();
        this.notices.clicked.subscribe((id) => void this.click(id));
        document.addEventListener('visibilitychange', () => this.showDue());
        // In tests, what one app had to remind of must not show up in the next.
        inject(DestroyRef).onDestroy(() => this.scheduled.clear());
        const { opening } = this.notices;
        if (opening !== undefined) {
            void this.init.ready().then(() => this.click(opening));
        }
    }

    override isSupported(): boolean {
        return this.notices.isSupported();
    }

    override requestPermission(): Promise<void> {
        return this.notices.requestPermission();
    }

    override async schedule(notifications: DeviceLocalNotification | DeviceLocalNotification[]): Promise<void> {
        this.scheduleOrUpdate(notifications, 'schedule');
    }

    async update(notifications: DeviceLocalNotification | DeviceLocalNotification[]): Promise<void> {
        this.scheduleOrUpdate(notifications, 'update');
    }

    override async cancel(ids: number | number[]): Promise<void> {
        [ids].flat().forEach((id) => this.cancelNotification(Number(id), 'cancel'));
    }

    /** Removes notifications that are shown; those that come again stay scheduled. */
    async clear(ids: number | number[]): Promise<void> {
        [ids]
            .flat()
            .filter((id) => !this.scheduled.get(Number(id))?.notification.trigger?.every)
            .forEach((id) => this.cancelNotification(Number(id), 'clear'));
    }

    override async isTriggered(id: number): Promise<boolean> {
        return this.triggered.has(Number(id));
    }

    override async getAllScheduled(): Promise<DeviceLocalNotification[]> {
        return [...this.scheduled.values()].map(({ notification }) => notification);
    }

    override on(event: DeviceLocalNotificationEvent): Observable<DeviceLocalNotification> {
        return this.getEvent(event);
    }

    /** Knows again what an earlier run has shown, and schedules what an earlier one of the desktop app left. */
    async load(): Promise<void> {
        for (const stored of await this.getStored()) {
            const { at, triggered } = stored;
            const notification = this.restore(stored);

            if (triggered) {
                // It may still stand among the device's notices, and goes with its account.
                const complete = completeNotification(notification);
                this.scheduled.set(complete.id, { notification: complete });
                this.triggered.set(complete.id, complete);
            } else if (this.app.isDesktop() && at > Date.now() - MAX_DELAY) {
                await this.schedule(notification);
            }
        }
    }

    private async click(id: number): Promise<void> {
        const notification = this.triggered.get(id) ?? (await this.findShownBefore(id));
        if (notification) {
            this.getEvent('click').next(notification);
        }
    }

    /** One that an earlier run showed. A page that has to wait for another one does not open it: it would do so much later. */
    private async findShownBefore(id: number): Promise<DeviceLocalNotification | undefined> {
        const clickedAt = performance.now();
        await this.init.ready();
        const isRecent = performance.now() - clickedAt < LONGEST_START;
        const stored = isRecent && (await this.getStored()).find((notification) => notification.id === id);

        return stored ? this.restore(stored) : undefined;
    }

    private scheduleOrUpdate(
        notifications: DeviceLocalNotification | DeviceLocalNotification[],
        event: DeviceLocalNotificationEvent,
    ): void {
        for (const notification of [notifications].flat().map(completeNotification)) {
            this.cancelNotification(notification.id);
            const time = getTriggerTime(notification);
            const isTooOld = time <= Date.now() - MAX_AGE;
            this.scheduled.set(notification.id, { notification, time: isTooOld ? undefined : time });
            this.store(notification, false);
            if (!isTooOld) {
                this.getEvent(event).next(notification);
            }
        }
        this.waitForNext();
    }

    private waitForNext(): void {
        clearTimeout(this.timer);
        const next = Math.min(...[...this.scheduled.values()].map(({ time = Infinity }) => time));
        if (next < Infinity) {
            this.timer = setTimeout(() => this.showDue(), Math.min(Math.max(next - Date.now(), 0), MAX_WAIT));
        }
    }

    private showDue(): void {
        const now = Date.now();
        for (const entry of this.scheduled.values()) {
            const { notification, time } = entry;
            if (time !== undefined && time <= now) {
                entry.time = undefined;
                // The device may have slept for days: what is over by now counts as shown.
                if (time > now - MAX_DELAY || (notification.until ?? Infinity) > now) {
                    this.show(notification).catch((error) => console.warn('A notification could not be shown:', error));
                }
                this.noteTriggered(notification);
            }
        }
        this.waitForNext();
    }

    private async show(notification: DeviceLocalNotification): Promise<void> {
        const whose = await this.tellWhose(notification).catch(() => '');
        const text = getPlainText(notification);
        await this.notices.show(notification.id, notification.title ?? '', whose ? `${whose}\n${text}` : text);
    }

    /** Where people share the device, whoever sees a notice first need not be the one that it is for. */
    private async tellWhose({ data }: DeviceLocalNotification): Promise<string> {
        const { siteId } = data as { siteId?: string };
        if (!siteId || !(await this.sites.hasSeveralSites())) {
            return '';
        }
        const $a = quoteName((await this.sites.getSite(siteId)).getInfo()?.fullname);

        return this.textUtils.toLine(await firstValueFrom(this.translate.get('core.platform.noticeaccount', { $a })));
    }

    private noteTriggered(notification: DeviceLocalNotification): void {
        this.triggered.set(notification.id, notification);
        this.store(notification, true);
        this.getEvent('trigger').next(notification);
    }

    private cancelNotification(id: number, event?: DeviceLocalNotificationEvent): void {
        const entry = this.scheduled.get(id);
        if (!entry) {
            return;
        }

        this.scheduled.delete(id);
        if (this.triggered.delete(id)) {
            this.notices.close(id).catch(() => undefined);
        }
        this.inBackground(() => this.db.deleteRecords(TABLE, { id }));
        if (event) {
            this.getEvent(event).next(entry.notification);
        }
    }

    private store(notification: DeviceLocalNotification, triggered: boolean): void {
        this.inBackground(() =>
            this.db.insertRecord(TABLE, {
                id: notification.id,
                title: notification.title,
                text: getPlainText(notification),
                at: getTriggerTime(notification),
                data: JSON.stringify(notification.data ?? {}),
                triggered: Number(triggered),
            }),
        );
    }

    private restore({ id, title, text, at, data }: StoredNotification): DeviceLocalNotification {
        const trigger = { at: new Date(at) };

        return { id, title, text, trigger, data: this.textUtils.parseJSON<Record<string, unknown>>(data, {}) };
    }

    private async getStored(): Promise<StoredNotification[]> {
        await this.dbReady;

        return this.db.getAllRecords<StoredNotification>(TABLE).catch(() => []);
    }

    /** What is in memory counts; the table only serves the next start. */
    private inBackground(work: () => Promise<unknown>): void {
        this.dbReady.then(work).catch(() => undefined);
    }

    private getEvent(name: DeviceLocalNotificationEvent): Subject<DeviceLocalNotification> {
        const event = this.events.get(name) ?? new Subject<DeviceLocalNotification>();
        this.events.set(name, event);

        return event;
    }
}
