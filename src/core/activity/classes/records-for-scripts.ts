import { inject } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { CoreCourseActivityRecord, CoreCourseActivityRecords } from './activity-records';

/** What scripts of sites ask every type of activity, under names that hold the type's. Their classes give it those. */
export abstract class CoreCourseActivityRecordsForScripts<T extends CoreCourseActivityRecord> {
    private readonly courseProvider = inject(CoreCourseProvider);
    protected readonly sites = inject(CoreSitesProvider);
    protected readonly utils = inject(CoreUtilsProvider);

    constructor(protected readonly records: CoreCourseActivityRecords<T>) {}

    /** Makes old all that is known of a module, in its course too. */
    invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.utils.allPromises([
            this.records.invalidateContent(moduleId, courseId, siteId),
            this.courseProvider.invalidateModule(moduleId, siteId, this.records.type),
        ]);
    }

    protected get(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<T> {
        return this.records.get(courseId, moduleId, options);
    }

    protected find(courseId: number, field: string, value: unknown, options?: CoreActivityWSOptions): Promise<T> {
        return this.records.find(courseId, field as keyof T, value, options);
    }

    /** Makes old what one function answered about an activity, or a part of it. */
    protected async invalidateAnswer(about: number | string, method: string, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.records.getAnswerKey(about, method));
    }
}
