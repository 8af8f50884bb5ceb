import { inject, Service } from '@angular/core';

import { CoreCourseTextDownload } from '@core/activity/downloads/text-download';

import { AddonModPageProvider } from './page';

/** Downloads pages. */
@Service()
export class AddonModPagePrefetchHandler extends CoreCourseTextDownload {
    constructor() {
        super(inject(AddonModPageProvider).records);
    }
}
