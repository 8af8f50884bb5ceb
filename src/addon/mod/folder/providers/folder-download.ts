import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/activity/downloads/resource-download';

import { AddonModFolderProvider } from './folder';

/** Downloads folders. */
@Service()
export class AddonModFolderPrefetchHandler extends CoreCourseResourceDownload {
    constructor() {
        super(inject(AddonModFolderProvider).records);
    }
}
