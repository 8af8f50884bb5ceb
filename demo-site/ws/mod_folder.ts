import { activityRecord, activitiesOf, listFiles, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';

export const part: Part = { contents: listFiles };

export const mod_folder_get_folders_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    folders: activitiesOf(call, 'folder', courseids).map((module) => ({
        ...activityRecord(call, module),
        revision: module.revision,
        timemodified: module.timemodified,
        display: 0,
        showexpanded: 1,
        showdownloadfolder: 1,
    })),
    warnings: [],
}));

export const mod_folder_view_folder = fn({ folderid: int }, (call, { folderid }) => viewActivity(call, 'folder', folderid));
