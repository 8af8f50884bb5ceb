import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModChoiceProvider, type AddonModChoiceChoice } from './choice';

/** What scripts of sites find in `AddonModChoiceProvider` besides its own operations. */
@Service()
export class AddonModChoiceProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModChoiceChoice> {
    constructor() {
        super(inject(AddonModChoiceProvider).records);
    }

    getChoiceByDataKey(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModChoiceChoice> {
        return this.find(courseId, key, value, options);
    }
}
