import { inject, Service } from '@angular/core';

import { CoreCourseTextDownload } from '@core/activity/downloads/text-download';

import { AddonModBookProvider } from './book';

/** Downloads books. */
@Service()
export class AddonModBookPrefetchHandler extends CoreCourseTextDownload {
    override updatesNames = /^configuration$|^.*files$|^entries$/;

    constructor() {
        super(inject(AddonModBookProvider).records);
    }
}
