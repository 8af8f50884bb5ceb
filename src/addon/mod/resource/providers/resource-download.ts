import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/activity/downloads/resource-download';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';

import { AddonModResourceProvider } from './resource';
import { AddonModResourceHelperProvider } from './resource-helper';

/** Downloads resources. Pages get a folder of their own, where they find their files. */
@Service()
export class AddonModResourcePrefetchHandler extends CoreCourseResourceDownload {
    private readonly helper = inject(AddonModResourceHelperProvider);

    constructor() {
        super(inject(AddonModResourceProvider).records);
    }

    /** Nobody tells when a file changes that lies elsewhere, so a copy of one never counts as current. */
    determineStatus({ contents, contentsinfo }: CoreCourseModuleData, status: CorePackageStatus): CorePackageStatus {
        const isElsewhere = contentsinfo ? contentsinfo.repositorytype : contents?.[0]?.isexternalfile;

        return status === CoreConstants.DOWNLOADED && isElsewhere ? CoreConstants.OUTDATED : status;
    }

    async isDownloadable(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        const site = await this.sitesProvider.getSite(siteId);
        if (!site.isVersionGreaterEqualThan('3.7')) {
            await this.loadContents(module, courseId, false, siteId);
        }

        return this.helper.canSendFile(module, site);
    }

    override async downloadOrPrefetch(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch?: boolean,
        _dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
        isUnasked?: boolean,
    ): Promise<unknown> {
        if (!module.contentsinfo && !module.contents?.length) {
            // Or nobody knows whether it is a page.
            await this.loadContents(module, courseId ?? module.course!, false, siteId);
        }
        const folder = this.helper.isDisplayedInIframe(module)
            ? await this.filepool.getPackageDirPathByUrl(siteId, module.url ?? '')
            : undefined;

        return super.downloadOrPrefetch(module, courseId, prefetch, folder, siteId, isUnasked);
    }
}
