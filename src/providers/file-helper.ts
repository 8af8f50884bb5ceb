import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { DeviceTransferProgress } from '@device/file-transfer';
import { DeviceEntry } from '@device/files';
import { DeviceInAppBrowser } from '@device/in-app-browser';
import { DeviceWakefulness } from '@device/wakefulness';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreAppProvider } from './app';
import { CoreFileProvider } from './file';
import { CoreFilepoolDownloads } from './filepool/downloads';
import { CoreFilepoolFiles } from './filepool/files';
import { CoreFilepoolComponentId, CoreFilepoolCopy, CoreFilepoolRequest } from './filepool/records';
import { CoreSitesProvider } from './sites';
import { CoreDomUtilsProvider } from './utils/dom';
import { CoreTimeUtilsProvider } from './utils/time';
import { CoreUrlUtilsProvider } from './utils/url';
import { CoreUtilsProvider } from './utils/utils';
import { CoreWSProvider } from './ws';
import { CoreWSExternalFile } from './ws/records';

/** The progress of a download or, once before it, that the app finds out whether to download at all. */
export type CoreFileHelperProgress = Partial<DeviceTransferProgress> & { calculating?: boolean };

export type CoreFileHelperProgressListener = (progress: CoreFileHelperProgress) => void;

/** Makes the address of a file that is shown another one than that of its download: some devices cut the download short else. */
const EMBEDDED_MARK = '#brelvomobile-embedded';

/** How long people can read how old a file is, in milliseconds. */
const AGE_TIME = 8000;

/** Downloads files and opens them. */
@Service()
export class CoreFileHelperProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly files = inject(CoreFileProvider);
    private readonly fileDownloads = inject(CoreFilepoolDownloads);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly sites = inject(CoreSitesProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly wakefulness = inject(DeviceWakefulness);
    private readonly ws = inject(CoreWSProvider);
    private readonly translate = inject(TranslateService);

    /**
     * Opens a file, which is downloaded before if it must be. Completes when something else has it on screen.
     *
     * @param state Its state in the pool, if the caller knows it.
     * @param isWaiting Whether the user still waits for it, for screens that can be left meanwhile.
     */
    downloadAndOpenFile(
        file: CoreWSExternalFile,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        state?: CorePackageStatus,
        onProgress?: CoreFileHelperProgressListener,
        siteId = this.sites.getCurrentSiteId(),
        isWaiting = (): boolean => true,
    ): Promise<void> {
        return this.browser.holdWindow(() =>
            this.downloadAndOpen(file, component, componentId, state, onProgress, siteId, isWaiting),
        );
    }

    private async downloadAndOpen(
        file: CoreWSExternalFile,
        component: string | undefined,
        componentId: CoreFilepoolComponentId | undefined,
        state: CorePackageStatus | undefined,
        onProgress: CoreFileHelperProgressListener | undefined,
        siteId: string,
        isWaiting: () => boolean,
    ): Promise<void> {
        const fileUrl = this.getFileUrl(file);
        const timemodified = this.getFileTimemodified(file);
        if (!this.isOpenableInApp(file)) {
            await this.showConfirmOpenUnsupportedFile();
        }

        const url = await this.downloadFileIfNeeded(
            file,
            fileUrl,
            component,
            componentId,
            timemodified,
            state,
            onProgress,
            siteId,
        );
        if (!isWaiting()) {
            return;
        }
        if (this.urls.isLocalFileUrl(url)) {
            // Links may lead to a page of a document.
            return this.utils.openFile(url + (/#.*$/s.exec(fileUrl)?.[0] ?? ''), isWaiting);
        }

        try {
            await this.utils.openOnlineFile(url + EMBEDDED_MARK);
        } catch (error) {
            if (!this.files.isAvailable()) {
                throw error;
            }

            // Some devices can't open files of a server.
            state ??= await this.filepool.getFileStateByUrl({ siteId, url: fileUrl, timemodified });
            if (state === CoreConstants.DOWNLOADING) {
                throw new CoreError(this.translate.instant('core.erroropenfiledownloading'));
            }
            const copy =
                state === CoreConstants.NOT_DOWNLOADED
                    ? undefined
                    : await this.findCopy({ siteId, url: fileUrl, component, componentId, timemodified });
            await this.utils.openFile(
                copy ?? (await this.downloadFile(fileUrl, component, componentId, timemodified, onProgress, file, siteId)),
            );
        }
    }

    /** The address to open. A file that must arrive first goes before others, also if it is queued already. */
    async downloadFileIfNeeded(
        file: CoreWSExternalFile,
        fileUrl: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        timemodified?: number,
        state?: CorePackageStatus,
        onProgress?: CoreFileHelperProgressListener,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<string> {
        const site = await this.sites.getSite(siteId);
        const fixedUrl = await site.checkAndFixPluginfileURL(fileUrl);
        if (!this.files.isAvailable()) {
            return fixedUrl;
        }

        state ??= await this.filepool.getFileStateByUrl({ siteId, url: fileUrl, timemodified });
        const isOnline = this.app.isOnline();
        const getStoredUrl = () =>
            this.filepool.getUrl(
                { siteId, url: fileUrl, component, componentId, timemodified, options: file },
                { checkSize: false, downloadUnknown: false },
            );
        const download = () =>
            this.downloadFile(fileUrl, component, componentId, timemodified, onProgress, file, siteId).catch((error) => {
                if (!this.files.isForRoom(error)) {
                    throw error;
                }

                return fixedUrl;
            });

        if (state === CoreConstants.DOWNLOADED) {
            return getStoredUrl();
        }
        if (!isOnline) {
            const copy = await this.findCopy({ siteId, url: fileUrl, component, componentId, timemodified });
            if (!copy) {
                throw this.translate.instant('core.networkerrormsg');
            }

            return copy;
        }

        onProgress?.({ calculating: true });
        const mustDownload = await this.utils.promiseWorks(this.filepool.shouldDownloadBeforeOpen(fixedUrl, file.filesize ?? 0));
        if (mustDownload) {
            return download();
        }

        if (this.app.isDataFree() && site.canDownloadFiles()) {
            this.filepool.downloadLater({ siteId, url: fileUrl, component, componentId, timemodified, options: file });
        }

        return fixedUrl;
    }

    /**
     * The local address of whatever is stored of a file, for when the site cannot be reached. Says how old it is if the site has a newer
     * one.
     */
    async findCopy(request: Omit<CoreFilepoolRequest, 'onProgress'>): Promise<string | undefined> {
        const copy = await this.filepool.findCopy(request).catch(() => undefined);

        return copy && this.tellAge(copy);
    }

    private tellAge({ url, isOld, storedAt }: CoreFilepoolCopy): string {
        if (isOld) {
            const date = this.time.userDate(storedAt, 'core.strftimedatetime');
            this.dom.showToast(this.translate.instant('core.olderthansite', { $a: date }), false, AGE_TIME);
        }

        return url;
    }

    /** The local address of a file after downloading it, or of an earlier copy when that fails. */
    async downloadFile(
        fileUrl: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        timemodified?: number,
        onProgress?: CoreFileHelperProgressListener,
        file: CoreWSExternalFile = {},
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<string> {
        const site = await this.sites.getSite(siteId);
        if (!site.canDownloadFiles()) {
            throw this.translate.instant('core.cannotdownloadfiles');
        }

        return this.tellAge(
            await this.wakefulness.during(() =>
                this.filepool.obtain({
                    siteId,
                    url: fileUrl,
                    component,
                    componentId,
                    timemodified,
                    onProgress,
                    options: file,
                }),
            ),
        );
    }

    /** Whether there is a local copy. */
    isStateDownloaded(state: CorePackageStatus | string): boolean {
        return state === CoreConstants.DOWNLOADED || state === CoreConstants.OUTDATED;
    }

    getFileUrl({ fileurl, url }: CoreWSExternalFile): string {
        return fileurl || url || '';
    }

    /** 0 when it is not known. */
    getFileTimemodified({ timemodified }: CoreWSExternalFile): number {
        return timemodified || 0;
    }

    /** Whether the site lets the app open files of this type. A record with no more than a name will do. */
    isOpenableInApp({ filename, name }: { filename?: string; name?: string }): boolean {
        const extension = /\.([^.]+)$/.exec(filename || name || '')?.[1].toLowerCase();

        // Sites write them with and without the dot.
        return !extension || !(this.isFileTypeExcludedInApp(`.${extension}`) || this.isFileTypeExcludedInApp(extension));
    }

    isFileTypeExcludedInApp(fileType: string): boolean {
        const excluded = this.sites.getCurrentSite()?.getStoredConfig('tool_mobile_filetypeexclusionlist');

        return typeof excluded === 'string' && excluded !== '' && excluded.split(',').includes(fileType);
    }

    /** Fails with a cancelled error when the user declines. */
    async showConfirmOpenUnsupportedFile(onlyDownload = false): Promise<void> {
        const message = this.translate.instant(onlyDownload ? 'core.cannotopeninappdownload' : 'core.cannotopeninapp');
        const okText = this.translate.instant(onlyDownload ? 'core.downloadfile' : 'core.openfile');

        await this.dom.showConfirm(message, undefined, okText, undefined, { cssClass: 'core-modal-force-on-top' });
    }

    /** Whether a file is a document of an online service, which only that service can show. */
    shouldOpenInBrowser(file?: CoreWSExternalFile): boolean {
        if (!file?.isexternalfile || !file.mimetype) {
            return false;
        }
        const { mimetype, repositorytype } = file;

        return (
            mimetype.includes('application/vnd.google-apps.') ||
            (repositorytype === 'onedrive' &&
                (mimetype.includes('application/vnd.openxmlformats-officedocument') ||
                    mimetype === 'text/plain' ||
                    mimetype === 'document/unknown'))
        );
    }

    /** In bytes. Fails when it cannot be found out. */
    async getFileSize(file: CoreWSExternalFile | DeviceEntry): Promise<number> {
        if ('isFile' in file && file.isFile) {
            return (await this.files.getFileObjectFromFileEntry(file)).size;
        }

        const { filesize, filename, fileurl = '' } = file as CoreWSExternalFile;
        if (filesize) {
            return filesize;
        }
        const size = filename ? await this.getSiteFileSize(fileurl) : -1;
        if (size === -1) {
            throw new CoreError(`Couldn't determine file size: ${fileurl}`);
        }

        return size;
    }

    async getTotalFilesSize(files: (CoreWSExternalFile | DeviceEntry)[]): Promise<number> {
        let total = 0;
        for (const file of files) {
            total += await this.getFileSize(file);
        }

        return total;
    }

    private async getSiteFileSize(fileUrl: string): Promise<number> {
        const siteId = this.sites.getCurrentSiteId();
        try {
            return await this.files.getFileSize(await this.filepool.getFilePathByUrl(siteId, fileUrl));
        } catch {
            const { fileurl } = await this.fileDownloads.fixPluginfileURL(siteId, fileUrl);

            return this.ws.getRemoteFileSize(fileurl);
        }
    }
}

export class CoreFileHelper extends makeSingleton(CoreFileHelperProvider) {}
