/*
 * Answers the requests about glossaries: listing them, browsing and searching their entries,
 * reading one entry and adding a new one. The browsing calls turn an instance id into its module,
 * pick and order entries, and leave it to show to drop the unreadable ones and cut out the page.
 * Calls that start from an entry id go through findEntry, which also checks access. The calls on
 * entries work on one stored list per glossary, so they order copies of it, and only
 * mod_glossary_add_entry appends to it.
 */
import { activitiesOf, activityRecord, completeActivity, viewActivity } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { notAllowed, notFound, SiteError } from '../../errors.ts';
import { bool, fn, int, list, oneOf, optional, record, text } from '../../functions.ts';
import type { Part } from '../../parts.ts';
import { fullName } from '../../people.ts';
import { ratingInfo } from '../../ratings.ts';
import { now, type Module } from '../../state.ts';
import { areaOf, categoryId, describeEntry, entriesOf, type Entry, settingsOf } from './entries.ts';
import { fillSchool } from './school.ts';

export const part: Part = { school: fillSchool };

/**
 * Neither this nor the next value can clash with a real category, because categoryId starts at 1
 * even for instance 0.
 */
const ALL_CATEGORIES = 0;
const NOT_CATEGORISED = -1;

/**
 * The collator's compare is already bound to it, so it can be taken off and passed around as a
 * plain function.
 */
const { compare } = new Intl.Collator('en');

const teaches = (call: Call, module: Module): boolean => call.site.teaches(call.user, module.course);
/**
 * Without the readonly setting anyone who reaches the glossary may add.
 */
const mayAdd = (call: Call, module: Module): boolean => !settingsOf(module).readonly || teaches(call, module);
/**
 * Used for a single entry, where teachers also see what waits for approval. The lists apply the
 * narrower rule in show.
 */
const canRead = (call: Call, module: Module, entry: Entry): boolean =>
    entry.approved || entry.user === call.user.id || teaches(call, module);

/**
 * The id settles equal concepts, which a glossary may allow, so that the order is the same on
 * every request and pages neither repeat nor skip an entry.
 */
const byConcept = (a: Entry, b: Entry): number => compare(a.concept, b.concept) || a.id - b.id;

export const mod_glossary_get_glossaries_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    glossaries: activitiesOf(call, 'glossary', courseids).map((module) => {
        const settings = settingsOf(module);

        // The activity's general fields come first, so a glossary field of the same name would
        // win. The approval setting is turned round here: entries that must wait mean a
        // defaultapproval of false.
        return {
            ...activityRecord(call, module),
            allowduplicatedentries: !!settings.allowduplicatedentries,
            displayformat: settings.displayformat ?? 'dictionary',
            mainglossary: false,
            showspecial: true,
            showalphabet: true,
            showall: true,
            allowcomments: !!settings.allowcomments,
            usedynalink: !!settings.usedynalink,
            defaultapproval: !settings.approval,
            entbypage: 10,
            assessed: settings.assessed ?? 0,
            scale: settings.scale ?? 0,
            browsemodes: settings.browsemodes ?? ['letter', 'cat', 'date', 'author'],
            canaddentry: Number(mayAdd(call, module)),
        };
    }),
    warnings: [],
}));

export const mod_glossary_view_glossary = fn({ id: int, mode: text }, (call, { id }) => viewActivity(call, 'glossary', id));

/**
 * Spread into the parameters of each paged call, whose handler gathers both values again, mostly
 * as range.
 */
const paging = { from: optional(int, 0), limit: optional(int, 20) };

/** Lists entries, each with what its place in the list is about. Those that nobody has approved are for their authors alone. */
function show(
    call: Call,
    module: Module,
    found: { entry: Entry; more?: object }[],
    { from, limit }: { from: number; limit: number },
) {
    // Filtering comes before counting and cutting, so count is the number of readable entries and
    // not the length of the page. With 45 readable entries, from 40 and limit 20, the answer holds
    // 5 entries and a count of 45.
    const readable = found.filter(({ entry }) => entry.approved || entry.user === call.user.id);

    return {
        count: readable.length,
        entries: readable
            .slice(from, from + limit)
            .map(({ entry, more }) => ({ ...describeEntry(call, module, entry), ...more })),
        warnings: [],
    };
}

/**
 * Wraps entries for show when their place in the list adds nothing; spreading the missing more
 * leaves the description as it is.
 */
const plain = (entries: Entry[]) => entries.map((entry) => ({ entry }));

export const mod_glossary_get_entries_by_letter = fn({ id: int, letter: text, ...paging }, (call, { id, letter, ...range }) => {
    const module = call.instance('glossary', id);
    // The concept is put in upper case but the letter is not, so callers must send it in upper
    // case. The filter makes a new array, which keeps the sort from reordering the stored list.
    const found = entriesOf(call.site, module)
        .filter(({ concept }) => letter === 'ALL' || concept.toUpperCase().startsWith(letter))
        .sort(byConcept);

    return show(call, module, plain(found), range);
});

export const mod_glossary_get_entries_by_date = fn(
    { id: int, order: optional(oneOf('UPDATE', 'CREATION'), 'UPDATE'), sort: optional(oneOf('ASC', 'DESC'), 'DESC'), ...paging },
    (call, { id, order, sort, ...range }) => {
        const module = call.instance('glossary', id);
        const name = order === 'UPDATE' ? 'timemodified' : 'timecreated';
        const direction = sort === 'ASC' ? 1 : -1;
        // Copied first because sort works in place. The direction covers the id as well, so DESC
        // is the exact reverse of ASC even among entries of the same time.
        const found = [...entriesOf(call.site, module)].sort((a, b) => direction * (a[name] - b[name] || a.id - b.id));

        return show(call, module, plain(found), range);
    },
);

export const mod_glossary_get_entries_by_author = fn(
    {
        id: int,
        letter: text,
        field: optional(oneOf('FIRSTNAME', 'LASTNAME'), 'LASTNAME'),
        sort: optional(oneOf('ASC', 'DESC'), 'ASC'),
        ...paging,
    },
    (call, { id, letter, field, sort, ...range }) => {
        const module = call.instance('glossary', id);
        // Gives the name that both the letter and the order go by, so with LASTNAME the letter is
        // matched against the start of the last name.
        const nameOf = ({ user }: Entry) => {
            const author = call.site.users.get(user)!;

            return field === 'LASTNAME' ? `${author.lastname} ${author.firstname}` : fullName(author);
        };
        const direction = sort === 'ASC' ? 1 : -1;
        // The direction turns only the names. Authors of the same name are kept apart by user id,
        // and the entries of one author run by concept upwards in both directions.
        const found = entriesOf(call.site, module)
            .filter((entry) => letter === 'ALL' || nameOf(entry).toUpperCase().startsWith(letter))
            .map((entry) => ({ entry, name: nameOf(entry) }))
            .sort((a, b) => direction * compare(a.name, b.name) || a.entry.user - b.entry.user || byConcept(a.entry, b.entry));

        return show(call, module, plain(found.map(({ entry }) => entry)), range);
    },
);

/** An entry of several categories is listed in each of them. */
export const mod_glossary_get_entries_by_category = fn(
    { id: int, categoryid: int, ...paging },
    (call, { id, categoryid, ...range }) => {
        const module = call.instance('glossary', id);
        // Sorted once here; the filters below keep this order within each category.
        const entries = entriesOf(call.site, module).toSorted(byConcept);
        if (categoryid === NOT_CATEGORISED) {
            return show(call, module, plain(entries.filter(({ categories }) => !categories.length)), range);
        }
        // The place is noted before filtering and sorting, because entries name their categories
        // by it and the index changes afterwards. An entry in two categories appears twice under
        // ALL_CATEGORIES and counts twice; one without a category does not appear there. An
        // unknown id gives an empty list.
        const found = (settingsOf(module).categories ?? [])
            .map((name, place) => ({ name, place, id: categoryId(module, place) }))
            .filter((category) => categoryid === ALL_CATEGORIES || category.id === categoryid)
            .sort((a, b) => compare(a.name, b.name))
            .flatMap(({ id, name, place }) =>
                entries
                    .filter(({ categories }) => categories.includes(place))
                    .map((entry) => ({ entry, more: { categoryid: id, categoryname: call.name(name) } })),
            );

        return show(call, module, found, range);
    },
);

export const mod_glossary_get_entries_by_search = fn(
    {
        id: int,
        query: text,
        fullsearch: optional(bool, true),
        order: optional(oneOf('CONCEPT', 'CREATION', 'UPDATE'), 'CONCEPT'),
        sort: optional(oneOf('ASC', 'DESC'), 'ASC'),
        ...paging,
    },
    (call, { id, query, fullsearch, order, sort, ...range }) => {
        const module = call.instance('glossary', id);
        // Dropping empty strings matters for a blank query or one with outer spaces, as splitting
        // leaves an empty string that every text includes.
        const words = query.toLowerCase().split(/\s+/).filter(Boolean);
        const direction = sort === 'ASC' ? 1 : -1;
        const found = entriesOf(call.site, module)
            .filter(({ concept, aliases, definition }) => {
                // Tags become spaces, so that their names are not searched and the words on both
                // sides do not run together: "one<br>two" is read as "one two".
                const searched = [concept, ...aliases, fullsearch ? definition.replace(/<[^>]*>/g, ' ') : '']
                    .join('\n')
                    .toLowerCase();

                // Every word must occur somewhere, in any order and also inside longer words. The
                // length is tested because every is true for an empty list, and a blank query
                // would otherwise find all entries.
                return words.length > 0 && words.every((word) => searched.includes(word));
            })
            .sort(
                (a, b) =>
                    direction *
                    (order === 'CONCEPT'
                        ? byConcept(a, b)
                        : order === 'CREATION'
                          ? a.timecreated - b.timecreated
                          : a.timemodified - b.timemodified),
            );

        return show(call, module, plain(found), range);
    },
);

export const mod_glossary_get_categories = fn({ id: int, ...paging }, (call, { id, from, limit }) => {
    const module = call.instance('glossary', id);
    // Ids are worked out over the whole list before the page is cut, since they depend on the
    // place in it.
    const categories = (settingsOf(module).categories ?? []).map((name, place) => ({
        id: categoryId(module, place),
        glossaryid: id,
        name: call.name(name),
        usedynalink: false,
    }));

    return { count: categories.length, categories: categories.slice(from, from + limit), warnings: [] };
});

/**
 * Goes through the glossaries until one holds the id, then checks access before anything is
 * returned. An entry that exists but may not be read is refused with a different error from one
 * that does not exist.
 */
function findEntry(call: Call, id: number): { module: Module; entry: Entry } {
    for (const module of call.site.modules.values()) {
        const entry = module.modname === 'glossary' ? entriesOf(call.site, module).find((other) => other.id === id) : undefined;
        if (entry) {
            // Called for its effect alone, as the result is not used, and ahead of the check on
            // the entry itself.
            call.module(module.id);
            if (!canRead(call, module, entry)) {
                throw notAllowed('View entries');
            }

            return { module, entry };
        }
    }
    throw notFound('glossary_entries');
}

export const mod_glossary_get_entry_by_id = fn({ id: int }, (call, { id }) => {
    const { module, entry } = findEntry(call, id);

    return {
        entry: describeEntry(call, module, entry),
        ratinginfo: ratingInfo(call, module, 'mod_glossary', 'entry', [{ id: entry.id, user: entry.user }]),
        warnings: [],
    };
});

export const mod_glossary_view_entry = fn({ id: int }, (call, { id }) => {
    // The entry is not needed, but an unknown or unreadable one must fail here instead of being
    // reported as viewed.
    findEntry(call, id);

    return { status: true, warnings: [] };
});

/**
 * Kept as const so that the same list serves the check of incoming names and the type of the names
 * listOf takes.
 */
const OPTIONS = [
    'inlineattachmentsid',
    'attachmentsid',
    'categories',
    'aliases',
    'usedynalink',
    'casesensitive',
    'fullmatch',
] as const;

/**
 * Rights, empty fields, duplicates and categories are checked in that order before an id is drawn,
 * so a refused request leaves the glossary unchanged.
 */
export const mod_glossary_add_entry = fn(
    {
        glossaryid: int,
        concept: text,
        definition: text,
        definitionformat: int,
        options: optional(list(record({ name: oneOf(...OPTIONS), value: text })), []),
    },
    (call, { glossaryid, concept, definition, options }) => {
        const module = call.instance('glossary', glossaryid);
        const settings = settingsOf(module);
        if (!mayAdd(call, module)) {
            throw notAllowed('Create new entries');
        }
        // Trimming serves only this test; both texts are stored as they were sent.
        if (!concept.trim() || !definition.trim()) {
            throw new SiteError('errfields', 'Concept and definition must not be empty.');
        }
        const entries = entriesOf(call.site, module);
        // Compared without regard to case, and entries still waiting for approval count too.
        const isTaken = entries.some((entry) => entry.concept.toLowerCase() === concept.toLowerCase());
        if (isTaken && !settings.allowduplicatedentries) {
            throw new SiteError('errconceptalreadyexists', `"${concept}" is explained in this glossary already.`);
        }
        // If an option is sent twice, the last value holds.
        const given = new Map(options.map(({ name, value }) => [name, value]));
        // A missing option gives an empty list, because the single empty string that split returns
        // is filtered out, as are blanks between commas.
        const listOf = (name: (typeof OPTIONS)[number]) => (given.get(name) ?? '').split(',').filter((part) => part.trim());
        // Turns ids back into places: in instance 3, where place 0 has id 31, the id 32 gives
        // place 1.
        const categories = listOf('categories').map((id) => Number(id) - categoryId(module, 0));
        // An id from another glossary gives a place with no name behind it, and text that is no
        // number gives NaN, so both are refused here.
        if (categories.some((place) => !settings.categories?.[place])) {
            throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
                exception: 'invalid_parameter_exception',
                debuginfo: 'categories',
            });
        }
        // Read once so that a new entry has equal creation and modification times.
        const time = now();
        // The entry is approved from the start if the glossary asks for no approval or its author
        // teaches the course.
        const entry: Entry = {
            id: call.site.newId(),
            user: call.user.id,
            concept,
            definition,
            timecreated: time,
            timemodified: time,
            approved: !settings.approval || teaches(call, module),
            categories,
            aliases: listOf('aliases').map((alias) => alias.trim()),
            usedynalink: given.get('usedynalink') === '1',
            casesensitive: given.get('casesensitive') === '1',
            fullmatch: given.get('fullmatch') === '1',
        };
        // The files go to an area named after the new entry, so its id must exist by now. If
        // taking them fails, the entry has not been added yet.
        call.takeDraft(Number(given.get('attachmentsid') ?? 0), areaOf(module, entry.id, 'attachment'));
        // This push is what stores the entry; no separate saving follows.
        entries.push(entry);
        completeActivity(call, module);
        call.noteUpdate(module, 'entries', entry.id);

        return { entryid: entry.id, warnings: [] };
    },
);
