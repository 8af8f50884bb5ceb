import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';

import { AddonModSurveyProvider, AddonModSurveySurvey } from './survey';

/** Downloads surveys. */
@Service()
export class AddonModSurveyPrefetchHandler extends CoreCourseActivityDownload<AddonModSurveySurvey> {
    override readonly updatesNames = /^configuration$|^.*files$|^answers$/;

    private readonly surveys = inject(AddonModSurveyProvider);

    constructor() {
        super(inject(AddonModSurveyProvider).records);
    }

    protected async downloadAnswers({ id, surveydone }: AddonModSurveySurvey, options: CoreCourseDownloadOptions): Promise<void> {
        if (!surveydone) {
            await this.surveys.getQuestions(id, options);
        }
    }
}
