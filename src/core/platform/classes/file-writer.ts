import { DeviceFileData, DeviceFileError, DeviceFileWriter } from '@device/files';
import { promiseWorks } from '@providers/utils/promises';

import { explain, fail } from './file-errors';
import { canWrite, FileStream, fillFile } from './file-stream';

/** Holds files that are not whole yet. */
export const PARTS_FOLDER = '.parts';

declare global {
    interface FileSystemFileHandle {
        /** Takes the place of what stands there. */
        move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
    }
}

/** Moves a file over what stands there. The browser refuses while somebody else is doing the same: then it is tried again. */
export async function moveFile(file: FileSystemFileHandle, folder: FileSystemDirectoryHandle, name: string): Promise<void> {
    for (let triesLeft = 20; ; triesLeft--) {
        try {
            return await file.move(folder, name);
        } catch (error) {
            if ((error as Error).name !== 'NoModificationAllowedError' || !triesLeft) {
                throw explain(error);
            }
            await new Promise((resolve) => setTimeout(resolve, 25));
        }
    }
}

/** Where there is no room for a piece of a file from outside, the browser may say that it cannot read that file. */
async function failToWrite(error: unknown, data: DeviceFileData): Promise<never> {
    const { name, message } = error as Error;
    if (name === 'NotReadableError' && data instanceof Blob) {
        const isReadable = await promiseWorks(data.slice(0, 1).arrayBuffer());
        if (isReadable) {
            throw new DeviceFileError(DeviceFileError.QUOTA_EXCEEDED, message);
        }
    }
    throw explain(error);
}

async function changeFile(file: FileSystemFileHandle, append: boolean): Promise<FileStream> {
    const stream = await file.createWritable({ keepExistingData: append });
    if (append) {
        await stream.seek((await file.getFile()).size);
    }

    return stream;
}

/**
 * Opens a file for writing. A new file is written elsewhere, and gets its name only when it is whole. The content of an existing one
 * is swapped by the browser, or the file is written anew like the others.
 *
 * @param existing the file, when there is one of this name.
 * @param getPartsFolder gives the folder for new files.
 */
export async function openWriter(
    folder: FileSystemDirectoryHandle,
    name: string,
    existing: FileSystemFileHandle | void,
    getPartsFolder: () => Promise<FileSystemDirectoryHandle>,
    append = false,
): Promise<Omit<DeviceFileWriter, 'close'> & { close(): Promise<FileSystemFileHandle> }> {
    const changed = existing && canWrite(existing) ? existing : undefined;
    const parts = changed ? undefined : await getPartsFolder();
    const partName = crypto.randomUUID();
    const removePart = async () => parts?.removeEntry(partName).catch(() => undefined);

    try {
        const file = changed ?? (await parts!.getFileHandle(partName, { create: true }));
        const writable = await (changed ? changeFile(changed, append) : fillFile(file, `${PARTS_FOLDER}/${partName}`));
        if (append && existing && !changed) {
            await writable.write(await existing.getFile());
        }

        return {
            write: (data) => writable.write(data).catch((error) => failToWrite(error, data)),
            close: async () => {
                await writable.close().catch(fail);
                if (parts) {
                    await moveFile(file, folder, name);
                }

                return file;
            },
            abort: async () => {
                await writable.abort().catch(() => undefined);
                await removePart();
            },
        };
    } catch (error) {
        await removePart();
        throw explain(error);
    }
}
