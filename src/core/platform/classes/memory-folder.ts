function failure(name: string): DOMException {
    return new DOMException(name, name);
}

/** Stands in for the browser's folder handle, as far as the app uses it, where a private window has none. */
export class MemoryFolder {
    readonly kind = 'directory';
    readonly children = new Map<string, MemoryFolder | MemoryFile>();

    constructor(readonly name: string) {}

    async getDirectoryHandle(name: string, { create = false } = {}): Promise<MemoryFolder> {
        const found = this.find(name) ?? (create ? this.createFolder(name) : undefined);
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
        const found = this.find(name) ?? (create ? this.createFile(name) : undefined);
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

    protected createFolder(name: string): MemoryFolder {
        return new MemoryFolder(name);
    }

    protected createFile(name: string): MemoryFile {
        return new MemoryFile(name, this);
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
                // A file from outside may be gone later.
                parts.push(typeof data === 'object' && 'arrayBuffer' in data ? await data.arrayBuffer() : data);
            },
            close: async () => {
                this.content = new File(parts, this.name);
            },
            abort: async () => undefined,
        };
    }
}
