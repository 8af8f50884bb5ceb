import { activityRecord, activitiesOf, viewActivity, type ContentEntry } from '../activities.ts';
import type { Call } from '../call.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import { serialize } from '../serialize.ts';
import type { Module } from '../state.ts';

function linkContents(_call: Call, module: Module): ContentEntry[] {
    return [
        {
            type: 'url',
            filename: module.name,
            filepath: null,
            filesize: 0,
            fileurl: module.content,
            timecreated: null,
            timemodified: module.timemodified,
            sortorder: null,
            userid: null,
            author: null,
            license: null,
            mimetype: '',
            isexternalfile: false,
        },
    ];
}

export const part: Part = { contents: linkContents };

export const mod_url_get_urls_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    urls: activitiesOf(call, 'url', courseids).map((module) => ({
        ...activityRecord(call, module),
        externalurl: module.content,
        display: 0,
        displayoptions: serialize({ printintro: '1', ...module.settings }),
        parameters: serialize({}),
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_url_view_url = fn({ urlid: int }, (call, { urlid }) => viewActivity(call, 'url', urlid));
