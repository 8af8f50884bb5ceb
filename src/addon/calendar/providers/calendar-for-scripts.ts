import { inject, Service } from '@angular/core';
import dayjs from 'dayjs';

import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonCalendarProvider } from './calendar';
import { AddonCalendarHelperProvider, getWeekDays } from './calendar-helper';
import { AddonCalendarOfflineProvider } from './calendar-offline';
import { type AddonCalendarScriptFormData, readScriptForm } from './calendar-offline-for-scripts';
import { AddonCalendarSyncProvider } from './calendar-sync';
import { AddonCalendarEventTimes } from './event-times';
import { AddonCalendarLocalEventsProvider } from './local-events';
import type { AddonCalendarEvent, AddonCalendarEventFormData, AddonCalendarEventType, AddonCalendarMonth } from './records';
import { type AddonCalendarReminder, AddonCalendarRemindersProvider } from './reminders';

/** What scripts of sites find in `AddonCalendarProvider` besides its own operations, or in another form. */
@Service()
export class AddonCalendarProviderForScripts {
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly helper = inject(AddonCalendarHelperProvider);
    private readonly localEvents = inject(AddonCalendarLocalEventsProvider);
    private readonly offline = inject(AddonCalendarOfflineProvider);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonCalendarSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly times = inject(AddonCalendarEventTimes);
    private readonly users = inject(CoreUserProvider);

    getWeekDays(firstDay: number): ReturnType<typeof getWeekDays> {
        return getWeekDays(Number(firstDay));
    }

    // What the site knows.

    getEvent(id: number, siteId?: string): Promise<AddonCalendarEvent> {
        return this.calendar.getEvent(id, { siteId });
    }

    getEventById(id: number, siteId?: string): Promise<AddonCalendarEvent> {
        return this.calendar.getEvent(id, { siteId });
    }

    getMonthlyEvents(
        year: number,
        month: number,
        courseId?: number,
        categoryId?: number,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<AddonCalendarMonth> {
        const key = this.calendar.getMonthCacheKey(year, month);

        return this.readView('monthly', { year, month }, key, { courseId, categoryId, ignoreCache, siteId });
    }

    getDayEvents(
        year: number,
        month: number,
        day: number,
        courseId?: number,
        categoryId?: number,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<{ events: AddonCalendarEvent[] }> {
        const key = this.calendar.getDayCacheKey(year, month, day);

        return this.readView('day', { year, month, day }, key, { courseId, categoryId, ignoreCache, siteId });
    }

    getUpcomingEvents(
        courseId?: number,
        categoryId?: number,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<{ events: AddonCalendarEvent[] }> {
        const key = this.calendar.getUpcomingCacheKey();

        return this.readView('upcoming', {}, key, { courseId, categoryId, ignoreCache, siteId });
    }

    async getAccessInformation(courseId?: number, siteId?: string): Promise<{ canmanageentries: boolean }> {
        return { canmanageentries: await this.calendar.canManageEntries(courseId, siteId) };
    }

    /** A map: those that are allowed are true in it. */
    async getAllowedEventTypes(courseId?: number, siteId?: string): Promise<Partial<Record<AddonCalendarEventType, boolean>>> {
        const types = await this.calendar.getAllowedEventTypes(courseId, siteId);

        return Object.fromEntries(types.map((type) => [type, true]));
    }

    isGetEventByIdAvailableInSite(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_calendar_get_calendar_event_by_id');
    }

    async canEditEvents(siteId?: string): Promise<boolean> {
        return this.calendar.canEditEventsInSite(await this.sites.getSite(siteId));
    }

    async canDeleteEvents(siteId?: string): Promise<boolean> {
        return this.calendar.canDeleteEventsInSite(await this.sites.getSite(siteId));
    }

    // What the user does.

    /**
     * Gives the event as the site has it, or as it waits.
     *
     * @param forceOffline Whether it is to wait for the next synchronisation, also with a connection.
     */
    async submitEvent(
        eventId: number | undefined,
        data: AddonCalendarScriptFormData,
        _timeCreated?: number,
        forceOffline = false,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<{ sent: boolean; event: object }> {
        const form = await this.addShown(eventId, readScriptForm(data), siteId);
        const row = await this.offline.createEvent(eventId, form, siteId);
        if (forceOffline) {
            await this.offline.events.put(row, siteId);
            await this.sync.announceChange(row.id, siteId);

            return { sent: false, event: row };
        }
        const submission = await this.sync.submitRow(row, siteId);

        return submission.sent ? { sent: true, event: submission.answer } : { sent: false, event: row };
    }

    submitEventOnline(
        eventId: number | undefined,
        data: AddonCalendarScriptFormData,
        siteId?: string,
    ): Promise<AddonCalendarEvent> {
        return this.calendar.submitEventOnline(Math.max(eventId ?? 0, 0), readScriptForm(data), siteId);
    }

    /** Gives whether the site has done it. */
    async deleteEvent(
        id: number,
        name = '',
        deleteAll = false,
        forceOffline = false,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<boolean> {
        if (forceOffline) {
            await this.offline.deletions.put(this.offline.createDeletion(id, name, deleteAll), siteId);
            await this.sync.announceChange(id, siteId);

            return false;
        }

        return this.sync.deleteEvent({ id, name } as AddonCalendarEvent, deleteAll, siteId);
    }

    // Copies on the device, and reminders.

    /** Also reminds of those that are new. */
    storeEventsInLocalDB(events: AddonCalendarEvent[], siteId?: string): Promise<void> {
        return this.reminders.followEvents(events, siteId);
    }

    storeEventInLocalDb(event: AddonCalendarEvent, siteId?: string): Promise<void> {
        return this.reminders.followEvents([event], siteId);
    }

    scheduleEventsNotifications(events: AddonCalendarEvent[], siteId?: string): Promise<void> {
        return this.reminders.followEvents(events, siteId);
    }

    async getEventFromLocalDb(id: number, siteId?: string): Promise<AddonCalendarEvent> {
        const event = await this.localEvents.find(id, siteId);
        if (!event) {
            throw new Error(`Nothing is stored of the event ${id}.`);
        }

        return event;
    }

    async getLocalEventsByRepeatIdFromLocalDb(repeatId: number, siteId?: string): Promise<AddonCalendarEvent[]> {
        return (await this.localEvents.getAll(siteId)).filter(({ repeatid }) => repeatid === repeatId);
    }

    deleteLocalEvent(id: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.reminders.forgetEvents([{ id }], siteId);
    }

    getEventReminders(id: number, siteId?: string): Promise<AddonCalendarReminder[]> {
        return this.reminders.getEventReminders(id, siteId);
    }

    /** @param time In seconds; -1 for when the user's setting says. */
    addEventReminder(event: AddonCalendarEvent, time: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.reminders.addEventReminder(event, time, siteId);
    }

    deleteEventReminder(id: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.reminders.deleteEventReminder({ id, eventid: 0, time: 0 }, siteId);
    }

    getDefaultNotificationTime(siteId?: string): Promise<number> {
        return this.reminders.getDefaultNotificationTime(siteId);
    }

    setDefaultNotificationTime(minutes: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.reminders.setDefaultNotificationTime(minutes, siteId);
    }

    // Words and addresses.

    async formatEventTime(
        event: AddonCalendarEvent,
        format: string,
        useCommonWords = true,
        seenDay?: number,
        showTime?: boolean | number,
    ): Promise<string> {
        return this.times.describe(event, { format, useCommonWords, seenDay: showTime ? event.timestart * 1000 : seenDay });
    }

    /** @param time In milliseconds. */
    getDayRepresentation(time: number, useCommonWords = true): string {
        return this.times.getDayRepresentation(dayjs(time), useCommonWords);
    }

    getEventType(event: AddonCalendarEvent): AddonCalendarEventType {
        return this.helper.getEventType(event);
    }

    /** @param time In seconds. */
    async getViewUrl(view: string, time?: number, courseId?: number, siteId?: string): Promise<string> {
        const url = this.textUtils.concatenatePaths(
            (await this.sites.getSite(siteId)).getURL(),
            `calendar/view.php?view=${encodeURIComponent(view)}`,
        );

        return `${url}${time ? `&time=${time}` : ''}${courseId ? `&course=${courseId}` : ''}`;
    }

    // Making answers old.

    invalidateEvent(id: number, siteId?: string): Promise<void> {
        return this.calendar.invalidateKeys([this.calendar.getEventCacheKey(id)], siteId);
    }

    invalidateDayEvents(year: number, month: number, day: number, siteId?: string): Promise<void> {
        return this.calendar.invalidateKeys([this.calendar.getDayCacheKey(year, month, day)], siteId);
    }

    invalidateMonthlyEvents(year: number, month: number, siteId?: string): Promise<void> {
        return this.calendar.invalidateKeys([this.calendar.getMonthCacheKey(year, month)], siteId);
    }

    invalidateAllUpcomingEvents(siteId?: string): Promise<void> {
        return this.calendar.invalidateKeys([this.calendar.getUpcomingCacheKey()], siteId);
    }

    invalidateAccessInformation(_courseId?: number, siteId?: string): Promise<void> {
        return this.calendar.invalidateSettings(siteId);
    }

    invalidateAllowedEventTypes(_courseId?: number, siteId?: string): Promise<void> {
        return this.calendar.invalidateSettings(siteId);
    }

    invalidateLookAhead(siteId?: string): Promise<void> {
        return this.users.invalidateUserPreference('calendar_lookahead', siteId);
    }

    invalidateTimeFormat(siteId?: string): Promise<void> {
        return this.users.invalidateUserPreference('calendar_timeformat', siteId);
    }

    /** Scripts begin with the texts of `getEvent`, which may lack languages: those that come back as they were stay as the site has them. */
    private async addShown(
        eventId: number | undefined,
        data: AddonCalendarEventFormData,
        siteId: string,
    ): Promise<AddonCalendarEventFormData> {
        if (!eventId || eventId < 0 || data.shown || data.filtered) {
            return data;
        }
        const readingStrategy = CoreSitesReadingStrategy.PreferCache;
        const event = await this.calendar.getEvent(eventId, { siteId, readingStrategy }).catch(() => undefined);

        return event ? { ...data, filtered: this.helper.getTexts(event) } : data;
    }

    /** Asks for one view, also of one course or category, which the app does not do itself. */
    private async readView<T extends object>(
        view: string,
        params: Record<string, number>,
        cacheKey: string,
        wanted: { courseId?: number; categoryId?: number; ignoreCache?: boolean; siteId?: string },
    ): Promise<T> {
        const { courseId, categoryId, ignoreCache, siteId } = wanted;
        const site = await this.sites.getSite(siteId);
        const isMini = view === 'monthly' && site.isVersionGreaterEqualThan('3.5');
        const all = {
            ...params,
            ...(isMini && { mini: 1 }),
            ...(courseId && { courseid: courseId }),
            ...(categoryId && { categoryid: categoryId }),
        };

        return site.read<T>(`core_calendar_get_calendar_${view}_view`, all, {
            cacheKey,
            updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            ...this.sites.getReadingStrategyPreSets(ignoreCache ? CoreSitesReadingStrategy.OnlyNetwork : undefined),
        });
    }
}
