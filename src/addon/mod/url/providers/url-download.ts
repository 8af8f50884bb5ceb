import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/activity/downloads/resource-download';
import type { CoreCourseModuleData } from '@core/course/providers/records';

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

    async prefetchOverview(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<void> {
        await Promise.all([
            this.loadContents(module, courseId, false, siteId),
            this.records.get(courseId, module.id, { siteId }).catch(() => undefined),
        ]);
    }

    override async downloadOrPrefetch(): Promise<void> {}
}
