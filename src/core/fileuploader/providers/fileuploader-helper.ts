import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { DeviceFileChooser } from '@device/file-chooser';
import { FileEntry } from '@device/files';
import { CoreFileProvider } from '@providers/file';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreLoadingHandle } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import type { CoreWSUploadFileResult } from '@providers/ws';

import { CaptureFlows } from '../classes/capture-flows';
import { FileProgress, GuardedUpload } from '../classes/guarded-upload';
import { SourceChooser } from '../classes/source-chooser';
import { CoreFileUploaderFlowResult, CoreFileUploaderHandlerResult } from './delegate';
import { CoreFileUploaderOptions, CoreFileUploaderProvider } from './fileuploader';

/**
 * Lets the user add files. With `upload` a file goes into a new draft area at once; without, a copy in the app's temporary folder
 * is given, and the form uploads it when it is saved.
 *
 * Sizes are in bytes: 0 stands for what the site lets the user upload, -1 or none for no limit.
 */
@Service()
export class CoreFileUploaderHelperProvider {
    private readonly files = inject(CoreFileProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly fileChooser = inject(DeviceFileChooser);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFileUploaderProvider');
    private readonly sources = new SourceChooser();
    private readonly guard = new GuardedUpload();
    private readonly captures = new CaptureFlows();

    // For features.

    /** Lets the user choose a file and uploads it. Fails only when the user goes back. */
    selectAndUploadFile(maxSize = -1, title?: string, mimetypes?: string[]): Promise<CoreWSUploadFileResult> {
        return this.selectFileWithPicker(maxSize, false, title, mimetypes, true) as Promise<CoreWSUploadFileResult>;
    }

    /**
     * Lets the user choose a file, and gives a copy of it. Nothing is uploaded. Fails only when the user goes back.
     *
     * @param take Brings the file to where it belongs. Until that is done the form around cannot be reached, and so not be saved without it.
     */
    selectFile(
        maxSize = -1,
        allowOffline = false,
        title?: string,
        mimetypes?: string[],
        take?: (file: FileEntry) => Promise<void>,
    ): Promise<FileEntry> {
        return this.selectFileWithPicker(maxSize, allowOffline, title, mimetypes, false, take) as Promise<FileEntry>;
    }

    /**
     * Asks the user before a large upload. Fails when it may not start.
     *
     * @param size In bytes; a negative number when it is not known.
     */
    confirmUploadFile(
        size: number,
        alwaysConfirm?: boolean,
        allowOffline?: boolean,
        wifiThreshold?: number,
        limitedThreshold?: number,
    ): Promise<void> {
        return this.guard.confirm(size, alwaysConfirm, allowOffline, wifiThreshold, limitedThreshold);
    }

    /** Uploads a file into a site, and tells how it went. */
    async showConfirmAndUploadInSite(fileEntry: FileEntry, deleteAfterUpload?: boolean, siteId?: string): Promise<void> {
        let file: File;
        try {
            file = await this.files.getFileObjectFromFileEntry(fileEntry);
        } catch {
            await this.dom.showErrorModal('core.fileuploader.errorreadingfile', true);
            throw undefined;
        }

        try {
            await this.confirmUploadFile(file.size);
            await this.uploadGenericFile(fileEntry.toURL(), file.name, file.type, deleteAfterUpload, siteId);
            this.dom.showToast('core.fileuploader.fileuploaded', true, undefined, 'core-toast-success');
        } catch (error) {
            if (error) {
                await this.dom.showErrorModal(error);
            }
            throw undefined;
        }
    }

    // For the sources of files.

    /**
     * Takes a picture, or picks one from the album of the device.
     *
     * @param upload Whether it goes to the site at once. Otherwise it only lies ready on the device.
     */
    async uploadImage(
        fromAlbum: boolean,
        maxSize: number,
        upload: boolean,
        mimetypes?: string[],
    ): Promise<CoreFileUploaderFlowResult> {
        const { uri, options } = await this.captures.getPicture(fromAlbum, this.getSizeLimit(maxSize), mimetypes);

        return upload
            ? this.uploadFile(uri, maxSize, true, options)
            : this.copyToTmpFolder(uri, !fromAlbum, maxSize, 'jpg', options);
    }

    async uploadAudioOrVideo(
        isAudio: boolean,
        maxSize: number,
        upload: boolean,
        mimetypes?: string[],
    ): Promise<CoreFileUploaderFlowResult> {
        const { uri, options } = await this.captures.record(isAudio, this.getSizeLimit(maxSize), mimetypes);

        return upload
            ? this.uploadFile(uri, maxSize, true, options)
            : this.copyToTmpFolder(uri, true, maxSize, undefined, options);
    }

    /**
     * Lets the user choose any file of the device.
     *
     * @param offered what the device offers when all types are taken.
     */
    async chooseAndUploadFile(
        maxSize: number,
        upload = false,
        allowOffline = false,
        mimetypes?: string[],
        offered?: string,
    ): Promise<CoreFileUploaderFlowResult> {
        const chosen = await this.fileChooser.getFile(mimetypes?.join(',') ?? offered);
        if (!chosen) {
            throw new CoreCanceledError();
        }

        const isFile = chosen instanceof File;
        const mediaType = isFile ? chosen.type : chosen.mediaType;
        const name =
            !isFile && chosen.name === 'File' ? this.getChosenFileNameFromPath(chosen.uri, mediaType) || 'File' : chosen.name;
        const invalid = this.uploader.isInvalidMimetype(mimetypes, name, mediaType);
        if (invalid) {
            throw invalid;
        }
        if (isFile) {
            return this.uploadFileObject(chosen, maxSize, upload, allowOffline, name);
        }

        const options = this.uploader.getFileUploadOptions(chosen.uri, name, mediaType, true);

        return upload
            ? this.uploadFile(chosen.uri, maxSize, true, options)
            : this.copyToTmpFolder(chosen.uri, false, maxSize, undefined, options);
    }

    /** Adds a file that has no address, as browsers hand them out. */
    async uploadFileObject(
        file: File,
        maxSize?: number,
        upload = false,
        allowOffline = false,
        name = file.name,
    ): Promise<CoreFileUploaderFlowResult> {
        this.checkSize(file.size, name, maxSize);
        if (upload) {
            await this.confirmUploadFile(file.size, false, allowOffline);
        }

        return this.copyAndUploadFile(file, upload, name);
    }

    // What flows are made of.

    /**
     * Uploads a file while the user waits, who is asked before a big one, and may try again after a failure.
     *
     * @param checkSize Whether the size is looked at; if not, it was before.
     */
    async uploadFile(
        path: string,
        maxSize: number,
        checkSize: boolean,
        options: CoreFileUploaderOptions,
        siteId?: string,
    ): Promise<CoreWSUploadFileResult> {
        return this.guard.upload(path, options, checkSize ? this.getSizeLimit(maxSize) : undefined, siteId);
    }

    /** Brings a file into the temporary folder, under a name that is free there. */
    async copyToTmpFolder(
        path: string,
        shouldDelete: boolean,
        maxSize?: number,
        defaultExt?: string,
        options?: CoreFileUploaderOptions,
    ): Promise<FileEntry> {
        const fileName = options?.fileName || this.files.getFileAndDirectoryFromPath(path).name;
        this.checkSize(await this.files.getExternalFileSize(path).catch(() => 0), fileName, maxSize);
        if (shouldDelete && this.files.removeBasePath(path) === `${CoreFileProvider.TMPFOLDER}/${fileName}`) {
            return this.files.getFile(path);
        }
        const target = await this.getTmpPath(fileName, defaultExt);

        return shouldDelete ? this.files.moveFile(path, target) : this.files.copyFile(path, target);
    }

    /** Writes a file that has no address into the temporary folder, and uploads it if asked to. */
    async copyAndUploadFile(file: File, upload = false, name = file.name): Promise<CoreFileUploaderFlowResult> {
        const modal = this.dom.showModalLoading('core.fileuploader.readingfile', true);
        let entry: FileEntry;
        try {
            entry = await this.files.writeFileDataInFile(file, await this.getTmpPath(name), (progress) =>
                this.showProgressModal(modal, 'core.fileuploader.readingfileperc', progress),
            );
        } catch (error) {
            this.logger.error('Error reading file to upload.', error);
            throw error;
        } finally {
            modal.dismiss();
        }

        return upload ? this.uploadGenericFile(entry.toURL(), name, file.type, true) : entry;
    }

    /** The name in an address that a device's chooser gave. */
    getChosenFileNameFromPath(uri: string, mimetype?: string): string {
        const { name } = this.files.getFileAndDirectoryFromPath(uri);
        const extension = name && !this.mimetypes.getFileExtension(name) && this.mimetypes.getExtension(mimetype);

        return this.text.decodeURIComponent(extension ? `${name}.${extension}` : name);
    }

    showProgressModal(modal: CoreLoadingHandle, stringKey: string, progress: FileProgress): void {
        this.guard.showProgress(modal, stringKey, progress);
    }

    private selectFileWithPicker(
        maxSize: number,
        allowOffline: boolean,
        title: string | undefined,
        mimetypes: string[] | undefined,
        upload: boolean,
        take?: (file: FileEntry) => Promise<void>,
    ): Promise<CoreFileUploaderFlowResult> {
        title ||= this.translate.instant(upload ? 'core.fileuploader.uploadafile' : 'core.fileuploader.selectafile') as string;

        return this.sources.choose({ title, maxSize, upload, allowOffline, mimetypes }, async (result) => {
            const file = result.treated ? result.result : await this.uploadFileEntry(result, maxSize, upload, allowOffline);
            await take?.(file as FileEntry);

            return file;
        });
    }

    /** Goes on with a file that a source handed over as it lies on the device. */
    private async uploadFileEntry(
        { fileEntry, path, delete: mayDelete }: Extract<CoreFileUploaderHandlerResult, { treated: false }>,
        maxSize: number,
        upload: boolean,
        allowOffline: boolean,
    ): Promise<CoreFileUploaderFlowResult> {
        if (!fileEntry && !path) {
            throw 'No file received';
        }
        const entry = fileEntry ?? (await this.files.getFile(path!).catch(() => this.files.getExternalFile(path!)));
        const file = await this.files.getFileObjectFromFileEntry(entry);
        if (upload) {
            this.checkSize(file.size, entry.name, maxSize);
            await this.confirmUploadFile(file.size, false, allowOffline);

            return this.uploadGenericFile(entry.toURL(), entry.name, file.type, mayDelete);
        }

        return this.copyToTmpFolder(entry.toURL(), !!mayDelete, maxSize, undefined, { fileName: entry.name });
    }

    /** Uploads a file whose size was confirmed. */
    uploadGenericFile(
        uri: string,
        name: string,
        type: string,
        deleteAfterUpload?: boolean,
        siteId?: string,
    ): Promise<CoreWSUploadFileResult> {
        const options = this.uploader.getFileUploadOptions(uri, name, type, deleteAfterUpload);

        return this.uploadFile(uri, -1, false, options, siteId);
    }

    private getSizeLimit(maxSize = -1): number {
        const limit = maxSize === 0 ? this.sites.getCurrentSite()?.getInfo()?.usermaxuploadfilesize : maxSize;

        return limit && limit > 0 ? limit : Infinity;
    }

    private checkSize(size: number, name: string, maxSize?: number): void {
        const limit = this.getSizeLimit(maxSize);
        if (size > limit) {
            throw this.guard.createTooLargeError(name, limit);
        }
    }

    private async getTmpPath(name: string, defaultExt?: string): Promise<string> {
        const folder = CoreFileProvider.TMPFOLDER;

        return this.text.concatenatePaths(folder, await this.files.getUniqueNameInFolder(folder, name, defaultExt));
    }
}
