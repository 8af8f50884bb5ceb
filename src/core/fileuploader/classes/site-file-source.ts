import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { DeviceFileTransferError } from '@device/file-transfer';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError, CoreWSExternalFile, CoreWSProvider } from '@providers/ws';

/** A file of the site on the device, ready to be sent again. */
interface FetchedFile {
    uri: string;
    /** Removes what was only fetched to be sent. */
    dismiss?(): Promise<void>;
}

/** Answers that another try may change, although they blame the request. */
const PASSING_STATUSES = [401, 407, 408, 425, 429];

/** Fetches files that the site has, as they were handed in: a draft area must hold them too, or they would be gone. */
export class SiteFileSource {
    private readonly files = inject(CoreFileProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly ws = inject(CoreWSProvider);

    async fetch(
        file: CoreWSExternalFile,
        component: string | undefined,
        componentId: CoreFilepoolComponentId | undefined,
        siteId: string,
    ): Promise<FetchedFile> {
        const url = file.url || file.fileurl || '';
        try {
            // The pool holds what is played in place of some files.
            return this.pluginFiles.getHandlerForFile({ ...file, fileurl: url })?.getDownloadableFile
                ? await this.fetchOriginal(url, siteId)
                : await this.fetchStored(url, file, component, componentId, siteId);
        } catch (error) {
            throw await this.judge(error, file, siteId);
        }
    }

    /** Its copy in the pool stays: other screens show it without a network. */
    private async fetchStored(
        url: string,
        file: CoreWSExternalFile,
        component: string | undefined,
        componentId: CoreFilepoolComponentId | undefined,
        siteId: string,
    ): Promise<FetchedFile> {
        const { filesize, isexternalfile, timemodified } = file;
        const download = () => this.filepool.download({ siteId, url, component, componentId, timemodified, options: file });
        const refresh = async () => {
            await this.filepool.invalidateFileByUrl(siteId, url);

            return download();
        };
        const isWhole = async (uri: string) =>
            !filesize || !!isexternalfile || (await this.files.getExternalFileSize(uri)) === filesize;

        // Without a time nobody can tell whether the copy is the newest, and two versions may be of one second.
        let uri = timemodified ? await download() : await refresh();
        if (!(await isWhole(uri))) {
            uri = await refresh();
            if (!(await isWhole(uri))) {
                throw this.createGone(file);
            }
        }

        return { uri };
    }

    private async fetchOriginal(url: string, siteId: string): Promise<FetchedFile> {
        const site = await this.sites.getSite(siteId);
        if (!site.canDownloadFiles()) {
            throw undefined;
        }
        const path = `${CoreFileProvider.TMPFOLDER}/${crypto.randomUUID()}`;
        const entry = await this.ws.downloadFile(await site.checkAndFixPluginfileURL(url), path);

        return { uri: entry.toURL(), dismiss: () => entry.remove().catch(() => undefined) };
    }

    /** Work whose files the site does not give would wait for them for ever. */
    private async judge(error: unknown, file: CoreWSExternalFile, siteId: string): Promise<unknown> {
        if (!(await this.sites.getSite(siteId)).canDownloadFiles()) {
            return CoreWSError.refused(this.translate.instant('core.cannotdownloadfiles'));
        }
        const { body, http_status: status = 0, message } = (error ?? {}) as Partial<DeviceFileTransferError>;
        if ([404, 410].includes(status)) {
            return this.createGone(file);
        }
        const errorcode = (body as { errorcode?: string } | undefined)?.errorcode;
        const isBlamed = status >= 400 && !PASSING_STATUSES.includes(status);
        const isFinal = status < 500 && (!!errorcode || isBlamed);

        return isFinal && this.utils.isWebServiceError({ errorcode: errorcode ?? '' })
            ? CoreWSError.refused(`${file.filename}: ${message}`)
            : error;
    }

    private createGone({ filename }: CoreWSExternalFile): CoreWSError {
        return CoreWSError.refused(this.translate.instant('core.fileuploader.errorfilegone', { $a: filename }));
    }
}
