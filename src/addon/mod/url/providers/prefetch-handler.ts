import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/activity/downloads/resource-download';

import { AddonModUrlProvider } from './url';

/** Links lead elsewhere: there is nothing to download. */
@Service()
export class AddonModUrlPrefetchHandler extends CoreCourseResourceDownload {
    constructor() {
        super(inject(AddonModUrlProvider).records);
    }

    isDownloadable(): boolean {
        return false;
    }

    override async downloadOrPrefetch(): Promise<void> {}
}
