import { inject, Service } from '@angular/core';
import dayjs from 'dayjs';

import type { SQLiteDB } from '@classes/sqlitedb';
import { CoreTurns } from '@classes/turns';
import { CoreEventsProvider } from '@providers/events';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonCalendarProvider } from './calendar';
import { AddonCalendarHelperProvider } from './calendar-helper';
import { AddonCalendarLocalEventsProvider } from './local-events';
import { AddonCalendarEvent } from './records';

const REMINDERS_TABLE = 'addon_calendar_reminders';
const DEFAULT_TIME_SETTING = 'addon_calendar_default_notification_time';
/** When the reminders of an account were last looked after, in milliseconds. What came since was missed. */
const LAST_FOLLOWED_SETTING = 'addon_calendar_last_followed';
const MINUTES_PER_DAY = 24 * 60;

/** `time` of a reminder that follows the user's setting. */
export const AT_DEFAULT_TIME = -1;

export interface AddonCalendarReminder {
    id: number;
    eventid: number;
    /** Seconds, or `AT_DEFAULT_TIME`. */
    time: number;
}

const getEnd = ({ timestart, timeduration }: AddonCalendarEvent) => (timestart + (timeduration || 0)) * 1000;
const isOver = (event: AddonCalendarEvent) => getEnd(event) <= Date.now();

/**
 * When a reminder is shown, in milliseconds; nothing if never.
 *
 * @param defaultMinutes How long before an event the user wants to be reminded.
 */
export function getReminderTime(
    { timestart }: Pick<AddonCalendarEvent, 'timestart'>,
    { time }: Pick<AddonCalendarReminder, 'time'>,
    defaultMinutes: number,
): number | undefined {
    if (time !== AT_DEFAULT_TIME) {
        return time ? time * 1000 : undefined;
    }
    if (!defaultMinutes) {
        return undefined;
    }
    // A day before nine o'clock is nine o'clock, also if clocks were changed in the night.
    const days = Math.floor(defaultMinutes / MINUTES_PER_DAY);

    return dayjs(timestart * 1000)
        .subtract(days, 'day')
        .subtract(defaultMinutes % MINUTES_PER_DAY, 'minute')
        .valueOf();
}

/** Reminds people of events, by notifications of this device. */
@Service()
export class AddonCalendarRemindersProvider {
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly helper = inject(AddonCalendarHelperProvider);
    private readonly localEvents = inject(AddonCalendarLocalEventsProvider);
    private readonly notifications = inject(CoreLocalNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    private readonly turns = new CoreTurns();
    /** The accounts that were followed since the app started, or their last log-out. */
    private readonly followedSites = new Set<string>();
    /** The state of each event when it was last followed. */
    private readonly followed = new Map<string, string>();
    /** What was last asked of the device for each reminder. */
    private readonly asked = new Map<string, string>();

    constructor() {
        void this.sites.registerSiteSchema({
            name: 'AddonCalendarReminders',
            version: 1,
            tables: [
                {
                    name: REMINDERS_TABLE,
                    columns: [
                        { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
                        { name: 'eventid', type: 'INTEGER', notNull: true },
                        { name: 'time', type: 'INTEGER', notNull: true },
                    ],
                },
            ],
        });
        inject(CoreEventsProvider).onMultiple([CoreEventsProvider.SITE_DELETED, CoreEventsProvider.SITE_LOGGED_OUT], (site) => {
            // The account may come back under the same id, and the device shows nothing of it until then.
            this.followedSites.delete(site?.siteId ?? '');
            for (const known of [this.followed, this.asked]) {
                [...known.keys()].filter((key) => key.startsWith(`${site?.siteId}#`)).forEach((key) => known.delete(key));
            }
        });
    }

    isAvailable(): boolean {
        return this.notifications.isAvailable();
    }

    /**
     * Keeps copies of events that the site has told, reminds of those that are new, and brings the reminders of all up to date.
     * Events that are over lose theirs.
     *
     * @param missedSince Reminders that were due since then are shown late.
     */
    async followEvents(
        events: readonly AddonCalendarEvent[],
        siteId = this.sites.getCurrentSiteId(),
        missedSince = Date.now(),
    ): Promise<void> {
        const getKey = (event: AddonCalendarEvent) => `${siteId}#${event.id}`;
        const getState = ({ name, timestart, timeduration, timemodified, normalisedeventtype }: AddonCalendarEvent) =>
            [timestart, timeduration, timemodified, normalisedeventtype, name].join();
        // An event that lasts several days stands on each of them, and people look at the same month again and again.
        const unique = [...new Map(events.map((event) => [event.id, event])).values()].filter(
            (event) => this.followed.get(getKey(event)) !== getState(event),
        );
        if (!unique.length) {
            return;
        }
        await this.turns.run(siteId, async () => {
            const db = await this.sites.getSiteDb(siteId);
            const coming = unique.filter((event) => !isOver(event));
            const copies = await this.localEvents.findAll(unique, db);
            // An event that was over has lost its reminders, and may have been moved.
            const fresh = coming.filter(({ id }) => !copies.has(id) || isOver(copies.get(id)!));
            const reminded = new Set((await this.readReminders(fresh, db)).map(({ eventid }) => eventid));
            await db.insertRecords(
                REMINDERS_TABLE,
                fresh.filter(({ id }) => !reminded.has(id)).map(({ id }) => ({ eventid: id, time: AT_DEFAULT_TIME })),
            );
            // Lists tell less of an event than months do.
            const keepDetails = (event: AddonCalendarEvent) =>
                event.normalisedeventtype ? event : { ...copies.get(event.id), ...event };
            await this.localEvents.keep(unique.map(keepDetails), db);
            await this.deleteReminders(await this.readReminders(unique.filter(isOver), db), siteId, db);
            await this.schedule(coming, siteId, db, missedSince);
            unique.forEach((event) => this.followed.set(getKey(event), getState(event)));
        });
    }

    /** Reminds of an event as the user left it just now, which the site may not know yet, or has refused. */
    async followWaiting(id: number, siteId: string): Promise<void> {
        await this.turns.run(siteId, async () => {
            const db = await this.sites.getSiteDb(siteId);
            const [{ events }, [copy, ...others], reminders] = await Promise.all([
                this.helper.getWaiting(siteId),
                this.localEvents.findSeries(id, siteId),
                this.readReminders([{ id }], db),
            ]);
            const event = events.find((waiting) => waiting.id === id) ?? copy;
            if (!event) {
                await this.deleteReminders(reminders, siteId, db);

                return;
            }
            if (!reminders.length && !isOver(event) && (!copy || isOver(copy))) {
                await db.insertRecord(REMINDERS_TABLE, { eventid: id, time: AT_DEFAULT_TIME });
            }
            // All of a series may be deleted at once, or kept after all.
            await this.schedule([event, ...others.filter((other) => !isOver(other))], siteId, db);
        });
    }

    /**
     * Follows what comes in every account. Never fails.
     *
     * @param isAnew Whether to follow also those that were followed since the app started.
     */
    async followAllSites(isAnew = true): Promise<void> {
        const siteIds = await this.sites.getLoggedInSitesIds();
        await Promise.allSettled(siteIds.map((siteId) => (isAnew ? this.followSite(siteId) : this.followOpened(siteId))));
    }

    /** Follows an account that somebody has just opened, unless that is done already. */
    async followOpened(siteId: string): Promise<void> {
        if (!this.followedSites.has(siteId)) {
            await this.followSite(siteId);
        }
    }

    /** Reads what comes in an account, so that people are reminded of events that they never saw. */
    async followSite(siteId: string): Promise<void> {
        this.followedSites.add(siteId);
        const site = await this.sites.getSite(siteId);
        if (!this.calendar.canViewMonthInSite(site)) {
            // There, nobody looks at what is over.
            const over = (await this.localEvents.getAll(siteId)).filter(isOver);
            await this.forgetEvents(over, siteId);
        }
        if (this.isAvailable() && !this.calendar.isCalendarDisabledInSite(site)) {
            // A browser forgets with the page what it was asked to show, and the site lists only the coming weeks.
            const missedSince = await site.getLocalSiteConfig(LAST_FOLLOWED_SETTING, Date.now());
            await this.turns.run(siteId, () => this.scheduleAll(siteId, missedSince));
            await site.setLocalSiteConfig(LAST_FOLLOWED_SETTING, Date.now());
            const events = await this.calendar.getEventsList(undefined, undefined, undefined, siteId);
            await this.followEvents(events, siteId, missedSince);
            await this.followMissing(events, siteId, missedSince);
        }
    }

    /** Asks for events of the coming weeks that are not listed any more: some were moved, and others are gone. */
    private async followMissing(listed: readonly AddonCalendarEvent[], siteId: string, missedSince: number): Promise<void> {
        const known = new Set(listed.map(({ id }) => id));
        const end = Date.now() + AddonCalendarProvider.DAYS_INTERVAL * MINUTES_PER_DAY * 60000;
        const missing = (await this.localEvents.getAll(siteId)).filter(
            (event) => event.id > 0 && !known.has(event.id) && !isOver(event) && event.timestart * 1000 < end,
        );
        // The list leaves out those of categories, which months have. Of what is in neither, the site has to say it one by one.
        const inMonths = await this.findInMonths(missing, siteId);
        const unlisted = missing.filter(({ id }) => !inMonths.has(id));
        const answers = await Promise.allSettled(
            unlisted.map(({ id }) =>
                this.calendar.getEvent(id, { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork }),
            ),
        );
        await this.followEvents(
            [...inMonths.values(), ...answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []))],
            siteId,
            missedSince,
        );
        const isGone = (answer: PromiseSettledResult<unknown>) =>
            answer.status === 'rejected' && this.utils.isWebServiceError(answer.reason);
        await this.forgetEvents(
            unlisted.filter((_event, index) => isGone(answers[index])),
            siteId,
        );
    }

    /** Reads events as the months tell them in which they stood; by id. */
    private async findInMonths(
        events: readonly AddonCalendarEvent[],
        siteId: string,
    ): Promise<ReadonlyMap<number, AddonCalendarEvent>> {
        if (!(await this.calendar.canViewMonth(siteId))) {
            return new Map();
        }
        const months = new Set(
            events.map(({ timestart }) =>
                dayjs(Math.max(timestart * 1000, Date.now()))
                    .startOf('month')
                    .valueOf(),
            ),
        );
        const answers = await Promise.all(
            [...months].map((start) => {
                const month = dayjs(start);
                const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };

                return this.calendar.getMonthlyEvents(month.year(), month.month() + 1, options);
            }),
        );
        const ids = new Set(events.map(({ id }) => id));
        const found = answers.flatMap(({ weeks }) => weeks.flatMap(({ days }) => days.flatMap((day) => day.events)));

        return new Map(found.filter(({ id }) => ids.has(id)).map((event) => [event.id, event]));
    }

    /** Deletes the copies of events and their reminders. */
    async forgetEvents(events: readonly Pick<AddonCalendarEvent, 'id'>[], siteId: string): Promise<void> {
        if (events.length) {
            await this.turns.run(siteId, async () => {
                const db = await this.sites.getSiteDb(siteId);
                events.forEach(({ id }) => this.followed.delete(`${siteId}#${id}`));
                await this.deleteReminders(await this.readReminders(events, db), siteId, db);
                await this.localEvents.delete(
                    events.map(({ id }) => id),
                    db,
                );
            });
        }
    }

    async getEventReminders(eventid: number, siteId?: string): Promise<AddonCalendarReminder[]> {
        return this.readReminders([{ id: eventid }], await this.sites.getSiteDb(siteId));
    }

    /** @param time In seconds. */
    async addEventReminder(event: AddonCalendarEvent, time: number, siteId: string): Promise<void> {
        void this.notifications.requestPermission();
        const db = await this.sites.getSiteDb(siteId);
        const minuteOf = (seconds: number | null) => Math.floor((seconds ?? 0) / 60);
        if ((await this.readReminders([event], db)).some((known) => minuteOf(known.time) === minuteOf(time))) {
            return;
        }
        await db.insertRecord(REMINDERS_TABLE, { eventid: event.id, time });
        await this.schedule([event], siteId, db);
    }

    async deleteEventReminder(reminder: AddonCalendarReminder, siteId: string): Promise<void> {
        await this.deleteReminders([reminder], siteId, await this.sites.getSiteDb(siteId));
    }

    /** How many minutes before an event people are reminded; 0 for not at all. */
    async getDefaultNotificationTime(siteId?: string): Promise<number> {
        return (await this.sites.getSite(siteId)).getLocalSiteConfig(DEFAULT_TIME_SETTING, 60);
    }

    /** All reminders that follow the setting move with it. */
    async setDefaultNotificationTime(minutes: number, siteId: string): Promise<void> {
        if (minutes) {
            void this.notifications.requestPermission();
        }
        const site = await this.sites.getSite(siteId);
        await site.setLocalSiteConfig(DEFAULT_TIME_SETTING, minutes);
        await this.scheduleAll(siteId);
    }

    /** Asks for the reminders of all events that are known and not over. */
    private async scheduleAll(siteId: string, missedSince?: number): Promise<void> {
        const [copies, waiting] = await Promise.all([this.localEvents.getAll(siteId), this.helper.getWaiting(siteId)]);
        await this.schedule(
            [...copies, ...waiting.events].filter((event) => !isOver(event)),
            siteId,
            await this.sites.getSiteDb(siteId),
            missedSince,
        );
    }

    private readReminders(events: readonly { id: number }[], db: SQLiteDB): Promise<AddonCalendarReminder[]> {
        return db.getRecordsList(
            REMINDERS_TABLE,
            'eventid',
            events.map(({ id }) => id),
        );
    }

    private async deleteReminders(reminders: AddonCalendarReminder[], siteId: string, db: SQLiteDB): Promise<void> {
        await db.deleteRecordsList(
            REMINDERS_TABLE,
            'id',
            reminders.map(({ id }) => id),
        );
        reminders.forEach(({ id }) => this.ask(id, undefined, siteId));
    }

    private async schedule(
        events: readonly AddonCalendarEvent[],
        siteId: string,
        db: SQLiteDB,
        missedSince = Date.now(),
    ): Promise<void> {
        // The answer may come after its user has logged out.
        if (!this.isAvailable() || !events.length || (await this.sites.getSite(siteId)).isLoggedOut()) {
            return;
        }
        const [reminders, minutes, waiting] = await Promise.all([
            this.readReminders(events, db),
            this.getDefaultNotificationTime(siteId),
            this.helper.getWaiting(siteId),
        ]);
        // What the user did counts, also if the site does not know of it yet.
        const byId = new Map([...events, ...waiting.events].map((event) => [event.id, event]));
        for (const reminder of reminders) {
            const event = byId.get(reminder.eventid)!;
            const time = waiting.deleted.has(event.id) ? undefined : getReminderTime(event, reminder, minutes);
            if (time && time <= Date.now() && (await this.isShown(reminder, time, siteId))) {
                // People have yet to see it: it may have been shown just now, because the app was closed when it was due.
                continue;
            }
            this.ask(reminder.id, time && time > missedSince ? { event, time } : undefined, siteId);
        }
    }

    private async isShown({ id }: AddonCalendarReminder, time: number, siteId: string): Promise<boolean> {
        if (!this.isAvailable()) {
            return false;
        }
        const uniqueId = await this.notifications.getUniqueNotificationId(id, AddonCalendarProvider.COMPONENT, siteId);

        return this.notifications.isTriggered({ id: uniqueId, trigger: { at: time } }).catch(() => false);
    }

    /** Has the device show a reminder, or not show it any more. */
    private ask(id: number, shown: { event: AddonCalendarEvent; time: number } | undefined, siteId: string): void {
        if (!this.isAvailable()) {
            return;
        }
        const key = `${siteId}#${id}`;
        const text = shown && this.timeUtils.userDate(shown.event.timestart * 1000);
        const wish = shown ? JSON.stringify([shown.time, shown.event.name, text]) : '';
        if (this.asked.get(key) === wish) {
            return;
        }
        this.asked.set(key, wish);
        const asking = shown
            ? this.notifications.schedule(
                  {
                      id,
                      title: this.textUtils.readName(shown.event.name),
                      text,
                      trigger: { at: shown.time },
                      until: getEnd(shown.event),
                      data: { eventid: shown.event.id, reminderid: id },
                  },
                  AddonCalendarProvider.COMPONENT,
                  siteId,
              )
            : this.notifications.cancel(id, AddonCalendarProvider.COMPONENT, siteId);
        // What the device did not take is asked of it again the next time.
        asking.catch(() => this.asked.delete(key));
    }
}
