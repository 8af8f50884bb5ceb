/*
 * Answers questions about tags from a fixed list held in memory: which collections exist, which
 * tags match a search, and what carries a given tag. For the last, the tag is looked up first,
 * then areasOf gathers the carriers of each kind as ready-made HTML snippets, and the caller gets
 * them one page at a time. Some carriers are named in the tag list itself; blog posts, database
 * entries, wiki pages and glossary entries are matched by the tag's name instead.
 */
import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { escapeHtml } from '../filters.ts';
import { bool, fn, int, optional, record, text } from '../functions.ts';
import { fullName } from '../people.ts';
import type { Module } from '../state.ts';
import { listTagged } from './mod_data/records.ts';
import { listTagged as listTaggedWords } from './mod_glossary/entries.ts';
import { pagesOf as wikiPagesOf } from './mod_wiki/wikis.ts';

/** How many things a page of one kind lists. */
const PAGE_LENGTH = 20;

/**
 * Carriers are held by name, not by id: courses has course short names and people has usernames.
 * For activities only the presence of the list counts, since its content is not read. It brings in
 * the modules of the tagged courses, so it yields nothing on a tag without courses.
 */
interface Tag {
    id: number;
    name: string;
    collection: number;
    courses?: string[];
    activities?: string[];
    people?: string[];
    /** Whether something carries it that no app shows. */
    isUnknown?: boolean;
}

/**
 * A tag points here through its collection number, so the ids must agree with the list of tags
 * below.
 */
const collections = [
    { id: 1, name: '', isdefault: true },
    { id: 2, name: 'Field work', isdefault: false },
];

/**
 * Names must be in lower case, because both lookups put the caller's text in lower case but
 * compare it with the name as it stands. The generated tags get ids from 10 upwards in the order
 * of the words, so birds is 10 and boats is 11. They bring the list close to a full page of cloud
 * entries and leave ids 5 to 9 free.
 */
const tags: Tag[] = [
    { id: 1, name: 'shore', collection: 1, courses: ['SHORE'], activities: ['*'], people: ['student', 'teacher'] },
    { id: 2, name: 'numbers', collection: 1, people: ['student'] },
    { id: 3, name: 'tide tables', collection: 2, courses: ['SHORE'], isUnknown: true },
    { id: 4, name: 'الشاطئ', collection: 2, people: ['teacher'] },
    ...'birds boats chalk driftwood eels fog gulls harbour islands jetties kelp limpets mussels nets oysters'
        .split(' ')
        .map((name, index) => ({ id: 10 + index, name, collection: 1, people: ['student'] })),
];

/** The kinds of things that carry a tag, as the site renders each of them. */
function areasOf(call: Call, tag: Tag) {
    const { site, url } = call;
    // A tag without a list of courses makes the optional call undefined, which the filter treats
    // as no match.
    const courses = [...site.courses.values()].filter(({ shortname }) => tag.courses?.includes(shortname));
    // Each module in each section of the tagged courses counts as tagged; single activities cannot
    // be picked out.
    const modules = tag.activities ? courses.flatMap((course) => course.sections.flatMap((section) => section.modules)) : [];
    // The book is found by its name, and it drops out for a caller who cannot open it.
    const books = [site.moduleCalled('A book')].filter((module) => call.canOpen(module));
    // The link leads to one fixed chapter. The module's name is escaped here because the string
    // goes into the reply as HTML.
    const chapterLink = ({ instance, name }: Module) =>
        `<li class="media"><div class="media-body"><div class="media-heading"><a href="${url}/mod/book/view.php?b=${instance}&amp;chapterid=15">On the shore</a></div><div>${escapeHtml(name)}</div></div></li>`;
    // The blog's store is shared by key with whatever else asks for it. The second argument
    // supplies an empty list to start from, so the filter further down also works before anyone
    // has posted.
    const posts = site.store('core_blog', () => [] as { id: number; userid: number; subject: string; tags: string[] }[]);
    const people = [...site.users.values()].filter(({ username }) => tag.people?.includes(username));

    // Each entry is one kind of carrier, and ta is the number by which a caller asks for that
    // kind. Entries marked with list hold li elements and need a ul around them, which is added
    // only after paging. Kinds without items are removed at the end, so a caller sees no empty
    // areas. The order here is the order of the reply, and ta does not follow it.
    return [
        {
            ta: 1,
            component: 'core',
            itemtype: 'user',
            items: people.map(
                (user) =>
                    `<div class="user-box"><a href="${url}/user/profile.php?id=${user.id}"><img class="userpicture" src="${call.userPicture(user)}" alt=""></a>${escapeHtml(fullName(user))}</div>`,
            ),
        },
        {
            ta: 2,
            component: 'core',
            itemtype: 'course',
            items: courses.map(
                ({ id, fullname }) =>
                    `<div class="coursebox" data-courseid="${id}"><h3 class="coursename"><a href="${url}/course/view.php?id=${id}">${call.name(fullname)}</a></h3></div>`,
            ),
        },
        {
            ta: 3,
            component: 'core',
            itemtype: 'course_modules',
            items: modules.map(
                (module) =>
                    `<li class="media"><div class="itemimage"><img src="${url}/theme/image.php/icon/${module.modname}" alt=""></div><div class="media-body"><div class="media-heading"><a href="${url}/mod/${module.modname}/view.php?id=${module.id}">${call.name(module.name)}</a></div><div>${call.name(site.courses.get(module.course)!.fullname)}</div></div></li>`,
            ),
            list: true,
        },
        {
            ta: 5,
            component: 'mod_book',
            itemtype: 'book_chapters',
            items: tag.name === 'shore' ? books.map(chapterLink) : [],
            list: true,
        },
        {
            ta: 6,
            component: 'core',
            itemtype: 'post',
            items: posts
                .filter(({ tags: carried }) => carried.includes(tag.name))
                .map(
                    ({ id, userid, subject }) =>
                        `<li class="media"><div class="media-body"><div class="media-heading"><a href="${url}/blog/index.php?entryid=${id}">${escapeHtml(subject)}</a></div><div>${escapeHtml(fullName(site.users.get(userid)!))}</div></div></li>`,
                ),
            list: true,
        },
        {
            ta: 7,
            component: 'mod_data',
            itemtype: 'data_records',
            items: listTagged(call, tag.name).map(
                ({ module, entry, author }) =>
                    `<li class="media"><div class="media-body"><div class="media-heading"><a href="${url}/mod/data/view.php?d=${module.instance}&amp;rid=${entry.id}">${escapeHtml(entry.contents.get(0)?.[0] ?? '')}</a></div><div>${call.name(module.name)}</div><div>${escapeHtml(author)}</div></div></li>`,
            ),
            list: true,
        },
        {
            ta: 8,
            component: 'mod_wiki',
            itemtype: 'wiki_pages',
            items: wikiPagesOf(site)
                .filter(
                    ({ tags: carried, subwiki }) =>
                        carried?.includes(tag.name) && call.canOpen(site.modules.get(subwiki.module)!),
                )
                .map(
                    ({ id, title, subwiki }) =>
                        `<li class="media"><div class="media-body"><div class="media-heading"><a href="${url}/mod/wiki/view.php?pageid=${id}">${escapeHtml(title)}</a></div><div>${escapeHtml(site.modules.get(subwiki.module)!.name)}</div></div></li>`,
                ),
            list: true,
        },
        {
            ta: 9,
            component: 'mod_glossary',
            itemtype: 'glossary_entries',
            items: listTaggedWords(call, tag.name).map(
                ({ module, entry }) =>
                    `<li class="media"><div class="media-body"><div class="media-heading"><a href="${url}/mod/glossary/showentry.php?eid=${entry.id}&amp;displayformat=dictionary">${escapeHtml(entry.concept)}</a></div><div>${escapeHtml(module.name)}</div></div></li>`,
            ),
            list: true,
        },
        { ta: 4, component: 'core', itemtype: 'question', items: tag.isUnknown ? ['<p>A question</p>'] : [] },
    ].filter(({ items }) => items.length);
}

export const core_tag_get_tag_collections = fn({}, () => ({ collections, warnings: [] }));

export const core_tag_get_tag_cloud = fn(
    {
        tagcollid: optional(int, 0),
        isstandard: optional(bool, false),
        limit: optional(int, 150),
        sort: optional(text, 'name'),
        search: optional(text, ''),
        fromctx: optional(int, 0),
        ctx: optional(int, 0),
        rec: optional(bool, true),
    },
    (call, { tagcollid, limit, search }) => {
        // An empty search matches each name, and a tagcollid of 0 lets both collections through.
        // The filter makes a new array, so sorting it leaves the shared list in its own order.
        const found = tags
            .filter(({ name, collection }) => name.includes(search.toLowerCase()) && (!tagcollid || collection === tagcollid))
            .sort((one, other) => one.name.localeCompare(other.name));

        // The two totals differ once the limit cuts the list: 19 matches with a limit of 5 give a
        // tagscount of 5 and a totalcount of 19. Count and size are not measured but worked out
        // from the id, so they stay the same between calls: id 1 gives 19 and id 12 gives 8. The
        // address is encoded because a tag's name may hold spaces or Arabic letters.
        return {
            tags: found.slice(0, limit).map(({ id, name, collection }) => ({
                name,
                viewurl: encodeURI(`${call.url}/tag/index.php?tc=${collection}&tag=${name}`),
                flag: false,
                isstandard: false,
                count: 20 - (id % 20),
                size: 20 - (id % 20),
            })),
            tagscount: Math.min(found.length, limit),
            totalcount: found.length,
        };
    },
);

export const core_tag_get_tagindex_per_area = fn(
    {
        tagindex: record({
            id: optional(int, 0),
            tag: optional(text, ''),
            tc: optional(int, 0),
            ta: optional(int, 0),
            excl: optional(bool, true),
            from: optional(int, 0),
            ctx: optional(int, 0),
            rec: optional(bool, true),
            page: optional(int, 0),
        }),
    },
    (call, { tagindex }) => {
        const wanted = tagindex.tag?.toLowerCase();
        // An id takes precedence, and the name is compared only when the id is 0 or absent. A
        // collection, when given, must match as well, so a right id with the wrong collection
        // finds nothing.
        const tag = tags.find(
            ({ id, name, collection }) =>
                (tagindex.id ? id === tagindex.id : name === wanted) && (!tagindex.tc || collection === tagindex.tc),
        );
        if (!tag) {
            throw new SiteError('notagsfound', 'No tags matching found');
        }
        // Pages count from 0.
        const page = tagindex.page ?? 0;

        // A ta of 0 asks for all kinds at once, and the same page number then applies to each of
        // them.
        return areasOf(call, tag)
            .filter(({ ta }) => !tagindex.ta || ta === tagindex.ta)
            .map(({ ta, component, itemtype, items, list }) => {
                // Page 1 holds the items at index 20 to 39. A page past the end gives an empty
                // string, which turns hascontent false.
                const shown = items.slice(page * PAGE_LENGTH, (page + 1) * PAGE_LENGTH).join('');

                // The address of a next page appears only if items remain: with 45 items, page 1
                // has one because 45 is more than 40, and page 2 has none because 45 is less than
                // 60.
                return {
                    tagid: tag.id,
                    ta,
                    component,
                    itemtype,
                    title: itemtype,
                    content: list ? `<ul class="tag_feed media-list">${shown}</ul>` : shown,
                    hascontent: !!shown,
                    anchor: '',
                    ...(items.length > (page + 1) * PAGE_LENGTH
                        ? {
                              nextpageurl: `${call.url}/tag/index.php?tc=${tag.collection}&tag=${tag.name}&ta=${ta}&page=${page + 1}`,
                          }
                        : {}),
                };
            });
    },
);
