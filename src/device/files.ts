/** What a file or folder is known by. Copies of the record share the file, not its content. */
interface DeviceEntryBase {
    name: string;
    /** Where it lies under the app's data folder, from "/", as plain text. */
    fullPath: string;
    /** The address under which the app's pages, frames included, can load it. */
    toURL(): string;
    /** The address under which only the device's own services know it; the same as `toURL()` in a browser. */
    toInternalURL(): string;
    getMetadata(): Promise<DeviceFileMetadata>;
    /** Removes the file, or the folder with all that it holds. */
    remove(): Promise<void>;
}

export interface FileEntry extends DeviceEntryBase {
    isFile: true;
    isDirectory: false;
    /** The content, read when it is asked for. */
    file(): Promise<File>;
}

export interface DirectoryEntry extends DeviceEntryBase {
    isFile: false;
    isDirectory: true;
    /** The files and folders in it, one level deep. */
    readEntries(): Promise<DeviceEntry[]>;
}

export type DeviceEntry = FileEntry | DirectoryEntry;

export interface DeviceFileMetadata {
    /** In bytes; 0 for a folder. */
    size: number;
    modificationTime: Date;
}

export interface DeviceWriteOptions {
    /** Whether the new content takes the place of the old one. */
    replace?: boolean;
    /** Whether the new content follows the old one. */
    append?: boolean;
}

export type DeviceFileData = string | Blob | ArrayBuffer | ArrayBufferView<ArrayBuffer>;

/** Takes the content of a file piece by piece. Nobody sees any of it before `close`, and nothing is left of it after `abort`. */
export interface DeviceFileWriter {
    write(data: DeviceFileData): Promise<void>;
    close(): Promise<FileEntry>;
    abort(): Promise<void>;
}

/** A failure of the device's files. */
export class DeviceFileError extends Error {
    static readonly NOT_FOUND = 1;
    /** The path leads out of its folder, or the name cannot be one. */
    static readonly SECURITY = 2;
    static readonly NOT_READABLE = 4;
    static readonly INVALID_MODIFICATION = 9;
    static readonly QUOTA_EXCEEDED = 10;
    static readonly PATH_EXISTS = 12;
    /** A folder stands where a file is wanted, or the reverse. */
    static readonly TYPE_MISMATCH = 13;

    override readonly name = 'DeviceFileError';

    constructor(
        readonly code: number,
        message: string,
    ) {
        super(message);
    }
}

/**
 * The files that the app keeps on the device. A folder is given by its address (an entry's `toURL()`, or the base path that
 * `load` gives), a name may hold folders ("a/b.txt"). Everything fails with a `DeviceFileError`.
 */
export abstract class DeviceFiles {
    /** Prepares the data folder and gives its address, which ends in "/". Called once, before anything else. */
    abstract load(): Promise<string>;
    abstract isAvailable(): boolean;

    /** Whether the device has no room for what can be had again. */
    isFull(): boolean {
        return false;
    }

    /** Whether another window of the app is open, and may need what it has put there. */
    areUsedElsewhere(): Promise<boolean> {
        return Promise.resolve(false);
    }

    abstract resolveLocalFilesystemUrl(url: string): Promise<DeviceEntry>;
    abstract resolveDirectoryUrl(url: string): Promise<DirectoryEntry>;
    abstract getFile(folder: string, name: string): Promise<FileEntry>;
    abstract getDirectory(folder: string, name: string): Promise<DirectoryEntry>;
    abstract listDir(folder: string, name: string): Promise<DeviceEntry[]>;

    /** An existing folder is given back as it is, unless `replace` is false. Missing folders above it are made. */
    abstract createDir(folder: string, name: string, replace: boolean): Promise<DirectoryEntry>;
    /** An existing file is given back with its content, unless `replace` is false. Missing folders above it are made. */
    abstract createFile(folder: string, name: string, replace: boolean): Promise<FileEntry>;
    abstract removeFile(folder: string, name: string): Promise<void>;
    /** Removes a folder with all that it holds. */
    abstract removeRecursively(folder: string, name: string): Promise<void>;

    /** The folder of the destination must exist; what stands at the destination is replaced. */
    abstract copyFile(folder: string, name: string, newFolder: string, newName: string): Promise<FileEntry>;
    abstract moveFile(folder: string, name: string, newFolder: string, newName: string): Promise<FileEntry>;
    abstract copyDir(folder: string, name: string, newFolder: string, newName: string): Promise<DirectoryEntry>;
    abstract moveDir(folder: string, name: string, newFolder: string, newName: string): Promise<DirectoryEntry>;

    abstract readAsText(folder: string, name: string): Promise<string>;
    abstract readAsDataURL(folder: string, name: string): Promise<string>;
    /** One character for each byte. */
    abstract readAsBinaryString(folder: string, name: string): Promise<string>;
    abstract readAsArrayBuffer(folder: string, name: string): Promise<ArrayBuffer>;

    /** Makes the file, and the folders above it, when missing. A write that fails leaves the old content. */
    abstract writeFile(folder: string, name: string, data: DeviceFileData, options?: DeviceWriteOptions): Promise<FileEntry>;
    abstract createWriter(folder: string, name: string, options?: DeviceWriteOptions): Promise<DeviceFileWriter>;

    /** In kibibytes. */
    abstract getFreeDiskSpace(): Promise<number>;
}
