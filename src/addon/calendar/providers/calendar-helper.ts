import { inject, Service } from '@angular/core';
import dayjs, { Dayjs } from 'dayjs';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesCategory } from '@core/courses/providers/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { EVENT_TYPES } from '../constants';
import { AddonCalendarProvider } from './calendar';
import { AddonCalendarOfflineEvent, AddonCalendarOfflineProvider } from './calendar-offline';
import { AddonCalendarLocalEventsProvider } from './local-events';
import {
    AddonCalendarDuration,
    AddonCalendarEvent,
    AddonCalendarEventType,
    AddonCalendarFilter,
    AddonCalendarMonth,
    AddonCalendarShownEvent,
    AddonCalendarTexts,
    AddonCalendarWeek,
} from './records';

/** The icons of events that no activity made. */
export const EVENT_ICONS: Record<AddonCalendarEventType, string> = {
    user: 'person-outline',
    group: 'people-outline',
    course: 'school-outline',
    category: 'albums-outline',
    site: 'globe-outline',
};

/** What the user did that the site does not know yet. */
export interface AddonCalendarWaiting {
    /** Events that were made or changed. */
    events: AddonCalendarShownEvent[];
    /** Ids of events to be deleted. */
    deleted: ReadonlySet<number>;
}

/** A span of time, in seconds. What begins at its end is outside. */
export interface AddonCalendarSpan {
    start: number;
    end: number;
}

const isEventType = (type?: string): type is AddonCalendarEventType => EVENT_TYPES.includes(type as AddonCalendarEventType);

export const getSeconds = (row: AddonCalendarOfflineEvent): number => {
    switch (row.duration) {
        case AddonCalendarDuration.until:
            return Math.max(0, (row.timedurationuntil ?? 0) - row.timestart);
        case AddonCalendarDuration.minutes:
            return (row.timedurationminutes ?? 0) * 60;
        default:
            return 0;
    }
};

/** The earliest first; of those that begin together, the one with the lower id. */
export function sortEvents<T extends Pick<AddonCalendarEvent, 'id' | 'timestart'>>(events: T[]): T[] {
    return events.sort((a, b) => a.timestart - b.timestart || a.id - b.id);
}

/** The days of a month without events. @param firstDay The day with which weeks begin; 0 is Sunday. */
export function getEmptyMonth(month: Dayjs, firstDay: number): AddonCalendarMonth {
    const length = month.daysInMonth();
    const padding = (cells: number) => Array.from({ length: cells }, (_, index) => index);
    const before = (month.date(1).day() - firstDay + 7) % 7;
    const weeks = padding(Math.ceil((before + length) / 7)).map((week): AddonCalendarWeek => {
        const first = week * 7 - before + 1;
        const days = padding(7).map((index) => first + index);

        return {
            prepadding: days.filter((mday) => mday < 1),
            postpadding: days.filter((mday) => mday > length),
            days: days.filter((mday) => mday >= 1 && mday <= length).map((mday) => ({ mday, events: [] })),
        };
    });

    return { weeks, daynames: [{ dayno: firstDay }] };
}

/** To what an event belongs, as filters of texts know it. */
export function getEventContext({ category, categoryid, course, courseid, userid }: Partial<AddonCalendarEvent>): {
    level?: string;
    id?: number;
} {
    const contexts: [string, number | null | undefined][] = [
        ['coursecat', category?.id ?? categoryid],
        ['course', course?.id ?? courseid],
        ['user', userid],
    ];
    const [level, id] = contexts.find(([, instanceId]) => Number(instanceId) > 0) ?? [];

    return { level, id: Number(id) || undefined };
}

/** The days of the week in their order. @param firstDay 0 is Sunday. */
export const getWeekDays = (firstDay: number): { short: string; long: string }[] =>
    Array.from({ length: 7 }, (_, index) => dayjs().day((firstDay + index) % 7)).map((day) => ({
        short: day.format('ddd'),
        long: day.format('dddd'),
    }));

export function getFilter(courseId?: number): AddonCalendarFilter {
    return { filtered: false, courseId, user: true, group: true, course: true, category: true, site: true };
}

/** Prepares events for the screens of the calendar. */
@Service()
export class AddonCalendarHelperProvider {
    private readonly course = inject(CoreCourseProvider);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly localEvents = inject(AddonCalendarLocalEventsProvider);
    private readonly offline = inject(AddonCalendarOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    formatEvent(event: AddonCalendarEvent): AddonCalendarShownEvent {
        const isOfType = isEventType(event.eventtype);

        return {
            ...event,
            type: this.getEventType(event),
            ...(!isOfType &&
                event.modulename && { moduleIcon: this.course.getModuleIconSrc(event.modulename, event.icon?.iconurl) }),
        };
    }

    /** The texts of an event as a form takes them. */
    getTexts({ name, description, location }: AddonCalendarEvent): AddonCalendarTexts {
        return {
            name: this.textUtils.decodeHTMLEntities(name).trim(),
            description: description ?? '',
            location: this.textUtils.decodeHTMLEntities(location ?? ''),
        };
    }

    /** What waits to be sent as an event like all others. */
    formatOfflineEvent(row: AddonCalendarOfflineEvent): AddonCalendarShownEvent {
        return {
            ...this.formatEvent({
                id: row.id,
                name: this.textUtils.escapeHTML(row.name),
                description: row.description,
                location: this.textUtils.escapeHTML(row.location),
                eventtype: row.eventtype,
                categoryid: row.categoryid,
                courseid: row.courseid ?? row.groupcourseid,
                groupid: row.groupid,
                userid: row.userid,
                repeatid: row.repeatid,
                timestart: row.timestart,
                timeduration: getSeconds(row),
                canedit: true,
                candelete: true,
            }),
            offline: true,
        };
    }

    getEventType({ normalisedeventtype, eventtype, categoryid, courseid, groupid }: AddonCalendarEvent): AddonCalendarEventType {
        const known = [eventtype, normalisedeventtype].find(isEventType);

        return known ?? (groupid ? 'group' : courseid ? 'course' : categoryid ? 'category' : 'user');
    }

    async getWaiting(siteId?: string): Promise<AddonCalendarWaiting> {
        const [rows, deletions] = await Promise.all([
            this.offline.events.getAll({}, siteId),
            this.offline.deletions.getAll({}, siteId),
        ]);
        const series = await Promise.all(
            deletions.filter(({ repeat }) => repeat).map(({ id }) => this.localEvents.findSeries(id, siteId)),
        );

        return {
            events: rows.map((row) => this.formatOfflineEvent(row)),
            deleted: new Set([...deletions, ...series.flat()].map(({ id }) => id)),
        };
    }

    /**
     * The events of a span as the user left them: what was changed shows as it is now, and what is to be deleted is marked.
     *
     * @param events What the site has in that span.
     */
    mergeEvents(
        events: readonly AddonCalendarEvent[],
        waiting: AddonCalendarWaiting,
        { start, end }: AddonCalendarSpan,
    ): AddonCalendarShownEvent[] {
        const changed = new Set(waiting.events.map(({ id }) => id));
        const added = waiting.events.filter(
            ({ timestart, timeduration }) => timestart < end && timestart + timeduration >= start,
        );

        const shown = events.filter(({ id }) => !changed.has(id)).map((event) => this.formatEvent(event));
        const all = added.length ? sortEvents([...shown, ...added]) : shown;

        return waiting.deleted.size ? all.map((event) => ({ ...event, deleted: waiting.deleted.has(event.id) })) : all;
    }

    /** 0 is Sunday. As the site said it last. */
    async getFirstDayOfWeek(siteId?: string): Promise<number> {
        const site = await this.sites.getSite(siteId);
        const configured = site.getStoredConfig('calendar_startwday') ?? dayjs.localeData().firstDayOfWeek();

        return Number(await site.getLocalSiteConfig(AddonCalendarProvider.STARTING_WEEK_DAY, configured));
    }

    /** All categories by id; none when they cannot be read. */
    async getCategories(siteId?: string): Promise<ReadonlyMap<number, CoreCoursesCategory>> {
        const categories = await this.courses.getCategories(0, true, siteId).catch(() => []);

        return new Map(categories.map((category) => [category.id, category]));
    }

    /** The events that pass a filter. */
    filterEvents<Event extends AddonCalendarShownEvent>(
        events: Event[],
        filter: AddonCalendarFilter,
        categories: ReadonlyMap<number, CoreCoursesCategory>,
    ): Event[] {
        if (!filter.filtered) {
            return events;
        }
        const course = Number(filter.courseId);
        const isShown = (event: Event) => !(course > 0) || this.belongsToCourse(event, filter, categories);

        return events.filter((event) => filter[event.type] && isShown(event));
    }

    /** Whether somebody who looks at one course wants to see an event. */
    private belongsToCourse(
        { eventtype, categoryid, category, courseid, course }: AddonCalendarShownEvent,
        filter: AddonCalendarFilter,
        categories: ReadonlyMap<number, CoreCoursesCategory>,
    ): boolean {
        if (eventtype === 'user' || eventtype === 'site') {
            return true;
        }
        if (eventtype === 'category') {
            const wanted = category?.id ?? categoryid;

            // Somebody who chose before the courses were read has no category yet.
            return !wanted || !filter.categoryId || !categories.size || this.isWithin(wanted, filter.categoryId, categories);
        }
        const eventCourse = Number(course?.id ?? courseid);

        return eventCourse === Number(filter.courseId) || eventCourse === this.sites.getCurrentSiteHomeId();
    }

    /** Whether a category is another one, or lies somewhere above it. */
    private isWithin(wanted: number, from: number, categories: ReadonlyMap<number, CoreCoursesCategory>): boolean {
        const seen = new Set<number>();
        for (let id: number | undefined = from; id && !seen.has(id); id = categories.get(id)?.parent) {
            if (id === wanted) {
                return true;
            }
            seen.add(id);
        }

        return false;
    }
}
