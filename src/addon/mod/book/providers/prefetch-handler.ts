import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/activity/downloads/resource-download';

import { AddonModBookProvider } from './book';

/** Downloads books. */
@Service()
export class AddonModBookPrefetchHandler extends CoreCourseResourceDownload {
    override updatesNames = /^configuration$|^.*files$|^entries$/;

    constructor() {
        super(inject(AddonModBookProvider).records);
    }
}
