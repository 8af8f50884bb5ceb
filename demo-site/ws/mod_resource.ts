/*
 * Serves files as activities of a course, and supplies three examples: a picture, a film and a
 * small website. Settings of a module pass through options, which splits them into the display
 * number and a serialized string of the rest; both the row on the course page and the web service
 * use it, so they agree. The files themselves are read from the module's content area on each
 * call. The website is put together in memory when the module loads, the film is read from disk
 * when the school is filled.
 */
import { readFileSync } from 'node:fs';

import { activityRecord, activitiesOf, contentArea, listFiles, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import type { Attachment } from '../school/build.ts';
import { zonesOfTheShore } from '../school/drawings.ts';
import { p } from '../school/text.ts';
import { serialize } from '../serialize.ts';
import type { Module } from '../state.ts';

/**
 * Takes display out of the defaults, because it travels as a field of its own and must not turn up
 * in the serialized string.
 */
const { display: automatic, ...usualOptions } = { display: 0, printintro: '1', showsize: '1', showtype: '1' };

/**
 * A module's settings win over the usual ones. With { printintro: '0' } the display stays 0, and
 * the string holds printintro '0' beside showsize '1' and showtype '1'.
 */
const options = ({ settings }: Module) => {
    const { display = automatic, ...others } = settings;

    return { display, displayoptions: serialize({ ...usualOptions, ...others }) };
};

/**
 * Title and text go in unescaped, so they have to be valid HTML already. The links to site/ are
 * relative and fit only while the style and the script lie in the folder /site/ of the same
 * activity.
 */
const page = (name: string, title: string, text: string): Attachment => ({
    name,
    mimetype: 'text/html',
    content: Buffer.from(
        `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title>` +
            `<link rel="stylesheet" href="site/style.css"><h1>${title}</h1>${text}<script src="site/count.js"></script></html>`,
    ),
});

/** A little website: pages that link to each other, with a style, a picture and a script in a folder. */
const website: Attachment[] = [
    page('index.html', 'The shore in numbers', '<p><a href="crabs.html">Crabs</a></p><button id="count">Counted: 0</button>'),
    page(
        'crabs.html',
        'Ten legs',
        `<img src="site/${zonesOfTheShore.name}" alt="" width="300"><p><a href="index.html">Back</a></p>`,
    ),
    {
        name: 'style.css',
        folder: '/site/',
        mimetype: 'text/css',
        content: Buffer.from('body { margin: 2rem; font-family: sans-serif; background: #eef6f6; }'),
    },
    {
        name: 'count.js',
        folder: '/site/',
        mimetype: 'text/javascript',
        content: Buffer.from(
            'let n = 0; const b = document.getElementById("count"); b?.addEventListener("click", () => (b.textContent = `Counted: ${++n}`));',
        ),
    },
    { ...zonesOfTheShore, folder: '/site/' },
];

/**
 * 1023 gives "1023 bytes" and 1536 gives "1.5 KB". There is no larger unit, so two megabytes read
 * as "2048.0 KB".
 */
const readableSize = (bytes: number) => (bytes < 1024 ? `${bytes} bytes` : `${(bytes / 1024).toFixed(1)} KB`);

export const part: Part = {
    contents: listFiles,
    // Only the first file of the area is measured, even when there are several. Without a file,
    // afterlink is undefined and no size is shown.
    row: (call, module) => {
        const [file] = call.site.filesIn(contentArea(module));
        const { displayoptions } = options(module);

        return {
            afterlink: file && `<span class="resourcelinkdetails">${readableSize(file.content.length)}</span>`,
            customdata: displayoptions,
        };
    },
    // The film is read synchronously here, so a missing tides.webm stops the filling of the school
    // with an error.
    school(school) {
        school
            .course('BENCH')
            .in('Files and links')
            .add('resource', 'A picture', {
                intro: p('Four zones, from dry to wet.'),
                files: [zonesOfTheShore],
                settings: { display: 1 },
            })
            .add('resource', 'A film', {
                intro: p('A day at the harbour wall, in ten seconds.'),
                files: [
                    {
                        name: 'tides.webm',
                        mimetype: 'video/webm',
                        content: readFileSync(`${import.meta.dirname}/../school/films/tides.webm`),
                    },
                ],
                settings: { printintro: '0' },
            })
            .add('resource', 'A little website', { files: website });
    },
};

/**
 * The spread of options adds display and displayoptions to each record. Left out, courseids
 * becomes an empty list, which activitiesOf has to interpret.
 */
export const mod_resource_get_resources_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    resources: activitiesOf(call, 'resource', courseids).map((module) => ({
        ...activityRecord(call, module),
        contentfiles: call.site.filesIn(contentArea(module)).map((file) => call.file(file)),
        tobemigrated: 0,
        legacyfiles: 0,
        legacyfileslast: null,
        ...options(module),
        filterfiles: 0,
        revision: module.revision,
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

/**
 * The id is that of the resource, not of the course module.
 */
export const mod_resource_view_resource = fn({ resourceid: int }, (call, { resourceid }) =>
    viewActivity(call, 'resource', resourceid),
);
