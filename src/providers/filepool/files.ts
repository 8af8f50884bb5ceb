import { inject, Service } from '@angular/core';

import { CoreQueueRunner } from '@classes/queue-runner';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { FileEntry } from '@device/files';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreLoggerProvider } from '@providers/logger';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSProvider } from '@providers/ws';
import { sum } from '@singletons/array';
import { leaveContext } from '@singletons/async-context';

import { CoreFilepoolDeletions } from './deletions';
import { CoreFilepoolDownloads } from './downloads';
import { CoreFilepoolFilms } from './films';
import { CoreFilepoolIdentity, fixComponentId } from './identity';
import { CoreFilepoolNotices } from './notices';
import {
    CoreFilepoolComponentId,
    CoreFilepoolComponentLink,
    CoreFilepoolCopy,
    CoreFilepoolFileEntry,
    CoreFilepoolFileEventName,
    CoreFilepoolListedFile,
    CoreFilepoolQueueRule,
    CoreFilepoolRequest,
    CoreFilepoolSharedFile,
} from './records';
import { CoreFilepoolQueue } from './queue';
import { CoreFilepoolStore } from './store';
import { CoreFilepoolUnasked } from './unasked';

/** A file that the site hands out under an address. */
interface FoundFile {
    url: string;
    fileId: string;
    revision: number;
    timemodified: number;
}

/** For how long nobody asks whether a file has changed that tells no time of its own, in milliseconds. */
const RENEWAL_TIME = 6 * 3600 * 1000;

/** Finds, fetches and removes the files of an account by their addresses. */
@Service()
export class CoreFilepoolFiles {
    private readonly store = inject(CoreFilepoolStore);
    private readonly identity = inject(CoreFilepoolIdentity);
    private readonly deletions = inject(CoreFilepoolDeletions);
    private readonly downloads = inject(CoreFilepoolDownloads);
    private readonly queue = inject(CoreFilepoolQueue);
    private readonly notices = inject(CoreFilepoolNotices);
    private readonly unasked = inject(CoreFilepoolUnasked);
    private readonly films = inject(CoreFilepoolFilms);
    private readonly readings = inject(CoreSharedReadings);
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly ws = inject(CoreWSProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFilepoolProvider');

    /** Sizes of remote files in bytes. */
    private readonly sizeCache = new Map<string, number>();
    /** What the site is asked of files before they are fetched. A text may hold thousands of images. */
    private readonly checks = new CoreQueueRunner(4);

    // ---- To show or open.

    /** The address to use now: the stored copy, or else the one online while the file is queued for download. */
    getUrl(request: CoreFilepoolRequest, rule: CoreFilepoolQueueRule = {}): Promise<string> {
        return this.getFileUrl(request, rule, 'url');
    }

    /** As `getUrl`, for the source of an element of a page. */
    getSrc(request: CoreFilepoolRequest, rule: CoreFilepoolQueueRule = {}): Promise<string> {
        return this.getFileUrl(request, rule, 'src');
    }

    private async getFileUrl(request: CoreFilepoolRequest, rule: CoreFilepoolQueueRule, mode: 'url' | 'src'): Promise<string> {
        const { siteId } = request;
        const file = await this.find(request);
        const queue = () => this.addToQueueIfNeeded(request, file, rule).catch(() => undefined);

        const stored = await this.store.findFile(siteId, file.fileId);
        const isOnline = this.app.isOnline();
        // A silent site would leave a gap in place of the copy.
        const canAsk = isOnline && !(await this.sites.getSite(siteId)).isSilent();
        if (stored && canAsk && stored.downloadTime < this.identity.getEditTime(request.url)) {
            stored.stale = 1;
            await this.store.invalidateFile(siteId, file.fileId);
        }
        if (!stored || (canAsk && this.store.isFileOutdated(stored, file.revision, file.timemodified))) {
            file.url = await this.downloads.getUrlToFetch(siteId, file.url);
            void queue();

            return file.url;
        }

        try {
            const url = await this.getInternalUrl(stored, mode === 'src');
            if (canAsk && this.isRenewalDue(stored.downloadTime)) {
                void this.hasChanged(siteId, file).then((hasChanged) => (hasChanged ? queue() : undefined));
            }

            // A browser draws what it had under the same address before, although the file is another one now.
            return mode === 'src' ? `${this.files.convertFileSrc(url)}?${stored.downloadTime}` : url;
        } catch (error) {
            this.logger.debug(`File ${file.fileId} is not on the disk any more`, error);
            // Its removal must be over before a new copy arrives.
            void this.removeFileById(siteId, file.fileId)
                .catch(() => undefined)
                .then(queue);
            if (!isOnline) {
                throw undefined;
            }

            return this.downloads.getUrlToFetch(siteId, file.url);
        }
    }

    /** Whether the site would let people know that a file has changed: by a time, or by another address. */
    private tellsChanges({ revision, timemodified }: CoreFilepoolFileEntry, file: FoundFile): boolean {
        return !!(revision || timemodified || file.revision || file.timemodified) || this.identity.hasVersion(file.url);
    }

    /**
     * Whether the site has something newer in place of a copy that cannot be seen to be old. It counts as old from then on.
     *
     * @param isAskedFor Whether somebody wants to know it now. If not, the site is asked once in some hours.
     */
    async hasChangedByUrl(siteId: string, url: string, isAskedFor = true): Promise<boolean> {
        const file = await this.find({ siteId, url });
        const { downloadTime = 0 } = (!isAskedFor && (await this.store.findFile(siteId, file.fileId))) || {};

        return this.isRenewalDue(downloadTime) && this.hasChanged(siteId, file);
    }

    private isRenewalDue(downloadTime: number): boolean {
        return Date.now() - downloadTime > RENEWAL_TIME;
    }

    /** Asks only for the headers of the file: most are as they were. Never fails. */
    private async hasChanged(siteId: string, file: FoundFile): Promise<boolean> {
        try {
            const stored = await this.store.findFile(siteId, file.fileId);
            if (!stored || this.tellsChanges(stored, file)) {
                return false;
            }
            file.url = await this.downloads.getUrlToFetch(siteId, file.url);
            const { headers } = await this.checks.run(`headers ${file.url}`, () => this.ws.performHead(file.url));
            const changed = Date.parse(headers.get('Last-Modified') ?? '') || Date.now();
            const size = Number(headers.get('Content-Length'));
            const isSameSize = !size || !stored.size || size * this.store.getPaths(stored).length === stored.size;
            if (isSameSize && changed <= stored.downloadTime) {
                await this.store.confirmFile(siteId, file.fileId);

                return false;
            }
            this.sizeCache.set(file.url, size);
            await this.store.invalidateFile(siteId, file.fileId);

            return true;
        } catch {
            return false;
        }
    }

    /**
     * The local address of a file, which is downloaded unless the pool holds it as it is wanted. Fails where a rule forbids that.
     *
     * @param options.ignoreStale Whether an outdated copy will do.
     * @param options.signal Ends it, if nobody has asked for the file.
     */
    async download(
        request: CoreFilepoolRequest,
        {
            ignoreStale = false,
            rule = { checkSize: false },
            signal,
        }: { ignoreStale?: boolean; rule?: CoreFilepoolQueueRule; signal?: AbortSignal } = {},
    ): Promise<string> {
        this.checkFiles();
        const { siteId, path, onProgress, options } = request;
        const file = await this.find(request);
        const { fileId, revision, timemodified } = file;
        const links = this.store.createComponentLinks(request.component, request.componentId);

        let url = await this.getStoredUrl(siteId, file, path, ignoreStale);
        const isDownloaded = !url;
        if (isDownloaded) {
            file.url = await this.downloads.getUrlToFetch(siteId, file.url);
        }
        if (isDownloaded && !(await this.isAllowed(request, file, rule))) {
            throw new Error('Too large to be downloaded unasked');
        }
        try {
            if (!url) {
                links.forEach((link) => this.deletions.check(siteId, link));
                this.notices.notifyFileDownloading(siteId, fileId, links);
                url = await this.downloads.downloadForPoolByUrl({
                    siteId,
                    fileId,
                    url: file.url,
                    options: { ...options, revision, timemodified },
                    links,
                    path,
                    onProgress,
                    signal,
                });
            }
        } catch (error) {
            this.notices.notifyFileDownloadError(siteId, fileId, links);
            throw error;
        }

        if (isDownloaded) {
            this.notices.notifyFileDownloaded(siteId, fileId, links);
        } else {
            await this.store.addFileLinks(siteId, fileId, links).catch(() => undefined);
        }

        return url;
    }

    async getInternalUrlById(siteId: string, fileId: string): Promise<string> {
        return this.getInternalUrl(await this.store.hasFileInPool(siteId, fileId));
    }

    /** The local address of the stored copy. Fails when there is none. */
    async getInternalUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
        this.checkFiles();

        return this.getInternalUrlById(siteId, await this.getFileId(siteId, fileUrl));
    }

    /**
     * What can be shown of a file now: its stored copy if that is current, the site's, or its older copy if that one does not come. Fails
     * if there is none.
     */
    async obtain(request: CoreFilepoolRequest): Promise<CoreFilepoolCopy> {
        const site = await this.sites.getSite(request.siteId);
        const find = () => this.findCopy(request).catch(() => undefined);
        const copy = site.containsUrl(request.url) ? await find() : undefined;
        const download = this.download(request);
        try {
            if (copy && (await site.outlasts(download)) && site.isSilent()) {
                // The download goes on for the next time.
                return copy;
            }

            return { url: await download, storedAt: Date.now(), isOld: false };
        } catch (error) {
            const older = await find();
            if (!older) {
                throw error;
            }

            return older;
        }
    }

    /** The stored copy of this very file, however old. */
    async findCopy(request: CoreFilepoolRequest): Promise<CoreFilepoolCopy | undefined> {
        const { fileId, revision, timemodified } = await this.find(request);
        const stored = await this.store.findFile(request.siteId, fileId);
        const url = stored && (await this.getInternalUrl(stored).catch(() => undefined));

        // A mere suspicion is nothing to tell.
        return url
            ? {
                  url,
                  storedAt: stored.downloadTime,
                  isOld: this.store.isFileOutdated({ ...stored, stale: 0 }, revision, timemodified),
              }
            : undefined;
    }

    /** The path that the file has, or would get, in the pool. */
    async getFilePathByUrl(siteId: string, fileUrl: string): Promise<string> {
        return this.store.getFilePath(siteId, await this.getFileId(siteId, fileUrl));
    }

    /** The local address of the pool's folder that has the id of this file, such as one that it was unpacked into. */
    async getDirectoryUrlByUrl(siteId: string, fileUrl: string): Promise<string> {
        this.checkFiles();
        const folder = await this.files.getDir(this.store.buildFilePath(siteId, await this.getFileId(siteId, fileUrl)));

        return folder.toURL();
    }

    /** The path of the folder that keeps together what belongs to an address. It need not exist. */
    async getPackageDirPathByUrl(siteId: string, url: string): Promise<string> {
        const { fileurl } = await this.downloads.findFile(siteId, url);

        return `${this.store.getFilepoolFolderPath(siteId)}/${this.identity.getPackageDirNameByUrl(await this.getFirstUrl(siteId, fileurl))}`;
    }

    /** The local address of that folder. Fails when it does not exist. */
    async getPackageDirUrlByUrl(siteId: string, url: string): Promise<string> {
        this.checkFiles();

        return (await this.files.getDir(await this.getPackageDirPathByUrl(siteId, url))).toURL();
    }

    // ---- What is known.

    /** Never fails: what can't be had is `NOT_DOWNLOADABLE`. */
    async getFileStateByUrl(request: CoreFilepoolRequest): Promise<CorePackageStatus> {
        const { siteId, path } = request;
        let file: FoundFile;
        try {
            file = await this.find(request);
        } catch {
            return CoreConstants.NOT_DOWNLOADABLE;
        }

        const { fileId, revision, timemodified } = file;
        if ((await this.queue.hasFileInQueue(siteId, fileId)) || this.downloads.isRunning(siteId, fileId, path)) {
            return CoreConstants.DOWNLOADING;
        }
        const stored = await this.store.findFile(siteId, fileId);
        if (!stored) {
            return CoreConstants.NOT_DOWNLOADED;
        }

        return this.store.isFileOutdated(stored, revision, timemodified) ? CoreConstants.OUTDATED : CoreConstants.DOWNLOADED;
    }

    /** Completes when the file waits in the queue, and fails when it does not. */
    async isFileDownloadingByUrl(siteId: string, fileUrl: string): Promise<void> {
        if (!(await this.queue.hasFileInQueue(siteId, await this.getFileId(siteId, fileUrl)))) {
            throw undefined;
        }
    }

    /** The event that is fired about this file, with `CoreFilepoolFileEventData`. Fails when it is not downloadable. */
    async getFileEventNameByUrl(siteId: string, fileUrl: string): Promise<CoreFilepoolFileEventName> {
        return this.notices.getFileEventName(siteId, await this.getFileId(siteId, fileUrl));
    }

    /** Whether a file of so many bytes may be downloaded without asking. */
    shouldDownload(size: number): boolean {
        return this.unasked.shouldDownload(size);
    }

    /**
     * Completes when the file must be downloaded before it is opened, and fails when it can be opened online meanwhile: sound and film
     * start while they arrive, and for anything else a viewer waits until it has all of it.
     */
    async shouldDownloadBeforeOpen(url: string, size: number): Promise<void> {
        const isSmall = size > 0 && size <= CoreConstants.DOWNLOAD_THRESHOLD;
        if (!isSmall) {
            const mimetype = await this.utils.getMimeTypeFromUrl(url).catch(() => '');
            if (/^(?:audio|video)\//.test(mimetype)) {
                throw undefined;
            }
        }
    }

    // ---- The queue.

    /** Queues a file, and completes when the pool holds it as it is wanted. */
    async addToQueueByUrl(request: CoreFilepoolRequest, priority = 0, alreadyFixed = false): Promise<void> {
        await this.addToQueue(
            request,
            alreadyFixed ? await this.identify(request, request.url) : await this.find(request),
            priority,
        );
    }

    /** The same for a file whose id and address are known. */
    async addToQueue(request: CoreFilepoolRequest, file: FoundFile, priority = 0, isUnasked = false): Promise<void> {
        // Nothing would ever come of it.
        this.checkFiles();
        const { siteId, component, componentId, options = {}, path, onProgress } = request;
        const entry = {
            siteId,
            fileId: file.fileId,
            url: await this.downloads.getUrlToKeep(siteId, file.url),
            priority,
            revision: file.revision,
            timemodified: file.timemodified,
            isexternalfile: !!options.isexternalfile,
            repositorytype: options.repositorytype,
            paths: path ? [path] : [],
            links: this.store.createComponentLinks(component, componentId),
            added: Date.now(),
            isUnasked,
        };

        const isThere = !(await this.queue.hasFileInQueue(siteId, file.fileId)) && (await this.queue.isStored(entry, path));
        entry.links.forEach((link) => this.deletions.check(siteId, link));
        if (isThere) {
            await this.store.addFileLinks(siteId, file.fileId, entry.links);
        } else {
            await this.queue.add(entry, onProgress);
        }
    }

    private async addToQueueIfNeeded(request: CoreFilepoolRequest, file: FoundFile, rule: CoreFilepoolQueueRule): Promise<void> {
        if (await this.isAllowed(request, file, rule)) {
            await this.addToQueue(request, file, 0, true);
        }
    }

    private async isAllowed(
        owner: CoreFilepoolRequest,
        { fileId, url }: FoundFile,
        { checkSize, downloadUnknown = false, isUnseen }: CoreFilepoolQueueRule,
    ): Promise<boolean> {
        if (isUnseen) {
            return false;
        }
        if (checkSize === false) {
            return true;
        }
        let size = this.sizeCache.get(url) ?? 0;
        if (!size) {
            if (!this.app.isOnline()) {
                return false;
            }
            size = await this.checks.run(url, () => this.ws.getRemoteFileSize(url));
        }
        if (size <= 0) {
            return downloadUnknown && this.app.isWifi();
        }
        this.sizeCache.set(url, size);

        return this.unasked.accepts({ fileId, url, size, owner, isShown: downloadUnknown });
    }

    /** Has a film or sound come when nothing plays and nobody wants anything else. */
    downloadLater(request: CoreFilepoolRequest): void {
        this.films.add(`${request.siteId}/${request.url}`, (signal, onProgress) =>
            leaveContext(() => this.download({ ...request, onProgress }, { signal })),
        );
    }

    /**
     * Which files of an activity come because somebody opens it, the small ones first. What is here already belongs to them.
     *
     * @param isShown Whether they are shown together.
     */
    async chooseUnasked(
        owner: Pick<CoreFilepoolRequest, 'siteId' | 'component' | 'componentId'>,
        files: readonly CoreFilepoolListedFile[],
        isShown = false,
    ): Promise<Set<CoreFilepoolListedFile>> {
        const offers = files.map(async (file) => {
            // Only films and sounds from elsewhere come without a size.
            const { timemodified, filesize: size = Infinity } = file;
            const url = (file.url || file.fileurl) ?? '';
            const request = { ...owner, url, timemodified };
            const isStored = (await this.getFileStateByUrl(request)) === CoreConstants.DOWNLOADED;

            return { file, url, size, isStored };
        });
        const sorted = (await Promise.all(offers)).sort((one, other) => one.size - other.size);
        const accepted = sorted.filter(
            ({ url, size, isStored }) =>
                isStored ||
                this.unasked.accepts({ fileId: this.identity.getFileIdByUrl(url), url, size, owner, isShown, isOpened: true }),
        );
        const films = accepted.filter(({ url, size, isStored }) => !isStored && this.unasked.isLongPlayed(url, size));
        for (const { file, url } of films) {
            this.downloadLater({ ...owner, url, timemodified: file.timemodified, options: file });
        }

        return new Set(accepted.filter((offer) => !films.includes(offer)).map(({ file }) => file));
    }

    /**
     * Keeps the copies of files that have only got a new revision: many activities give one to all their files when any of them changes.
     * To be called when the site has told of an activity's files.
     */
    async keepUnchanged(siteId: string, files: readonly CoreFilepoolListedFile[] = []): Promise<void> {
        const unchanged = files.map(async ({ url, fileurl, filesize, timemodified }) => {
            const address = url || fileurl;
            if (!address || !filesize || !timemodified) {
                return [];
            }
            const file = await this.find({ siteId, url: address, timemodified });
            const stored = await this.store.findFile(siteId, file.fileId);

            return stored && this.store.isUnchanged(stored, { ...file, filesize }) ? [file] : [];
        });
        const found = (await Promise.all(unchanged)).flat();
        if (found.length) {
            await this.store.setRevisions(siteId, found);
        }
    }

    // ---- Getting rid of files.

    async invalidateFileByUrl(siteId: string, fileUrl: string): Promise<void> {
        await this.store.invalidateFile(siteId, await this.getFileId(siteId, fileUrl));
    }

    /**
     * Has the files of a component fetched again when they are needed next, and the site asked anew which files it gives in place of others.
     *
     * @param onlyUnknown Whether to leave out those that would show that they changed.
     */
    async invalidateFilesByComponent(
        siteId: string,
        component: string,
        componentId?: CoreFilepoolComponentId,
        onlyUnknown = true,
    ): Promise<void> {
        await Promise.all([
            this.store.invalidateFilesByComponent(siteId, component, componentId, onlyUnknown),
            this.pluginFiles.invalidate(siteId),
        ]);
    }

    async removeFileByUrl(siteId: string, fileUrl: string): Promise<void> {
        await this.removeFileById(siteId, await this.getFileId(siteId, fileUrl));
    }

    /** @param users Who has downloaded it, if that is known. */
    async removeFileById(siteId: string, fileId: string, users?: CoreFilepoolComponentLink[]): Promise<void> {
        const links = users ?? (await this.store.getFileLinks(siteId, fileId));
        const entry = await this.downloads.remove(siteId, fileId);
        this.notices.notifyFileDeleted(siteId, fileId, links);
        if (entry) {
            await this.pluginFiles.fileDeleted(entry.url, entry.path, siteId).catch(() => undefined);
        }
    }

    /** Has nothing more come of what is about to be deleted: a component, or all of an account. */
    async endDownloads(siteId: string, owner?: CoreFilepoolComponentLink): Promise<void> {
        this.deletions.note(siteId, owner);
        this.queue.forget(siteId, owner);
        await this.downloads.end(siteId, owner);
    }

    async removeFilesByComponent(siteId: string, component: string, componentId?: CoreFilepoolComponentId): Promise<void> {
        await this.endDownloads(siteId, { component, componentId: fixComponentId(componentId) });
        const links = await this.store.getComponentFiles(siteId, component, componentId);
        await this.utils.allPromises(
            links.map(async (link) => {
                // What others have downloaded too stays theirs.
                if (!(await this.downloads.release(siteId, link))) {
                    await this.removeFileById(siteId, link.fileId, [link]);
                }
            }),
        );
    }

    /** In bytes on the disk. */
    async getFilesSizeByComponent(siteId: string, component: string, componentId?: CoreFilepoolComponentId): Promise<number> {
        return sum((await this.store.getFilesByComponent(siteId, component, componentId)).map(({ size }) => size));
    }

    /** The files that more than one of these components use. */
    async getSharedFiles(siteId: string, owners: readonly CoreFilepoolComponentLink[]): Promise<CoreFilepoolSharedFile[]> {
        const getKey = ({ component, componentId }: CoreFilepoolComponentLink) => `${component}#${componentId}`;
        const indexes = new Map(owners.map((owner, index) => [getKey(owner), index]));
        const users = new Map<string, number[]>();
        const links = await this.readings.read(`links/${siteId}`, () => this.store.getSharedLinks(siteId));
        for (const link of links) {
            const index = indexes.get(getKey(link));
            if (index !== undefined) {
                users.set(link.fileId, [...(users.get(link.fileId) ?? []), index]);
            }
        }

        return Promise.all(
            [...users]
                .filter(([, { length }]) => length > 1)
                .map(async ([fileId, found]) => {
                    const entry = await this.store.findFile(siteId, fileId);

                    return { size: entry?.size ?? 0, owners: found };
                }),
        );
    }

    // ----

    private async find(request: CoreFilepoolRequest): Promise<FoundFile> {
        const file = await this.downloads.findFile(request.siteId, request.url, request.timemodified);

        return this.identify({ ...request, timemodified: file.timemodified || request.timemodified }, file.fileurl);
    }

    private async identify({ siteId, revision, timemodified = 0 }: CoreFilepoolRequest, url: string): Promise<FoundFile> {
        return {
            url,
            fileId: this.identity.getFileIdByUrl(await this.getFirstUrl(siteId, url)),
            revision: revision ?? this.identity.getRevisionFromUrl(url),
            timemodified,
        };
    }

    private async getFileId(siteId: string, fileUrl: string): Promise<string> {
        const { fileurl } = await this.downloads.findFile(siteId, fileUrl);

        return this.identity.getFileIdByUrl(await this.getFirstUrl(siteId, fileurl));
    }

    /** What was downloaded stays there when its site moves. */
    private async getFirstUrl(siteId: string, url: string): Promise<string> {
        return (await this.sites.getSite(siteId)).getFirstUrl(url);
    }

    /** The local address of a file, if it is where it is wanted, and new enough. */
    private async getStoredUrl(
        siteId: string,
        { fileId, revision, timemodified }: FoundFile,
        path: string | undefined,
        ignoreStale: boolean,
    ): Promise<string | undefined> {
        const stored = await this.store.findFile(siteId, fileId);
        const isOld = stored && this.store.isFileOutdated(stored, revision, timemodified);
        const isElsewhere = stored && path && !this.store.getPaths(stored).includes(path);
        if (!stored || isElsewhere || (isOld && !ignoreStale && this.app.isOnline())) {
            return undefined;
        }

        return (path ? this.files.getFile(path).then((entry) => entry.toURL()) : this.getInternalUrl(stored)).catch(
            () => undefined,
        );
    }

    /** Fails when the file is not on the disk. */
    private async getInternalUrl({ path }: CoreFilepoolFileEntry, isForPage = false): Promise<string> {
        this.checkFiles();
        const entry: FileEntry = await this.files.getFile(path);

        return this.app.isDesktop() && !isForPage ? entry.toInternalURL() : entry.toURL();
    }

    private checkFiles(): void {
        if (!this.files.isAvailable()) {
            throw undefined;
        }
    }
}
