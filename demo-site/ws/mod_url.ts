/*
 * Serves activities that are links, whose content is a full address or a path on the site. The
 * resolved address goes out in two ways: as the single entry of a module's contents, and in the
 * list of links by course. That list adds the display settings as well.
 */
import { activityRecord, activitiesOf, viewActivity, type ContentEntry } from '../activities.ts';
import type { Call } from '../call.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import { p } from '../school/text.ts';
import { serialize } from '../serialize.ts';
import type { Module } from '../state.ts';

/**
 * Takes display out of the settings, 0 if absent, and serializes the others along with printintro.
 * The others are spread last, so a printintro among them wins over the '1'. Settings of { display:
 * 2 } give the display 2 and options with nothing but printintro.
 */
const options = ({ settings: { display = 0, ...others } }: Module) => ({
    display,
    displayoptions: serialize({ printintro: '1', ...others }),
});

/** A content without a host leads to the site itself. */
const addressOf = (call: Call, { content }: Module): string => new URL(content, `${call.url}/`).href;

function linkContents(call: Call, module: Module): ContentEntry[] {
    return [
        {
            type: 'url',
            filename: module.name,
            filepath: null,
            filesize: 0,
            fileurl: addressOf(call, module),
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

export const part: Part = {
    contents: linkContents,
    school(school) {
        // Looked up first because the id becomes part of the first link's address.
        const { id } = school.activity('Why there are tides');
        school
            .course('BENCH')
            .in('Files and links')
            .add('url', 'A link into another course', { content: `/mod/page/view.php?id=${id}` })
            .add('url', 'A link to a picture', { content: `/pix/shore.svg`, intro: p('Drawn for the harbour office.') })
            .add('url', 'A page shown here', { content: '/?embedded=1', settings: { display: 2 } });
    },
};

export const mod_url_get_urls_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    urls: activitiesOf(call, 'url', courseids).map((module) => ({
        ...activityRecord(call, module),
        externalurl: addressOf(call, module),
        ...options(module),
        parameters: serialize({}),
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_url_view_url = fn({ urlid: int }, (call, { urlid }) => viewActivity(call, 'url', urlid));
