import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreFilepoolIdentity, withoutForcedDownload } from '@providers/filepool/identity';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseModulePrefetchDelegate } from '../downloads/module-prefetch-delegate';
import { CoreCourseModuleData } from '../providers/records';

/** The main file of a module, ready to be opened. */
export interface CoreCourseMainFile {
    /** Its address on the site. */
    fixedUrl: string;
    /** What to open: on the device, or on the site. */
    path: string;
    /** Of the module; absent on a device without files. */
    status?: CorePackageStatus;
}

/** The files of a module, of which the first is the main one, and whose they are. */
interface ModuleFiles {
    module: CoreCourseModuleData;
    courseId: number;
    component: string;
    componentId?: CoreFilepoolComponentId;
    files: CoreWSExternalFile[];
    siteId: string;
}

/** Makes the address of a file shown online differ from that of its download, or some devices fetch only what they have seen. */
const EMBEDDED_MARK = '#brelvomobile-embedded';

/** Opens the main files of modules, for `CoreCourseHelperProvider`. */
@Service()
export class CoreCourseMainFiles {
    private readonly app = inject(CoreAppProvider);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly filepool = inject(CoreFilepoolProvider);
    private readonly fileProvider = inject(CoreFileProvider);
    private readonly identity = inject(CoreFilepoolIdentity);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async downloadAndOpen(
        module: CoreCourseModuleData,
        courseId: number,
        component: string,
        componentId: CoreFilepoolComponentId | undefined,
        files: CoreWSExternalFile[] = [],
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        if (!files.length) {
            await this.courseProvider.loadModuleContents(module, courseId, undefined, false, false, siteId);
            files = module.contents ?? [];
        }
        const [mainFile] = files;
        if (!mainFile) {
            throw CoreWSError.refused(this.translate.instant('core.filenotfound'));
        }
        if (!this.fileHelper.isOpenableInApp(mainFile)) {
            await this.fileHelper.showConfirmOpenUnsupportedFile();
        }

        const moduleFiles = { module, courseId, component, componentId, files, siteId };
        if (this.fileHelper.shouldOpenInBrowser(mainFile)) {
            return this.openInBrowser(moduleFiles);
        }

        const { path, status } = await this.downloadIfNeeded(moduleFiles);
        if (this.urlUtils.isLocalFileUrl(path)) {
            return this.utils.openFile(path);
        }
        try {
            await this.utils.openOnlineFile(withoutForcedDownload(path) + EMBEDDED_MARK);
        } catch (error) {
            if (!this.fileProvider.isAvailable()) {
                throw error;
            }

            // Some devices can't open files of a server.
            if (status === CoreConstants.DOWNLOADING) {
                throw new CoreError(this.translate.instant('core.erroropenfiledownloading'));
            }
            if (status === CoreConstants.NOT_DOWNLOADED) {
                await this.download(moduleFiles);
            }
            await this.utils.openFile(await this.getCopy(moduleFiles, error));
        }
    }

    async downloadIfNeeded(moduleFiles: ModuleFiles): Promise<CoreCourseMainFile> {
        const { component, componentId, files, siteId } = moduleFiles;
        if (!files.length) {
            throw new CoreError();
        }
        const site = await this.sites.getSite(siteId);
        const fileUrl = this.fileHelper.getFileUrl(files[0]);
        const fixedUrl = await site.checkAndFixPluginfileURL(fileUrl);
        if (!this.fileProvider.isAvailable()) {
            return { fixedUrl, path: fixedUrl };
        }

        let status = await this.filepool.getPackageStatus(siteId, component, componentId);
        if (!this.app.isOnline()) {
            return { fixedUrl, path: await this.getCopy(moduleFiles), status };
        }
        if (status === CoreConstants.DOWNLOADED && (await this.isOutdated(moduleFiles))) {
            status = CoreConstants.OUTDATED;
        }
        if (status === CoreConstants.DOWNLOADING && !this.app.isDesktop()) {
            return { fixedUrl, path: fixedUrl, status };
        }
        if (status === CoreConstants.DOWNLOADED) {
            const path = await this.filepool.getInternalUrlByUrl(siteId, fileUrl).catch(() => undefined);
            if (path) {
                return { fixedUrl, path, status };
            }
            // Somebody deleted the file.
            await this.filepool.storePackageStatus(siteId, CoreConstants.NOT_DOWNLOADED, component, componentId);
        }

        try {
            return { fixedUrl, path: await this.downloadMainFile(moduleFiles, fixedUrl), status };
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                throw error;
            }
            if (this.fileProvider.isFull()) {
                // The site has it all the same.
                return { fixedUrl, path: fixedUrl, status };
            }

            return { fixedUrl, path: await this.getCopy(moduleFiles, error), status };
        }
    }

    /** Whether the site has another version than the device, as far as it says so in time. */
    private async isOutdated({ module, courseId, siteId }: ModuleFiles): Promise<boolean> {
        const status = await this.utils.ignoreErrors(
            this.prefetchDelegate.getModuleStatus(module, courseId, undefined, false, undefined, siteId),
        );

        return status === CoreConstants.OUTDATED;
    }

    /** What is stored of the main file, however old. */
    private async getCopy(
        moduleFiles: ModuleFiles,
        error: unknown = new CoreError(this.translate.instant('core.networkerrormsg')),
    ): Promise<string> {
        const { component, componentId, files, siteId } = moduleFiles;
        const url = this.fileHelper.getFileUrl(files[0]);
        const request = { siteId, url, component, componentId, timemodified: files[0].timemodified };
        let path = await this.fileHelper.findCopy(request);
        if (!path) {
            const formerUrl = await this.findFormerUrl(moduleFiles);
            const revision = this.filepool.getRevisionFromUrl(url);
            path = formerUrl && (await this.fileHelper.findCopy({ ...request, url: formerUrl, revision }));
        }
        if (!path) {
            throw error;
        }

        return path;
    }

    /**
     * The address that the main file had when it was downloaded, if it got another name since. That is certain only where the site lists
     * one file as all that the activity has, and one that it lists no more is all that was stored of its contents.
     */
    private async findFormerUrl({ module, component, componentId, files, siteId }: ModuleFiles): Promise<string | undefined> {
        const [url, ...others] = (module.contents ?? []).map((file) => this.fileHelper.getFileUrl(file));
        const area = this.identity.getPluginFileArgs(url ?? '')?.slice(0, 3);
        if (others.length || url !== this.fileHelper.getFileUrl(files[0]) || area?.[2] !== 'content') {
            return undefined;
        }
        const stored = await this.filepool.getFilesByComponent(siteId, component, componentId);
        const former = stored.filter((file) => this.identity.getPluginFileArgs(file.url)?.slice(0, 3).join() === area.join());

        return former.length === 1 ? former[0].url : undefined;
    }

    /** Gives the address to open. */
    private async downloadMainFile(moduleFiles: ModuleFiles, fixedUrl: string): Promise<string> {
        const { files, siteId } = moduleFiles;
        const [mainFile] = files;
        const mustDownload = await this.utils.promiseWorks(
            this.filepool.shouldDownloadBeforeOpen(fixedUrl, mainFile.filesize ?? 0),
        );
        if (mustDownload) {
            await this.download(moduleFiles);

            return this.filepool.getInternalUrlByUrl(siteId, this.fileHelper.getFileUrl(mainFile));
        }

        if (this.app.isDataFree()) {
            void this.utils.ignoreErrors(this.download(moduleFiles));
        }

        return fixedUrl;
    }

    async download({ module, courseId, component, componentId, files, siteId }: ModuleFiles): Promise<void> {
        const handler = this.prefetchDelegate.getPrefetchHandlerFor(module, siteId);
        if (handler) {
            await handler.download(module, courseId, undefined, siteId);
        } else {
            await this.filepool.downloadOrPrefetchFiles(siteId, files, false, false, component, componentId);
        }
    }

    /** Opens a document that only its own service can show. */
    private async openInBrowser(moduleFiles: ModuleFiles): Promise<void> {
        const { files, siteId } = moduleFiles;

        if (this.app.isOnline()) {
            const site = await this.sites.getSite(siteId);
            // The browser gets a session of its own, since addresses with a token stay in its history.
            await site.openInBrowserWithAutoLoginIfSameSite(this.getBrowserUrl(this.fileHelper.getFileUrl(files[0])));
            if (this.fileProvider.isAvailable()) {
                void this.utils.ignoreErrors(this.download(moduleFiles));
            }

            return;
        }

        await this.utils.openFile(await this.getCopy(moduleFiles));
    }

    /** The address at which the site leads on to the document, rather than sending a copy. */
    private getBrowserUrl(fileUrl: string): string {
        return withoutForcedDownload(this.urlUtils.unfixPluginfileURL(fileUrl).replace('&offline=1', ''));
    }
}
