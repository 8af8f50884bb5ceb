import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/course/downloads/resource-download';

import { AddonModPageProvider } from './page';

/** Downloads pages. */
@Service()
export class AddonModPagePrefetchHandler extends CoreCourseResourceDownload {
    constructor() {
        super(inject(AddonModPageProvider).records);
    }
}
