import { activityRecord, activitiesOf, contentsEntry, listFiles, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import type { Attachment } from '../school/build.ts';

const page = (name: string, text: string): Attachment => ({
    name,
    mimetype: 'text/html',
    content: Buffer.from(`<!doctype html><title>${text}</title><link rel="stylesheet" href="style.css"><h1>${text}</h1>`),
});

export const part: Part = {
    contents: (call, module) => [
        contentsEntry(module, [
            { title: 'Tides', href: 'tides.html', level: 0, subitems: [] },
            { title: 'Waves', href: 'waves.html', level: 0, subitems: [] },
        ]),
        ...listFiles(call, module),
    ],
    school(school) {
        school.addFiles('A content package', [
            page('tides.html', 'Why the tide turns'),
            page('waves.html', 'Where waves come from'),
            { name: 'style.css', mimetype: 'text/css', content: Buffer.from('h1 { color: teal; font-family: sans-serif; }') },
        ]);
    },
};

export const mod_imscp_get_imscps_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    imscps: activitiesOf(call, 'imscp', courseids).map((module) => ({
        ...activityRecord(call, module),
        revision: module.revision,
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_imscp_view_imscp = fn({ imscpid: int }, (call, { imscpid }) => viewActivity(call, 'imscp', imscpid));
