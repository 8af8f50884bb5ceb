import { inject } from '@angular/core';

import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreFilepoolQueue } from '@providers/filepool/queue';
import { CoreConstants } from '@singletons/constants';

import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseModulePrefetchHandlerBase } from './module-prefetch-handler-base';

/**
 * Reads and downloads what an activity needs without a network. What it gives is kept with the download, for comparing later.
 *
 * @param siteId The account to download for; hand it on to everything.
 */
export type CoreCourseDownloadFunction<Args extends unknown[] = []> = (
    module: CoreCourseModuleData,
    courseId: number,
    single: boolean,
    siteId: string,
    ...args: Args
) => Promise<string | void>;

/** Downloads an activity: what its web services answer, and files. A handler calls `prefetchPackage` in its `prefetch`. */
export abstract class CoreCourseActivityPrefetchHandlerBase extends CoreCourseModulePrefetchHandlerBase {
    private readonly fileQueue = inject(CoreFilepoolQueue);
    protected readonly packages = inject(CoreFilepoolPackages);

    /**
     * Runs a download, keeps the module's status, and lets those join who ask for the same meanwhile.
     *
     * @param single Whether somebody asked for this very activity. They may wait to begin it, so it comes before all else.
     */
    async prefetchPackage<Args extends unknown[]>(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        single: boolean | undefined,
        downloadFunction: CoreCourseDownloadFunction<Args>,
        siteId = this.sitesProvider.getCurrentSiteId(),
        ...args: Args
    ): Promise<unknown> {
        let running: Promise<unknown>;
        if (this.isDownloading(module.id, siteId)) {
            running = this.getOngoingDownload(module.id, siteId);
        } else {
            this.checkOnline();
            const download = (course: number) => downloadFunction(module, course, !!single, siteId, ...args);
            const run = () => this.runDownload(module, courseId, download, siteId);
            running = this.addOngoingDownload(module.id, this.untilDeleted(module.id, siteId, run), siteId);
        }
        if (single) {
            this.fileQueue.hurry(siteId, { component: this.component, componentId: module.id }, running);
        }

        return running;
    }

    download(module: CoreCourseModuleData, courseId: number, dirPath?: string, siteId?: string): Promise<unknown> {
        return this.prefetch(module, courseId, true, dirPath, siteId);
    }

    private async runDownload(
        module: CoreCourseModuleData,
        courseId = module.course,
        download: (courseId: number) => Promise<string | void>,
        siteId: string,
    ): Promise<void> {
        const { component, packages } = this;
        await packages.storePackageStatus(siteId, CoreConstants.DOWNLOADING, component, module.id);
        try {
            courseId ??= (await this.courseProvider.getModuleBasicInfo(module.id, siteId)).course;
            const [extra] = await Promise.all([
                download(courseId),
                this.filterHelper.getFilters('module', module.id, { courseId }, siteId),
            ]);
            await this.preparePages(module.id, siteId);
            await packages.storePackageStatus(siteId, CoreConstants.DOWNLOADED, component, module.id, extra || undefined);
        } catch (error) {
            await this.utils.ignoreErrors(packages.setPackagePreviousStatus(siteId, component, module.id));
            const isDeleted = this.deletions.isDeleted(siteId, { component, componentId: module.id });
            if (isDeleted && !this.isDownloading(module.id, siteId)) {
                // What the site was still asked for.
                await (await this.sitesProvider.getSite(siteId)).deleteComponentFromCache(component, module.id);
            }
            throw error;
        }
    }
}
