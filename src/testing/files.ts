import { Injectable } from '@angular/core';

import { BrowserFile } from '@core/platform/classes/file';
import { MemoryFile as PlainFile, MemoryFolder as PlainFolder } from '@core/platform/classes/memory-folder';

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

/** A folder in memory whose files can be made to fail. */
export class MemoryFolder extends PlainFolder {
    protected override createFolder(name: string): MemoryFolder {
        return new MemoryFolder(name);
    }

    protected override createFile(name: string): MemoryFile {
        return new MemoryFile(name, this);
    }
}

export class MemoryFile extends PlainFile {
    /** Set to make the next writes fail as on a full disk. */
    static isDiskFull = false;

    override async createWritable(options?: { keepExistingData?: boolean }) {
        const stream = await super.createWritable(options);

        return {
            ...stream,
            write: async (data: string | Blob | BufferSource) => {
                if (MemoryFile.isDiskFull) {
                    // Chromium may blame the file that it reads.
                    throw new DOMException('', data instanceof Blob ? 'NotReadableError' : 'QuotaExceededError');
                }
                await stream.write(data);
            },
        };
    }
}
