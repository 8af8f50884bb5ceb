import { inject, Service } from '@angular/core';

import { CoreCourseResourcePrefetchHandlerBase } from '@core/course/downloads/resource-prefetch-handler-base';
import { CoreCourseModuleData } from '@core/course/providers/records';

import { AddonModPageProvider } from './page';

/** Downloads pages. */
@Service()
export class AddonModPagePrefetchHandler extends CoreCourseResourcePrefetchHandlerBase {
    override readonly name = 'AddonModPage';
    override readonly modName = 'page';
    override readonly component = AddonModPageProvider.COMPONENT;
    override readonly updatesNames = /^configuration$|^.*files$/;

    private readonly pages = inject(AddonModPageProvider);

    override async downloadOrPrefetch(
        module: CoreCourseModuleData,
        courseId: number,
        prefetch?: boolean,
        _dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<unknown> {
        return Promise.all([
            super.downloadOrPrefetch(module, courseId, prefetch, undefined, siteId),
            this.loadRecord(module.id, courseId, siteId),
        ]);
    }

    override invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.pages.invalidateContent(moduleId, courseId, siteId);
    }

    invalidateModule(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        return this.utils.allPromises([
            this.pages.invalidatePageData(courseId, siteId),
            this.courseProvider.invalidateModule(module.id, siteId),
        ]);
    }

    /** Leaves the page's record where its screen finds it without a network. */
    private async loadRecord(moduleId: number, courseId: number, siteId: string): Promise<void> {
        if (this.pages.isGetPageWSAvailable(await this.sitesProvider.getSite(siteId))) {
            await this.pages.getPageData(courseId, moduleId, { siteId });
        }
    }
}
