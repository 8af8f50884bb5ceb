import { inject, Injectable } from '@angular/core';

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

import { AppWorker } from './app-worker';
import { decodePath, encodePath, PathError, plainName, storedNames } from './stored-path';

/** Holds files that are not whole yet. */
const partsFolder = '.parts';
const day = 24 * 60 * 60 * 1000;

declare global {
    interface FileSystemFileHandle {
        /** Takes the place of what stands there. */
        move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
    }
}

/** Keeps files in the browser's own file system for this site; the service worker gives them addresses. */
@Injectable()
export class FileMock extends DeviceFiles {
    private readonly base = storedFilesBase();
    private readonly worker = inject(AppWorker);
    private root?: Promise<FileSystemDirectoryHandle>;
    private usable = this.hasStorage();

    async load(): Promise<string> {
        try {
            this.root ??= this.openRoot();
            void this.removeOldParts(await this.root).catch(() => undefined);
        } catch (error) {
            this.usable = false;
            throw explain(error);
        }

        return this.base;
    }

    isAvailable(): boolean {
        return this.usable;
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
            await file.move(target, nameOf(names)).catch(fail);
        }

        return this.fileEntry(file, names);
    }

    copyDir(folder: string, name: string, newFolder: string, newName: string): Promise<DirectoryEntry> {
        return this.transferFolder(this.names(folder, name), this.names(newFolder, newName), async (file, target, newName) => {
            const writable = await (await target.getFileHandle(newName, { create: true })).createWritable();
            await writable.write(await file.getFile());
            await writable.close();
        });
    }

    async moveDir(folder: string, name: string, newFolder: string, newName: string): Promise<DirectoryEntry> {
        const names = this.names(folder, name);
        const moved = await this.transferFolder(names, this.names(newFolder, newName), (file, target, newName) =>
            file.move(target, newName),
        );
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

    async writeFile(folder: string, name: string, data: DeviceFileData, options?: DeviceWriteOptions): Promise<FileEntry> {
        const writer = await this.createWriter(folder, name, options);
        try {
            await writer.write(data);

            return await writer.close();
        } catch (error) {
            await writer.abort();
            throw error;
        }
    }

    async createWriter(folder: string, name: string, options: DeviceWriteOptions = {}): Promise<DeviceFileWriter> {
        const names = this.names(folder, name);
        const target = await this.folder(names.slice(0, -1), true);
        let file = await target.getFileHandle(nameOf(names)).catch((error) => {
            if ((error as Error).name !== 'NotFoundError') {
                throw explain(error);
            }
        });
        // The browser swaps the content of an existing file at once. A new file gets its name only when it is whole.
        const isNew = !file;
        const parts = isNew ? await this.folder([partsFolder], true) : undefined;
        const partName = crypto.randomUUID();
        try {
            file ??= await parts!.getFileHandle(partName, { create: true });
            const keep = !isNew && !!options.append;
            const writable = await file.createWritable({ keepExistingData: keep });
            if (keep) {
                await writable.seek((await file.getFile()).size);
            }
            const handle = file;

            return {
                write: (data) => writable.write(data).catch(fail),
                close: async () => {
                    await writable.close().catch(fail);
                    if (isNew) {
                        await handle.move(target, nameOf(names)).catch(fail);
                    }

                    return this.fileEntry(handle, names);
                },
                abort: async () => {
                    await writable.abort().catch(() => undefined);
                    await parts?.removeEntry(partName).catch(() => undefined);
                },
            };
        } catch (error) {
            await parts?.removeEntry(partName).catch(() => undefined);
            throw explain(error);
        }
    }

    async getFreeDiskSpace(): Promise<number> {
        const { quota = 0, usage = 0 } = await navigator.storage.estimate();

        return Math.max(0, quota - usage) / 1024;
    }

    protected hasStorage(): boolean {
        return typeof navigator.storage?.getDirectory === 'function' && 'serviceWorker' in navigator;
    }

    protected openRoot(): Promise<FileSystemDirectoryHandle> {
        return navigator.storage.getDirectory();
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
        this.root ??= this.openRoot();
        try {
            let folder = await this.root;
            for (const name of names) {
                folder = await folder.getDirectoryHandle(name, { create });
            }

            return folder;
        } catch (error) {
            throw explain(error, 'directory');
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
                } else if (names.length || child.name !== partsFolder) {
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

    private async removeOldParts(root: FileSystemDirectoryHandle): Promise<void> {
        const parts = await root.getDirectoryHandle(partsFolder);
        for await (const part of parts.values()) {
            if (part.kind === 'file' && (await part.getFile()).lastModified < Date.now() - day) {
                await parts.removeEntry(part.name);
            }
        }
    }
}

function nameOf(names: string[]): string {
    const name = names.at(-1);
    if (!name) {
        throw new DeviceFileError(DeviceFileError.SECURITY, 'The data folder itself cannot be changed.');
    }

    return name;
}

const codes: Record<string, number> = {
    NotFoundError: DeviceFileError.NOT_FOUND,
    NotAllowedError: DeviceFileError.SECURITY,
    SecurityError: DeviceFileError.SECURITY,
    TypeError: DeviceFileError.SECURITY,
    NotReadableError: DeviceFileError.NOT_READABLE,
    InvalidModificationError: DeviceFileError.INVALID_MODIFICATION,
    NoModificationAllowedError: DeviceFileError.INVALID_MODIFICATION,
    QuotaExceededError: DeviceFileError.QUOTA_EXCEEDED,
    TypeMismatchError: DeviceFileError.TYPE_MISMATCH,
};

function explain(error: unknown, wanted?: 'file' | 'directory'): DeviceFileError {
    if (error instanceof DeviceFileError) {
        return error;
    }
    if (error instanceof PathError) {
        return new DeviceFileError(DeviceFileError.SECURITY, error.message);
    }
    const { name = '', message = '' } = (error ?? {}) as Partial<Error>;
    const code = codes[name] ?? DeviceFileError.NOT_READABLE;

    return new DeviceFileError(code, code === DeviceFileError.TYPE_MISMATCH && wanted ? `input is not a ${wanted}` : message);
}

function fail(error: unknown): never {
    throw explain(error);
}
