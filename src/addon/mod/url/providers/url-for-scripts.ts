import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModUrlProvider, type AddonModUrlUrl } from './url';

/** What scripts of sites find in `AddonModUrlProvider` besides its own operations. */
@Service()
export class AddonModUrlProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModUrlUrl> {
    constructor() {
        super(inject(AddonModUrlProvider).records);
    }

    getUrl(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModUrlUrl> {
        return this.get(courseId, moduleId, options);
    }

    getUrlDataByKey(courseId: number, key: string, value: unknown, options?: CoreActivityWSOptions): Promise<AddonModUrlUrl> {
        return this.find(courseId, key, value, options);
    }

    invalidateUrlData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    isGetUrlWSAvailable(): boolean {
        return this.records.isAvailable();
    }
}
