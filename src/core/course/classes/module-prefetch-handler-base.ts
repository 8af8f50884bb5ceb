import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreFilterHelperProvider } from '@core/filter/providers/helper';
import { CoreAppProvider } from '@providers/app';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseModulePrefetchHandler } from '../providers/module-prefetch-handler';
import { CoreCourseModuleContent, CoreCourseModuleData } from '../providers/records';

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/** What downloads of all types of modules have in common. Extend the base for resources, or that for activities. */
export abstract class CoreCourseModulePrefetchHandlerBase implements CoreCourseModulePrefetchHandler {
    name = 'CoreCourseModulePrefetchHandler';
    modName = 'default';
    component = 'core_module';
    updatesNames = /^.*files$/;
    skipListStatus = false;

    protected readonly translate = inject(TranslateService);
    protected readonly appProvider = inject(CoreAppProvider);
    protected readonly utils = inject(CoreUtilsProvider);
    protected readonly courseProvider = inject(CoreCourseProvider);
    protected readonly filepoolProvider = inject(CoreFilepoolProvider);
    protected readonly sitesProvider = inject(CoreSitesProvider);
    protected readonly domUtils = inject(CoreDomUtilsProvider);
    protected readonly filterHelper = inject(CoreFilterHelperProvider);
    protected readonly pluginFileDelegate = inject(CorePluginFileDelegate);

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

    isDownloading(id: number, siteId?: string): boolean {
        return notBuilt(id, siteId);
    }

    /** Notes a download that runs, and gives the promise that those get who ask for it meanwhile. */
    addOngoingDownload<T>(id: number, promise: Promise<T>, siteId?: string): Promise<T> {
        return notBuilt(id, promise, siteId);
    }

    /** Completes at once when none runs. */
    getOngoingDownload(id: number, siteId?: string): Promise<unknown> {
        return notBuilt(id, siteId);
    }

    /** @param instance The activity's record, if it could be read. */
    getIntroFilesFromInstance(
        module: CoreCourseModuleData,
        instance?: { intro?: string; introfiles?: CoreWSExternalFile[] },
    ): CoreWSExternalFile[] {
        return notBuilt(module, instance);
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

    getDownloadSize(module: CoreCourseModuleData, courseId: number, single?: boolean, siteId?: string): Promise<CoreFileSizeSum> {
        return notBuilt(module, courseId, single, siteId);
    }

    protected getUniqueId(id: number): string {
        return `${this.component}#${id}`;
    }
}
