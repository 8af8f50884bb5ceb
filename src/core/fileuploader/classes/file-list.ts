import type { FileEntry } from '@device/files';
import type { CoreWSExternalFile } from '@providers/ws';

/** A file of the device in a form. `offline` marks one that is stored to be sent later, and must not be removed with the form. */
export type CoreLocalAttachment = FileEntry & { offline?: boolean };

/** A file that a form holds: one of the site, or one of the device. */
export type CoreAttachment = (CoreWSExternalFile & { offline?: boolean }) | CoreLocalAttachment;

/** How the site names a file of a draft area. */
export interface CoreDraftFile {
    filepath: string;
    filename: string;
}

export function isLocalFile(file: CoreAttachment): file is CoreLocalAttachment {
    return 'name' in file && !!file.name;
}

/** The same files in another order are another list. */
export function areFileListDifferent(a: readonly CoreAttachment[] = [], b: readonly CoreAttachment[] = []): boolean {
    return a.length !== b.length || a.some((file, index) => !isSameFile(file, b[index]));
}

/** The files of a draft area that are no longer in the list. */
export function getFilesToDelete(
    original: readonly CoreWSExternalFile[],
    current: readonly CoreAttachment[] = [],
): CoreDraftFile[] {
    const kept = new Set(current.map((file) => (isLocalFile(file) ? undefined : file.fileurl)));

    return original
        .filter(({ fileurl }) => !kept.has(fileurl))
        .map(({ filepath = '/', filename = '' }) => ({ filepath, filename }));
}

/** A file may have been replaced by another one of its name. */
function isSameFile(a: CoreAttachment, b: CoreAttachment): boolean {
    return isLocalFile(a) && isLocalFile(b)
        ? a.fullPath === b.fullPath
        : !isLocalFile(a) && !isLocalFile(b) && a.filename === b.filename;
}
