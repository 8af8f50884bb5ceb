import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/activity/downloads/resource-download';
import { CoreCourseModuleData } from '@core/course/providers/records';

import { AddonModImscpProvider } from './imscp';

/** Downloads content packages, each into a folder of its own. */
@Service()
export class AddonModImscpPrefetchHandler extends CoreCourseResourceDownload {
    constructor() {
        super(inject(AddonModImscpProvider).records);
    }

    override async downloadOrPrefetch(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch?: boolean,
        _dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
        isUnasked?: boolean,
    ): Promise<unknown> {
        const folder = await this.filepool.getPackageDirPathByUrl(siteId, module.url ?? '');

        return super.downloadOrPrefetch(module, courseId, prefetch, folder, siteId, isUnasked);
    }
}
