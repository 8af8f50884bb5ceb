/*
 * Serves folder activities: it lists them with their display settings, records that one was
 * viewed, and adds a folder of 201 files to the demo school.
 */
import { activityRecord, activitiesOf, listFiles, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import type { Attachment } from '../school/build.ts';

/**
 * Twenty-five sheets make a week, and odd numbers are mornings: sheet 25 lies in /Week
 * 1/Mornings/, sheet 26 in /Week 2/Afternoons/.
 */
const note = (number: number): Attachment => ({
    name: `sheet ${number}.txt`,
    folder: `/Week ${Math.ceil(number / 25)}/${number % 2 ? 'Mornings' : 'Afternoons'}/`,
    mimetype: 'text/plain',
    content: Buffer.from(`Sheet ${number}: write down what you see.\n`),
});

export const part: Part = {
    contents: listFiles,
    school(school) {
        const readMe: Attachment = {
            name: 'read me first.txt',
            mimetype: 'text/plain',
            content: Buffer.from('One sheet for each morning, one for each afternoon.\n'),
        };
        // The index starts at 0 and the sheets at 1, hence the addition; 200 sheets fill eight
        // weeks. The read me names no folder, unlike the sheets.
        school
            .course('BENCH')
            .in('Files and links')
            .add('folder', 'Two hundred sheets in folders', {
                files: [readMe, ...Array.from({ length: 200 }, (_, index) => note(index + 1))],
            });
    },
};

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
