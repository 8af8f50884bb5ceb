import { inject, Injectable } from '@angular/core';

import { DeviceDatabases, isDeviceFull } from '@device/databases';
import {
    DeviceEntry,
    DeviceFileData,
    DeviceFileError,
    DeviceFileMetadata,
    DeviceFiles,
    DeviceFileWriter,
    DeviceWriteOptions,
    DirectoryEntry,
    FileEntry,
} from '@device/files';
import { storedFilesBase } from '@device/stored-files';

import { CoreStoreHealth } from '../providers/store-health';
import { AppWorker } from './app-worker';
import { explain, fail, nameOf } from './file-errors';
import { canWrite } from './file-stream';
import { findFreeSpace } from './free-space';
import { moveFile, openWriter, PARTS_FOLDER } from './file-writer';
import { MemoryFolder } from './memory-folder';
import { openPrivateFiles } from './private-files';
import { decodePath, encodePath, findFile, plainName, storedNames } from './stored-path';

const day = 24 * 60 * 60 * 1000;

/** How the names of the locks begin by which windows tell each other that they are open. */
const USE_LOCK = 'quenlark-files-';

/** Keeps files in the browser's own file system for this site; the service worker gives them addresses. */
@Injectable()
export class BrowserFile extends DeviceFiles {
    private readonly base = storedFilesBase();
    private readonly useLock = USE_LOCK + crypto.randomUUID();
    private readonly databases = inject(DeviceDatabases);
    private readonly health = inject(CoreStoreHealth);
    private readonly worker = inject(AppWorker);
    /** Holds the files where the browser keeps none. */
    private memoryRoot?: FileSystemDirectoryHandle;
    /** Folders by path: finding one again takes as long as writing a small file. */
    private readonly folders = new Map<string, FileSystemDirectoryHandle>();
    private usable = this.hasStorage();

    constructor() {
        super();
        // Another tab may have removed folders while the user was there, and those found before a phone was locked may lead nowhere.
        window.addEventListener('focus', () => this.folders.clear());
        document.addEventListener('visibilitychange', () => this.folders.clear());
    }

    async load(): Promise<string> {
        void this.noteUse().catch(() => undefined);
        try {
            void this.removeOldParts(await this.folder([])).catch(() => undefined);
        } catch (error) {
            this.usable = false;
            throw explain(error);
        }

        return this.base;
    }

    isAvailable(): boolean {
        return this.usable;
    }

    override isFull(): boolean {
        return this.health.isFull();
    }

    override async areUsedElsewhere(): Promise<boolean> {
        const { held = [] } = (await navigator.locks?.query().catch(() => undefined)) ?? {};

        return held.some(({ name = '' }) => name.startsWith(USE_LOCK) && name !== this.useLock);
    }

    async resolveLocalFilesystemUrl(url: string): Promise<DeviceEntry> {
        const names = this.names(url);
        const folder = await this.folder(names.slice(0, -1));
        const name = names.at(-1);
        if (!name) {
            return this.directoryEntry(folder, names);
        }
        try {
            return await this.fileEntry(await folder.getFileHandle(name), names);
        } catch (error) {
            if ((error as Error).name !== 'TypeMismatchError') {
                throw explain(error);
            }

            return this.directoryEntry(await folder.getDirectoryHandle(name), names);
        }
    }

    async resolveDirectoryUrl(url: string): Promise<DirectoryEntry> {
        return this.getDirectory(url, '');
    }

    async getFile(folder: string, name: string): Promise<FileEntry> {
        const names = this.names(folder, name);

        return this.fileEntry(await this.file(names), names);
    }

    async getDirectory(folder: string, name: string): Promise<DirectoryEntry> {
        const names = this.names(folder, name);

        return this.directoryEntry(await this.folder(names), names);
    }

    async listDir(folder: string, name: string): Promise<DeviceEntry[]> {
        const names = this.names(folder, name);

        return this.list(await this.folder(names), names);
    }

    async createDir(folder: string, name: string, replace: boolean): Promise<DirectoryEntry> {
        const names = this.names(folder, name);
        if (!replace) {
            await this.refuseExisting(names);
        }

        return this.directoryEntry(await this.folder(names, true), names);
    }

    async createFile(folder: string, name: string, replace: boolean): Promise<FileEntry> {
        const names = this.names(folder, name);
        if (!replace) {
            await this.refuseExisting(names);
        }

        return this.fileEntry(await this.file(names, true), names);
    }

    async removeFile(folder: string, name: string): Promise<void> {
        const names = this.names(folder, name);
        await this.file(names);
        await this.remove(names);
    }

    async removeRecursively(folder: string, name: string): Promise<void> {
        const names = this.names(folder, name);
        await this.folder(names);
        await this.remove(names);
    }

    async copyFile(folder: string, name: string, newFolder: string, newName: string): Promise<FileEntry> {
        const file = await this.contentOf(await this.file(this.names(folder, name)));
        await this.folder(this.names(newFolder, newName).slice(0, -1));

        return this.writeFile(newFolder, newName, file, { replace: true });
    }

    async moveFile(folder: string, name: string, newFolder: string, newName: string): Promise<FileEntry> {
        const file = await this.file(this.names(folder, name));
        const names = this.names(newFolder, newName);
        const target = await this.folder(names.slice(0, -1));
        if (this.names(folder, name).join('/') !== names.join('/')) {
            await moveFile(file, target, nameOf(names));
        }

        return this.fileEntry(file, names);
    }

    copyDir(folder: string, name: string, newFolder: string, newName: string): Promise<DirectoryEntry> {
        return this.transferFolder(this.names(folder, name), this.names(newFolder, newName), async (file, target, newName) => {
            const writer = await openWriter(target, newName, undefined, () => this.folder([PARTS_FOLDER], true));
            try {
                await writer.write(await file.getFile());
                await writer.close();
            } catch (error) {
                await writer.abort();
                throw error;
            }
        });
    }

    async moveDir(folder: string, name: string, newFolder: string, newName: string): Promise<DirectoryEntry> {
        const names = this.names(folder, name);
        const moved = await this.transferFolder(names, this.names(newFolder, newName), moveFile);
        await this.remove(names);

        return moved;
    }

    async readAsText(folder: string, name: string): Promise<string> {
        return (await this.read(folder, name)).text();
    }

    async readAsDataURL(folder: string, name: string): Promise<string> {
        const file = await this.read(folder, name);

        return new Promise((resolve, reject) => {
            const reader = new FileReader();
            reader.onload = () => resolve(reader.result as string);
            reader.onerror = () => reject(explain(reader.error));
            reader.readAsDataURL(file);
        });
    }

    async readAsBinaryString(folder: string, name: string): Promise<string> {
        const bytes = new Uint8Array(await this.readAsArrayBuffer(folder, name));
        const parts: string[] = [];
        for (let start = 0; start < bytes.length; start += 0x8000) {
            parts.push(String.fromCharCode(...bytes.subarray(start, start + 0x8000)));
        }

        return parts.join('');
    }

    async readAsArrayBuffer(folder: string, name: string): Promise<ArrayBuffer> {
        return (await this.read(folder, name)).arrayBuffer();
    }

    writeFile(folder: string, name: string, data: DeviceFileData, options?: DeviceWriteOptions): Promise<FileEntry> {
        return this.databases.withRoom(new Blob([data]).size, async () => {
            const writer = await this.createWriter(folder, name, options);
            try {
                await writer.write(data);

                return await writer.close();
            } catch (error) {
                await writer.abort();
                throw error;
            }
        });
    }

    async createWriter(folder: string, name: string, options: DeviceWriteOptions = {}): Promise<DeviceFileWriter> {
        const names = this.names(folder, name);
        const noteFull = (error: unknown): never => {
            if (isDeviceFull(error)) {
                this.databases.noteFull();
            }
            throw error;
        };
        const writer = await this.openWriter(names, options.append).catch(noteFull);

        return {
            ...writer,
            write: (data) => writer.write(data).catch(noteFull),
            close: async () => this.fileEntry(await writer.close().catch(noteFull), names),
        };
    }

    private async openWriter(names: string[], append?: boolean): ReturnType<typeof openWriter> {
        const target = await this.folder(names.slice(0, -1), true);
        const file = await target.getFileHandle(nameOf(names)).catch((error) => {
            if ((error as Error).name !== 'NotFoundError') {
                throw explain(error);
            }
        });

        return openWriter(target, nameOf(names), file, () => this.folder([PARTS_FOLDER], true), append);
    }

    async getFreeDiskSpace(): Promise<number> {
        const { quota = 0, usage = 0 } = await navigator.storage.estimate();
        const promised = Math.max(0, quota - usage);
        const parts = await this.folder([PARTS_FOLDER], true);
        const name = crypto.randomUUID();
        try {
            const file = await parts.getFileHandle(name, { create: true });
            if (!canWrite(file)) {
                return promised / 1024;
            }
            const free = await findFreeSpace(promised, async (size) => {
                const probe = await file.createWritable();
                await probe.truncate(size).finally(() => probe.abort().catch(() => undefined));
            });

            return free / 1024;
        } finally {
            await parts.removeEntry(name).catch(() => undefined);
        }
    }

    protected hasStorage(): boolean {
        return 'serviceWorker' in navigator;
    }

    protected async openRoot(): Promise<FileSystemDirectoryHandle> {
        if (this.memoryRoot) {
            return this.memoryRoot;
        }
        try {
            return await openPrivateFiles();
        } catch (error) {
            // Known once the databases answer.
            await this.databases.list();
            if (this.health.isKept()) {
                // What was stored is still there. To begin anew would hide it, and the files of work that waits.
                throw error;
            }
            // Some browsers refuse the service worker too. Then files in memory would have no address.
            await navigator.serviceWorker.getRegistration();

            return (this.memoryRoot ??= this.openMemory());
        }
    }

    /** Where nothing is kept, as in private windows of some browsers, files last as long as the page. */
    private openMemory(): FileSystemDirectoryHandle {
        const root = new MemoryFolder('') as unknown as FileSystemDirectoryHandle;
        navigator.serviceWorker?.addEventListener('message', ({ data, ports }) => {
            if (data?.type === 'storedfile') {
                findFile(root, data.names)
                    .catch(() => null)
                    .then((file) => ports[0].postMessage(file));
            }
        });

        return root;
    }

    /** The names that lead to a file, given by a folder's address or path and a name below it. */
    private names(folder: string, name = ''): string[] {
        if (!folder.startsWith(this.base) && /^([a-z][a-z0-9+.-]*:\/\/|blob:|data:)/i.test(folder)) {
            throw new DeviceFileError(DeviceFileError.NOT_FOUND, 'The address does not lead to a stored file.');
        }
        const path = folder.startsWith(this.base) ? decodePath(folder.slice(this.base.length)) : folder;
        try {
            return storedNames(`${path}/${name}`);
        } catch (error) {
            throw explain(error);
        }
    }

    private async folder(names: string[], create = false): Promise<FileSystemDirectoryHandle> {
        const path = names.join('/');
        const known = this.folders.get(path);
        if (known) {
            return known;
        }
        try {
            const folder = names.length
                ? await (await this.folder(names.slice(0, -1), create)).getDirectoryHandle(nameOf(names), { create })
                : await this.openRoot();
            this.folders.set(path, folder);

            return folder;
        } catch (error) {
            throw explain(error, 'directory');
        }
    }

    private forgetFolder(names: string[]): void {
        const path = names.join('/');
        for (const known of this.folders.keys()) {
            if (known === path || known.startsWith(`${path}/`)) {
                this.folders.delete(known);
            }
        }
    }

    private async file(names: string[], create = false): Promise<FileSystemFileHandle> {
        const folder = await this.folder(names.slice(0, -1), create);
        try {
            return await folder.getFileHandle(nameOf(names), { create });
        } catch (error) {
            throw explain(error, 'file');
        }
    }

    private async read(folder: string, name: string): Promise<File> {
        return this.contentOf(await this.file(this.names(folder, name)));
    }

    private contentOf(handle: FileSystemFileHandle): Promise<File> {
        return handle.getFile().catch(fail);
    }

    private async remove(names: string[]): Promise<void> {
        const folder = await this.folder(names.slice(0, -1));
        await folder.removeEntry(nameOf(names), { recursive: true }).catch(fail);
        this.forgetFolder(names);
    }

    private async refuseExisting(names: string[]): Promise<void> {
        const path = names.map(encodeURIComponent).join('/');
        const existing = await this.resolveLocalFilesystemUrl(this.base + path).catch((error: DeviceFileError) => {
            if (error.code !== DeviceFileError.NOT_FOUND) {
                throw error;
            }
        });
        if (existing) {
            throw new DeviceFileError(DeviceFileError.PATH_EXISTS, 'There is a file or folder of this name already.');
        }
    }

    /** Brings the files of a folder, and of those below it, into another one. */
    private async transferFolder(
        from: string[],
        to: string[],
        transfer: (file: FileSystemFileHandle, target: FileSystemDirectoryHandle, name: string) => Promise<void>,
    ): Promise<DirectoryEntry> {
        if (from.every((name, index) => name === to[index])) {
            throw new DeviceFileError(DeviceFileError.INVALID_MODIFICATION, 'A folder cannot be put into itself.');
        }
        const source = await this.folder(from);
        const parent = await this.folder(to.slice(0, -1));
        const run = async (folder: FileSystemDirectoryHandle, target: FileSystemDirectoryHandle): Promise<void> => {
            const children: (FileSystemFileHandle | FileSystemDirectoryHandle)[] = [];
            for await (const child of folder.values()) {
                children.push(child);
            }
            await Promise.all(
                children.map(async (child) =>
                    child.kind === 'file'
                        ? transfer(child, target, child.name)
                        : run(child, await target.getDirectoryHandle(child.name, { create: true })),
                ),
            );
        };
        try {
            await parent.removeEntry(nameOf(to), { recursive: true }).catch((error) => {
                if ((error as Error).name !== 'NotFoundError') {
                    throw error;
                }
            });
            this.forgetFolder(to);
            const target = await parent.getDirectoryHandle(nameOf(to), { create: true });
            await run(source, target);

            return this.directoryEntry(target, to);
        } catch (error) {
            throw explain(error);
        }
    }

    private async list(folder: FileSystemDirectoryHandle, names: string[]): Promise<DeviceEntry[]> {
        const entries: Promise<DeviceEntry>[] = [];
        try {
            for await (const child of folder.values()) {
                const childNames = [...names, child.name];
                if (child.kind === 'file') {
                    entries.push(this.fileEntry(child, childNames));
                } else if (names.length || child.name !== PARTS_FOLDER) {
                    entries.push(this.directoryEntry(child, childNames));
                }
            }
        } catch (error) {
            throw explain(error);
        }

        return Promise.all(entries);
    }

    private async fileEntry(handle: FileSystemFileHandle, names: string[]): Promise<FileEntry> {
        return {
            ...(await this.entryBase(names)),
            isFile: true,
            isDirectory: false,
            file: () => this.contentOf(handle),
            getMetadata: async (): Promise<DeviceFileMetadata> => {
                const { size, lastModified } = await this.contentOf(handle);

                return { size, modificationTime: new Date(lastModified) };
            },
        };
    }

    private async directoryEntry(handle: FileSystemDirectoryHandle, names: string[]): Promise<DirectoryEntry> {
        return {
            ...(await this.entryBase(names)),
            isFile: false,
            isDirectory: true,
            readEntries: () => this.list(handle, names),
            // The browser keeps no times for folders.
            getMetadata: async () => ({ size: 0, modificationTime: new Date(0) }),
        };
    }

    private async entryBase(names: string[]) {
        // An entry's address is of no use before the worker answers for it.
        await this.worker.inControl();
        const path = names.map(plainName);
        const url = this.base + encodePath(path.join('/'));

        return {
            name: path.at(-1) ?? '',
            fullPath: `/${path.join('/')}`,
            toURL: () => url,
            toInternalURL: () => url,
            remove: () => this.remove(names),
        };
    }

    /** Holds a lock of its own as long as the window is open. */
    private async noteUse(): Promise<void> {
        await navigator.locks?.request(this.useLock, () => new Promise(() => undefined));
    }

    private async removeOldParts(root: FileSystemDirectoryHandle): Promise<void> {
        const parts = await root.getDirectoryHandle(PARTS_FOLDER);
        for await (const part of parts.values()) {
            if (part.kind === 'file' && (await part.getFile()).lastModified < Date.now() - day) {
                await parts.removeEntry(part.name);
            }
        }
    }
}
