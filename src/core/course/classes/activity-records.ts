import { inject } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';

/** What the records of activities of all types have. */
export interface CoreCourseActivityRecord {
    id: number;
    /** Id of the course module. */
    coursemodule: number;
}

/** Where the records of one type of activity come from. */
export interface CoreCourseActivityRecordsSource {
    /** The function that gives those of some courses, such as "mod_page_get_pages_by_courses". */
    method: string;
    /** Name of the list in its answer. */
    list: string;
    /** Component of the activity. */
    component: string;
    /** Begins the keys under which the answers are cached; the id of a course follows. */
    cacheKey: string;
}

/** Reads the records of one type of activity. One answer holds all of a course. To be made while a service is constructed. */
export class CoreCourseActivityRecords<T extends CoreCourseActivityRecord> {
    private readonly sites = inject(CoreSitesProvider);

    constructor(private readonly source: CoreCourseActivityRecordsSource) {}

    /** Whether a site has them; the current one by default. */
    isAvailable(site = this.sites.getCurrentSite()): boolean {
        return site?.wsAvailable(this.source.method) ?? false;
    }

    getCacheKey(courseId: number): string {
        return this.source.cacheKey + courseId;
    }

    /** The first one in which a field has this value; ids may be given as texts. */
    async find(courseId: number, field: keyof T, value: unknown, options: CoreActivityWSOptions = {}): Promise<T> {
        const { method, list, component } = this.source;
        const site = await this.sites.getSite(options.siteId);
        const answer = await site.read<Record<string, CoreCourseActivityRecord[]>>(
            method,
            { courseids: [courseId] },
            {
                cacheKey: this.getCacheKey(courseId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                component,
                shape: { [list]: [{ id: 0, coursemodule: 0 }] },
                ...this.sites.getReadingStrategyPreSets(options.readingStrategy),
            },
        );
        const record = (answer[list] as T[]).find((entry) => String(entry[field]) === String(value));
        if (!record) {
            throw new CoreError();
        }

        return record;
    }

    async invalidate(courseId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCacheKey(courseId));
    }
}
