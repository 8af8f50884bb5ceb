import type { DeviceFileData } from '@device/files';

/** The number of the request, the path of the file, and what to write; without that the file is closed. */
export type FileStreamRequest = [id: number, path: string, data?: Blob];
export type FileStreamAnswer = [id: number, error?: { name: string; message: string }];

/** What writes one file. */
export interface FileStream {
    write(data: DeviceFileData): Promise<void>;
    close(): Promise<void>;
    abort(): Promise<void>;
}

let worker: Worker | undefined;
let lastId = 0;
const pending = new Map<number, PromiseWithResolvers<void>>();

function ask(path: string, data?: Blob): Promise<void> {
    if (!worker) {
        worker = new Worker(new URL('./file-stream.worker', import.meta.url), { type: 'module' });
        worker.onmessage = ({ data: [id, error] }: MessageEvent<FileStreamAnswer>) => {
            const { resolve, reject } = pending.get(id)!;
            pending.delete(id);
            if (error) {
                reject(new DOMException(error.message, error.name));
            } else {
                resolve();
            }
        };
        worker.onerror = () => {
            worker = undefined;
            pending.forEach(({ reject }) => reject(new DOMException('Files cannot be written.', 'NotReadableError')));
            pending.clear();
        };
    }
    const answer = Promise.withResolvers<void>();
    pending.set(++lastId, answer);
    worker.postMessage([lastId, path, data] satisfies FileStreamRequest);

    return answer.promise;
}

/** Whether the page itself may write: then the browser also keeps the old content until the new one is whole. */
export function canWrite(file: FileSystemFileHandle): boolean {
    return 'createWritable' in file;
}

/**
 * Fills a new file.
 *
 * @param path where it lies, for browsers that let only workers write.
 */
export async function fillFile(file: FileSystemFileHandle, path: string): Promise<FileStream> {
    return canWrite(file)
        ? file.createWritable()
        : {
              write: (data) => ask(path, data instanceof Blob ? data : new Blob([data])),
              close: () => ask(path),
              abort: () => ask(path),
          };
}
