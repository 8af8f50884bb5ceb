/*
 * Serves pages as activities: the list by course with their text and files, the contents for a
 * download, and a pasted page for the school. The text of a page travels in two ways, inline as
 * content in the list and as an index.html entry among the module's contents.
 */
import { activityRecord, activitiesOf, contentArea, listFiles, viewActivity, type ContentEntry } from '../activities.ts';
import type { Call } from '../call.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import { pasted, pastedFiles } from '../school/pasted.ts';
import { serialize } from '../serialize.ts';
import { context, type Module } from '../state.ts';

/**
 * The page's own text is no stored file, so an entry for it is made up here, with a link and a
 * size of 0. It comes after the real files.
 */
function pageContents(call: Call, module: Module): ContentEntry[] {
    const index: ContentEntry = {
        type: 'file',
        filename: 'index.html',
        filepath: '/',
        filesize: 0,
        fileurl: `${call.url}/webservice/pluginfile.php/${context.module(module.id)}/mod_page/content/index.html?forcedownload=1`,
        timecreated: null,
        timemodified: module.timemodified,
        sortorder: null,
        userid: null,
        author: null,
        license: null,
        mimetype: 'text/html',
        isexternalfile: false,
    };

    return [...listFiles(call, module), index];
}

export const part: Part = {
    contents: pageContents,
    school(school) {
        school.course('BENCH').in('Files and links').add('page', 'A pasted page', { content: pasted, files: pastedFiles });
    },
};

/**
 * The revision is part of the area passed along with the text. In displayoptions the module's
 * settings are spread last, so they win over the defaults before them.
 */
export const mod_page_get_pages_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    pages: activitiesOf(call, 'page', courseids).map((module) => ({
        ...activityRecord(call, module),
        content: call.text(module.content, `${context.module(module.id)}/mod_page/content/${module.revision}`),
        contentformat: 1,
        contentfiles: call.site.filesIn(contentArea(module)).map((file) => call.file(file)),
        legacyfiles: 0,
        legacyfileslast: null,
        display: 5,
        displayoptions: serialize({ printheading: '1', printintro: '0', printlastmodified: '1', ...module.settings }),
        revision: module.revision,
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_page_view_page = fn({ pageid: int }, (call, { pageid }) => viewActivity(call, 'page', pageid));
