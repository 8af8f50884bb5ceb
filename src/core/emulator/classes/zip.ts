/*
 * Unpacks a zip archive into the app's files: the archive is read into a list of entries, the path
 * of each one is checked, and a few workers then write them side by side. The workers share one
 * queue and one counter, so progress counts finished entries, folders included, in whatever order
 * they end. Errors are logged here and not thrown on; the caller learns the outcome from the
 * number, 0 for success and -1 for a failure.
 */
import { inject, Injectable } from '@angular/core';

import { DeviceFiles } from '@device/files';
import { DeviceZip, DeviceZipProgress } from '@device/zip';
import { CoreLoggerProvider } from '@providers/logger';

import { readZip, ZipEntry } from './zip-reader';

/** How many files are unpacked at the same time. */
const parallel = 8;

@Injectable()
export class ZipMock extends DeviceZip {
    private readonly files = inject(DeviceFiles);
    private readonly logger = inject(CoreLoggerProvider).getInstance('ZipMock');

    async unzip(source: string, destination: string, onProgress?: (progress: DeviceZipProgress) => void): Promise<number> {
        try {
            const archive = await (await this.files.getFile(source, '')).file();
            const entries = (await readZip(archive)).map((entry) => ({ entry, path: safePath(entry.name) }));
            // Read before the workers start, because they empty the list as they go.
            const total = entries.length;
            let loaded = 0;

            // Each worker takes another entry as soon as its last one is written. The queue needs
            // no lock, since nothing else can run between the look at it and the removal.
            const unpackNext = async (): Promise<void> => {
                for (let next = entries.shift(); next; next = entries.shift()) {
                    await this.unpack(next.entry, destination, next.path);
                    onProgress?.({ loaded: ++loaded, total });
                }
            };
            // With 3 entries 3 workers start; with 20 there are 8, and 12 entries wait in the
            // queue. An empty archive starts none and gives 0.
            await Promise.all(Array.from({ length: Math.min(parallel, total) }, unpackNext));

            return 0;
        } catch (error) {
            this.logger.error(`Cannot unpack ${source}`, error);

            return -1;
        }
    }

    private async unpack(entry: ZipEntry, destination: string, path: string): Promise<void> {
        if (entry.isFolder) {
            await this.files.createDir(destination, path, true);

            return;
        }
        await this.files.writeFile(destination, path, await new Response(await entry.stream()).blob(), { replace: true });
    }
}

/** Where an entry lies under the destination. An archive with an entry that leads elsewhere is refused before anything is written. */
function safePath(name: string): string {
    // Some programs divide folders by backslashes.
    const path = name.replaceAll('\\', '/');
    if (path.split('/').includes('..')) {
        throw new Error('The archive holds a file that would leave its folder.');
    }

    return path;
}
