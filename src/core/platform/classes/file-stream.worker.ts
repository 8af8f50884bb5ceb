// Writes files for pages that may not: browsers had `createSyncAccessHandle` in workers years before `createWritable`.
import type { FileStreamAnswer, FileStreamRequest } from './file-stream';

interface SyncFile {
    /** Gives how much was written. In the first browsers that had it, the others give promises. */
    write(data: Uint8Array, options: { at: number }): number;
    flush(): void | Promise<void>;
    close(): void | Promise<void>;
}

interface OpenFile {
    file: SyncFile;
    size: number;
}

/** How much of a file from outside is in memory at a time, in bytes. */
const CHUNK_SIZE = 4 * 1024 * 1024;

const files = new Map<string, OpenFile>();

async function open(path: string): Promise<OpenFile> {
    const names = path.split('/');
    let folder = await navigator.storage.getDirectory();
    for (const name of names.slice(0, -1)) {
        folder = await folder.getDirectoryHandle(name);
    }
    const handle = await folder.getFileHandle(names.at(-1)!);
    const file = await (handle as unknown as { createSyncAccessHandle(): Promise<SyncFile> }).createSyncAccessHandle();
    const opened = { file, size: 0 };
    files.set(path, opened);

    return opened;
}

async function write(path: string, data: Blob): Promise<void> {
    const opened = files.get(path) ?? (await open(path));
    for (let start = 0; start < data.size; start += CHUNK_SIZE) {
        const chunk = new Uint8Array(await data.slice(start, start + CHUNK_SIZE).arrayBuffer());
        const written = opened.file.write(chunk, { at: opened.size });
        if (written < chunk.length) {
            throw new DOMException('Only a part could be written.', 'QuotaExceededError');
        }
        opened.size += written;
    }
}

async function close(path: string): Promise<void> {
    const opened = files.get(path);
    files.delete(path);
    try {
        await opened?.file.flush();
    } finally {
        await opened?.file.close();
    }
}

/** One after the other: what belongs to a file keeps its order. */
let queue = Promise.resolve();

addEventListener('message', ({ data: [id, path, data] }: MessageEvent<FileStreamRequest>) => {
    queue = queue
        .then(() => (data ? write(path, data) : close(path)))
        .then(
            () => postMessage([id] satisfies FileStreamAnswer),
            ({ name, message }: Error) => postMessage([id, { name, message }] satisfies FileStreamAnswer),
        );
});
