import { inject, Service } from '@angular/core';
import dayjs from 'dayjs';

import type { CoreCoursesCategory } from '@core/courses/providers/records';
import { CoreSitesProvider } from '@providers/sites';

import { AddonCalendarProvider } from './calendar';
import { AddonCalendarHelperProvider, EVENT_ICONS, getEmptyMonth, getEventContext, getFilter } from './calendar-helper';
import type {
    AddonCalendarEvent,
    AddonCalendarEventType,
    AddonCalendarFilter,
    AddonCalendarMonth,
    AddonCalendarShownEvent,
} from './records';

/** An event as scripts show it. */
interface AddonCalendarFormattedEvent extends AddonCalendarShownEvent {
    eventIcon?: string;
    formattedType?: AddonCalendarEventType;
    islastday?: boolean;
}

/** What scripts of sites find in `AddonCalendarHelperProvider` besides its own operations. */
@Service()
export class AddonCalendarHelperProviderForScripts {
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly helper = inject(AddonCalendarHelperProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** Whether the user may create events. Never fails. */
    canEditEvents(courseId?: number, siteId?: string): Promise<boolean> {
        return this.calendar.canCreateEvents(courseId, siteId);
    }

    /** Adds to an event what screens show of it. */
    formatEventData(event: AddonCalendarEvent): void {
        const formatted = this.helper.formatEvent(event);
        const { level, id } = getEventContext(event);
        Object.assign(event, formatted, {
            contextLevel: level,
            contextInstanceId: id,
            eventIcon: formatted.moduleIcon ?? EVENT_ICONS[formatted.type],
            formattedType: formatted.type,
        });
    }

    getFilteredEvents(
        events: AddonCalendarFormattedEvent[],
        filter: AddonCalendarFilter,
        categories: Record<number, CoreCoursesCategory>,
    ): AddonCalendarFormattedEvent[] {
        const byId = new Map(Object.values(categories).map((category) => [category.id, category]));

        return this.helper.filterEvents(events, filter, byId);
    }

    /** Whether somebody who looks at one course wants to see an event. */
    shouldDisplayEvent(
        event: AddonCalendarEvent,
        courseId: number,
        categoryId: number | undefined,
        categories: Record<number, CoreCoursesCategory>,
    ): boolean {
        const filter = { ...getFilter(courseId), filtered: true, categoryId };

        return this.getFilteredEvents([this.helper.formatEvent(event)], filter, categories).length > 0;
    }

    getMonthId(year: number, month: number): string {
        return `${year}#${month}`;
    }

    /** Events by months and by the days on which they are, the first and the last included. */
    classifyIntoMonths<Event extends AddonCalendarEvent>(events: Event[]): Record<string, Record<number, Event[]>> {
        const months: Record<string, Record<number, Event[]>> = {};
        for (const event of events) {
            const end = dayjs.unix(event.timestart + (event.timeduration || 0));
            for (let day = dayjs.unix(event.timestart).startOf('day'); !day.isAfter(end); day = day.add(1, 'day')) {
                const days = (months[this.getMonthId(day.year(), day.month() + 1)] ??= {});
                (days[day.date()] ??= []).push(event);
            }
        }

        return months;
    }

    /** Adds to a day of a month what its events say of it. */
    calculateDayData(day: object, events: AddonCalendarFormattedEvent[]): void {
        Object.assign(day, {
            hasevents: events.length > 0,
            haslastdayofevent: events.some(({ islastday }) => islastday),
            calendareventtypes: [...new Set(events.map(({ formattedType, eventtype }) => formattedType || eventtype))],
        });
    }

    /** What a form offers of the types that `getAllowedEventTypes` gives. */
    getEventTypeOptions(
        allowed: Partial<Record<AddonCalendarEventType, boolean>>,
    ): { name: string; value: AddonCalendarEventType }[] {
        const types = (['user', 'group', 'course', 'category', 'site'] as const).filter((type) => allowed[type]);

        return types.map((value) => ({ name: `core.${value}`, value }));
    }

    /** The days of a month without events. */
    async getOfflineMonthWeeks(year: number, month: number, siteId?: string): Promise<AddonCalendarMonth> {
        const first = dayjs(new Date(year, month - 1, 1));
        const grid = getEmptyMonth(first, await this.helper.getFirstDayOfWeek(siteId));
        for (const day of grid.weeks.flatMap(({ days }) => days)) {
            const date = first.date(day.mday);
            this.calculateDayData(day, []);
            Object.assign(day, { isweekend: date.day() % 6 === 0, istoday: date.isSame(dayjs(), 'day') });
        }

        return grid;
    }

    /** Has all views read their events anew. */
    refreshAfterChangeEvents(_changes: unknown, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.calendar.invalidateAllEvents(siteId);
    }

    refreshAfterChangeEvent(_event: AddonCalendarEvent, _repeated?: number, siteId?: string): Promise<void> {
        return this.refreshAfterChangeEvents([], siteId);
    }
}
