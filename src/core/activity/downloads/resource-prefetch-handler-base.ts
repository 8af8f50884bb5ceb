import { inject } from '@angular/core';

import { storedFilesBase } from '@device/stored-files';
import { CoreFilepoolQueue } from '@providers/filepool/queue';
import { promiseWorks } from '@providers/utils/promises';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseModulePrefetchHandlerBase } from './module-prefetch-handler-base';

/** Downloads a resource: the files in its `contents`. */
export abstract class CoreCourseResourcePrefetchHandlerBase extends CoreCourseModulePrefetchHandlerBase {
    private readonly fileQueue = inject(CoreFilepoolQueue);
    /** The latest downloads that may leave out films, because somebody has only opened the resource: by account and module. */
    private readonly unasked = new Map<string, Promise<unknown>>();

    download(
        module: CoreCourseModuleData,
        courseId: number,
        dirPath?: string,
        siteId?: string,
        isUnasked?: boolean,
    ): Promise<unknown> {
        return this.downloadOrPrefetch(module, courseId, false, dirPath, siteId, isUnasked);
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
     * @param isUnasked Whether somebody has only opened the resource: see `download` of `CoreCourseModulePrefetchHandler`.
     */
    async downloadOrPrefetch(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch = false,
        dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
        isUnasked = false,
    ): Promise<unknown> {
        this.checkOnline();
        const key = `${siteId}/${module.id}`;
        const earlier = isUnasked ? undefined : this.unasked.get(key);
        if (earlier || !this.isDownloading(module.id, siteId)) {
            const run = () => this.runDownload(module, courseId, prefetch, dirPath, siteId, isUnasked);
            // What somebody wants as a whole follows what is needed to read it.
            const download = this.untilDeleted(module.id, siteId, () => (earlier ? promiseWorks(earlier).then(run) : run()));
            const started = this.addOngoingDownload(module.id, download, siteId);
            this.unasked.delete(key);
            if (isUnasked) {
                this.unasked.set(key, started);
            }
        }
        const download = this.getOngoingDownload(module.id, siteId);
        if (!prefetch) {
            // It may be part of a course that is being downloaded, with films before it.
            this.fileQueue.hurry(siteId, { component: this.component, componentId: module.id }, download);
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
            this.filepool.invalidateFilesByComponent(siteId, this.component, moduleId),
        ]);
    }

    override async loadContents(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache = false,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<void> {
        await this.courseProvider.loadModuleContents(module, courseId, undefined, false, ignoreCache, siteId);
        await this.utils.ignoreErrors(this.filepool.keepUnchanged(siteId, module.contents));
    }

    private async runDownload(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch: boolean,
        dirPath: string | undefined,
        siteId: string,
        isUnasked: boolean,
    ): Promise<void> {
        const { component, fileLists, filepool } = this;
        // Links to the module need its record.
        const info = this.courseProvider.getModuleBasicInfo(module.id, siteId);
        courseId ??= (await info).course;
        const [introFiles] = await Promise.all([
            this.getIntroFiles(module, courseId, true, siteId),
            this.loadContents(module, courseId, true, siteId),
            info,
        ]);
        const contentFiles = this.getContentDownloadableFiles(module);

        const files = [...introFiles, ...contentFiles];
        const owner = { siteId, component, componentId: module.id };
        // A package is shown once it is there, and its pages find their films in its folder alone.
        const isForLater = isUnasked && !dirPath;
        const wanted = isForLater ? await filepool.chooseUnasked(owner, files) : new Set(files);
        const choose = (from: readonly CoreWSExternalFile[]) => [...wanted].filter((file) => from.includes(file));
        // A text whose pictures nobody can get can be read all the same, also where there is nothing else.
        const introduction = fileLists.downloadOrPrefetchFiles({
            ...owner,
            files: choose(introFiles),
            prefetch,
            isDispensable: true,
            isUnasked: isForLater,
        });
        void this.utils.ignoreErrors(introduction);
        // Only contents refer to each other by relative paths.
        const list = { ...owner, files: choose(contentFiles), prefetch, isUnasked: isForLater, dirPath };
        const prepare = () =>
            dirPath ? this.player.prepare(`${storedFilesBase()}${dirPath}/`) : this.preparePages(module.id, siteId);
        const getReady = async () => {
            await introduction;
            const isWhole = await this.downloadMore(module, siteId, isUnasked);
            if (!isUnasked) {
                await prepare();
            }

            return isWhole;
        };
        const downloadUnasked = async () => {
            await fileLists.downloadOrPrefetchFiles(list);
            // It counts as downloaded once nothing is missing, and never as downloading: that would go on after a restart of the app.
            if ((await getReady()) && wanted.size === files.length) {
                await fileLists.downloadOrPrefetchPackage({ ...list, files: [] });
            }
        };
        await Promise.all([
            isForLater ? downloadUnasked() : fileLists.downloadOrPrefetchPackage({ ...list, getReady }),
            this.filterHelper.getFilters('module', module.id, { courseId }, siteId),
        ]);
        if (isUnasked) {
            // Who has opened it wants to see it now.
            void this.utils.ignoreErrors(prepare());
        }
    }

    /**
     * Gets what else the resource shows, once its files are there, and gives whether that is all. If not, or if it fails, the resource
     * does not count as downloaded.
     */
    protected async downloadMore(_module: CoreCourseModuleData, _siteId: string, _isUnasked: boolean): Promise<boolean> {
        // Most have no more.
        return true;
    }
}
