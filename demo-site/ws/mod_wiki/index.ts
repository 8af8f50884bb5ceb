/*
 * Answers the web service calls for wikis: listing them, reading pages and files, editing, adding
 * and viewing. The functions check rights, call the helpers of wikis.ts in the order these need,
 * and shape the result. Calls that name a page get it through readable, which throws unless the
 * user may read its subwiki. An edit usually takes two calls: one locks the page and hands out its
 * source, the other writes the new text and releases the lock.
 */
import { activitiesOf, activityRecord, viewActivity } from '../../activities.ts';
import { notAllowed, SiteError } from '../../errors.ts';
import { bool, fn, int, list, oneOf, optional, record, text } from '../../functions.ts';
import { now } from '../../state.ts';
import { fillWikis } from './school.ts';
import {
    fileArea,
    findSection,
    findSubwiki,
    firstTitle,
    lock,
    mayAdd,
    mayWrite,
    noteChange,
    openSubwiki,
    pagesOf,
    placeOf,
    placesFor,
    readable,
    settingsOf,
    show,
    subwikisOf,
    unlock,
} from './wikis.ts';

export const part = { school: fillWikis };

export const mod_wiki_get_wikis_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    wikis: activitiesOf(call, 'wiki', courseids).map((module) => ({
        ...activityRecord(call, module),
        firstpagetitle: firstTitle(module),
        wikimode: settingsOf(module).individual ? 'individual' : 'collaborative',
        defaultformat: 'html',
        forceformat: 1,
        editbegin: 0,
        editend: 0,
        cancreatepages: mayAdd(call, module),
    })),
    warnings: [],
}));

/**
 * Goes by places and not by subwikis, so a wiki that nobody has begun is listed too, with the id
 * -1.
 */
export const mod_wiki_get_subwikis = fn({ wikiid: int }, (call, { wikiid }) => {
    const module = call.instance('wiki', wikiid);

    return {
        subwikis: placesFor(call, module).map((place) => ({
            id: findSubwiki(call.site, place)?.id ?? -1,
            wikiid,
            groupid: place.group,
            userid: place.user,
            canedit: mayWrite(call, place),
        })),
        warnings: [],
    };
});

/**
 * With these defaults placeOf takes the first place that suits the user. Where groups are visible
 * that is group 0, which placesFor puts first; in an individual wiki it is the user's own.
 */
const whose = { wikiid: int, groupid: optional(int, -1), userid: optional(int, 0) };

export const mod_wiki_get_subwiki_pages = fn(
    {
        ...whose,
        options: optional(
            record({
                sortby: optional(oneOf('id', 'title'), 'title'),
                sortdirection: optional(oneOf('ASC', 'DESC'), 'ASC'),
                includecontent: optional(bool, true),
            }),
        ),
    },
    (call, { wikiid, groupid, userid, options }) => {
        const module = call.instance('wiki', wikiid);
        // Undefined while the place has no subwiki. No page matches then, and the result is an
        // empty list instead of an error.
        const subwiki = findSubwiki(call.site, placeOf(call, module, groupid, userid));
        // The filter makes a new array, so sorting and reversing leave the stored list alone.
        // Subwikis can be compared as objects because openSubwiki hands out the existing one for a
        // place.
        const pages = pagesOf(call.site)
            .filter((page) => page.subwiki === subwiki)
            .sort((one, other) => (options?.sortby === 'id' ? one.id - other.id : one.title.localeCompare(other.title)));
        if (options?.sortdirection === 'DESC') {
            pages.reverse();
        }

        return {
            pages: pages.map((page) => {
                // Rendered even when the content is not wanted, since contentsize is the length in
                // bytes of the rendered page, not of its source.
                const content = show(call, page);

                return {
                    id: page.id,
                    subwikiid: page.subwiki.id,
                    title: call.name(page.title),
                    timecreated: page.timecreated,
                    timemodified: page.timemodified,
                    timerendered: page.timemodified,
                    userid: page.author,
                    pageviews: 0,
                    readonly: 0,
                    caneditpage: mayWrite(call, page.subwiki),
                    firstpage: page.title === firstTitle(module),
                    ...((options?.includecontent ?? true)
                        ? { cachedcontent: content, contentformat: 1 }
                        : { contentsize: Buffer.byteLength(content) }),
                };
            }),
            warnings: [],
        };
    },
);

export const mod_wiki_get_subwiki_files = fn(whose, (call, { wikiid, groupid, userid }) => {
    const subwiki = findSubwiki(call.site, placeOf(call, call.instance('wiki', wikiid), groupid, userid));

    return { files: subwiki ? call.site.filesIn(fileArea(subwiki)).map((file) => call.file(file)) : [], warnings: [] };
});

export const mod_wiki_get_page_contents = fn({ pageid: int }, (call, { pageid }) => {
    const page = readable(call, pageid);

    // Instance ids of tags are the page id times 10 plus the position: the second tag of page 12
    // gets 121. They stay distinct for up to ten tags a page.
    return {
        page: {
            id: page.id,
            wikiid: call.site.modules.get(page.subwiki.module)!.instance,
            subwikiid: page.subwiki.id,
            groupid: page.subwiki.group,
            userid: page.subwiki.user,
            title: call.name(page.title),
            cachedcontent: show(call, page),
            contentformat: 1,
            caneditpage: mayWrite(call, page.subwiki),
            version: page.version,
            tags: (page.tags ?? []).map((name, index) => ({
                id: index + 1,
                name,
                rawname: name,
                isstandard: false,
                tagcollid: 1,
                taginstanceid: page.id * 10 + index,
                taginstancecontextid: 1,
                itemid: page.id,
                ordering: index,
                flag: 0,
            })),
        },
        warnings: [],
    };
});

export const mod_wiki_get_page_for_editing = fn(
    { pageid: int, section: optional(text, ''), lockonly: optional(bool, false) },
    (call, { pageid, section, lockonly }) => {
        const page = readable(call, pageid);
        if (!mayWrite(call, page.subwiki)) {
            throw notAllowed('Save wiki pages');
        }
        // Without a section the range is the whole page. In 'The harbour', the section 'What lives
        // here' runs from its h1 past the h2 'Birds' up to 'When to go'. An unknown name throws
        // before anything is locked.
        const [start, end] = section ? findSection(page.source, section) : [0, page.source.length];
        // Happens with lockonly as well, which lets a client renew its 30 seconds without fetching
        // the text. Two users can hold different sections at once, but a lock on the whole page
        // excludes everybody else.
        lock(call, page, section);

        return {
            pagesection: {
                version: page.version,
                ...(lockonly ? {} : { content: page.source.slice(start, end), contentformat: page.format ?? 'html' }),
            },
        };
    },
);

export const mod_wiki_edit_page = fn(
    { pageid: int, content: text, section: optional(text, '') },
    (call, { pageid, content, section }) => {
        const page = readable(call, pageid);
        if (!mayWrite(call, page.subwiki)) {
            throw notAllowed('Save wiki pages');
        }
        // Searched again instead of kept from the first call, because a change to another section
        // may have moved this one.
        const [start, end] = section ? findSection(page.source, section) : [0, page.source.length];
        // The earlier lock may have run out and somebody else may have taken over. This throws
        // then, before the source is touched.
        lock(call, page, section);
        // The range begins at the heading itself, so the content has to bring the heading along or
        // the page loses it.
        page.source = page.source.slice(0, start) + content + page.source.slice(end);
        page.version++;
        page.timemodified = now();
        // Finds the lock by page, user and section, so the section must be the one given to lock.
        unlock(call, page, section);
        noteChange(call, page);

        return { pageid, warnings: [] };
    },
);

export const mod_wiki_new_page = fn(
    {
        title: text,
        content: text,
        contentformat: optional(oneOf('html', 'creole', 'nwiki')),
        subwikiid: optional(int),
        wikiid: optional(int),
        userid: optional(int, 0),
        groupid: optional(int, 0),
    },
    (call, { title, content, contentformat, subwikiid, wikiid, userid, groupid }) => {
        // An id that matches no subwiki, such as the -1 of a place not yet begun, falls back to
        // wikiid.
        const existing = subwikiid ? subwikisOf(call.site).find(({ id }) => id === subwikiid) : undefined;
        if (!existing && !wikiid) {
            throw new SiteError('wrongdata', 'No wiki was given for the page.');
        }
        const module = existing ? call.module(existing.module) : call.instance('wiki', wikiid!);
        // An existing subwiki decides the place, whatever groupid and userid say.
        const place = existing ?? { module: module.id, group: groupid, user: userid };
        // Called for the error alone. mayWrite lets a teacher pass for any group number, so a
        // group that the course does not have is stopped here.
        placeOf(call, module, place.group, place.user);
        if (!mayWrite(call, place) || !mayAdd(call, module)) {
            throw notAllowed('Create new wiki pages');
        }
        // Comes after the checks of rights, so a user who is refused does not open a subwiki.
        const subwiki = openSubwiki(call.site, place);
        // Titles are unique within a subwiki because show finds the target of a [[title]] by its
        // title. Another subwiki may use the same one.
        if (!title.trim() || pagesOf(call.site).some((page) => page.subwiki === subwiki && page.title === title)) {
            throw new SiteError('pageexists', 'This page already exists.');
        }
        const id = call.site.newId();
        const time = now();
        const page = {
            id,
            subwiki,
            title,
            source: content,
            format: contentformat,
            version: 1,
            author: call.user.id,
            timecreated: time,
            timemodified: time,
        };
        pagesOf(call.site).push(page);
        noteChange(call, page);

        return { pageid: id, warnings: [] };
    },
);

export const mod_wiki_view_wiki = fn({ wikiid: int }, (call, { wikiid }) => viewActivity(call, 'wiki', wikiid));

export const mod_wiki_view_page = fn({ pageid: int }, (call, { pageid }) => {
    // Throws for a page that the user may not read, before the view is passed on.
    const page = readable(call, pageid);

    return viewActivity(call, 'wiki', call.site.modules.get(page.subwiki.module)!.instance);
});
