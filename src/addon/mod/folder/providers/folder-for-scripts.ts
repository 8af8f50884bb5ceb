import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import { AddonModFolderProvider } from './folder';

/** What scripts of sites find in `AddonModFolderProvider` besides its own operations. */
@Service()
export class AddonModFolderProviderForScripts extends CoreCourseActivityRecordsForScripts<CoreCourseActivityRecord> {
    constructor() {
        super(inject(AddonModFolderProvider).records);
    }

    getFolder(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<CoreCourseActivityRecord> {
        return this.get(courseId, moduleId, options);
    }

    getFolderByKey(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<CoreCourseActivityRecord> {
        return this.find(courseId, key, value, options);
    }

    invalidateFolderData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    isGetFolderWSAvailable(): boolean {
        return this.records.isAvailable();
    }
}
