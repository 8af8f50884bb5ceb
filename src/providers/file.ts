import { inject, Service } from '@angular/core';

import { CoreNoRoomError } from '@classes/error';
import { DeviceDatabases } from '@device/databases';
import { DeviceFileTransferError } from '@device/file-transfer';
import {
    DeviceEntry,
    DeviceFileData,
    DeviceFileError,
    DeviceFileMetadata,
    DeviceFiles,
    DirectoryEntry,
    FileEntry,
} from '@device/files';
import { DeviceZip } from '@device/zip';
import { CoreLoggerProvider } from '@providers/logger';
import { cleanFileName } from '@providers/utils/file-names';
import { CoreMimetypeUtils } from '@providers/utils/mimetype';
import { CoreFileFormat, readBlob } from '@providers/utils/read-blob';
import { CoreTextUtils } from '@providers/utils/text';
import { sum } from '@singletons/array';
import { makeSingleton } from '@singletons/core.singletons';

export type { DeviceEntry, DirectoryEntry, FileEntry } from '@device/files';

export interface CoreFileProgress {
    lengthComputable: boolean;
    loaded: number;
    total: number;
}

/**
 * The app's one way to its stored files. Paths are relative to the app's data folder and plain text ("sites/1/a b.pdf");
 * the address that an entry gives, which is escaped, is taken as well.
 */
@Service()
export class CoreFileProvider {
    static readonly FORMATTEXT = 0;
    static readonly FORMATDATAURL = 1;
    static readonly FORMATBINARYSTRING = 2;
    static readonly FORMATARRAYBUFFER = 3;
    static readonly FORMATJSON = 4;

    /** Holds a folder for each account. */
    static readonly SITESFOLDER = 'sites';
    /** Emptied at every start. */
    static readonly TMPFOLDER = 'tmp';
    /** How much of a file object is written at a time. */
    static readonly CHUNK_SIZE = 1048576;

    private readonly databases = inject(DeviceDatabases);
    private readonly files = inject(DeviceFiles);
    private readonly zip = inject(DeviceZip);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFileProvider');
    private basePath = '';
    private initialized = false;
    private isHTMLAPI = false;

    /** Completes when the base path is known. */
    async init(): Promise<void> {
        if (this.initialized) {
            return;
        }
        if (!this.basePath && this.isAvailable()) {
            this.basePath = await this.files.load().catch(() => '');
        }
        if (!this.basePath) {
            this.logger.error('Error getting device OS.');
            throw null;
        }
        this.initialized = true;
        this.logger.debug(`FS initialized: ${this.basePath}`);
    }

    /** Whether files can be stored at all. When not, everything is read online. */
    isAvailable(): boolean {
        return this.files.isAvailable();
    }

    setHTMLBasePath(path: string): void {
        this.isHTMLAPI = true;
        this.basePath = path;
    }

    usesHTMLAPI(): boolean {
        return this.isHTMLAPI;
    }

    async getBasePath(): Promise<string> {
        await this.init();

        return this.basePath;
    }

    /** Empty before the base path is known. */
    getBasePathInstant(): string {
        return this.basePath;
    }

    /** The address of the app's own pages, scripts and images. */
    getWWWPath(): string {
        return new URL('.', document.baseURI).href;
    }

    getWWWAbsolutePath(): string {
        return this.getWWWPath();
    }

    /** The address under which a page can load a stored file. Other addresses come back unchanged. */
    convertFileSrc(url: string): string {
        return url;
    }

    /** The reverse of `convertFileSrc`. */
    unconvertFileSrc(url: string): string {
        return url;
    }

    getSiteFolder(siteId: string): string {
        return `${CoreFileProvider.SITESFOLDER}/${siteId}`;
    }

    getFileAndDirectoryFromPath(path: string): { directory: string; name: string } {
        const slash = path.lastIndexOf('/');

        return { directory: path.slice(0, Math.max(slash, 0)), name: path.slice(slash + 1) };
    }

    removeStartingSlash(path: string): string {
        return path.startsWith('/') ? path.slice(1) : path;
    }

    /** The relative path of a stored file's address; empty when it lies elsewhere. */
    removeBasePath(path: string): string {
        return this.isFileInAppFolder(path) ? this.toRelativePath(path) : '';
    }

    /** The address of a path; an address comes back unchanged. */
    addBasePathIfNeeded(path: string): string {
        return this.isFileInAppFolder(path)
            ? path
            : CoreTextUtils.instance.concatenatePaths(this.basePath, path.split('/').map(encodeURIComponent).join('/'));
    }

    /** Whether a path or address lies in the app's folder, as every relative path does. */
    isPathInAppFolder(path: string): boolean {
        return !/^[a-z][a-z0-9+.-]*:/i.test(path) || this.isFileInAppFolder(path);
    }

    isFileInAppFolder(path: string): boolean {
        return !!this.basePath && path.includes(this.basePath);
    }

    /** Makes a file or folder with the folders above it. One that exists is given back as it is, unless told to fail. */
    create(isDirectory: true, path: string, failIfExists?: boolean, base?: string): Promise<DirectoryEntry>;
    create(isDirectory: false, path: string, failIfExists?: boolean, base?: string): Promise<FileEntry>;
    create(isDirectory: boolean, path: string, failIfExists?: boolean, base?: string): Promise<DeviceEntry>;
    async create(isDirectory: boolean, path: string, failIfExists = false, base?: string): Promise<DeviceEntry> {
        await this.init();
        const name = this.toRelativePath(path);
        const folder = base || this.basePath;

        return isDirectory
            ? this.files.createDir(folder, name, !failIfExists)
            : this.files.createFile(folder, name, !failIfExists);
    }

    createDir(path: string, failIfExists?: boolean): Promise<DirectoryEntry> {
        return this.create(true, path, failIfExists);
    }

    /** Removes a folder with all that it holds. Fails when there is none. */
    async removeDir(path: string): Promise<void> {
        await this.init();
        await this.files.removeRecursively(this.basePath, this.toRelativePath(path));
    }

    async removeFile(path: string): Promise<void> {
        await this.init();
        const name = this.toRelativePath(path);
        try {
            await this.files.removeFile(this.basePath, name);
        } catch (error) {
            const decoded = CoreTextUtils.instance.decodeURI(name);
            if (decoded === name) {
                throw error;
            }
            await this.files.removeFile(this.basePath, decoded);
        }
    }

    removeFileByFileEntry(entry: DeviceEntry): Promise<void> {
        return entry.remove();
    }

    async removeExternalFile(url: string): Promise<void> {
        await (await this.getExternalFile(url)).remove();
    }

    /** So that nothing of an earlier run stays. What another window has there may belong to an open form. */
    async clearTmpFolder(): Promise<void> {
        if (await this.files.areUsedElsewhere()) {
            return;
        }
        await this.removeDir(CoreFileProvider.TMPFOLDER).catch((error) => {
            if (!(error instanceof DeviceFileError && error.code === DeviceFileError.NOT_FOUND)) {
                throw error;
            }
        });
    }

    /** Removes the files of a folder that the list does not name. Never fails. */
    async removeUnusedFiles(dirPath: string, files: { fullPath?: string }[]): Promise<void> {
        const used = new Set(files.map((file) => file.fullPath));
        const entries = await this.getDirectoryContents(dirPath).catch(() => []);
        await Promise.allSettled(entries.filter((entry) => !used.has(entry.fullPath)).map((entry) => entry.remove()));
    }

    async getFile(path: string): Promise<FileEntry> {
        await this.init();

        return this.files.getFile(this.basePath, this.toRelativePath(path));
    }

    async getDir(path: string): Promise<DirectoryEntry> {
        await this.init();

        return this.files.getDirectory(this.basePath, this.toRelativePath(path));
    }

    /** The file at an address, in the app's folder or outside. */
    async getExternalFile(url: string): Promise<FileEntry> {
        await this.init();
        const entry = await this.files.resolveLocalFilesystemUrl(url);
        if (!entry.isFile) {
            throw new DeviceFileError(DeviceFileError.TYPE_MISMATCH, 'input is not a file');
        }

        return entry;
    }

    async getDirectoryContents(path: string): Promise<DeviceEntry[]> {
        await this.init();

        return this.files.listDir(this.basePath, this.toRelativePath(path));
    }

    /** The files in a folder, and in those below it. */
    async getFilesBelow(path: string): Promise<FileEntry[]> {
        const listBelow = async (entry: DeviceEntry): Promise<FileEntry[]> =>
            entry.isFile ? [entry] : (await Promise.all((await entry.readEntries()).map(listBelow))).flat();

        return listBelow(await this.getDir(path));
    }

    getFileObjectFromFileEntry(entry: FileEntry): Promise<File> {
        return entry.file();
    }

    getMetadata(entry: DeviceEntry): Promise<DeviceFileMetadata> {
        return entry.getMetadata();
    }

    readFile(path: string, format?: 0 | 1 | 2): Promise<string>;
    readFile(path: string, format: 3): Promise<ArrayBuffer>;
    readFile<T = unknown>(path: string, format: 4): Promise<T>;
    async readFile(path: string, format: CoreFileFormat = CoreFileProvider.FORMATTEXT): Promise<unknown> {
        await this.init();
        const name = this.toRelativePath(path);
        switch (format) {
            case CoreFileProvider.FORMATDATAURL:
                return this.files.readAsDataURL(this.basePath, name);
            case CoreFileProvider.FORMATBINARYSTRING:
                return this.files.readAsBinaryString(this.basePath, name);
            case CoreFileProvider.FORMATARRAYBUFFER:
                return this.files.readAsArrayBuffer(this.basePath, name);
            case CoreFileProvider.FORMATJSON:
                return this.parseJSON(await this.files.readAsText(this.basePath, name), `Error parsing JSON file: ${path}`);
            default:
                return this.files.readAsText(this.basePath, name);
        }
    }

    /** Reads a file that is held in memory, such as one that the user picked. */
    readFileData(fileData: Blob, format?: 0 | 1 | 2): Promise<string>;
    readFileData(fileData: Blob, format: 3): Promise<ArrayBuffer>;
    readFileData<T = unknown>(fileData: Blob, format: 4): Promise<T>;
    async readFileData(fileData: Blob, format: CoreFileFormat = CoreFileProvider.FORMATTEXT): Promise<unknown> {
        const content = await readBlob(fileData, format);

        return format === CoreFileProvider.FORMATJSON ? this.parseJSON(content as string, 'Error parsing JSON file.') : content;
    }

    /** Writes a whole file, or adds to it, making it and its folders when missing. */
    async writeFile(path: string, data: DeviceFileData, append = false): Promise<FileEntry> {
        await this.init();

        return this.files.writeFile(this.basePath, this.toRelativePath(path), data, { replace: !append, append });
    }

    /** Writes a file object piece by piece, so that a big one is never held in memory. The file changes only when all is written. */
    async writeFileDataInFile(
        file: Blob,
        path: string,
        onProgress?: (progress: CoreFileProgress) => void,
        offset = 0,
        append = false,
    ): Promise<FileEntry> {
        await this.init();

        return this.databases.withRoom(file.size - offset, async () => {
            const writer = await this.files.createWriter(this.basePath, this.toRelativePath(path), { replace: !append, append });
            try {
                let start = offset;
                do {
                    await writer.write(file.slice(start, Math.min(start + CoreFileProvider.CHUNK_SIZE, file.size)));
                    start += CoreFileProvider.CHUNK_SIZE;
                    onProgress?.({ lengthComputable: true, loaded: Math.min(start, file.size), total: file.size });
                } while (start < file.size);

                return await writer.close();
            } catch (error) {
                await writer.abort();
                throw error;
            }
        });
    }

    /** In bytes; a folder counts with all that it holds. */
    async getSize(entry: DeviceEntry): Promise<number> {
        return this.measure(entry, '', new Map());
    }

    async getFileSize(path: string): Promise<number> {
        return this.getSize(await this.getFile(path));
    }

    /** @param known How large files are, by their paths. Only the others are opened. */
    async getDirectorySize(path: string, known: ReadonlyMap<string, number> = new Map()): Promise<number> {
        return this.measure(await this.getDir(path), path, known);
    }

    private async measure(entry: DeviceEntry, path: string, known: ReadonlyMap<string, number>): Promise<number> {
        if (entry.isFile) {
            return known.get(path) ?? (await entry.file()).size;
        }
        const children = await entry.readEntries();

        return sum(await Promise.all(children.map((child) => this.measure(child, `${path}/${child.name}`, known))));
    }

    async getExternalFileSize(url: string): Promise<number> {
        return this.getSize(await this.getExternalFile(url));
    }

    /** Whether something failed since the device has no room for what can be had again. */
    isForRoom(error: unknown): boolean {
        // By now there may be some, since nothing is left of what did not fit.
        const isTransfer = error instanceof DeviceFileTransferError && error.isForRoom;

        return isTransfer || error instanceof CoreNoRoomError || this.files.isFull();
    }

    /** In bytes. */
    async calculateFreeSpace(): Promise<number> {
        return (await this.files.getFreeDiskSpace()) * 1024;
    }

    /** What stands at the destination is replaced. `destDirExists` saves making the destination's folder. */
    copyOrMoveFileOrDir(from: string, to: string, isDir: true, copy: boolean, destDirExists?: boolean): Promise<DirectoryEntry>;
    copyOrMoveFileOrDir(from: string, to: string, isDir: false, copy: boolean, destDirExists?: boolean): Promise<FileEntry>;
    async copyOrMoveFileOrDir(
        from: string,
        to: string,
        isDir: boolean,
        copy: boolean,
        destDirExists = false,
    ): Promise<DeviceEntry> {
        if (!this.isPathInAppFolder(from)) {
            return this.copyOrMoveExternalFile(from, to, copy);
        }
        await this.init();
        const source = this.toRelativePath(from);
        const target = this.toRelativePath(to);
        const { directory } = this.getFileAndDirectoryFromPath(target);
        if (directory && !destDirExists) {
            await this.createDir(directory);
        }
        const run = (name: string, newName: string): Promise<DeviceEntry> => {
            const operation = isDir ? (copy ? 'copyDir' : 'moveDir') : copy ? 'copyFile' : 'moveFile';

            return this.files[operation](this.basePath, name, this.basePath, newName);
        };
        try {
            return await run(source, target);
        } catch (error) {
            const decodedSource = CoreTextUtils.instance.decodeURI(source);
            const decodedTarget = CoreTextUtils.instance.decodeURI(target);
            if (decodedSource === source && decodedTarget === target) {
                throw error;
            }

            return run(decodedSource, decodedTarget);
        }
    }

    copyFile(from: string, to: string, destDirExists?: boolean): Promise<FileEntry> {
        return this.copyOrMoveFileOrDir(from, to, false, true, destDirExists);
    }

    moveFile(from: string, to: string, destDirExists?: boolean): Promise<FileEntry> {
        return this.copyOrMoveFileOrDir(from, to, false, false, destDirExists);
    }

    copyDir(from: string, to: string, destDirExists?: boolean): Promise<DirectoryEntry> {
        return this.copyOrMoveFileOrDir(from, to, true, true, destDirExists);
    }

    moveDir(from: string, to: string, destDirExists?: boolean): Promise<DirectoryEntry> {
        return this.copyOrMoveFileOrDir(from, to, true, false, destDirExists);
    }

    /** Brings a file that lies outside the app's folder into it. */
    async copyOrMoveExternalFile(from: string, to: string, copy: boolean): Promise<FileEntry> {
        const source = await this.getExternalFile(from);
        const entry = await this.writeFileDataInFile(await source.file(), to);
        if (!copy) {
            await source.remove();
        }

        return entry;
    }

    /** Fails when an archive that is to stay packed is damaged, or holds nothing. */
    async checkArchive(path: string): Promise<void> {
        const archive = await this.getFile(path);
        const names = await this.zip.list(archive.toURL()).catch(() => []);
        if (!names.length) {
            throw 'Unzip failed.';
        }
    }

    /** Takes one file out of an archive that stays packed. */
    async unpackFile(archive: string, name: string, target: string): Promise<FileEntry> {
        const entry = await this.getFile(archive);

        return this.writeFile(target, await this.zip.read(entry.toURL(), name));
    }

    /** A name that no file of the folder has yet, whatever the case of its letters. */
    async getUniqueNameInFolder(dirPath: string, fileName: string, defaultExt?: string): Promise<string> {
        const clean = (name: string) => cleanFileName(CoreTextUtils.instance.decodeURIComponent(name));
        let entries: DeviceEntry[];
        try {
            entries = await this.getDirectoryContents(dirPath);
        } catch {
            return clean(fileName);
        }
        const usedNames = Object.fromEntries(entries.map((entry) => [entry.name.toLowerCase(), entry]));
        const extension = CoreMimetypeUtils.instance.getFileExtension(fileName) || defaultExt;
        const name = clean(CoreMimetypeUtils.instance.removeExtension(fileName));

        return this.calculateUniqueName(usedNames, extension ? `${name}.${extension}` : name);
    }

    /** The first of name, name(1), name(2) ... that is free. The keys of `usedNames` are in lower case. */
    calculateUniqueName(usedNames: Record<string, unknown>, name: string): string {
        if (!Object.hasOwn(usedNames, name.toLowerCase())) {
            return name;
        }
        const base = CoreMimetypeUtils.instance.removeExtension(name);
        const ending = name.slice(base.length);
        let number = 1;
        while (Object.hasOwn(usedNames, `${base}(${number})${ending}`.toLowerCase())) {
            number++;
        }

        return `${base}(${number})${ending}`;
    }

    /** A path as plain text under the base path, whichever form it is given in. */
    private toRelativePath(path: string): string {
        if (!this.isFileInAppFolder(path)) {
            return this.removeStartingSlash(path);
        }

        return this.removeStartingSlash(path.replace(this.basePath, ''))
            .split('/')
            .map((part) => CoreTextUtils.instance.decodeURIComponent(part))
            .join('/');
    }

    private parseJSON(text: string, message: string): unknown {
        const value = CoreTextUtils.instance.parseJSON<unknown>(text, null);
        if (value === null) {
            throw message;
        }

        return value;
    }
}

export class CoreFile extends makeSingleton(CoreFileProvider) {}
