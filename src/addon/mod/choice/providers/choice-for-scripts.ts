import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { type AddonModChoiceChoice, AddonModChoiceProvider } from './choice';

/** What scripts of sites find in `AddonModChoiceProvider` besides its own operations. */
@Service()
export class AddonModChoiceProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModChoiceChoice> {
    private readonly service = inject(AddonModChoiceProvider);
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

    getChoice(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModChoiceChoice> {
        return this.service.records.get(courseId, moduleId, options);
    }

    invalidateChoiceData(courseId: number, siteId?: string): Promise<void> {
        return this.service.records.invalidate(courseId, siteId);
    }

    invalidateResults(choiceId: number, siteId?: string): Promise<void> {
        return this.service.records.invalidateAnswers(choiceId, siteId);
    }
}
