import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/course/downloads/resource-download';
import { CoreCourseModuleData } from '@core/course/providers/records';

import { AddonModResourceProvider } from './resource';

/** Downloads resources. Pages get a folder of their own, where they find their files. */
@Service()
export class AddonModResourcePrefetchHandler extends CoreCourseResourceDownload {
    private readonly resources = inject(AddonModResourceProvider);

    constructor() {
        super(inject(AddonModResourceProvider).records);
    }

    override async downloadOrPrefetch(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch?: boolean,
        _dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<unknown> {
        if (!module.contentsinfo && !module.contents?.length) {
            // Or nobody knows whether it is a page.
            await this.loadContents(module, courseId ?? module.course!, false, siteId);
        }
        const folder = this.resources.isDisplayedInIframe(module)
            ? await this.filepoolProvider.getPackageDirPathByUrl(siteId, module.url ?? '')
            : undefined;

        return super.downloadOrPrefetch(module, courseId, prefetch, folder, siteId);
    }
}
