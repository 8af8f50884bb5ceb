import type { FileEntry } from '@device/files';
import { CoreFile } from '@providers/file';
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

/** The folder of a file, from "/" to "/". What people add has none. */
export function getFolder(file: CoreAttachment): string {
    const path = (!isLocalFile(file) && file.filepath?.replace(/^\/+|\/+$/g, '')) || '';

    return path ? `/${path}/` : '/';
}

/** Where a file lies among those of its form: two folders may hold files of one name. */
export function getPath(file: CoreAttachment): string {
    return getFolder(file) + ((isLocalFile(file) ? file.name : file.filename) ?? '');
}

/** Sites leave these signs out of names. The others that they do not take, the app keeps out itself. */
export const toSiteName = (name: string): string => name.replace(/[&'`]/g, '');

/** The name of a file without the number that it gets where its own is taken. */
const getStem = (name = ''): string =>
    toSiteName(name)
        .replace(/\(\d+\)(?=(\.[^.]*)?$)/, '')
        .toLowerCase();

/** Those of some files of the device that the site has not got. */
export function findMissingFiles<File extends { filename: string; filesize: number }>(
    files: readonly File[],
    onSite: readonly CoreWSExternalFile[],
): File[] {
    const left = [...onSite];

    return files.filter(({ filename, filesize }) => {
        const arrived = left.findIndex(
            (file) => Number(file.filesize) === filesize && getStem(file.filename) === getStem(filename),
        );
        if (arrived >= 0) {
            left.splice(arrived, 1);
        }

        return arrived < 0;
    });
}

/** The names that are taken where new files go, as sites write them, in lower case. */
export function getTakenNames(files: readonly CoreAttachment[]): Record<string, true> {
    return Object.fromEntries(
        files
            .filter((file) => getFolder(file) === '/')
            .map((file) => [toSiteName(getPath(file).slice(1)).toLowerCase(), true] as const),
    );
}

/** The name for a new file, which is taken then: its own, or else one with a number. */
export function takeName(taken: Record<string, true>, name: string): string {
    const written = toSiteName(name);
    const free = CoreFile.instance.calculateUniqueName(taken, written);
    taken[free.toLowerCase()] = true;

    return free === written ? name : free;
}

/** What has to be known of a file of the site to hand it in again as it is. */
export function describeSiteFile(file: CoreWSExternalFile): CoreWSExternalFile {
    const { filename, filepath, fileurl, url, filesize, timemodified, isexternalfile, repositorytype } = file;
    const known = { filename, filepath, fileurl, url, filesize, timemodified, isexternalfile, repositorytype };

    return Object.fromEntries(Object.entries(known).filter(([, value]) => value !== undefined && value !== null));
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
    // Addresses of drafts change with each step that is saved.
    const kept = new Set(current.flatMap((file) => (isLocalFile(file) ? [] : [getPath(file), file.fileurl])));

    return original
        .filter((file) => !kept.has(getPath(file)) && !kept.has(file.fileurl))
        .map(({ filepath = '/', filename = '' }) => ({ filepath, filename }));
}

/** A file may have been replaced by another one of its name. */
function isSameFile(a: CoreAttachment, b: CoreAttachment): boolean {
    return isLocalFile(a) && isLocalFile(b)
        ? a.fullPath === b.fullPath
        : !isLocalFile(a) && !isLocalFile(b) && getPath(a) === getPath(b);
}
