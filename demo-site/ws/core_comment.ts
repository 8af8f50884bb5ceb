/*
 * Keeps the comments on all kinds of items in one array per site and answers the calls to read,
 * add and delete them. `nameOf` joins the values that point to an item into one text, and a
 * comment belongs to an item if its `about` equals that text. New comments go to the end, so the
 * array stays oldest first and reading turns a copy round. `describe` gives the form of the answer
 * and also settles who may delete.
 */
import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { escapeHtml } from '../filters.ts';
import { fn, int, list, optional, record, text } from '../functions.ts';
import { fullName } from '../people.ts';
import { day, now } from '../state.ts';
import { blindIdOf, settingsOf } from './mod_assign/work.ts';

interface Comment {
    id: number;
    /** What it is about: context, component, item and area. */
    about: string;
    userid: number;
    content: string;
    timecreated: number;
}

const PAGE_SIZE = 15;

/**
 * Reading and adding share these parameters, so both build the same key for the same item.
 */
const item = { contextlevel: text, instanceid: int, component: text, itemid: int, area: optional(text, '') };

/**
 * The order of the parts is part of the key: context user 3, component blog, item 2 and area
 * format_blog give "user:3:blog:2:format_blog". Another order would no longer find the comments
 * stored under the old one.
 */
const nameOf = (values: { contextlevel: string; instanceid: number; component: string; itemid: number; area: string }) =>
    [values.contextlevel, values.instanceid, values.component, values.itemid, values.area].join(':');

/** All comments, oldest first. */
const commentsOf = (call: Call): Comment[] =>
    call.site.store('core_comment', () => [
        {
            id: call.site.newId(),
            about: 'user:3:blog:2:format_blog',
            userid: 12,
            content: 'I was there at low tide. You can see five of the old piles!',
            timecreated: now() - day,
        },
        {
            id: call.site.newId(),
            about: 'user:3:blog:2:format_blog',
            userid: 7,
            content: 'Can we go there with the class?',
            timecreated: now() - day / 2,
        },
    ]);

const describe = (call: Call, { id, userid, content, timecreated }: Comment) => {
    // Takes for granted that the author is among the users of the site.
    const user = call.site.users.get(userid)!;

    // Content is stored as typed and escaped here. Line breaks are replaced after the escaping, or
    // their tags would show as text.
    return {
        id,
        content: `<div class="text_to_html">${escapeHtml(content).replace(/\n/g, '<br />')}</div>`,
        format: 0,
        timecreated,
        userid,
        fullname: fullName(user),
        delete: userid === call.user.id || call.user.username === 'teacher',
    };
};

/** Who grades blindly reads comments of numbers, not of people. */
const hideAuthor = (call: Call, { component, instanceid }: { component: string; instanceid: number }, { userid }: Comment) => {
    // Only for comments on assignment submissions is `instanceid` looked up as a module; for all
    // others the name stays.
    const module = component === 'assignsubmission_comments' ? call.site.modules.get(instanceid) : undefined;

    // The caller spreads this after the description, so a `fullname` here replaces the real one,
    // and an empty object changes nothing. One's own comments keep their name.
    return module && settingsOf(module).blind && userid !== call.user.id
        ? { fullname: `Participant ${blindIdOf(call.site, module, userid)}` }
        : {};
};

/** Newest first, one page at a time. */
export const core_comment_get_comments = fn({ ...item, page: optional(int, 0) }, (call, { page, ...values }) => {
    const about = nameOf(values);
    const comments = commentsOf(call)
        .filter((comment) => comment.about === about)
        .toReversed();

    // Page 1 is slice(15, 30). `count` covers all comments on the item, not just those of the
    // page.
    return {
        comments: comments.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map((comment) => ({
            ...describe(call, comment),
            ...hideAuthor(call, values, comment),
        })),
        count: comments.length,
        perpage: PAGE_SIZE,
        canpost: true,
        warnings: [],
    };
});

export const core_comment_add_comments = fn({ comments: list(record({ ...item, content: text })) }, (call, { comments }) =>
    comments.map(({ content, ...values }) => {
        // Only the whole word counts, in any case: "Spam!" is refused, "spammer" passes. The check
        // comes before the comment is stored.
        if (/\bspam\b/i.test(content)) {
            throw new SiteError('commentrefused', 'This comment is not allowed here.');
        }
        const comment = {
            id: call.site.newId(),
            about: nameOf(values),
            userid: call.user.id,
            content,
            timecreated: now(),
        };
        commentsOf(call).push(comment);

        return describe(call, comment);
    }),
);

export const core_comment_delete_comments = fn({ comments: list(int) }, (call, { comments: ids }) => {
    const all = commentsOf(call);
    // Looks up and checks each comment before the first one is removed, so a refusal leaves the
    // list as it was. The permission is the same `delete` flag that clients receive.
    const doomed = ids.map((id) => {
        const comment = all.find((entry) => entry.id === id);
        if (!comment) {
            throw new SiteError('invalidrecord', 'This comment does not exist.');
        }
        if (!describe(call, comment).delete) {
            throw new SiteError('nopermissiontodelentry', 'You may not delete this comment.');
        }

        return comment;
    });
    // Positions are looked up one by one, as each removal shifts those behind it.
    doomed.forEach((comment) => all.splice(all.indexOf(comment), 1));

    return [];
});
