import { Injectable } from '@angular/core';

import { BrowserFile } from '@core/platform/classes/file';

/** Files in memory: the app's own file code on a folder that lives as long as the test. */
@Injectable()
export class MemoryFiles extends BrowserFile {
    readonly memory = new MemoryFolder('');

    protected override hasStorage(): boolean {
        return true;
    }

    protected override async openRoot(): Promise<FileSystemDirectoryHandle> {
        return this.memory as unknown as FileSystemDirectoryHandle;
    }
}

// The emulated browser lacks it.
Blob.prototype.stream ??= function (this: Blob) {
    return new ReadableStream({
        start: async (controller) => {
            controller.enqueue(new Uint8Array(await this.arrayBuffer()));
            controller.close();
        },
    });
};

function failure(name: string): DOMException {
    return new DOMException(name, name);
}

/** Behaves like the browser's folder handle, as far as the app uses it. */
export class MemoryFolder {
    readonly kind = 'directory';
    readonly children = new Map<string, MemoryFolder | MemoryFile>();

    constructor(readonly name: string) {}

    async getDirectoryHandle(name: string, { create = false } = {}): Promise<MemoryFolder> {
        const found = this.find(name) ?? (create ? new MemoryFolder(name) : undefined);
        if (!found) {
            throw failure('NotFoundError');
        }
        if (found.kind !== 'directory') {
            throw failure('TypeMismatchError');
        }
        this.children.set(name, found);

        return found;
    }

    async getFileHandle(name: string, { create = false } = {}): Promise<MemoryFile> {
        const found = this.find(name) ?? (create ? new MemoryFile(name, this) : undefined);
        if (!found) {
            throw failure('NotFoundError');
        }
        if (found.kind !== 'file') {
            throw failure('TypeMismatchError');
        }
        this.children.set(name, found);

        return found;
    }

    async removeEntry(name: string, { recursive = false } = {}): Promise<void> {
        const found = this.find(name);
        if (!found) {
            throw failure('NotFoundError');
        }
        if (found.kind === 'directory' && found.children.size && !recursive) {
            throw failure('InvalidModificationError');
        }
        this.children.delete(name);
    }

    async *values(): AsyncGenerator<MemoryFolder | MemoryFile> {
        yield* [...this.children.values()];
    }

    private find(name: string): MemoryFolder | MemoryFile | undefined {
        if (!name || name === '.' || name === '..' || /[/\\]/.test(name)) {
            throw new TypeError('Name is not allowed.');
        }

        return this.children.get(name);
    }
}

export class MemoryFile {
    readonly kind = 'file';
    private content = new File([], '');
    /** Set to make the next writes fail as on a full disk. */
    static isDiskFull = false;

    constructor(
        public name: string,
        private folder: MemoryFolder,
    ) {}

    async getFile(): Promise<File> {
        if (this.folder.children.get(this.name) !== this) {
            throw failure('NotFoundError');
        }

        return new File([this.content], this.name, { lastModified: this.content.lastModified });
    }

    async move(folder: MemoryFolder, name: string): Promise<void> {
        if (folder.children.get(name)?.kind === 'directory') {
            throw failure('InvalidModificationError');
        }
        this.folder.children.delete(this.name);
        this.folder = folder;
        this.name = name;
        folder.children.set(name, this);
    }

    async createWritable({ keepExistingData = false } = {}) {
        const parts: BlobPart[] = keepExistingData ? [await this.content.arrayBuffer()] : [];

        return {
            seek: async () => undefined,
            write: async (data: string | Blob | BufferSource) => {
                if (MemoryFile.isDiskFull) {
                    // Chromium may blame the file that it reads.
                    throw failure(data instanceof Blob ? 'NotReadableError' : 'QuotaExceededError');
                }
                // Blobs of Node and of the emulated browser do not take each other.
                parts.push(typeof data === 'object' && 'arrayBuffer' in data ? await data.arrayBuffer() : data);
            },
            close: async () => {
                this.content = new File(parts, this.name);
            },
            abort: async () => undefined,
        };
    }
}
