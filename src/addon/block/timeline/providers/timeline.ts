import { inject, Service } from '@angular/core';

import { CoreCoursesDashboardProvider } from '@core/courses/providers/dashboard';
import { CoreSitesProvider } from '@providers/sites';

/** Something that the user is to do by a certain time. */
export interface AddonBlockTimelineEvent {
    id: number;
    name: string;
    /** By when, in seconds. */
    timesort: number;
    url?: string;
    /** The name of the activity alone. */
    activityname?: string;
    icon?: { component?: string };
    course?: { id: number; fullname: string; fullnamedisplay?: string };
    action?: { name: string; url: string; actionable: boolean };
}

export interface AddonBlockTimelinePage {
    events: AddonBlockTimelineEvent[];
    /** Where the next page begins; absent on the last one. */
    canLoadMore?: number;
}

/** A page as sites send it. */
interface SitePage {
    events: AddonBlockTimelineEvent[];
    /** 0, or nothing, for a page without events. */
    lastid?: number;
}

const PAGE_SHAPE = { events: [{ id: 0, name: '', timesort: 0, 'url?': '' }] } as const;

/** Reads what the user has to do next, and what was due in the last two weeks. */
@Service()
export class AddonBlockTimelineProvider {
    static readonly ROOT_CACHE_KEY = 'myoverview:';
    static readonly EVENTS_LIMIT = 20;
    static readonly EVENTS_LIMIT_PER_COURSE = 10;
    static readonly DAYS_BACK = 14;

    private readonly dashboardProvider = inject(CoreCoursesDashboardProvider);
    private readonly sites = inject(CoreSitesProvider);

    async isAvailable(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return (
            !this.dashboardProvider.isDisabledInSite(site) &&
            site.wsAvailable('core_calendar_get_action_events_by_courses') &&
            site.wsAvailable('core_calendar_get_action_events_by_timesort')
        );
    }

    /** @param afterEventId Where the page begins; the first one when absent. */
    async getActionEventsByTimesort(afterEventId?: number, siteId?: string): Promise<AddonBlockTimelinePage> {
        const site = await this.sites.getSite(siteId);
        const limit = AddonBlockTimelineProvider.EVENTS_LIMIT;
        const timeFrom = this.getTimeFrom();
        const answer = await site.read<SitePage>(
            'core_calendar_get_action_events_by_timesort',
            { timesortfrom: timeFrom, limitnum: limit, ...(afterEventId ? { aftereventid: afterEventId } : {}) },
            {
                // The time is another one at each call.
                cacheKey: `${this.getTimesortPrefix()}${afterEventId || 0}:${limit}`,
                getCacheUsingCacheKey: true,
                uniqueCacheKey: true,
                shape: PAGE_SHAPE,
            },
        );

        return this.treatEvents(answer, timeFrom, limit);
    }

    async getActionEventsByCourse(courseId: number, afterEventId?: number, siteId?: string): Promise<AddonBlockTimelinePage> {
        const site = await this.sites.getSite(siteId);
        const timeFrom = this.getTimeFrom();
        const answer = await site.read<SitePage>(
            'core_calendar_get_action_events_by_course',
            {
                timesortfrom: timeFrom,
                courseid: courseId,
                limitnum: AddonBlockTimelineProvider.EVENTS_LIMIT_PER_COURSE,
                ...(afterEventId ? { aftereventid: afterEventId } : {}),
            },
            {
                cacheKey: `${AddonBlockTimelineProvider.ROOT_CACHE_KEY}bycourse:${courseId}`,
                uniqueCacheKey: true,
                shape: PAGE_SHAPE,
            },
        );

        return this.treatCourseEvents(answer, timeFrom);
    }

    /** The first page of each course, by its id. Courses of which the site says nothing are missing. */
    async getActionEventsByCourses(courseIds: number[], siteId?: string): Promise<Record<number, AddonBlockTimelinePage>> {
        const site = await this.sites.getSite(siteId);
        const timeFrom = this.getTimeFrom();
        const { groupedbycourse } = await site.read<{ groupedbycourse: (SitePage & { courseid: number })[] }>(
            'core_calendar_get_action_events_by_courses',
            {
                timesortfrom: timeFrom,
                courseids: courseIds,
                limitnum: AddonBlockTimelineProvider.EVENTS_LIMIT_PER_COURSE,
            },
            {
                cacheKey: this.getCoursesCacheKey(),
                getEmergencyCacheUsingCacheKey: true,
                uniqueCacheKey: true,
                shape: { groupedbycourse: [{ courseid: 0, ...PAGE_SHAPE }] },
            },
        );

        return Object.fromEntries(groupedbycourse.map((group) => [group.courseid, this.treatCourseEvents(group, timeFrom)]));
    }

    async invalidateActionEventsByTimesort(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKeyStartingWith(this.getTimesortPrefix());
    }

    async invalidateActionEventsByCourses(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getCoursesCacheKey());
    }

    treatCourseEvents(course: SitePage, timeFrom: number): AddonBlockTimelinePage {
        return this.treatEvents(course, timeFrom, AddonBlockTimelineProvider.EVENTS_LIMIT_PER_COURSE);
    }

    /** A stored page may hold events that are too old by now. */
    private treatEvents({ events, lastid }: SitePage, timeFrom: number, limit: number): AddonBlockTimelinePage {
        return {
            events: events.filter(({ timesort }) => timesort >= timeFrom),
            canLoadMore: events.length >= limit ? lastid : undefined,
        };
    }

    private getTimeFrom(): number {
        const date = new Date();
        date.setDate(date.getDate() - AddonBlockTimelineProvider.DAYS_BACK);

        return Math.floor(date.getTime() / 1000);
    }

    private getTimesortPrefix(): string {
        return `${AddonBlockTimelineProvider.ROOT_CACHE_KEY}bytimesort:`;
    }

    private getCoursesCacheKey(): string {
        return `${AddonBlockTimelineProvider.ROOT_CACHE_KEY}bycourses`;
    }
}
