import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreQueueRunner } from '@classes/queue-runner';
import { DeviceFileTransferError } from '@device/file-transfer';
import { CoreConstants } from '@singletons/constants';
import { DRAFTS, readSiteAddress } from '@singletons/site-address';
import { CoreAppProvider } from '@providers/app';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreFilepoolDeletions } from './deletions';
import { CoreFilepoolFiles } from './files';
import { CoreFilepoolFilms } from './films';
import { CoreFilepoolPackages } from './packages';
import {
    CoreFilepoolComponentId,
    CoreFilepoolListedFile,
    CoreFilepoolPackageProgressListener,
    CoreFilepoolRequest,
} from './records';
import { CoreFilepoolStore } from './store';

/** How many files of lists are on their way at once, besides those of the queue. */
const TRANSFERS_AT_ONCE = 3;

/** How many more there are of those that nobody waits for. Browsers have six connections to a site. */
const UNASKED_AT_ONCE = 2;

/** What a site draws, such as formulas. Its other pages may want a login that the app has not. */
const DRAWN = /^(?:filter|pix|theme)\//;

/** Files that belong together. */
export interface CoreFilepoolList {
    siteId: string;
    files: CoreFilepoolListedFile[];
    /** Whether they go through the queue. */
    prefetch: boolean;
    /** Whether people can do without all of them. */
    isDispensable?: boolean;
    /** Whether nobody waits for them. */
    isUnasked?: boolean;
    component?: string;
    componentId?: CoreFilepoolComponentId;
    /** A folder that gets the files under their own paths and names. */
    dirPath?: string;
}

export interface CoreFilepoolPackage extends CoreFilepoolList {
    component: string;
    extra?: string;
    onProgress?: CoreFilepoolPackageProgressListener;
    /**
     * Has to be done with the files, once they are there, before the package counts as downloaded. If it fails, or gives false, it does
     * not.
     */
    getReady?(): Promise<boolean>;
}

/** Downloads whole lists of files, and keeps the status of those that are packages. */
@Service()
export class CoreFilepoolLists {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly deletions = inject(CoreFilepoolDeletions);
    private readonly files = inject(CoreFilepoolFiles);
    private readonly films = inject(CoreFilepoolFilms);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly store = inject(CoreFilepoolStore);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    /** Browsers let the others wait, and who waits too long seems to have lost the connection. */
    private readonly transfers = new CoreQueueRunner(TRANSFERS_AT_ONCE);
    /** Nobody who waits for a file has to stand behind them. */
    private readonly unaskedTransfers = new CoreQueueRunner(UNASKED_AT_ONCE);
    /** By account and package. */
    private readonly packagesPromises = new Map<string, Promise<void>>();

    /** The download of a package that is running, if any. */
    getPackageDownloadPromise(
        siteId: string,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<void> | undefined {
        return this.packagesPromises.get(`${siteId}/${this.packages.getPackageId(component, componentId)}`);
    }

    /** Downloads the files of a package, and keeps its status. A second request joins the one that runs. */
    downloadOrPrefetchPackage(list: CoreFilepoolPackage): Promise<void> {
        const { siteId, component, componentId } = list;
        const running = this.getPackageDownloadPromise(siteId, component, componentId);
        if (running) {
            return running;
        }

        const key = `${siteId}/${this.packages.getPackageId(component, componentId)}`;
        const run = this.deletions
            .untilDeleted(siteId, list, () => this.downloadPackage(list))
            .finally(() => this.packagesPromises.delete(key));
        this.packagesPromises.set(key, run);

        return run;
    }

    /**
     * Downloads files, and completes when all were downloaded. Fails, once all have ended, when one of them did.
     *
     * @param ignoreStale Whether outdated copies will do.
     */
    async downloadOrPrefetchFiles(list: CoreFilepoolList, ignoreStale = false): Promise<void> {
        const canLackAll = list.prefetch || list.isDispensable;
        let withheld = 0;
        const getOne = (file: CoreFilepoolListedFile) =>
            this.getOne(list, file, ignoreStale).catch(async (error) => {
                // It must not keep everything around it from being there offline, but who waits for it alone wants to know.
                const isWithheld = await this.isWithheld(list.siteId, file, error);
                if (!isWithheld || (!canLackAll && ++withheld === list.files.length)) {
                    throw error;
                }
            });
        await this.utils.allPromises(list.files.map(getOne));
    }

    /**
     * Whether the site says that there is no such file, or not for this user. A reason counts whatever the status. One that speaks of the
     * key, or of trouble on the site, says nothing of the file.
     */
    isMissing(error: unknown): boolean {
        if (!(error instanceof DeviceFileTransferError)) {
            return false;
        }
        const { error: message, errorcode } = (error.body ?? {}) as { error?: string; errorcode?: string };

        return errorcode
            ? this.utils.isWebServiceError({ errorcode, message }) && !/token|key/.test(errorcode)
            : [404, 410].includes(error.http_status ?? 0);
    }

    /** The size of those files that are not stored yet, or no more as they are on the site. */
    async getDownloadSize(siteId: string, files: readonly CoreFilepoolListedFile[]): Promise<CoreFileSizeSum> {
        const states = await Promise.all(
            files.map(({ url, fileurl, timemodified }) =>
                this.files.getFileStateByUrl({ siteId, url: fileurl || url || '', timemodified }),
            ),
        );
        const isWanted = (state: string) => state !== CoreConstants.DOWNLOADED && state !== CoreConstants.NOT_DOWNLOADABLE;

        return this.pluginFiles.getFilesSize(
            files.filter((_, index) => isWanted(states[index])),
            siteId,
        );
    }

    /** Deletes all downloaded files of an account. */
    async deleteAllFiles(siteId: string): Promise<void> {
        this.films.forget();
        await this.files.endDownloads(siteId);
        // First the files: a full device cannot note anything before they are gone.
        await this.store.deleteFolder(siteId);
        await Promise.all([this.store.clearFilepool(siteId), this.packages.clearAllPackagesStatus(siteId)]);
    }

    private async downloadPackage(list: CoreFilepoolPackage): Promise<void> {
        const { siteId, files, component, componentId, extra, onProgress } = list;
        await this.packages.storePackageStatus(siteId, CoreConstants.DOWNLOADING, component, componentId);
        let loaded = 0;
        let withheld = 0;
        try {
            await Promise.all(
                files.map((file) => {
                    let fileLoaded = 0;

                    return this.getOne(list, file, false, (fileProgress) => {
                        if (fileProgress.loaded) {
                            loaded += fileProgress.loaded - fileLoaded;
                            fileLoaded = fileProgress.loaded;
                            onProgress?.({ packageDownload: true, loaded, fileProgress });
                        }
                    }).catch(async (error) => {
                        // A broken picture is no reason to warn of a text, but with nothing at all there is nothing to read.
                        if (!(await this.isWithheld(siteId, file, error)) || ++withheld === files.length) {
                            throw error;
                        }
                    });
                }),
            );
            if ((await list.getReady?.()) === false) {
                await this.packages.setPackagePreviousStatus(siteId, component, componentId);

                return;
            }
        } catch (error) {
            await this.packages.setPackagePreviousStatus(siteId, component, componentId);
            throw error;
        }
        await this.packages.storePackageStatus(siteId, CoreConstants.DOWNLOADED, component, componentId, extra);
    }

    private async getOne(
        { siteId, files, prefetch, isUnasked, component, componentId, dirPath }: CoreFilepoolList,
        file: CoreFilepoolListedFile,
        ignoreStale: boolean,
        onProgress?: CoreFilepoolRequest['onProgress'],
    ): Promise<void> {
        const url = file.url || file.fileurl;
        if (!url) {
            return;
        }
        const request: CoreFilepoolRequest = {
            siteId,
            url,
            component,
            componentId,
            timemodified: file.timemodified,
            options: { isexternalfile: file.isexternalfile, repositorytype: file.repositorytype },
            path: dirPath && this.getPath(dirPath, file, url),
        };
        if (prefetch) {
            await this.files.addToQueueByUrl(request).catch((error) => {
                // Nobody can see it online either: waiting for it would keep everything around it from ever being complete.
                if (!this.isMissing(error)) {
                    throw error;
                }
            });
        } else {
            const download = () => this.files.download({ ...request, onProgress }, { ignoreStale });
            if (files.length === 1 && !isUnasked) {
                // Somebody has opened it, and does not stand behind a package that was left while it came.
                await download();
            } else {
                const transfers = isUnasked ? this.unaskedTransfers : this.transfers;
                await transfers.run(`${siteId}/${url}`, download, { allowRepeated: true });
            }
        }
    }

    /**
     * Whether the app can get no copy of a file, however often it asks: there is none, or whoever has it keeps it for themselves. Browsers
     * don't tell that from a lost connection, so only what the site hands out or draws for everybody is asked for again.
     */
    private async isWithheld(siteId: string, file: CoreFilepoolListedFile, error: unknown): Promise<boolean> {
        if (this.isMissing(error) || this.utils.isWebServiceError(error)) {
            return true;
        }
        const fileurl = file.url || file.fileurl;
        const siteUrl = (await this.sites.getSite(siteId)).getURL();
        const isOffered = (url: string) => {
            const address = readSiteAddress(url, siteUrl);

            return (
                (address?.kind === 'file' && address.script !== DRAFTS) || (address?.kind === 'page' && DRAWN.test(address.path))
            );
        };
        if (fileurl && this.app.isOnline() && !isOffered(fileurl)) {
            return true;
        }

        return !(await this.pluginFiles.isFileDownloadable({ ...file, fileurl }, siteId)).downloadable;
    }

    /** Where a file of the list lies in the list's folder, and nowhere else, whatever the site calls it. */
    private getPath(dirPath: string, { filepath, filename }: CoreFilepoolListedFile, url: string): string {
        const name = filename || this.text.decodeURIComponent(this.urls.getLastFileWithoutParams(url));
        const path = this.text.concatenatePaths(filepath?.replace(/^\/+/, ''), name);
        if (!name || path.split('/').includes('..')) {
            throw this.translate.instant('core.errorinvalidresponse');
        }

        return this.text.concatenatePaths(dirPath, path);
    }
}
