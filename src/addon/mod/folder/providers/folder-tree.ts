import { CoreCourseModuleContent } from '@core/course/providers/records';

export interface AddonModFolderSubfolder {
    type: 'folder';
    name: string;
    /** From the top, without a slash at its end. */
    filepath: string;
    contents: AddonModFolderEntry[];
}

export type AddonModFolderEntry = AddonModFolderSubfolder | CoreCourseModuleContent;

export const isSubfolder = (entry: AddonModFolderEntry): entry is AddonModFolderSubfolder => entry.type === 'folder';

/** Puts files into the folders that their paths name. At the top, folders stand before files; all else keeps its order. */
export function formatContents(files: CoreCourseModuleContent[]): AddonModFolderEntry[] {
    const top: AddonModFolderEntry[] = [];
    const topFiles: AddonModFolderEntry[] = [];
    const known = new Map<string, AddonModFolderSubfolder>();
    for (const file of files) {
        const path = (file.filepath ?? '/').replace(/^\//, '').replace(/\/$/, '');
        let list = path ? top : topFiles;
        let filepath = '';
        for (const name of path ? path.split('/') : []) {
            filepath += `/${name}`;
            let folder = known.get(filepath);
            if (!folder) {
                folder = { type: 'folder', name, filepath, contents: [] };
                known.set(filepath, folder);
                list.push(folder);
            }
            list = folder.contents;
        }
        list.push(file);
    }

    return [...top, ...topFiles];
}
