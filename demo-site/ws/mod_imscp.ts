/*
 * Builds a small content package and answers the calls about it. The table of contents is written
 * by hand beside the files, so the two have to agree: an href is the folder without its first
 * slash and then the name, as more/waves.html for waves.html in /more/. The two functions list the
 * packages of the courses asked for and pass on a view of one.
 */
import { activityRecord, activitiesOf, contentsEntry, listFiles, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import type { Attachment } from '../school/build.ts';
import { zonesOfTheShore } from '../school/drawings.ts';

/**
 * A page outside the root goes one step up to reach the shared style and script, so a folder may
 * be just one level deep. Text and more go into the HTML as they are and must be valid there.
 */
const page = (name: string, text: string, folder = '/', more = ''): Attachment => {
    const top = folder === '/' ? '' : '../';

    return {
        name,
        folder,
        mimetype: 'text/html',
        content: Buffer.from(
            `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${text}</title>` +
                `<link rel="stylesheet" href="${top}style.css"><h1>${text}</h1>${more}<script src="${top}script.js"></script></html>`,
        ),
    };
};

export const part: Part = {
    // 'Water and wind' and 'Currents' have no page of their own and only group what lies below
    // them. The level grows by one with each step down.
    contents: (call, module) => [
        contentsEntry(module, [
            { title: 'Tides', href: 'tides.html', level: 0, subitems: [] },
            {
                title: 'Water and wind',
                href: '',
                level: 0,
                subitems: [
                    { title: 'Waves', href: 'more/waves.html', level: 1, subitems: [] },
                    {
                        title: 'Currents',
                        href: '',
                        level: 1,
                        subitems: [{ title: 'Currents at 50%', href: 'more/currents at 50%.html', level: 2, subitems: [] }],
                    },
                ],
            },
        ]),
        ...listFiles(call, module),
    ],
    school(school) {
        school.addFiles('A content package', [
            page('tides.html', 'Why the tide turns', '/', '<p><a href="more/waves.html">On to the waves</a></p>'),
            page('waves.html', 'Where waves come from', '/more/', `<img src="../${zonesOfTheShore.name}" alt="" width="300">`),
            page('currents at 50%.html', 'Half of the water stays', '/more/'),
            zonesOfTheShore,
            { name: 'style.css', mimetype: 'text/css', content: Buffer.from('body { color: teal; font-family: sans-serif; }') },
            {
                name: 'script.js',
                mimetype: 'text/javascript',
                content: Buffer.from('document.body.append("Written by the script.");'),
            },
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
