import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreTurns } from '@classes/turns';
import { DeviceFileError } from '@device/files';
import { CoreFileProvider } from '@providers/file';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSitesProvider } from '@providers/sites';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreWSError, CoreWSProvider } from '@providers/ws';
import { CoreWSExternalFile } from '@providers/ws/records';
import { AsyncVariable } from '@singletons/async-context';
import { readSiteAddress } from '@singletons/site-address';

import { CoreFilepoolDeletions } from './deletions';
import { CoreFilepoolFilms } from './films';
import { isSameLink, withoutKeys } from './identity';
import {
    CoreFilepoolComponentLink,
    CoreFilepoolDownloadOptions,
    CoreFilepoolFileEntry,
    CoreFilepoolLinksRecord,
    CoreFilepoolProgressListener,
} from './records';
import { CoreFilepoolStore } from './store';

/** A file that somebody wants in an account's pool. */
export interface CoreFilepoolDownloadRequest {
    siteId: string;
    fileId: string;
    /** Where it is fetched from, with the account's key. */
    url: string;
    options: CoreFilepoolDownloadOptions;
    links: CoreFilepoolComponentLink[];
    /** Where it is wanted; anywhere in the pool by default. */
    path?: string;
    onProgress?: CoreFilepoolProgressListener;
    /** Ends what nobody has asked for. Whoever asks for the same file then goes on where it has ended. */
    signal?: AbortSignal;
    /** Starts the transfer when it may begin. Without it somebody waits for the file, so it begins at once. */
    schedule?<T>(transfer: () => Promise<T>): Promise<T>;
}

/** Hears how much has come of the files that the running work waits for, whoever else has asked for them. */
export const arrivals = new AsyncVariable<CoreFilepoolProgressListener>();

interface RunningDownload {
    url: Promise<string>;
    listeners: Set<CoreFilepoolProgressListener>;
    /** Who has asked for it first. Those that joined begin it anew if these have it deleted. */
    links: CoreFilepoolComponentLink[];
    /** Begins the transfer although its turn has not come. */
    hurry(): void;
    end: AbortController;
}

/** Brings files into the pool, and takes them out again. What happens to one file happens one after another. */
@Service()
export class CoreFilepoolDownloads {
    private readonly store = inject(CoreFilepoolStore);
    private readonly deletions = inject(CoreFilepoolDeletions);
    private readonly films = inject(CoreFilepoolFilms);
    private readonly sites = inject(CoreSitesProvider);
    private readonly silence = inject(CoreSiteSilence);
    private readonly files = inject(CoreFileProvider);
    private readonly ws = inject(CoreWSProvider);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly urls = inject(CoreUrlUtilsProvider);

    private readonly turns = new CoreTurns();
    /** By account, then by file and place. */
    private readonly filePromises = new Map<string, Map<string, RunningDownload>>();

    /** The address to fetch a file from, and what is known of the file that is really meant. */
    async fixPluginfileURL(siteId: string, fileUrl: string, timemodified = 0): Promise<CoreWSExternalFile & { fileurl: string }> {
        const file = await this.findFile(siteId, fileUrl, timemodified);

        return { ...file, fileurl: await this.getUrlToFetch(siteId, file.fileurl) };
    }

    /** The same without a word to the site about keys, for which nobody should wait who has the file already. */
    async findFile(siteId: string, fileUrl: string, timemodified = 0): Promise<CoreWSExternalFile & { fileurl: string }> {
        const file = await this.pluginFiles.getDownloadableFile({ fileurl: fileUrl, timemodified }, siteId);
        const site = await this.sites.getSite(siteId);
        const fileurl = site.fixPluginfileURL(file.fileurl ?? fileUrl);
        if (!/^(?:https?:)?\/\//i.test(fileurl)) {
            // The browser would take it for a part of the app.
            throw undefined;
        }
        // Old texts have formulas and the like at "http://", from where a page on https gets nothing.
        const address = readSiteAddress(fileurl, site.getURL());
        const isOld = address?.kind === 'page' && !fileurl.startsWith(address.siteUrl);

        return { ...file, fileurl: isOld ? address.url : fileurl };
    }

    async getUrlToFetch(siteId: string, url: string): Promise<string> {
        return (await this.sites.getSite(siteId)).checkAndFixPluginfileURL(url);
    }

    /** The address as it is stored: keys change, and should not lie about. */
    async getUrlToKeep(siteId: string, url: string): Promise<string> {
        const isOwn = (await this.sites.getSite(siteId)).containsUrl(url);

        // Other pages of the site may want a token of their own, which nobody could give back.
        return isOwn && this.urls.isDownloadableUrl(url) ? withoutKeys(url) : url;
    }

    isRunning(siteId: string, fileId: string, path?: string): boolean {
        return !!this.filePromises.get(siteId)?.has(this.getFileDownloadId(fileId, path));
    }

    /** Begins what is to come of a file, although its turn has not come. */
    hurry(siteId: string, fileId: string): void {
        this.filePromises.get(siteId)?.forEach((download, id) => id.startsWith(`${fileId}/`) && download.hurry());
    }

    /**
     * Ends what comes for a component that is deleted, or for all in the account, and completes when nothing of it is on its way. What others
     * want too comes for them.
     */
    async end(siteId: string, owner?: CoreFilepoolComponentLink): Promise<void> {
        const ended = [...(this.filePromises.get(siteId)?.values() ?? [])].filter((download) => {
            const { links } = download;
            const others = owner ? links.filter((link) => !isSameLink(link, owner)) : [];
            if (owner && others.length === links.length) {
                return false;
            }
            if (others.length) {
                links.splice(0, links.length, ...others);

                return false;
            }
            download.end.abort(new CoreCanceledError());
            download.hurry();

            return true;
        });
        await Promise.allSettled(ended.map(({ url }) => url));
    }

    /** Downloads a file, or joins a download of it to the same place, and completes with its local address. */
    downloadForPoolByUrl(request: CoreFilepoolDownloadRequest): Promise<string> {
        const { siteId, fileId, path, onProgress, signal } = request;
        if (signal) {
            return this.inTurn(siteId, fileId, () => this.download(request, undefined, onProgress));
        }
        const running = this.filePromises.get(siteId) ?? new Map<string, RunningDownload>();
        this.filePromises.set(siteId, running);

        const downloadId = this.getFileDownloadId(fileId, path);
        let download = running.get(downloadId);
        const isJoined = !!download;
        if (!download) {
            const listeners = new Set<CoreFilepoolProgressListener>();
            const hurried = Promise.withResolvers<void>();
            const links = [...request.links];
            const end = new AbortController();
            const url = this.inTurn(siteId, fileId, () =>
                this.download({ ...request, links, signal: end.signal }, hurried.promise, (progress) =>
                    listeners.forEach((listener) => listener(progress)),
                ),
            )
                .catch((error) => {
                    end.signal.throwIfAborted();
                    throw error;
                })
                .finally(() => running.delete(downloadId));
            download = { url, listeners, links, hurry: hurried.resolve, end };
            running.set(downloadId, download);
            this.films.giveWayTo(url);
        } else if (!request.schedule) {
            download.hurry();
        }
        [onProgress, arrivals.get()].forEach((listener) => listener && download.listeners.add(listener));

        return isJoined ? this.join(request, download) : download.url;
    }

    private async join(request: CoreFilepoolDownloadRequest, { url, end }: RunningDownload): Promise<string> {
        const { siteId, fileId, links, schedule } = request;
        try {
            await url;
        } catch (error) {
            // The queue does so by itself.
            if (end.signal.aborted && !schedule) {
                links.forEach((link) => this.deletions.check(siteId, link));

                return this.downloadForPoolByUrl(request);
            }
            throw error;
        }
        await this.store.addFileLinks(siteId, fileId, links);

        return url;
    }

    /** Deletes a file wherever it is, and completes with what was known of it. */
    remove(siteId: string, fileId: string): Promise<CoreFilepoolFileEntry | undefined> {
        return this.inTurn(siteId, fileId, async () => {
            const entry = await this.store.findFile(siteId, fileId);
            if (this.files.isAvailable()) {
                const paths = entry ? this.store.getPaths(entry) : [this.store.buildFilePath(siteId, fileId)];
                // First the files: should that fail, it can be tried again.
                await Promise.all(paths.map((path) => this.removeFromDisk(path)));
            }
            await this.store.forgetFile(siteId, fileId);

            return entry;
        });
    }

    /** Takes a user from a file that has others, and gives whether it has. */
    release(siteId: string, link: CoreFilepoolLinksRecord): Promise<boolean> {
        return this.inTurn(siteId, link.fileId, async () => {
            const isShared = (await this.store.getFileLinks(siteId, link.fileId)).length > 1;
            if (isShared) {
                await this.store.removeFileLink(siteId, link);
            }

            return isShared;
        });
    }

    private inTurn<T>(siteId: string, fileId: string, work: () => Promise<T>): Promise<T> {
        return this.turns.run(`${siteId}/${fileId}`, work);
    }

    private getFileDownloadId(fileId: string, path = ''): string {
        return `${fileId}/${path}`;
    }

    private async download(
        { siteId, fileId, url, options, links, path: wantedPath, schedule, signal }: CoreFilepoolDownloadRequest,
        hurried = Promise.resolve(),
        onProgress: CoreFilepoolProgressListener = () => undefined,
    ): Promise<string> {
        const site = await this.sites.getSite(siteId);
        if (!site.canDownloadFiles()) {
            throw CoreWSError.refused(this.translate.instant('core.cannotdownloadfiles'));
        }

        const known = await this.store.findFile(siteId, fileId);
        const ownPath = wantedPath ?? (known && this.isInOwnPlace(siteId, known) ? known.path : undefined);
        const path = ownPath ?? this.getPoolPath(siteId, fileId, url, known);
        let running: ReturnType<CoreWSProvider['downloadFile']> | undefined;
        const isOwn = site.containsUrl(url);
        const noteProgress: CoreFilepoolProgressListener = (progress) => {
            if (isOwn) {
                this.silence.noteFilePiece(site.getURL());
            }
            onProgress(progress);
        };
        const addExtension = !ownPath && !this.hasUnknownEnding(url);
        const transfer = () => (running ??= this.ws.downloadFile(url, path, addExtension, noteProgress, signal));
        const file = await (schedule ? Promise.race([schedule(transfer), hurried.then(transfer)]) : transfer());

        try {
            await this.pluginFiles.treatDownloadedFile(url, file, siteId, onProgress);
            const copies = known ? this.store.getPaths(known).filter((other) => other !== file.path) : [];
            // Whoever uses the file elsewhere must not be left with an old one.
            await Promise.all(copies.map((copy) => this.files.copyFile(file.path, copy)));
            const data = {
                url: await this.getUrlToKeep(siteId, url),
                revision: options.revision || known?.revision,
                timemodified: options.timemodified || known?.timemodified,
                stale: 0,
                downloadTime: Date.now(),
                isexternalfile: options.isexternalfile ? 1 : 0,
                repositorytype: options.repositorytype,
                path: file.path,
                extension: file.extension,
                copies: copies.length ? JSON.stringify(copies) : undefined,
                size: (await this.files.getSize(file)) * (copies.length + 1),
            };
            await this.store.addFileToPool(siteId, fileId, data, links);
        } catch (error) {
            if (!known) {
                await this.removeFromDisk(file.path).catch(() => undefined);
            }
            throw error;
        }

        return file.toURL();
    }

    private isInOwnPlace(siteId: string, { fileId, path, extension }: CoreFilepoolFileEntry): boolean {
        return path !== this.store.buildFilePath(siteId, fileId, extension);
    }

    private getPoolPath(siteId: string, fileId: string, url: string, known?: CoreFilepoolFileEntry): string {
        return this.store.buildFilePath(siteId, fileId, this.mimetypes.guessExtensionFromUrl(url) ?? known?.extension);
    }

    /** Whether a program knows a file by its ending, though the app does not: "game.sb3" is no "game.sb3.zip". */
    private hasUnknownEnding(url: string): boolean {
        const name = this.urls.isDownloadableUrl(url) ? this.urls.getLastFileWithoutParams(url) : '';

        return /[^.]\.[a-z][a-z0-9]{0,7}$/i.test(name) && !this.mimetypes.guessExtensionFromUrl(name);
    }

    private async removeFromDisk(path: string): Promise<void> {
        try {
            await this.files.removeFile(path);
        } catch (error) {
            if (!(error instanceof DeviceFileError && error.code === DeviceFileError.NOT_FOUND)) {
                throw error;
            }
        }
    }
}
