import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { storedFilesBase } from '@device/stored-files';
import { CoreFilterHelperProvider } from '@providers/filter/filter-helper';
import { CoreAppProvider } from '@providers/app';
import { CoreFilepoolDeletions } from '@providers/filepool/deletions';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreFilepoolTexts } from '@providers/filepool/texts';
import { CorePackagePlayer } from '@providers/package-player/package-player';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModulePrefetchHandler } from '@core/course/downloads/module-prefetch-handler';
import { CoreCourseModuleContent, CoreCourseModuleData } from '@core/course/providers/records';

/** What downloads of all types of modules have in common. Extend the base for resources, or that for activities. */
export abstract class CoreCourseModulePrefetchHandlerBase implements CoreCourseModulePrefetchHandler {
    name = 'CoreCourseModulePrefetchHandler';
    modName = 'default';
    component = 'core_module';
    updatesNames = /^.*files$/;
    skipListStatus = false;

    /** Those that run, by account and module. */
    private readonly downloadPromises = new Map<string, Promise<unknown>>();

    protected readonly translate = inject(TranslateService);
    protected readonly appProvider = inject(CoreAppProvider);
    protected readonly utils = inject(CoreUtilsProvider);
    protected readonly courseProvider = inject(CoreCourseProvider);
    protected readonly deletions = inject(CoreFilepoolDeletions);
    private readonly fileStore = inject(CoreFilepoolStore);
    protected readonly fileLists = inject(CoreFilepoolLists);
    protected readonly fileTexts = inject(CoreFilepoolTexts);
    protected readonly filepool = inject(CoreFilepoolFiles);
    protected readonly sitesProvider = inject(CoreSitesProvider);
    protected readonly domUtils = inject(CoreDomUtilsProvider);
    protected readonly filterHelper = inject(CoreFilterHelperProvider);
    protected readonly pluginFileDelegate = inject(CorePluginFileDelegate);
    protected readonly player = inject(CorePackagePlayer);

    isEnabled(): boolean | Promise<boolean> {
        return true;
    }

    abstract prefetch(
        module: CoreCourseModuleData,
        courseId?: number,
        single?: boolean,
        dirPath?: string,
        siteId?: string,
    ): Promise<unknown>;

    abstract download(module: CoreCourseModuleData, courseId: number, dirPath?: string, siteId?: string): Promise<unknown>;

    isDownloading(id: number, siteId = this.sitesProvider.getCurrentSiteId()): boolean {
        return this.downloadPromises.has(`${siteId}/${this.getUniqueId(id)}`);
    }

    /** Notes a download that runs, and gives the promise that those get who ask for it meanwhile. */
    addOngoingDownload<T>(id: number, promise: Promise<T>, siteId = this.sitesProvider.getCurrentSiteId()): Promise<T> {
        const key = `${siteId}/${this.getUniqueId(id)}`;
        const download = promise.finally(() => {
            // A handler may have put a longer download, of which this one is a part, in its place.
            if (this.downloadPromises.get(key) === download) {
                this.downloadPromises.delete(key);
            }
        });
        this.downloadPromises.set(key, download);

        return download;
    }

    /** Does a download, and fails as soon as somebody deletes the module: whoever asks for it then does not join. */
    protected untilDeleted<T>(id: number, siteId: string, download: () => Promise<T>): Promise<T> {
        return this.deletions.untilDeleted(siteId, { component: this.component, componentId: id }, download);
    }

    /** Completes at once when none runs. */
    async getOngoingDownload(id: number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<unknown> {
        return this.downloadPromises.get(`${siteId}/${this.getUniqueId(id)}`);
    }

    /** @param instance The activity's record, if it could be read. */
    getIntroFilesFromInstance(
        module: CoreCourseModuleData,
        instance?: { intro?: string; introfiles?: CoreWSExternalFile[] },
    ): CoreWSExternalFile[] {
        return this.fileTexts.getFilesOfText(instance?.intro || module.description, instance?.introfiles);
    }

    /** The files of the module's introduction. Handlers that can read their activity's record override this. */
    async getIntroFiles(
        module: CoreCourseModuleData,
        _courseId: number,
        _ignoreCache?: boolean,
        _siteId?: string,
    ): Promise<CoreWSExternalFile[]> {
        return this.getIntroFilesFromInstance(module);
    }

    /** Whether an entry of the module's `contents` is a file to download. */
    isFileDownloadable(file: CoreCourseModuleContent): boolean {
        return file.type === 'file';
    }

    getContentDownloadableFiles(module: CoreCourseModuleData): CoreCourseModuleContent[] {
        return module.contents?.filter((file) => this.isFileDownloadable(file)) ?? [];
    }

    async loadContents(
        _module: CoreCourseModuleData,
        _courseId: number,
        _ignoreCache?: boolean,
        _siteId?: string,
    ): Promise<unknown> {
        return undefined;
    }

    getFiles(module: CoreCourseModuleData, courseId: number, _single?: boolean, siteId?: string): Promise<CoreWSExternalFile[]> {
        return this.getIntroFiles(module, courseId, false, siteId);
    }

    async getDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreFileSizeSum> {
        const files = await this.getFiles(module, courseId, single, siteId);

        return this.fileLists.getDownloadSize(siteId, files);
    }

    /** Downloads need a connection from the start. */
    protected checkOnline(): void {
        if (!this.appProvider.isOnline()) {
            throw new CoreError(this.translate.instant('core.networkerrormsg'));
        }
    }

    /** Gets pages among the files that were just downloaded ready to play without a network. Never fails. */
    protected async preparePages(id: number, siteId: string): Promise<void> {
        const files = await this.fileStore.getFilesByComponent(siteId, this.component, id).catch(() => []);
        const pages = files.filter(({ extension, url }) => ['html', 'htm', 'xhtml'].includes(extension) && this.isPlayed(url));
        await this.utils.ignoreErrors(
            this.player.prepareAll(
                pages.map(({ path }) => storedFilesBase() + path.split('/').map(encodeURIComponent).join('/')),
            ),
        );
    }

    /** Whether a page among the files is more than a text that the app shows itself. */
    protected isPlayed(_url: string): boolean {
        return true;
    }

    protected getUniqueId(id: number): string {
        return `${this.component}#${id}`;
    }
}
