import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';

import { CoreModals } from '@navigation/modals';
import { DeviceCamera, DeviceCameraOptions } from '@device/camera';
import { DeviceCaptureOptions, DeviceMediaCapture, DeviceMediaFile } from '@device/media-capture';
import { DeviceFileError, FileEntry } from '@device/files';
import { CoreFileProvider } from '@providers/file';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtils } from '@providers/utils/text';
import { CoreConstants } from '@singletons/constants';
import { makeSingleton } from '@singletons/core.singletons';
import { CoreWSError, CoreWSExternalFile, CoreWSProgressListener, CoreWSUploadFileResult } from '@providers/ws';

import { CoreAcceptedTypes, CoreFileUploaderTypeList } from '../classes/accepted-types';
import * as lists from '../classes/file-list';
import {
    CoreAttachment,
    CoreDraftFile,
    CoreLocalAttachment,
    getFolder,
    getTakenNames,
    isLocalFile,
    takeName,
    toSiteName,
} from '../classes/file-list';
import { SiteFileSource } from '../classes/site-file-source';
import { CoreFileUploaderOptions, UploadOptionsBuilder } from '../classes/upload-options';

export type { CoreFileUploaderTypeList, CoreFileUploaderTypeListInfoEntry } from '../classes/accepted-types';
export type { CoreAttachment, CoreDraftFile, CoreLocalAttachment } from '../classes/file-list';
export type { CoreFileUploaderOptions } from '../classes/upload-options';

/** What a feature stores, beside its offline work, about the files of a form. */
export interface CoreFileUploaderOfflineFiles {
    /** The files that the site has. */
    online: CoreWSExternalFile[];
    /** How many files of the device lie in the folder of the work. */
    offline: number;
    /** When they were stored. A file may be replaced by one of its name, and the work must not look the same then. */
    time?: number;
    /** What they are, as a site tells it. When it is asked for the work, others may lie there. */
    stored?: CoreFileDescription[];
    /** The paths of those that people took out, where others may add some meanwhile: all else that the site has stays then. */
    removed?: string[];
}

/** What sites tell of a file, by which work that has arrived is known. */
export interface CoreFileDescription {
    filename: string;
    filesize: number;
}

/** How many files a place on the site takes, and how many bytes each may have. Without a number, or with the size 0, the site's own limits hold. */
export interface CoreFileLimits {
    most?: number | null;
    size?: number | null;
}

/**
 * How many files go up at a time. Browsers open few connections to a site, and answers need one too. Those that wait for one are taken for
 * broken off.
 */
const AT_A_TIME = 3;

/** Stores the files of a form for later, and brings them to the site. */
@Service()
export class CoreFileUploaderProvider {
    /** From this size on, in bytes, the user is asked first, whatever the connection. */
    static readonly WIFI_SIZE_WARNING = CoreConstants.WIFI_DOWNLOAD_THRESHOLD;
    /** The same where data may cost money. */
    static readonly LIMITED_SIZE_WARNING = CoreConstants.DOWNLOAD_THRESHOLD;

    private readonly sites = inject(CoreSitesProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly camera = inject(DeviceCamera);
    private readonly mediaCapture = inject(DeviceMediaCapture);
    private readonly modals = inject(CoreModals);
    private readonly translate = inject(TranslateService);
    private readonly types = new CoreAcceptedTypes();
    private readonly options = new UploadOptionsBuilder();
    private readonly siteFiles = new SiteFileSource();

    /** Each tells when its kind of capture starts (true) and ends. */
    readonly onGetPicture = new Subject<boolean>();
    readonly onAudioCapture = new Subject<boolean>();
    readonly onVideoCapture = new Subject<boolean>();

    // Lists of files.

    areFileListDifferent(a?: CoreAttachment[], b?: CoreAttachment[]): boolean {
        return lists.areFileListDifferent(a, b);
    }

    /** The files that a draft area had at first and that the form no longer holds. */
    getFilesToDelete(originalFiles: CoreWSExternalFile[], currentFiles?: CoreAttachment[]): CoreDraftFile[] {
        return lists.getFilesToDelete(originalFiles, currentFiles);
    }

    /** Removes the copies that a form made, once it is closed. Files that wait to be sent stay, and those of its draft. */
    clearTmpFiles(files: CoreAttachment[]): void {
        for (const file of files) {
            if (isLocalFile(file) && file.fullPath.startsWith(`/${CoreFileProvider.TMPFOLDER}/`)) {
                file.remove().catch(() => undefined);
            }
        }
    }

    // What a form takes.

    /**
     * Reads the types of files that a form takes: mimetypes, extensions with a dot, and names of groups. Gives nothing when it
     * takes all.
     */
    prepareFiletypeList(filetypeList: string): CoreFileUploaderTypeList | undefined {
        return this.types.prepareFiletypeList(filetypeList);
    }

    /** Gives the message for a file that is not among the accepted types. */
    isInvalidMimetype(mimetypes: string[] | undefined, path: string, mimetype?: string): string | undefined {
        return this.types.isInvalidMimetype(mimetypes, path, mimetype);
    }

    // Offline.

    /**
     * Makes a folder hold exactly the files of the device that a form holds, until the work that they belong to is sent.
     *
     * @param folderPath A folder that belongs to this one piece of work.
     * @return What to store with the work: `getStoredFilesFromOfflineFilesObject` needs it.
     */
    async storeFilesToUpload(folderPath: string, files: CoreAttachment[] = []): Promise<CoreFileUploaderOfflineFiles> {
        const local = files.filter(isLocalFile);
        const online = files.filter((file): file is CoreWSExternalFile => !isLocalFile(file));
        if (online.some(({ filename }) => !filename)) {
            throw undefined;
        }

        const folder = folderPath.replace(/^\/|\/$/g, '');
        const isStored = ({ fullPath }: FileEntry) => this.files.getFileAndDirectoryFromPath(fullPath).directory === `/${folder}`;
        const kept = local.filter(isStored);
        const names = getTakenNames(kept);
        const earlier = new Set((await this.files.getDirectoryContents(folder).catch(() => [])).map(({ name }) => name));
        const added = local
            .filter((file) => !isStored(file))
            .map((file) => {
                const name = takeName(names, file.name);
                const target = `${folder}/${name}`;

                // One that is replaced goes only when all others are there.
                return {
                    file,
                    target,
                    path: earlier.has(name) ? `${CoreFileProvider.TMPFOLDER}/${crypto.randomUUID()}` : target,
                };
            });
        const copies = await Promise.allSettled(added.map(({ file, path }) => this.files.copyFile(file.toURL(), path)));
        const failure = copies.find((copy) => copy.status === 'rejected');
        if (failure) {
            await Promise.all(copies.map((copy) => copy.status === 'fulfilled' && copy.value.remove().catch(() => undefined)));
            throw failure.reason;
        }
        const stored = copies.flatMap((copy) => (copy.status === 'fulfilled' ? [copy.value] : []));
        await this.files.removeUnusedFiles(folder, [...kept, ...stored]);
        await Promise.all(
            added.filter(({ path, target }) => path !== target).map(({ path, target }) => this.files.moveFile(path, target)),
        );

        return {
            online: online.map(lists.describeSiteFile),
            offline: local.length,
            ...(local.length ? { time: Date.now(), stored: await this.describeFiles(await this.getStoredFiles(folder)) } : {}),
        };
    }

    /** Removes the folder of a piece of work that was sent, or that the user dropped. */
    async removeStoredFiles(folderPath: string): Promise<void> {
        await this.files.removeDir(folderPath).catch((error) => {
            if (!(error instanceof DeviceFileError && error.code === DeviceFileError.NOT_FOUND)) {
                throw error;
            }
        });
    }

    /** The files in the folder of a piece of work. Fails when there is no folder. */
    async getStoredFiles(folderPath: string): Promise<CoreLocalAttachment[]> {
        const entries = await this.files.getDirectoryContents(folderPath);

        return entries.filter((entry) => entry.isFile).sort((a, b) => a.name.localeCompare(b.name, undefined, { numeric: true }));
    }

    /**
     * The files that a form held when it was stored, without those that a refused correction has put beside them or in their place. Fails
     * when they are there and cannot be read.
     */
    async getStoredFilesFromOfflineFilesObject(
        filesObject: CoreFileUploaderOfflineFiles | undefined,
        folderPath: string,
    ): Promise<CoreAttachment[]> {
        const stored = filesObject?.offline ? await this.getStoredFiles(folderPath).catch(noneIfMissing) : [];
        const found = await this.describeFiles(stored);
        const isOwn = (_file: CoreAttachment, index: number) =>
            // Scripts of sites may only note how many there are.
            filesObject?.stored?.some((own) => JSON.stringify(own) === JSON.stringify(found[index])) ?? true;

        return [...structuredClone(filesObject?.online ?? []), ...stored.filter(isOwn)];
    }

    describeFiles(files: readonly CoreAttachment[]): Promise<CoreFileDescription[]> {
        return Promise.all(
            files.map(async (file) =>
                isLocalFile(file)
                    ? { filename: file.name, filesize: (await file.getMetadata()).size }
                    : { filename: file.filename ?? '', filesize: Number(file.filesize) },
            ),
        );
    }

    /**
     * The same of the files that a form held when it was stored, also if others have taken their place in the folder. They are called as the
     * site calls them.
     */
    async describeStoredFiles({ online, stored = [] }: CoreFileUploaderOfflineFiles): Promise<CoreFileDescription[]> {
        const files = [...(await this.describeFiles(online)), ...stored];

        return files.map((file) => ({ ...file, filename: toSiteName(file.filename) }));
    }

    /**
     * Sends the files that a form held when it was stored, for an outbox, and gives the draft area. Work whose files are gone counts
     * as refused: without them it would arrive incomplete, and nobody would notice.
     */
    async uploadStoredFiles(
        filesObject: CoreFileUploaderOfflineFiles,
        folderPath: string,
        component: string,
        componentId: CoreFilepoolComponentId,
        siteId: string,
    ): Promise<number> {
        const files = await this.getStoredFilesFromOfflineFilesObject(filesObject, folderPath);
        if (files.length < filesObject.online.length + filesObject.offline) {
            throw CoreWSError.refused(this.translate.instant('core.fileuploader.attachmentslost'));
        }

        return this.uploadOrReuploadFiles(files, component, componentId, siteId);
    }

    /** Fails if a place takes fewer or smaller files by now than wait for it. Sites leave out what is too much, without a word. */
    async checkLimits(
        filesObject: CoreFileUploaderOfflineFiles,
        folderPath: string,
        { most, size }: CoreFileLimits,
        siteId: string,
    ): Promise<void> {
        const files = await this.getStoredFilesFromOfflineFilesObject(filesObject, folderPath);
        const sizes = await Promise.all(files.map(async (file) => (isLocalFile(file) ? (await file.getMetadata()).size : 0)));
        const attachments = Number(most ?? Infinity);
        const maxSize = Number(size) > 0 ? Number(size) : Infinity;
        if (files.length <= attachments && sizes.every((one) => one <= maxSize)) {
            return;
        }
        const info = (await this.sites.getSite(siteId)).getInfo();
        const readable = CoreTextUtils.instance.bytesToSize(Number(size) || info?.usermaxuploadfilesize || 0);
        throw CoreWSError.refused(
            attachments === Infinity
                ? this.translate.instant('core.maxfilesize', { $a: readable })
                : this.translate.instant('core.maxsizeandattachments', { $a: { size: readable, attachments } }),
        );
    }

    /** Marks the files of the device as stored for later: a form that shows them must not remove them when it closes. */
    markOfflineFiles<T extends CoreAttachment>(files: T[]): T[] {
        files.filter(isLocalFile).forEach((file) => (file.offline = true));

        return files;
    }

    // To the site.

    getFileUploadOptions(
        _uri: string,
        fileName: string,
        mimeType?: string,
        deleteAfterUpload?: boolean,
        fileArea?: string,
        itemId?: number,
    ): CoreFileUploaderOptions {
        const extension = this.mimetypes.getFileExtension(fileName);

        return { fileName, mimeType: mimeType || this.mimetypes.getMimeType(extension), deleteAfterUpload, fileArea, itemId };
    }

    getCameraUploadOptions(uri: string, isFromAlbum = false): CoreFileUploaderOptions {
        return this.options.forPicture(uri, isFromAlbum);
    }

    getMediaUploadOptions(mediaFile: Pick<DeviceMediaFile, 'name' | 'type'>): CoreFileUploaderOptions {
        return this.options.forRecording(mediaFile);
    }

    async uploadFile(
        uri: string,
        { deleteAfterUpload, ...options }: CoreFileUploaderOptions = {},
        onProgress?: CoreWSProgressListener,
        siteId?: string,
    ): Promise<CoreWSUploadFileResult> {
        const site = await this.sites.getSite(siteId);
        const result = await site.uploadFile(uri, options, onProgress);
        if (deleteAfterUpload) {
            this.files.removeExternalFile(uri).catch(() => undefined);
        }

        return result;
    }

    /**
     * Brings all files of a form into a new draft area. Those that the site has already are fetched, and sent again.
     *
     * @return The id of the draft area, for the function that takes the files over.
     */
    async uploadOrReuploadFiles(
        files: CoreAttachment[] = [],
        component?: string,
        componentId?: CoreFilepoolComponentId,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<number> {
        if (!files.length) {
            // An area that holds nothing.
            return 1;
        }

        // Files that the site has keep their names.
        const names = getTakenNames(files.filter((file) => !isLocalFile(file)));
        const upload = (file: CoreAttachment, itemId: number) => {
            const name = isLocalFile(file) ? takeName(names, file.name) : (file.filename ?? '');

            return this.uploadAs(name, file, itemId, component, componentId, siteId);
        };
        const [first, ...others] = [...files.filter((file) => !isLocalFile(file)), ...files.filter(isLocalFile)];
        const itemId = await upload(first, 0);
        await inTurns(others, (file) => upload(file, itemId));

        return itemId;
    }

    /** Brings one file of a form into a draft area: 0 makes a new one. Gives the id of the area. */
    uploadOrReuploadFile(
        file: CoreAttachment,
        itemId = 0,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<number> {
        const name = (isLocalFile(file) ? file.name : file.filename) ?? '';

        return this.uploadAs(name, file, itemId, component, componentId, siteId);
    }

    /**
     * Adds the files of the device to a draft area that holds the others already.
     *
     * @param onUploaded Hears of each file that is there, and the name that it has there, also when others fail.
     */
    async uploadFiles(
        itemId: number,
        files: CoreAttachment[] = [],
        siteId = this.sites.getCurrentSiteId(),
        onUploaded?: (file: CoreLocalAttachment, name: string) => void,
    ): Promise<void> {
        const names = getTakenNames(files.filter((file) => !isLocalFile(file)));
        const uploads = files.filter(isLocalFile).map((file) => ({ file, name: takeName(names, file.name) }));

        await inTurns(uploads, async ({ file, name }) => {
            const kept = await this.replaceDraftFile(file, name, itemId, siteId);
            onUploaded?.(file, kept);
        });
    }

    async canDeleteDraftFiles(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId).catch(() => undefined);

        return !!site?.wsAvailable('core_files_delete_draft_files');
    }

    /** Removes files from a draft area. One that is gone already, since the answer to an earlier try got lost, is as good as removed. */
    async deleteDraftFiles(draftId: number, files: CoreDraftFile[], siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        try {
            await site.write('core_files_delete_draft_files', { draftitemid: draftId, files });
        } catch (error) {
            if ((error as CoreWSError | undefined)?.errorcode !== 'filenotfound') {
                throw error;
            }
            // The site stops at the first that it does not find.
            if (files.length > 1) {
                for (const file of files) {
                    await this.deleteDraftFiles(draftId, [file], siteId);
                }
            }
        }
    }

    // From the camera and the microphone.

    getPicture(options?: DeviceCameraOptions): Promise<string> {
        return this.announce(this.onGetPicture, () => this.camera.getPicture(options));
    }

    captureAudio(options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]> {
        return this.announce(this.onAudioCapture, () => this.mediaCapture.captureAudio(options));
    }

    captureVideo(options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]> {
        return this.announce(this.onVideoCapture, () => this.mediaCapture.captureVideo(options));
    }

    /** Records sound with the app's own recorder, where the device has none. */
    async captureAudioInApp(maxSize?: number): Promise<DeviceMediaFile> {
        const result = await this.modals.open('CorePlatformCaptureMediaPage', { type: 'audio', maxSize }, { fullscreen: true });
        if (!Array.isArray(result)) {
            throw result ?? { code: DeviceMediaCapture.CAPTURE_NO_MEDIA_FILES };
        }

        return result[0];
    }

    private async announce<T>(stream: Subject<boolean>, capture: () => Promise<T>): Promise<T> {
        stream.next(true);
        try {
            return await capture();
        } finally {
            stream.next(false);
        }
    }

    private async uploadAs(
        name: string,
        file: CoreAttachment,
        itemId: number,
        component: string | undefined,
        componentId: CoreFilepoolComponentId | undefined,
        siteId: string,
    ): Promise<number> {
        const source = isLocalFile(file)
            ? { uri: file.toURL() }
            : await this.siteFiles.fetch(file, component, componentId, siteId);
        const options = this.getFileUploadOptions(source.uri, name, undefined, false, 'draft', itemId);
        try {
            return (await this.uploadFile(source.uri, { ...options, filePath: getFolder(file) }, undefined, siteId)).itemid;
        } finally {
            await source.dismiss?.();
        }
    }

    /**
     * An earlier try, whose answer got lost or which stopped half-way, may have left the file there. The site takes no second one.
     *
     * @return The name that the site gives it.
     */
    private async replaceDraftFile(file: FileEntry, name: string, itemId: number, siteId: string): Promise<string> {
        const uri = file.toURL();
        const options = this.getFileUploadOptions(uri, name, undefined, false, 'draft', itemId);
        // Not every site says it.
        const expected = toSiteName(name);
        const upload = async () => (await this.uploadFile(uri, options, undefined, siteId)).filename || expected;
        try {
            return await upload();
        } catch (error) {
            const { errorcode, filename } = (error ?? {}) as Partial<CoreWSError>;
            if (errorcode !== 'filenameexist' || !(await this.canDeleteDraftFiles(siteId))) {
                throw error;
            }
            await this.deleteDraftFiles(itemId, [{ filepath: '/', filename: filename || expected }], siteId);

            return upload();
        }
    }
}

export class CoreFileUploader extends makeSingleton(CoreFileUploaderProvider) {}

/**
 * Uploads a few files at a time. Fails only when nothing is under way any more, so that a second try does not meet the first. A single one
 * that fails keeps no other back; without a connection nobody waits for all of them to fail.
 */
async function inTurns<File>(files: readonly File[], upload: (file: File) => Promise<unknown>): Promise<void> {
    const left = [...files];
    const uploadNext = async () => {
        for (let file = left.shift(); file; file = left.shift()) {
            await upload(file);
        }
    };
    const results = await Promise.allSettled(Array.from({ length: AT_A_TIME }, uploadNext));
    const failure = results.find((result) => result.status === 'rejected');
    if (failure) {
        throw failure.reason;
    }
}

function noneIfMissing(error: unknown): CoreLocalAttachment[] {
    if (error instanceof DeviceFileError && error.code === DeviceFileError.NOT_FOUND) {
        return [];
    }
    throw error;
}
