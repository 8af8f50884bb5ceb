import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModSurveyProvider, type AddonModSurveySurvey } from './survey';

/** What scripts of sites find in `AddonModSurveyProvider` besides its own operations. */
@Service()
export class AddonModSurveyProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModSurveySurvey> {
    constructor() {
        super(inject(AddonModSurveyProvider).records);
    }

    getSurveyDataByKey(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModSurveySurvey> {
        return this.find(courseId, key, value, options);
    }
}
