import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSite, CoreSiteReadPreSets } from '@providers/site';
import { getWrittenKey } from '@providers/site/cache-keys';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import { CoreConstants } from '@singletons/constants';

import { EVENT_TYPES, TIME_FORMATS } from '../constants';
import { AddonCalendarLocalEventsProvider } from './local-events';
import {
    AddonCalendarDay,
    AddonCalendarEvent,
    AddonCalendarEventFormData,
    AddonCalendarEventType,
    AddonCalendarFilter,
    AddonCalendarMonth,
} from './records';

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonCalendarProvider.CHANGED_EVENT]: CoreEventSiteData;
        [AddonCalendarProvider.FILTER_CHANGED_EVENT]: AddonCalendarFilter;
        [AddonCalendarProvider.DEFAULT_NOTIFICATION_TIME_CHANGED]: CoreEventSiteData & { time: number };
    }
}

const ROOT_CACHE_KEY = 'bvaCalendar:';

/** What all screens need of an event. */
const EVENT_SHAPE = { id: 0, name: '', eventtype: '', timestart: 0, 'timeduration?': 0 } as const;

export interface AddonCalendarReadOptions {
    siteId?: string;
    readingStrategy?: CoreSitesReadingStrategy;
    /** False for texts as people wrote them, to be changed. */
    filter?: boolean;
}

/** Reads the calendar of a site, and tells it what people add, change and delete. Screens do that through the sync service. */
@Service()
export class AddonCalendarProvider {
    static readonly COMPONENT = 'AddonCalendarEvents';

    static readonly ALL_TYPES = EVENT_TYPES;
    static readonly TYPE_USER = 'user';
    static readonly TYPE_GROUP = 'group';
    static readonly TYPE_COURSE = 'course';
    static readonly TYPE_CATEGORY = 'category';
    static readonly TYPE_SITE = 'site';

    /** How many days the list of events reads at once. */
    static readonly DAYS_INTERVAL = 30;
    /** Setting of each account: the first day of the week, as the site said it last; 0 is Sunday. */
    static readonly STARTING_WEEK_DAY = 'addon_calendar_starting_week_day';

    /** Something was changed, on the site or for later: screens show it anew. */
    static readonly CHANGED_EVENT = 'addon_calendar_changed';
    static readonly FILTER_CHANGED_EVENT = 'addon_calendar_filter_changed_event';
    static readonly DEFAULT_NOTIFICATION_TIME_CHANGED = 'addon_calendar_default_notification_time_changed';

    private readonly courses = inject(CoreCoursesProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly localEvents = inject(AddonCalendarLocalEventsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** @param month From 1. */
    async getMonthlyEvents(year: number, month: number, options: AddonCalendarReadOptions = {}): Promise<AddonCalendarMonth> {
        const site = await this.sites.getSite(options.siteId);
        // The old form of the answer comes with a list of all courses as HTML.
        const params = { year, month, ...(site.isVersionGreaterEqualThan('3.5') && { mini: 1 }) };
        const answer = await site.read<AddonCalendarMonth>('core_calendar_get_calendar_monthly_view', params, {
            ...this.getPreSets(this.getMonthCacheKey(year, month), options),
            shape: { weeks: [{ days: [{ mday: 0, events: [EVENT_SHAPE] }] }], daynames: [{ dayno: 0 }] },
        });
        void this.utils.ignoreErrors(
            site.setLocalSiteConfig(AddonCalendarProvider.STARTING_WEEK_DAY, Number(answer.daynames[0].dayno)),
        );

        return answer;
    }

    async getDayEvents(
        year: number,
        month: number,
        day: number,
        options: AddonCalendarReadOptions = {},
    ): Promise<AddonCalendarEvent[]> {
        const site = await this.sites.getSite(options.siteId);
        try {
            const { events } = await site.read<{ events: AddonCalendarEvent[] }>(
                'core_calendar_get_calendar_day_view',
                { year, month, day },
                { ...this.getPreSets(this.getDayCacheKey(year, month, day), options), shape: { events: [EVENT_SHAPE] } },
            );

            return events;
        } catch (error) {
            // Whoever has seen the month has seen this day of it.
            const seen = this.mayUseCopy(error, options) && (await this.findStoredDay(year, month, day, site.getId()));
            if (!seen) {
                throw error;
            }

            return seen.events;
        }
    }

    async getUpcomingEvents(options: AddonCalendarReadOptions = {}): Promise<AddonCalendarEvent[]> {
        const site = await this.sites.getSite(options.siteId);
        const { events } = await site.read<{ events: AddonCalendarEvent[] }>(
            'core_calendar_get_calendar_upcoming_view',
            {},
            { ...this.getPreSets(this.getUpcomingCacheKey(), options), shape: { events: [EVENT_SHAPE] } },
        );

        return events;
    }

    /**
     * The events of some days, on sites that have no months.
     *
     * @param initialTime In seconds; the days are counted from there.
     */
    async getEventsList(
        initialTime = this.timeUtils.timestamp(),
        daysToStart = 0,
        daysInterval = AddonCalendarProvider.DAYS_INTERVAL,
        siteId?: string,
    ): Promise<AddonCalendarEvent[]> {
        const site = await this.sites.getSite(siteId);
        const [courses, groups] = await Promise.all([
            this.courses.getUserCourses(false, site.getId()),
            this.groups.getAllUserGroups(site.getId()),
        ]);
        const timestart = initialTime + daysToStart * CoreConstants.SECONDS_DAY;
        const { events } = await site.read<{ events: AddonCalendarEvent[] }>(
            'core_calendar_get_calendar_events',
            {
                options: {
                    userevents: 1,
                    siteevents: 1,
                    timestart,
                    timeend: timestart + daysInterval * CoreConstants.SECONDS_DAY - 1,
                },
                events: {
                    courseids: [...courses.map(({ id }) => id), site.getSiteHomeId()],
                    groupids: groups.map(({ id }) => id),
                },
            },
            {
                cacheKey: `${this.getEventsListPrefix()}${daysToStart}:${daysInterval}`,
                // The times move with the clock.
                getCacheUsingCacheKey: true,
                uniqueCacheKey: true,
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { events: [EVENT_SHAPE] },
            },
        );

        return events;
    }

    /** One event; without a connection, the copy that the device keeps, unless the site itself must be asked. */
    async getEvent(id: number, options: AddonCalendarReadOptions = {}): Promise<AddonCalendarEvent> {
        const site = await this.sites.getSite(options.siteId);
        try {
            return await this.readEvent(site, id, options);
        } catch (error) {
            const copy = this.mayUseCopy(error, options) && (await this.localEvents.find(id, site.getId()));
            if (!copy) {
                throw error;
            }

            return options.filter === false ? { ...copy, isFiltered: true } : copy;
        }
    }

    /** Whether the user may change everybody's events. */
    async canManageEntries(courseId?: number, siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);
        const { canmanageentries } = await site.read<{ canmanageentries?: boolean }>(
            'core_calendar_get_calendar_access_information',
            courseId ? { courseid: courseId } : {},
            { cacheKey: `${ROOT_CACHE_KEY}accessInformation:${courseId || 0}`, shape: {} },
        );

        return !!canmanageentries;
    }

    /** The types of events that the user may create. */
    async getAllowedEventTypes(courseId?: number, siteId?: string): Promise<AddonCalendarEventType[]> {
        const site = await this.sites.getSite(siteId);
        const { allowedeventtypes = [] } = await site
            .read<{ allowedeventtypes?: string[] }>(
                'core_calendar_get_allowed_event_types',
                courseId ? { courseid: courseId } : {},
                { cacheKey: `${this.getAllowedTypesPrefix()}${courseId || 0}`, shape: { 'allowedeventtypes?': [''] } },
            )
            .catch((error) => {
                if (this.utils.isWebServiceError(error) || site.isOfflineDisabled()) {
                    throw error;
                }

                // Hardly any site keeps people from events of their own, and it tells them when it gets one.
                return { allowedeventtypes: [AddonCalendarProvider.TYPE_USER] };
            });

        return EVENT_TYPES.filter((type) => allowedeventtypes.includes(type));
    }

    /** Whether the user may create events. Never fails. */
    async canCreateEvents(courseId?: number, siteId?: string): Promise<boolean> {
        try {
            const site = await this.sites.getSite(siteId);

            return this.canEditEventsInSite(site) && (await this.getAllowedEventTypes(courseId, site.getId())).length > 0;
        } catch {
            return false;
        }
    }

    /** How many days ahead "upcoming" reaches. */
    async getCalendarLookAhead(siteId?: string): Promise<number> {
        const site = await this.sites.getSite(siteId);
        const own = await this.users.getUserPreference('calendar_lookahead', site.getId()).catch(() => null);

        return Number(own ?? site.getStoredConfig('calendar_lookahead')) || 21;
    }

    /** The format of the server in which the user reads times. */
    async getCalendarTimeFormat(siteId?: string): Promise<string> {
        const site = await this.sites.getSite(siteId);
        const isSet = (format?: string | null): format is string => !!format && format !== '0';
        const own = await this.users.getUserPreference('calendar_timeformat', site.getId()).catch(() => null);
        const format = isSet(own) ? own : site.getStoredConfig('calendar_site_timeformat');
        if (!isSet(format)) {
            return this.translate.instant('core.strftimetime');
        }

        return format === TIME_FORMATS.twelveHours
            ? this.translate.instant('core.strftimetime12')
            : format === TIME_FORMATS.twentyFourHours
              ? this.translate.instant('core.strftimetime24')
              : format;
    }

    // What the user does. The outboxes call these.

    /** @param eventId Of an event that the site has; 0 for a new one. */
    async submitEventOnline(eventId: number, data: AddonCalendarEventFormData, siteId?: string): Promise<AddonCalendarEvent> {
        const site = await this.sites.getSite(siteId);
        const { description, repeats, filtered: _filtered, shown: _shown, ...values } = data;
        const form = {
            ...values,
            description: { text: description, format: 1 },
            repeat: !!repeats,
            repeats,
            id: eventId,
            userid: site.getUserId(),
            visible: 1,
            instance: 0,
            [`_qf__core_calendar_local_event_forms_${eventId ? 'update' : 'create'}`]: 1,
        };
        const answer = await site.write<{ event?: AddonCalendarEvent; validationerror?: boolean }>(
            'core_calendar_submit_create_update_form',
            { formdata: this.utils.objectToGetParams(form) },
        );
        if (answer.validationerror || !answer.event) {
            throw CoreWSError.refused(this.translate.instant('core.invalidformdata'));
        }

        return answer.event;
    }

    async deleteEventOnline(eventId: number, deleteAll: boolean, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write(
            'core_calendar_delete_calendar_events',
            { events: [{ eventid: eventId, repeat: Number(deleteAll) }] },
            { responseExpected: false },
        );
    }

    // What the site can do.

    canViewMonthInSite(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_calendar_get_calendar_monthly_view');
    }

    async canViewMonth(siteId?: string): Promise<boolean> {
        return this.canViewMonthInSite(await this.sites.getSite(siteId));
    }

    /** The form asks which types of events the user may choose. */
    canEditEventsInSite(site = this.sites.getCurrentSite()): boolean {
        return (
            !!site?.wsAvailable('core_calendar_submit_create_update_form') &&
            site.wsAvailable('core_calendar_get_allowed_event_types')
        );
    }

    canDeleteEventsInSite(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_calendar_delete_calendar_events');
    }

    isCalendarDisabledInSite(site = this.sites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled('CoreMainMenuDelegate_AddonCalendar');
    }

    async isDisabled(siteId?: string): Promise<boolean> {
        return this.isCalendarDisabledInSite(await this.sites.getSite(siteId));
    }

    // Making answers old.

    async invalidateEventsList(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await Promise.all([
            this.courses.invalidateUserCourses(site.getId()),
            this.groups.invalidateAllUserGroups(site.getId()),
            site.invalidateWsCacheForKeyStartingWith(this.getEventsListPrefix()),
        ]);
    }

    /** Everything that tells of events: after a change of a series nobody knows which days it touches. */
    async invalidateAllEvents(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(`${ROOT_CACHE_KEY}events:`);
    }

    async invalidateKeys(keys: string[], siteId?: string): Promise<void> {
        await (await this.sites.getSite(siteId)).invalidateMultipleWsCacheForKey(keys);
    }

    /** What the user may create, and how they want to read times. */
    async invalidateSettings(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await Promise.all([
            site.invalidateWsCacheForKeyStartingWith(this.getAllowedTypesPrefix()),
            site.invalidateWsCacheForKeyStartingWith(`${ROOT_CACHE_KEY}accessInformation:`),
            this.users.invalidateUserPreference('calendar_lookahead', site.getId()),
            this.users.invalidateUserPreference('calendar_timeformat', site.getId()),
        ]);
    }

    getMonthCacheKey(year: number, month: number): string {
        return `${ROOT_CACHE_KEY}events:month:${year}:${month}`;
    }

    getDayCacheKey(year: number, month: number, day: number): string {
        return `${ROOT_CACHE_KEY}events:day:${year}:${month}:${day}`;
    }

    getUpcomingCacheKey(): string {
        return `${ROOT_CACHE_KEY}events:upcoming`;
    }

    /** @param filter False for the event with its texts as people wrote them. */
    getEventCacheKey(id: number, filter = true): string {
        const key = `${ROOT_CACHE_KEY}events:event:${id}`;

        return filter ? key : getWrittenKey(key);
    }

    private getEventsListPrefix(): string {
        return `${ROOT_CACHE_KEY}events:list:`;
    }

    private getAllowedTypesPrefix(): string {
        return `${ROOT_CACHE_KEY}allowedEventTypes:`;
    }

    /** What the site refuses is gone, or was never for this user. */
    private mayUseCopy(error: unknown, { readingStrategy }: AddonCalendarReadOptions): boolean {
        return readingStrategy !== CoreSitesReadingStrategy.OnlyNetwork && !this.utils.isWebServiceError(error);
    }

    private async findStoredDay(year: number, month: number, day: number, siteId: string): Promise<AddonCalendarDay | undefined> {
        const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const stored = await this.getMonthlyEvents(year, month, options).catch(() => undefined);

        return stored?.weeks.flatMap(({ days }) => days).find(({ mday }) => mday === day);
    }

    private async readEvent(site: CoreSite, id: number, options: AddonCalendarReadOptions): Promise<AddonCalendarEvent> {
        const preSets = {
            ...this.getPreSets(this.getEventCacheKey(id), options),
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            // An event that the site says is gone must not look alive.
            deleteCacheIfWSError: true,
        };
        if (site.wsAvailable('core_calendar_get_calendar_event_by_id')) {
            const { event } = await site.read<{ event: AddonCalendarEvent }>(
                'core_calendar_get_calendar_event_by_id',
                { eventid: id },
                { ...preSets, shape: { event: EVENT_SHAPE } },
            );

            return event;
        }

        const { events } = await site.read<{ events: AddonCalendarEvent[] }>(
            'core_calendar_get_calendar_events',
            { options: { userevents: 0, siteevents: 0 }, events: { eventids: [id] } },
            { ...preSets, shape: { events: [EVENT_SHAPE] } },
        );
        // Older sites add events that nobody asked for.
        const event = events.find((found) => found.id === id);
        if (!event) {
            throw CoreWSError.refused(this.translate.instant('addon.calendar.errorloadevent'));
        }

        return event;
    }

    private getPreSets(cacheKey: string, { readingStrategy, filter }: AddonCalendarReadOptions): CoreSiteReadPreSets<never> {
        return {
            cacheKey,
            filter,
            updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            ...this.sites.getReadingStrategyPreSets(readingStrategy),
        };
    }
}
