import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModSurveyProvider, type AddonModSurveySurvey } from './survey';

/** What scripts of sites find in `AddonModSurveyProvider` besides its own operations. */
@Service()
export class AddonModSurveyProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModSurveySurvey> {
    private readonly service = inject(AddonModSurveyProvider);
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

    getSurvey(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModSurveySurvey> {
        return this.service.records.get(courseId, moduleId, options);
    }

    invalidateSurveyData(courseId: number, siteId?: string): Promise<void> {
        return this.service.records.invalidate(courseId, siteId);
    }

    invalidateQuestions(surveyId: number, siteId?: string): Promise<void> {
        return this.service.records.invalidateAnswers(surveyId, siteId);
    }
}
