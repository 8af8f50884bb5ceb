import { DeviceFileData, DeviceFileError, DeviceFileWriter } from '@device/files';
import { promiseWorks } from '@providers/utils/promises';

import { explain, fail } from './file-errors';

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

/**
 * Opens a file for writing. The browser swaps the content of an existing file at once; a new file is written elsewhere, and
 * gets its name only when it is whole.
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
    const parts = existing ? undefined : await getPartsFolder();
    const partName = crypto.randomUUID();
    const removePart = async () => parts?.removeEntry(partName).catch(() => undefined);

    try {
        const file = existing ?? (await parts!.getFileHandle(partName, { create: true }));
        const writable = await file.createWritable({ keepExistingData: append });
        if (append) {
            await writable.seek((await file.getFile()).size);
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
