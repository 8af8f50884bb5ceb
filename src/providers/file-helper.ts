import { Service } from '@angular/core';

import type { CorePackageStatus } from '@core/constants';
import { DeviceTransferProgress } from '@device/file-transfer';
import { DeviceEntry } from '@device/files';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreFilepoolComponentId } from './filepool/records';
import { CoreWSExternalFile } from './ws/records';

/** The progress of a download or, once before it, that the app finds out whether to download at all. */
export type CoreFileHelperProgress = Partial<DeviceTransferProgress> & { calculating?: boolean };

export type CoreFileHelperProgressListener = (progress: CoreFileHelperProgress) => void;

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/** Downloads files and opens them. */
@Service()
export class CoreFileHelperProvider {
    /**
     * Opens a file, which is downloaded before if it must be. Completes when something else has it on screen.
     *
     * @param state Its state in the pool, if the caller knows it.
     */
    downloadAndOpenFile(
        file: CoreWSExternalFile,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        state?: CorePackageStatus,
        onProgress?: CoreFileHelperProgressListener,
        siteId?: string,
    ): Promise<void> {
        return notBuilt(file, component, componentId, state, onProgress, siteId);
    }

    /** The address to open; nothing when the file must first arrive by the download that is under way. */
    downloadFileIfNeeded(
        file: CoreWSExternalFile,
        fileUrl: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        timemodified?: number,
        state?: CorePackageStatus,
        onProgress?: CoreFileHelperProgressListener,
        siteId?: string,
    ): Promise<string | undefined> {
        return notBuilt(file, fileUrl, component, componentId, timemodified, state, onProgress, siteId);
    }

    /** The local address of a file after downloading it, or of an earlier copy when that fails. */
    downloadFile(
        fileUrl: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        timemodified?: number,
        onProgress?: CoreFileHelperProgressListener,
        file?: CoreWSExternalFile,
        siteId?: string,
    ): Promise<string> {
        return notBuilt(fileUrl, component, componentId, timemodified, onProgress, file, siteId);
    }

    /** Whether there is a local copy. */
    isStateDownloaded(state: CorePackageStatus | string): boolean {
        return notBuilt(state);
    }

    getFileUrl(file: CoreWSExternalFile): string {
        return notBuilt(file);
    }

    /** 0 when it is not known. */
    getFileTimemodified(file: CoreWSExternalFile): number {
        return notBuilt(file);
    }

    /** Whether the site lets the app open files of this type. A record with no more than a name will do. */
    isOpenableInApp(file: { filename?: string; name?: string }): boolean {
        return notBuilt(file);
    }

    /** @param fileType An extension as the site's list has it, with its dot. */
    isFileTypeExcludedInApp(fileType: string): boolean {
        return notBuilt(fileType);
    }

    /** Fails with a cancelled error when the user declines. */
    showConfirmOpenUnsupportedFile(onlyDownload = false): Promise<void> {
        return notBuilt(onlyDownload);
    }

    /** Whether a file is a document of an online service, which only that service can show. */
    shouldOpenInBrowser(file?: CoreWSExternalFile): boolean {
        return notBuilt(file);
    }

    /** In bytes. Fails when it cannot be found out. */
    getFileSize(file: CoreWSExternalFile | DeviceEntry): Promise<number> {
        return notBuilt(file);
    }

    getTotalFilesSize(files: (CoreWSExternalFile | DeviceEntry)[]): Promise<number> {
        return notBuilt(files);
    }
}

export class CoreFileHelper extends makeSingleton(CoreFileHelperProvider) {}
