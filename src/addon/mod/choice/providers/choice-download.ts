import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreUserProvider } from '@core/user/providers/user';

import { AddonModChoiceChoice, AddonModChoiceProvider } from './choice';

/** Downloads choices. */
@Service()
export class AddonModChoicePrefetchHandler extends CoreCourseActivityDownload<AddonModChoiceChoice> {
    override readonly updatesNames = /^configuration$|^.*files$|^answers$/;

    private readonly choices = inject(AddonModChoiceProvider);
    private readonly users = inject(CoreUserProvider);

    constructor() {
        super(inject(AddonModChoiceProvider).records);
    }

    protected async downloadAnswers({ id }: AddonModChoiceChoice, options: CoreCourseDownloadOptions): Promise<void> {
        const [results] = await Promise.all([this.choices.getResults(id, options), this.choices.getOptions(id, options)]);
        const userIds = results.flatMap(({ userresponses }) => userresponses ?? []).flatMap(({ userid }) => userid ?? []);
        await this.users.prefetchProfiles(userIds, options.courseId, options.siteId);
    }
}
