import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/activity/downloads/resource-download';

import { AddonModPageProvider } from './page';

/** Downloads pages. */
@Service()
export class AddonModPagePrefetchHandler extends CoreCourseResourceDownload {
    constructor() {
        super(inject(AddonModPageProvider).records);
    }
}
