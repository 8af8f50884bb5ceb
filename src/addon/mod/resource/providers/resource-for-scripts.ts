import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModResourceProvider, type AddonModResourceResource } from './resource';

/** What scripts of sites find in `AddonModResourceProvider` besides its own operations. */
@Service()
export class AddonModResourceProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModResourceResource> {
    constructor() {
        super(inject(AddonModResourceProvider).records);
    }

    getResourceData(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModResourceResource> {
        return this.get(courseId, moduleId, options);
    }

    getResourceDataByKey(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModResourceResource> {
        return this.find(courseId, key, value, options);
    }

    invalidateResourceData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    isGetResourceWSAvailable(): boolean {
        return this.records.isAvailable();
    }
}
