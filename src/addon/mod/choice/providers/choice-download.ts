import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/course/downloads/activity-download';

import { AddonModChoiceChoice, AddonModChoiceProvider } from './choice';

/** Downloads choices. */
@Service()
export class AddonModChoicePrefetchHandler extends CoreCourseActivityDownload<AddonModChoiceChoice> {
    override readonly updatesNames = /^configuration$|^.*files$|^answers$/;

    private readonly choices = inject(AddonModChoiceProvider);

    constructor() {
        super(inject(AddonModChoiceProvider).records);
    }

    protected async downloadAnswers({ id }: AddonModChoiceChoice, options: CoreCourseDownloadOptions): Promise<void> {
        await Promise.all([this.choices.getOptions(id, options), this.choices.getResults(id, options)]);
    }
}
