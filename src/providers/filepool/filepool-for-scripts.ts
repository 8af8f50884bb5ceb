import { inject, Service } from '@angular/core';

import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreFilepoolDownloads } from './downloads';
import { CoreFilepoolFiles } from './files';
import { CoreFilepoolIdentity } from './identity';
import { CoreFilepoolLists } from './lists';
import { CoreFilepoolNotices } from './notices';
import { CoreFilepoolPackages } from './packages';
import { CoreFilepoolQueue } from './queue';
import {
    CoreFilepoolComponentId,
    CoreFilepoolComponentLink,
    CoreFilepoolCopy,
    CoreFilepoolDownloadOptions,
    CoreFilepoolFileEntry,
    CoreFilepoolFileEventData,
    CoreFilepoolFileEventName,
    CoreFilepoolFileSummary,
    CoreFilepoolListedFile,
    CoreFilepoolPackageEntry,
    CoreFilepoolPackageProgressListener,
    CoreFilepoolProgressListener,
    CoreFilepoolQueueRule,
    CoreFilepoolRequest,
} from './records';
import { CoreFilepoolStore } from './store';
import { CoreFilepoolTexts } from './texts';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreWSExternalFile } from '@providers/ws/records';

type SiteId = string | undefined;

/** A request for a file of the account given, or of the current one. */
type FileRequest = Omit<CoreFilepoolRequest, 'siteId'> & { siteId?: string };

/**
 * The files that the app keeps of each account's site as scripts of sites know them: one service, whose operations work on the current
 * account where none is given. The app itself asks the parts that do the work.
 */
@Service()
export class CoreFilepoolProvider {
    private readonly sites = inject(CoreSitesProvider);
    private readonly identity = inject(CoreFilepoolIdentity);
    private readonly store = inject(CoreFilepoolStore);
    private readonly downloads = inject(CoreFilepoolDownloads);
    private readonly files = inject(CoreFilepoolFiles);
    private readonly lists = inject(CoreFilepoolLists);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly queue = inject(CoreFilepoolQueue);
    private readonly texts = inject(CoreFilepoolTexts);
    private readonly notices = inject(CoreFilepoolNotices);

    // ---- A file to show or open now.

    /** The address to use now: the stored copy, or else the one online while the file is queued for download. */
    getUrl(request: FileRequest, rule: CoreFilepoolQueueRule = {}): Promise<string> {
        return this.files.getUrl(this.complete(request), rule);
    }

    /** As `getUrl`, for the source of an element of a page. */
    getSrc(request: FileRequest, rule: CoreFilepoolQueueRule = {}): Promise<string> {
        return this.files.getSrc(this.complete(request), rule);
    }

    /** The local address of a file, which is downloaded first when the pool has no current copy. Fails where a rule forbids that. */
    download(request: FileRequest, options: { ignoreStale?: boolean; rule?: CoreFilepoolQueueRule } = {}): Promise<string> {
        return this.files.download(this.complete(request), options);
    }

    // The same with the parameters one by one, as scripts of sites know them.

    /**
     * The address to use now: the stored copy, or else the one online while the file is queued for download.
     *
     * @param checkSize Whether only files that may be fetched without asking are queued.
     * @param downloadUnknown Whether files of unknown size are queued too, on Wi-Fi.
     */
    getUrlByUrl(
        siteId: SiteId,
        fileUrl: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        timemodified = 0,
        checkSize = true,
        downloadUnknown?: boolean,
        options: CoreFilepoolDownloadOptions = {},
        revision?: number,
    ): Promise<string> {
        const request = { siteId, url: fileUrl, component, componentId, timemodified, options, revision };

        return this.getUrl(request, { checkSize, downloadUnknown });
    }

    /** As `getUrlByUrl`, for the source of an element of a page. */
    getSrcByUrl(
        siteId: SiteId,
        fileUrl: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        timemodified = 0,
        checkSize = true,
        downloadUnknown?: boolean,
        options: CoreFilepoolDownloadOptions = {},
        revision?: number,
    ): Promise<string> {
        const request = { siteId, url: fileUrl, component, componentId, timemodified, options, revision };

        return this.getSrc(request, { checkSize, downloadUnknown });
    }

    /**
     * The local address of a file, which is downloaded first when the pool has no current copy.
     *
     * @param ignoreStale Whether an outdated copy will do.
     * @param filePath Where the file is wanted; anywhere in the pool by default.
     */
    downloadUrl(
        siteId: SiteId,
        fileUrl: string,
        ignoreStale = false,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        timemodified = 0,
        onProgress?: CoreFilepoolProgressListener,
        filePath?: string,
        options: CoreFilepoolDownloadOptions = {},
        revision?: number,
    ): Promise<string> {
        const request = {
            siteId,
            url: fileUrl,
            component,
            componentId,
            timemodified,
            revision,
            options,
            path: filePath,
            onProgress,
        };

        return this.download(request, { ignoreStale });
    }

    /** The local address of the stored copy. Fails when there is none. */
    getInternalUrlByUrl(siteId: SiteId, fileUrl: string): Promise<string> {
        return this.files.getInternalUrlByUrl(this.account(siteId), fileUrl);
    }

    /** What can be shown of a file now: its stored copy if that is current, the site's, or its older copy. Fails if there is none. */
    obtain(request: FileRequest): Promise<CoreFilepoolCopy> {
        return this.files.obtain(this.complete(request));
    }

    /** The path that the file has, or would get, in the pool. */
    getFilePathByUrl(siteId: SiteId, fileUrl: string): Promise<string> {
        return this.files.getFilePathByUrl(this.account(siteId), fileUrl);
    }

    /** The local address of the pool's folder that has the id of this file, such as one that it was unpacked into. */
    getDirectoryUrlByUrl(siteId: SiteId, fileUrl: string): Promise<string> {
        return this.files.getDirectoryUrlByUrl(this.account(siteId), fileUrl);
    }

    // ---- What is known of a file.

    /** Never fails: what can't be had is `NOT_DOWNLOADABLE`. */
    getFileStateByUrl(
        siteId: SiteId,
        fileUrl: string,
        timemodified = 0,
        filePath?: string,
        revision?: number,
    ): Promise<CorePackageStatus> {
        return this.files.getFileStateByUrl({
            siteId: this.account(siteId),
            url: fileUrl,
            timemodified,
            path: filePath,
            revision,
        });
    }

    async isFileDownloadable(
        siteId: SiteId,
        fileUrl: string,
        timemodified = 0,
        filePath?: string,
        revision?: number,
    ): Promise<boolean> {
        const state = await this.getFileStateByUrl(siteId, fileUrl, timemodified, filePath, revision);

        return state !== CoreConstants.NOT_DOWNLOADABLE;
    }

    /** Completes when the file waits in the queue, and fails when it does not. */
    isFileDownloadingByUrl(siteId: SiteId, fileUrl: string): Promise<void> {
        return this.files.isFileDownloadingByUrl(this.account(siteId), fileUrl);
    }

    /** The event that is fired about this file, with `CoreFilepoolFileEventData`. Fails when it is not downloadable. */
    getFileEventNameByUrl(siteId: SiteId, fileUrl: string): Promise<CoreFilepoolFileEventName> {
        return this.files.getFileEventNameByUrl(this.account(siteId), fileUrl);
    }

    /** Whether the event of a file says that what is stored has changed. */
    isFileEventDownloadedOrDeleted(data: CoreFilepoolFileEventData): boolean {
        return this.notices.isFileEventDownloadedOrDeleted(data);
    }

    /** Whether a file of so many bytes may be downloaded without asking. */
    shouldDownload(size: number): boolean {
        return this.files.shouldDownload(size);
    }

    /** Completes when the file must be downloaded before it is opened, and fails when it can be opened online meanwhile. */
    shouldDownloadBeforeOpen(url: string, size: number): Promise<void> {
        return this.files.shouldDownloadBeforeOpen(url, size);
    }

    /** The same for every address, revision and key of a file. */
    getFileIdByUrl(fileUrl: string): string {
        return this.identity.getFileIdByUrl(fileUrl);
    }

    /** 0 when the address tells none. */
    getRevisionFromUrl(url: string): number {
        return this.identity.getRevisionFromUrl(url);
    }

    removeRevisionFromUrl(url: string): string {
        return this.identity.removeRevisionFromUrl(url);
    }

    /** The highest revision in a list of files. */
    getRevisionFromFileList(files: CoreFilepoolListedFile[]): number {
        return Math.max(0, ...files.map(({ url, fileurl }) => this.getRevisionFromUrl(url || fileurl || '')));
    }

    /** The record of the file that is really downloaded, with the address for it in `fileurl`. */
    fixPluginfileURL(siteId: SiteId, fileUrl: string, timemodified = 0): Promise<CoreWSExternalFile & { fileurl: string }> {
        return this.downloads.fixPluginfileURL(this.account(siteId), fileUrl, timemodified);
    }

    /** Fails when the pool does not hold the file. */
    hasFileInPool(siteId: SiteId, fileId: string): Promise<CoreFilepoolFileEntry> {
        return this.store.hasFileInPool(this.account(siteId), fileId);
    }

    // ---- The queue.

    /**
     * Queues a file whose id and address are known, and completes when it was downloaded.
     *
     * @param url The address to download it from.
     * @param priority Higher goes first.
     * @param filePath Where the file is wanted; anywhere in the pool by default.
     * @param link Who uses the file.
     */
    addToQueue(
        siteId: SiteId,
        fileId: string,
        url: string,
        priority = 0,
        revision = 0,
        timemodified = 0,
        filePath?: string,
        onProgress?: CoreFilepoolProgressListener,
        options: CoreFilepoolDownloadOptions = {},
        link?: CoreFilepoolComponentLink,
    ): Promise<void> {
        const request = { ...link, siteId: this.account(siteId), url, options, path: filePath, onProgress };

        return this.files.addToQueue(request, { fileId, url, revision, timemodified }, priority);
    }

    /** Queues a file, and completes when it was downloaded. Somebody who wants the same file meanwhile joins. */
    addToQueueByUrl(
        siteId: SiteId,
        fileUrl: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        timemodified = 0,
        filePath?: string,
        onProgress?: CoreFilepoolProgressListener,
        priority = 0,
        options: CoreFilepoolDownloadOptions = {},
        revision?: number,
        alreadyFixed?: boolean,
    ): Promise<void> {
        const request = {
            siteId: this.account(siteId),
            url: fileUrl,
            component,
            componentId,
            timemodified,
            revision,
            options,
            path: filePath,
            onProgress,
        };

        return this.files.addToQueueByUrl(request, priority, alreadyFixed);
    }

    /** Queues files, and completes when all were downloaded. Fails, once all have ended, when one of them did. */
    addFilesToQueue(
        siteId: SiteId,
        files: CoreFilepoolListedFile[],
        component?: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<void> {
        return this.lists.downloadOrPrefetchFiles({
            siteId: this.account(siteId),
            files,
            prefetch: true,
            component,
            componentId,
        });
    }

    // ---- Lists of files, and packages of them.

    /**
     * Downloads files, and completes when all were downloaded. Fails, once all have ended, when one of them did.
     *
     * @param prefetch Whether they go through the queue.
     * @param ignoreStale Whether outdated copies will do.
     * @param dirPath A folder that gets the files under their own paths and names.
     */
    downloadOrPrefetchFiles(
        siteId: SiteId,
        files: CoreFilepoolListedFile[],
        prefetch: boolean,
        ignoreStale = false,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        dirPath?: string,
    ): Promise<void> {
        return this.lists.downloadOrPrefetchFiles(
            { siteId: this.account(siteId), files, prefetch, component, componentId, dirPath },
            ignoreStale,
        );
    }

    /** Downloads the files of a package at once, and keeps its status. A second request joins the one that runs. */
    downloadPackage(
        siteId: SiteId,
        fileList: CoreFilepoolListedFile[],
        component: string,
        componentId?: CoreFilepoolComponentId,
        extra?: string,
        dirPath?: string,
        onProgress?: CoreFilepoolPackageProgressListener,
    ): Promise<void> {
        return this.lists.downloadOrPrefetchPackage({
            siteId: this.account(siteId),
            files: fileList,
            prefetch: false,
            component,
            componentId,
            extra,
            dirPath,
            onProgress,
        });
    }

    /** As `downloadPackage`, through the queue. */
    prefetchPackage(
        siteId: SiteId,
        fileList: CoreFilepoolListedFile[],
        component: string,
        componentId?: CoreFilepoolComponentId,
        extra?: string,
        dirPath?: string,
        onProgress?: CoreFilepoolPackageProgressListener,
    ): Promise<void> {
        return this.lists.downloadOrPrefetchPackage({
            siteId: this.account(siteId),
            files: fileList,
            prefetch: true,
            component,
            componentId,
            extra,
            dirPath,
            onProgress,
        });
    }

    /** The download of a package that is running, if any. */
    getPackageDownloadPromise(
        siteId: SiteId,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<void> | undefined {
        return this.lists.getPackageDownloadPromise(this.account(siteId), component, componentId);
    }

    /** Tells packages apart. */
    getPackageId(component: string, componentId?: CoreFilepoolComponentId): string {
        return this.packages.getPackageId(component, componentId);
    }

    /** Fails when nothing is known of the package. */
    getPackageData(siteId: SiteId, component: string, componentId?: CoreFilepoolComponentId): Promise<CoreFilepoolPackageEntry> {
        return this.packages.getPackageData(this.account(siteId), component, componentId);
    }

    /** Never fails. */
    getPackageStatus(siteId: SiteId, component: string, componentId?: CoreFilepoolComponentId): Promise<CorePackageStatus> {
        return this.packages.getPackageStatus(this.account(siteId), component, componentId);
    }

    /** The status before the last change. Never fails. */
    async getPackagePreviousStatus(
        siteId: SiteId,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CorePackageStatus> {
        const entry = await this.getPackageData(siteId, component, componentId).catch(() => undefined);

        return entry?.previous || CoreConstants.NOT_DOWNLOADED;
    }

    /** What the owner stored with the last download. Fails when nothing is known of the package. */
    getPackageExtra(siteId: SiteId, component: string, componentId?: CoreFilepoolComponentId): Promise<string | undefined> {
        return this.packages.getPackageExtra(this.account(siteId), component, componentId);
    }

    /** Stores the status of a package and tells everyone, also when it is the same as before. */
    storePackageStatus(
        siteId: SiteId,
        status: CorePackageStatus,
        component: string,
        componentId?: CoreFilepoolComponentId,
        extra?: string,
    ): Promise<void> {
        return this.packages.storePackageStatus(this.account(siteId), status, component, componentId, extra);
    }

    /** Gives a package the status that it had before the last change, and completes with it. */
    setPackagePreviousStatus(
        siteId: SiteId,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CorePackageStatus> {
        return this.packages.setPackagePreviousStatus(this.account(siteId), component, componentId);
    }

    /** Counts what the owner itself just changed on the site as downloaded. */
    updatePackageDownloadTime(siteId: SiteId, component: string, componentId?: CoreFilepoolComponentId): Promise<void> {
        return this.packages.updatePackageDownloadTime(this.account(siteId), component, componentId);
    }

    triggerPackageStatusChanged(
        siteId: SiteId,
        status: CorePackageStatus,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): void {
        this.packages.triggerPackageStatusChanged(this.account(siteId), status, component, componentId);
    }

    /** The status of a list of packages, package by package: the one that needs the most to be done wins. */
    determinePackagesStatus(current: CorePackageStatus | '' | undefined, packageStatus: CorePackageStatus): CorePackageStatus {
        return this.packages.determinePackagesStatus(current, packageStatus);
    }

    /** Name of the folder that keeps together what belongs to an address, such as that of an activity's page. */
    getPackageDirNameByUrl(url: string): string {
        return this.identity.getPackageDirNameByUrl(url);
    }

    /** The path of that folder, which need not exist. */
    getPackageDirPathByUrl(siteId: SiteId, url: string): Promise<string> {
        return this.files.getPackageDirPathByUrl(this.account(siteId), url);
    }

    /** The local address of that folder. Fails when it does not exist. */
    getPackageDirUrlByUrl(siteId: SiteId, url: string): Promise<string> {
        return this.files.getPackageDirUrlByUrl(this.account(siteId), url);
    }

    // ---- What the pool holds, and getting rid of it.

    getFilesByComponent(
        siteId: SiteId,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CoreFilepoolFileSummary[]> {
        return this.store.getFilesByComponent(this.account(siteId), component, componentId);
    }

    /** In bytes on the disk. */
    getFilesSizeByComponent(siteId: SiteId, component: string, componentId?: CoreFilepoolComponentId): Promise<number> {
        return this.files.getFilesSizeByComponent(this.account(siteId), component, componentId);
    }

    /** Completes when there is a file of the component, and fails when there is none. */
    async componentHasFiles(siteId: SiteId, component: string, componentId?: CoreFilepoolComponentId): Promise<void> {
        if (!(await this.store.getComponentFiles(this.account(siteId), component, componentId)).length) {
            throw undefined;
        }
    }

    /**
     * Has files fetched again when they are needed next.
     *
     * @param onlyUnknown Whether to leave out those that would show that they changed.
     */
    invalidateAllFiles(siteId: SiteId, onlyUnknown = true): Promise<void> {
        return this.store.invalidateAllFiles(this.account(siteId), onlyUnknown);
    }

    invalidateFilesByComponent(
        siteId: SiteId,
        component: string,
        componentId?: CoreFilepoolComponentId,
        onlyUnknown = true,
    ): Promise<void> {
        return this.files.invalidateFilesByComponent(this.account(siteId), component, componentId, onlyUnknown);
    }

    invalidateFileByUrl(siteId: SiteId, fileUrl: string): Promise<void> {
        return this.files.invalidateFileByUrl(this.account(siteId), fileUrl);
    }

    removeFileById(siteId: SiteId, fileId: string): Promise<void> {
        return this.files.removeFileById(this.account(siteId), fileId);
    }

    removeFileByUrl(siteId: SiteId, fileUrl: string): Promise<void> {
        return this.files.removeFileByUrl(this.account(siteId), fileUrl);
    }

    removeFilesByComponent(siteId: SiteId, component: string, componentId?: CoreFilepoolComponentId): Promise<void> {
        return this.files.removeFilesByComponent(this.account(siteId), component, componentId);
    }

    /** Forgets all files of an account whose folder was deleted. */
    clearFilepool(siteId: SiteId): Promise<void> {
        return this.store.clearFilepool(this.account(siteId));
    }

    /** Forgets all packages of an account whose folder was deleted, and tells everyone. */
    clearAllPackagesStatus(siteId: SiteId): Promise<void> {
        return this.packages.clearAllPackagesStatus(this.account(siteId));
    }

    // ---- Files that texts and style sheets refer to.

    /** A style sheet that works without a network: what it refers to is downloaded, and its own stored file rewritten. */
    treatCSSCode(
        siteId: SiteId,
        fileUrl: string,
        cssCode: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        revision?: number,
    ): Promise<string> {
        return this.texts.treatCSSCode(this.account(siteId), fileUrl, cssCode, component, componentId, revision);
    }

    /** The addresses of the files that an HTML text shows or links to. */
    extractDownloadableFilesFromHtml(html: string): string[] {
        return this.texts.extractDownloadableFilesFromHtml(html);
    }

    /** The same as file records. */
    extractDownloadableFilesFromHtmlAsFakeFileObjects(html: string): { fileurl: string }[] {
        return this.extractDownloadableFilesFromHtml(html).map((fileurl) => ({ fileurl }));
    }

    private complete(request: FileRequest): CoreFilepoolRequest {
        return { ...request, siteId: this.account(request.siteId) };
    }

    private account(siteId: SiteId): string {
        return siteId || this.sites.getCurrentSiteId();
    }
}

export class CoreFilepool extends makeSingleton(CoreFilepoolProvider) {}
