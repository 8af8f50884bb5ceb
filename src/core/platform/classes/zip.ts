import { inject, Injectable } from '@angular/core';

import { DeviceFiles } from '@device/files';
import { DeviceZip, DeviceZipProgress } from '@device/zip';
import { CoreLoggerProvider } from '@providers/logger';

import type { ZipEntry } from './zip-reader';

/** How many files are unpacked at the same time. */
const parallel = 24;
/** Up to this size, in bytes, a file is unpacked in memory. */
const smallSize = 1048576;
const blockSize = 4 * smallSize;
/** More than the name and what else precedes the content of a file in an archive usually take. */
const headerSize = 1024;

@Injectable()
export class BrowserZip extends DeviceZip {
    private readonly files = inject(DeviceFiles);
    private readonly logger = inject(CoreLoggerProvider).getInstance('BrowserZip');

    async list(source: string): Promise<string[]> {
        const archive = await (await this.files.getFile(source, '')).file();

        return (await this.readEntries(archive)).map(({ name }) => name);
    }

    async read(source: string, name: string): Promise<Blob> {
        const archive = await (await this.files.getFile(source, '')).file();
        const entry = (await this.readEntries(archive)).find((other) => other.name === name);
        if (!entry) {
            throw new Error(`The archive holds no ${name}.`);
        }

        return new Response(await entry.stream()).blob();
    }

    async unzip(source: string, destination: string, onProgress?: (progress: DeviceZipProgress) => void): Promise<number> {
        try {
            const archive = await (await this.files.getFile(source, '')).file();
            const entries = (await this.readEntries(archive)).map((entry) => ({ entry, path: safePath(entry.name) }));
            const total = entries.length;
            const blocks = new Blocks(archive);
            let loaded = 0;

            const unpackNext = async (): Promise<void> => {
                for (let next = entries.shift(); next; next = entries.shift()) {
                    await this.unpack(next.entry, destination, next.path, blocks);
                    onProgress?.({ loaded: ++loaded, total });
                }
            };
            await Promise.all(Array.from({ length: Math.min(parallel, total) }, unpackNext));

            return 0;
        } catch (error) {
            this.logger.error(`Cannot unpack ${source}`, error);

            return -1;
        }
    }

    private async readEntries(archive: Blob): Promise<ZipEntry[]> {
        return (await import('./zip-reader')).readZip(archive);
    }

    private async unpack(entry: ZipEntry, destination: string, path: string, blocks: Blocks): Promise<void> {
        if (entry.isFolder) {
            await this.files.createDir(destination, path, true);

            return;
        }
        const { offset, size, unpackedSize } = entry.place;
        const isSmall = Math.max(size, unpackedSize) <= smallSize;
        // In memory a large file would take too much room, and on the disk a small one too much time.
        const { unpackPart } = await import('./zip-reader');
        const part = isSmall && (await unpackPart(await blocks.read(offset, headerSize + size), entry.place));
        const content = part ? part.buffer : await new Response(await entry.stream()).blob();
        await this.files.writeFile(destination, path, content, { replace: true });
    }
}

/** Reads a file in large blocks, since each read takes as long as writing a small file. */
class Blocks {
    private block?: { start: number; end: number; bytes: Promise<Uint8Array<ArrayBuffer>> };

    constructor(private readonly file: Blob) {}

    async read(start: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
        const end = Math.min(start + length, this.file.size);
        if (!this.block || start < this.block.start || end > this.block.end) {
            const blockEnd = Math.min(start + blockSize, this.file.size);
            const bytes = this.file.slice(start, blockEnd).arrayBuffer();
            this.block = { start, end: blockEnd, bytes: bytes.then((buffer) => new Uint8Array(buffer)) };
        }
        const block = this.block;

        return (await block.bytes).subarray(start - block.start, end - block.start);
    }
}

/** Where an entry lies under the destination. An archive with an entry that leads elsewhere is refused before anything is written. */
function safePath(name: string): string {
    if (name.split('/').includes('..')) {
        throw new Error('The archive holds a file that would leave its folder.');
    }

    return name;
}
