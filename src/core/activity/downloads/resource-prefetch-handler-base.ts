import { storedFilesBase } from '@device/stored-files';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseModulePrefetchHandlerBase } from './module-prefetch-handler-base';

/** Downloads a resource: the files in its `contents`. */
export abstract class CoreCourseResourcePrefetchHandlerBase extends CoreCourseModulePrefetchHandlerBase {
    download(module: CoreCourseModuleData, courseId: number, dirPath?: string, siteId?: string): Promise<unknown> {
        return this.downloadOrPrefetch(module, courseId, false, dirPath, siteId);
    }

    prefetch(
        module: CoreCourseModuleData,
        courseId?: number,
        _single?: boolean,
        dirPath?: string,
        siteId?: string,
    ): Promise<unknown> {
        return this.downloadOrPrefetch(module, courseId, true, dirPath, siteId);
    }

    /**
     * Handlers that need more than the files read it here too.
     *
     * @param prefetch Whether the files go through the queue.
     */
    async downloadOrPrefetch(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch = false,
        dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<unknown> {
        this.checkOnline();
        const download = this.isDownloading(module.id, siteId)
            ? this.getOngoingDownload(module.id, siteId)
            : this.addOngoingDownload(module.id, this.runDownload(module, courseId, prefetch, dirPath, siteId), siteId);
        if (!prefetch) {
            // It may be part of a course that is being downloaded, with films before it.
            this.filepoolProvider.hurry(siteId, this.component, module.id, download);
        }

        return download;
    }

    override async getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        _single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreWSExternalFile[]> {
        await this.loadContents(module, courseId, false, siteId);

        return [...(await this.getIntroFiles(module, courseId, false, siteId)), ...this.getContentDownloadableFiles(module)];
    }

    async invalidateContent(
        moduleId: number,
        _courseId: number,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<unknown> {
        return this.utils.allPromises([
            this.courseProvider.invalidateModule(moduleId, siteId),
            this.filepoolProvider.invalidateFilesByComponent(siteId, this.component, moduleId),
        ]);
    }

    override loadContents(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache = false,
        siteId?: string,
    ): Promise<unknown> {
        return this.courseProvider.loadModuleContents(module, courseId, undefined, false, ignoreCache, siteId);
    }

    private async runDownload(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch: boolean,
        dirPath: string | undefined,
        siteId: string,
    ): Promise<void> {
        const { component, filepoolProvider: filepool } = this;
        // Links to the module need its record.
        const { course } = await this.courseProvider.getModuleBasicInfo(module.id, siteId);
        courseId ??= course;
        await this.loadContents(module, courseId, true, siteId);
        const introFiles = await this.getIntroFiles(module, courseId, true, siteId);
        const contentFiles = this.getContentDownloadableFiles(module);

        // Only contents refer to each other by relative paths.
        const packageFiles = dirPath ? contentFiles : [...introFiles, ...contentFiles];
        await Promise.all([
            dirPath && filepool.downloadOrPrefetchFiles(siteId, introFiles, prefetch, false, component, module.id),
            prefetch
                ? filepool.prefetchPackage(siteId, packageFiles, component, module.id, undefined, dirPath)
                : filepool.downloadPackage(siteId, packageFiles, component, module.id, undefined, dirPath),
            this.filterHelper.getFilters('module', module.id, { courseId }, siteId),
        ]);
        await (dirPath ? this.player.prepare(`${storedFilesBase()}${dirPath}/`) : this.preparePages(module.id, siteId));
    }
}
