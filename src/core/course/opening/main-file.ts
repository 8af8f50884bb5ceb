import { inject, Service } from '@angular/core';
import { DeviceInAppBrowser } from '@device/in-app-browser';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreError } from '@classes/error';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolIdentity } from '@providers/filepool/identity';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreFilepoolStore } from '@providers/filepool/store';
import type { CoreFilepoolComponentId, CoreFilepoolRequest } from '@providers/filepool/records';
import { CoreSharedReadings } from '@providers/shared-readings';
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
export interface CoreCourseModuleFiles {
    module: CoreCourseModuleData;
    courseId: number;
    component: string;
    componentId?: CoreFilepoolComponentId;
    /** Those in the contents of the module by default. These may be read anew on the way, and be others then. */
    files?: CoreWSExternalFile[];
    siteId: string;
}

/** Makes the address of a file shown online differ from that of its download, or some devices fetch only what they have seen. */
const EMBEDDED_MARK = '#brelvomobile-embedded';

const getFiles = ({ module, files }: CoreCourseModuleFiles): CoreWSExternalFile[] => files ?? module.contents ?? [];

/** Opens the main files of modules. */
@Service()
export class CoreCourseMainFiles {
    private readonly app = inject(CoreAppProvider);
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly fileStore = inject(CoreFilepoolStore);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly fileProvider = inject(CoreFileProvider);
    private readonly identity = inject(CoreFilepoolIdentity);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly readings = inject(CoreSharedReadings);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Whose main files are coming because people have tapped them. They may leave meanwhile, and tap them again. */
    private readonly awaited = new Set<string>();

    /**
     * Opens the main file, downloaded first where needed.
     *
     * @param isWaiting Whether the user still waits for it once it is there. If not, this fails with a `CoreCanceledError`.
     */
    downloadAndOpen(moduleFiles: CoreCourseModuleFiles, isWaiting = (): boolean => true): Promise<void> {
        return this.browser.holdWindow(() => this.open(moduleFiles, isWaiting));
    }

    private async open(moduleFiles: CoreCourseModuleFiles, isWaiting: () => boolean): Promise<void> {
        if (!moduleFiles.files?.length) {
            const { module, courseId, siteId } = moduleFiles;
            await this.courseProvider.loadModuleContents(module, courseId, undefined, false, false, siteId);
            moduleFiles = { ...moduleFiles, files: undefined };
        }
        const mainFile = this.getMainFile(moduleFiles);
        if (!this.fileHelper.isOpenableInApp(mainFile)) {
            await this.fileHelper.showConfirmOpenUnsupportedFile();
        }

        if (this.fileHelper.shouldOpenInBrowser(mainFile)) {
            return this.openInBrowser(moduleFiles);
        }

        const { path, status } = await this.downloadIfNeeded(moduleFiles);
        if (!isWaiting()) {
            throw new CoreCanceledError();
        }
        if (this.urlUtils.isLocalFileUrl(path)) {
            return this.utils.openFile(path, isWaiting);
        }
        try {
            await this.utils.openOnlineFile(path + EMBEDDED_MARK);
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

    async downloadIfNeeded(moduleFiles: CoreCourseModuleFiles): Promise<CoreCourseMainFile> {
        const { module, component, componentId, siteId } = moduleFiles;
        if (!getFiles(moduleFiles).length) {
            throw new CoreError();
        }
        let status: CorePackageStatus | undefined;
        const toResult = async (path?: string): Promise<CoreCourseMainFile> => {
            const fixedUrl = await this.getFixedUrl(moduleFiles);

            return { fixedUrl, path: path ?? fixedUrl, status };
        };
        if (!this.fileProvider.isAvailable()) {
            return toResult();
        }

        status = await this.packages.getPackageStatus(siteId, component, componentId);
        if (!this.app.isOnline()) {
            // What is downloaded lacks only what the site did not have.
            const text = status === CoreConstants.DOWNLOADED ? 'core.filenotfound' : 'core.networkerrormsg';

            return toResult(await this.getCopy(moduleFiles, new CoreError(this.translate.instant(text))));
        }
        if (status === CoreConstants.DOWNLOADED && (await this.isOutdated(moduleFiles))) {
            status = CoreConstants.OUTDATED;
        }
        const id = `${siteId}/${module.id}`;
        if (status === CoreConstants.DOWNLOADING && !this.app.isDesktop() && !this.awaited.has(id)) {
            return toResult();
        }
        if (status === CoreConstants.DOWNLOADED) {
            const path = await this.filepool.getInternalUrlByUrl(siteId, this.getUrl(moduleFiles)).catch(() => undefined);
            if (path) {
                return toResult(path);
            }
            // Somebody deleted the file.
            await this.packages.storePackageStatus(siteId, CoreConstants.NOT_DOWNLOADED, component, componentId);
        }

        const site = await this.sites.getSite(siteId);
        this.awaited.add(id);
        const coming = this.downloadMainFile(moduleFiles, status).finally(() => this.awaited.delete(id));
        try {
            const isSilent = (await site.outlasts(coming)) && site.isSilent();
            // What is coming goes on for the next time.
            const copy = isSilent && (await this.utils.ignoreErrors(this.getCopy(moduleFiles)));

            return await toResult(copy || (await coming));
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                throw error;
            }
            if (this.fileProvider.isForRoom(error)) {
                // The site has it all the same.
                return toResult();
            }

            return toResult(await this.getCopy(moduleFiles, error));
        }
    }

    /** Whether the site has another version than the device, as far as it says so in time. */
    private async isOutdated(moduleFiles: CoreCourseModuleFiles): Promise<boolean> {
        const { module, courseId, siteId } = moduleFiles;
        // The list of files may be newer than what the site has said of changes.
        await this.utils.ignoreErrors(this.filepool.keepUnchanged(siteId, [this.getMainFile(moduleFiles)]));
        const copy = await this.utils.ignoreErrors(this.filepool.findCopy(this.getRequest(moduleFiles)));
        if (copy?.isOld) {
            return true;
        }
        const status = await this.utils.ignoreErrors(
            this.prefetchDelegate.getModuleStatus(module, courseId, undefined, false, undefined, siteId),
        );

        return status === CoreConstants.OUTDATED;
    }

    private getMainFile(moduleFiles: CoreCourseModuleFiles): CoreWSExternalFile {
        const [mainFile] = getFiles(moduleFiles);
        if (!mainFile) {
            throw CoreWSError.refused(this.translate.instant('core.filenotfound'));
        }

        return mainFile;
    }

    private getUrl(moduleFiles: CoreCourseModuleFiles): string {
        return this.fileHelper.getFileUrl(this.getMainFile(moduleFiles));
    }

    private getRequest(moduleFiles: CoreCourseModuleFiles): CoreFilepoolRequest {
        const { component, componentId, siteId } = moduleFiles;
        const file = this.getMainFile(moduleFiles);
        const { timemodified } = file;

        return { siteId, url: this.getUrl(moduleFiles), component, componentId, timemodified, options: file };
    }

    private async getFixedUrl(moduleFiles: CoreCourseModuleFiles): Promise<string> {
        const site = await this.sites.getSite(moduleFiles.siteId);

        return site.checkAndFixPluginfileURL(this.getUrl(moduleFiles));
    }

    /** What is stored of the main file, however old. */
    private async getCopy(
        moduleFiles: CoreCourseModuleFiles,
        error: unknown = new CoreError(this.translate.instant('core.networkerrormsg')),
    ): Promise<string> {
        const request = this.getRequest(moduleFiles);
        let path = await this.fileHelper.findCopy(request);
        if (!path) {
            const formerUrl = await this.findFormerUrl(moduleFiles);
            const revision = this.identity.getRevisionFromUrl(request.url);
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
    private async findFormerUrl(moduleFiles: CoreCourseModuleFiles): Promise<string | undefined> {
        const { module, component, componentId, siteId } = moduleFiles;
        const [url, ...others] = (module.contents ?? []).map((file) => this.fileHelper.getFileUrl(file));
        const area = this.identity.getPluginFileArgs(url ?? '')?.slice(0, 3);
        if (others.length || url !== this.getUrl(moduleFiles) || area?.[2] !== 'content') {
            return undefined;
        }
        const stored = await this.fileStore.getFilesByComponent(siteId, component, componentId);
        const former = stored.filter((file) => this.identity.getPluginFileArgs(file.url)?.slice(0, 3).join() === area.join());

        return former.length === 1 ? former[0].url : undefined;
    }

    /** Gives the address to open; nothing if that is the one on the site. */
    private async downloadMainFile(moduleFiles: CoreCourseModuleFiles, status: CorePackageStatus): Promise<string | undefined> {
        const { module, courseId, siteId } = moduleFiles;
        const { filesize = 0 } = this.getMainFile(moduleFiles);
        const mustDownload = await this.utils.promiseWorks(
            this.filepool.shouldDownloadBeforeOpen(await this.getFixedUrl(moduleFiles), filesize),
        );
        if (mustDownload) {
            await this.download(moduleFiles);

            // Its name may be another one since.
            return this.filepool.getInternalUrlByUrl(siteId, this.getUrl(moduleFiles));
        }

        if (status === CoreConstants.OUTDATED) {
            await this.utils.ignoreErrors(
                this.courseProvider.loadModuleContents(module, courseId, undefined, false, true, siteId),
            );
        }
        const request = this.getRequest(moduleFiles);
        if ((await this.filepool.getFileStateByUrl(request)) === CoreConstants.DOWNLOADED) {
            // It came after all else, and only the next download notes that it is there.
            const note = () => this.prefetchDelegate.downloadModule(module, courseId, undefined, siteId, true);
            void this.utils.ignoreErrors(this.readings.shareWithScreen(siteId, note));

            return this.filepool.getInternalUrlByUrl(siteId, request.url).catch(() => undefined);
        }
        if (this.app.isDataFree()) {
            this.filepool.downloadLater(request);
        }

        return undefined;
    }

    async download(moduleFiles: CoreCourseModuleFiles): Promise<void> {
        const { module, courseId, component, componentId, siteId } = moduleFiles;
        const handler = this.prefetchDelegate.getPrefetchHandlerFor(module, siteId);
        if (handler) {
            await handler.download(module, courseId, undefined, siteId);
        } else {
            await this.fileLists.downloadOrPrefetchFiles({
                siteId,
                files: getFiles(moduleFiles),
                prefetch: false,
                component,
                componentId,
            });
        }
    }

    /** Opens a document that only its own service can show. */
    private async openInBrowser(moduleFiles: CoreCourseModuleFiles): Promise<void> {
        if (this.app.isOnline()) {
            const site = await this.sites.getSite(moduleFiles.siteId);
            // The activity's page leads on to the document. At the address of the file, the site would send a copy.
            await site.openInBrowserWithAutoLoginIfSameSite(moduleFiles.module.url ?? this.getUrl(moduleFiles));
            if (this.fileProvider.isAvailable()) {
                void this.utils.ignoreErrors(this.download(moduleFiles));
            }

            return;
        }

        await this.utils.openFile(await this.getCopy(moduleFiles));
    }
}
