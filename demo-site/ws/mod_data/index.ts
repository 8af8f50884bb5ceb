/*
 * Answers the calls of database activities: listing them and their fields, and reading, searching,
 * adding, changing, deleting and approving entries. Entries lie in one array per module in the
 * site's store, which adding and deleting change in place. Calls that name only an entry go
 * through findEntry, which finds its module and checks canRead; changing and deleting add the
 * stricter findOwn. Both listing calls end in listEntries, which filters by canRead, sorts and
 * cuts out a page. Adding and updating hand the values to save, whose result is empty on success
 * and otherwise describes the faults.
 */
import { GroupMode } from '../../../src/core/course/providers/groups-constants.ts';
import { activityRecord, activitiesOf, completeActivity, viewActivity } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { SiteError, notAllowed, notFound } from '../../errors.ts';
import { bool, fn, int, list, oneOf, optional, record, text } from '../../functions.ts';
import type { Part } from '../../parts.ts';
import { ratingInfo } from '../../ratings.ts';
import { now, type Module } from '../../state.ts';
import { describeEntry, describeField, entriesOf, type Entry, fieldId, fieldsOf, settingsOf } from './records.ts';
import { save } from './saving.ts';
import { fillSchool } from './school.ts';
import { matches, type SearchItem } from './search.ts';

export const part: Part = { school: fillSchool };

const teaches = (call: Call, module: Module): boolean => call.site.teaches(call.user, module.course);

const isOpen = (call: Call, module: Module): boolean => {
    // A bound that is missing or 0 does not limit. The start is included and the end is not: from
    // 100 to 200, it is open at 100 and closed at 200. Teachers pass at any time.
    const { timeavailablefrom = 0, timeavailableto = 0 } = settingsOf(module);

    return (
        teaches(call, module) ||
        ((!timeavailablefrom || timeavailablefrom <= now()) && (!timeavailableto || timeavailableto > now()))
    );
};

/**
 * Teachers get all groups of the course, others only those they belong to. The course must exist.
 */
const groupsOf = (call: Call, module: Module): number[] =>
    call.site.courses
        .get(module.course)!
        .groups.filter(({ members }) => teaches(call, module) || members.has(call.user.id))
        .map(({ id }) => id);

/**
 * Without group mode the group is not looked at. In the other modes a learner must belong to the
 * group named, so the default 0 is refused unless they have a group with that id.
 */
const canAdd = (call: Call, module: Module, group: number): boolean =>
    isOpen(call, module) &&
    (module.groupmode === GroupMode.none || teaches(call, module) || groupsOf(call, module).includes(group));

/**
 * Approval and groups are separate hurdles, and a learner must clear both. Being the author lifts
 * only the first: in separate groups, an entry of a group one has left is out of reach even for
 * its author. Entries without a group pass the second.
 */
const canRead = (call: Call, module: Module, entry: Entry): boolean =>
    teaches(call, module) ||
    ((entry.approved || !settingsOf(module).approval || entry.user === call.user.id) &&
        (module.groupmode !== GroupMode.separate || !entry.group || groupsOf(call, module).includes(entry.group)));

/**
 * An entry id says nothing about its module, so this walks through all databases of the site. An
 * entry that exists but may not be read gives a different error from one that does not exist.
 */
const findEntry = (call: Call, id: number): { module: Module; entry: Entry } => {
    for (const module of call.site.modules.values()) {
        const entry = module.modname === 'data' ? entriesOf(call.site, module).find((other) => other.id === id) : undefined;
        if (entry) {
            call.module(module.id);
            if (!canRead(call, module, entry)) {
                throw notAllowed('View entries');
            }

            return { module, entry };
        }
    }
    throw notFound('data_records');
};

export const mod_data_get_databases_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    databases: activitiesOf(call, 'data', courseids).map((module) => {
        // The fields are left out here because mod_data_get_fields describes them.
        const { fields: _, ...settings } = settingsOf(module);

        // The fixed values are fallbacks: the module's settings are spread last, so whatever they
        // hold replaces them. Moving that spread up would hide the real settings.
        return {
            ...activityRecord(call, module),
            comments: false,
            timeavailablefrom: 0,
            timeavailableto: 0,
            timeviewfrom: 0,
            timeviewto: 0,
            requiredentries: 0,
            requiredentriestoview: 0,
            maxentries: 0,
            listtemplate: '',
            listtemplateheader: '',
            listtemplatefooter: '',
            singletemplate: '',
            addtemplate: '',
            asearchtemplate: '',
            approval: false,
            manageapproved: true,
            scale: 0,
            assessed: 0,
            defaultsort: 0,
            defaultsortdir: 0,
            timemodified: module.timemodified,
            ...settings,
        };
    }),
    warnings: [],
}));

export const mod_data_view_database = fn({ databaseid: int }, (call, { databaseid }) => viewActivity(call, 'data', databaseid));

export const mod_data_get_data_access_information = fn(
    { databaseid: int, groupid: optional(int, 0) },
    (call, { databaseid, groupid }) => {
        const module = call.instance('data', databaseid);

        // canaddentry depends on the group asked for, while timeavailable depends only on the time
        // and the role. numentries counts the whole database, whatever the user may read.
        return {
            groupid,
            canmanageentries: teaches(call, module),
            canapprove: teaches(call, module),
            timeavailable: isOpen(call, module),
            inreadonlyperiod: false,
            canaddentry: canAdd(call, module, groupid),
            numentries: entriesOf(call.site, module).length,
            entrieslefttoadd: 0,
            entrieslefttoview: 0,
            warnings: [],
        };
    },
);

export const mod_data_get_fields = fn({ databaseid: int }, (call, { databaseid }) => {
    const module = call.instance('data', databaseid);

    return { fields: fieldsOf(module).map((field, place) => describeField(call, module, field, place)), warnings: [] };
});

/**
 * Shared by the two listing calls. Once parsed, these parameters are passed on as Paging, so the
 * two must change together.
 */
const paging = {
    groupid: optional(int, 0),
    returncontents: optional(bool, false),
    sort: optional(int, 0),
    order: optional(oneOf('ASC', 'DESC', ''), ''),
    page: optional(int, 0),
    perpage: optional(int, 0),
};

/** What sorts by no field has a negative number: author's names, approval, time of change. */
function getSortValue(call: Call, module: Module, entry: Entry, sort: number): string | number {
    const { firstname = '', lastname = '' } = call.site.users.get(entry.user) ?? {};
    // Turns the field id back into the field's place, which is the key of the contents. It is -1
    // if no field has that id.
    const place = fieldsOf(module).findIndex((_field, index) => fieldId(module, index) === sort);
    const content = entry.contents.get(place)?.[0] ?? '';
    const isNumber = ['date', 'latlong', 'number'].includes(fieldsOf(module)[place]?.type);
    const others: Record<number, string | number> = {
        [-1]: firstname,
        [-2]: lastname,
        [-3]: Number(entry.approved),
        [-4]: entry.timemodified,
    };

    // Without a field, the table above decides, and a number it lacks, such as the default 0,
    // sorts by creation time. Numeric fields compare as numbers, so 9 comes before 10, and an
    // empty one counts as 0. Text ignores case.
    return place < 0 ? (others[sort] ?? entry.timecreated) : isNumber ? Number(content) : content.toLowerCase();
}

interface Paging {
    groupid: number;
    returncontents: boolean;
    sort: number;
    order: string;
    page: number;
    perpage: number;
}

function listEntries(call: Call, module: Module, entries: Entry[], options: Paging) {
    // Entries without a group show up under each group asked for, and groupid 0 does not filter.
    const found = entries.filter(
        (entry) => canRead(call, module, entry) && (!options.groupid || !entry.group || entry.group === options.groupid),
    );
    // Only DESC turns the order round; ASC and the empty default both ascend. Equal values fall
    // back to the id, which turns round too: entries 4 and 9 become 9 and 4.
    const direction = options.order === 'DESC' ? -1 : 1;
    // Works out each sort value once instead of at each comparison.
    const sorted = found
        .map((entry) => ({ entry, value: getSortValue(call, module, entry, options.sort) }))
        .sort((a, b) => direction * (a.value < b.value ? -1 : a.value > b.value ? 1 : a.entry.id - b.entry.id))
        .map(({ entry }) => entry);
    const { page, perpage } = options;
    // Pages count from 0: page 1 with 10 per page takes the 11th to the 20th entry. With perpage 0
    // all are shown.
    const shown = perpage ? sorted.slice(page * perpage, (page + 1) * perpage) : sorted;

    // The total is taken before paging, so a client can tell how many pages there are.
    return {
        entries: shown.map((entry) => describeEntry(call, module, entry, options.returncontents)),
        totalcount: found.length,
        totalfilesize: 0,
    };
}

export const mod_data_get_entries = fn({ databaseid: int, ...paging }, (call, { databaseid, ...options }) => {
    const module = call.instance('data', databaseid);

    return { ...listEntries(call, module, entriesOf(call.site, module), options), warnings: [] };
});

export const mod_data_search_entries = fn(
    {
        databaseid: int,
        ...paging,
        search: optional(text, ''),
        advsearch: optional(list(record({ name: text, value: text })), [] as SearchItem[]),
    },
    (call, { databaseid, search, advsearch, ...options }) => {
        const module = call.instance('data', databaseid);
        const all = entriesOf(call.site, module);
        // Matching does not look at access; listEntries drops what the user may not read. So
        // totalcount covers readable matches, while maxcount is the size of the whole database.
        const found = all.filter((entry) => matches(call, module, entry, search, advsearch));

        return { ...listEntries(call, module, found, options), maxcount: all.length, warnings: [] };
    },
);

export const mod_data_get_entry = fn(
    { entryid: int, returncontents: optional(bool, false) },
    (call, { entryid, returncontents }) => {
        const { module, entry } = findEntry(call, entryid);

        return {
            entry: describeEntry(call, module, entry, returncontents),
            ...(settingsOf(module).assessed
                ? { ratinginfo: ratingInfo(call, module, 'mod_data', 'entry', [{ id: entry.id, user: entry.user }]) }
                : {}),
            warnings: [],
        };
    },
);

const data = list(record({ fieldid: int, subfield: optional(text, ''), value: text }));

export const mod_data_add_entry = fn(
    { databaseid: int, groupid: optional(int, 0), data },
    (call, { databaseid, groupid, data }) => {
        const module = call.instance('data', databaseid);
        if (!canAdd(call, module, groupid)) {
            throw new SiteError('noaccess', 'You may not add entries to this database.');
        }
        // Stays outside the store until save succeeds, so a faulty entry is never listed. It
        // counts as approved at once if the database needs no approval or a teacher writes it.
        const entry: Entry = {
            id: call.site.newId(),
            user: call.user.id,
            group: groupid,
            timecreated: now(),
            timemodified: now(),
            approved: !settingsOf(module).approval || teaches(call, module),
            contents: new Map(),
        };
        const faults = save(call, module, entry, data);
        if (!faults) {
            entriesOf(call.site, module).push(entry);
            completeActivity(call, module);
            call.noteUpdate(module, 'entries', entry.id);
        }

        // On a fault the id is 0, and the faults are spread after the empty lists so that theirs
        // take precedence.
        return {
            newentryid: faults ? 0 : entry.id,
            generalnotifications: [],
            fieldnotifications: [],
            ...faults,
            warnings: [],
        };
    },
);

/**
 * Reuses the flag that clients are sent, so what they are told and what is enforced cannot drift
 * apart. Despite the name, teachers pass for the entries of others too.
 */
const findOwn = (call: Call, id: number) => {
    const found = findEntry(call, id);
    const { canmanageentry } = describeEntry(call, found.module, found.entry, false) as { canmanageentry: boolean };
    if (!canmanageentry) {
        throw new SiteError('noaccess', 'You may not change this entry.');
    }

    return found;
};

export const mod_data_update_entry = fn({ entryid: int, data }, (call, { entryid, data }) => {
    const { module, entry } = findOwn(call, entryid);
    const faults = save(call, module, entry, data);
    if (!faults) {
        entry.timemodified = now();
        // An edit can take approval away but never give it: a learner's change to an approved
        // entry sends it back to waiting where approval is needed, while a teacher's change leaves
        // the state as it was.
        entry.approved &&= !settingsOf(module).approval || teaches(call, module);
        call.noteUpdate(module, 'entries', entry.id);
    }

    return {
        updated: !faults,
        generalnotifications: [],
        fieldnotifications: [],
        ...faults,
        warnings: [],
    };
});

export const mod_data_delete_entry = fn({ entryid: int }, (call, { entryid }) => {
    const { module, entry } = findOwn(call, entryid);
    const entries = entriesOf(call.site, module);
    // Needs the very object and array that the store holds, as indexOf compares by identity.
    entries.splice(entries.indexOf(entry), 1);
    call.noteUpdate(module, 'entries', entry.id);

    return { status: true, warnings: [] };
});

export const mod_data_approve_entry = fn({ entryid: int, approve: optional(bool, true) }, (call, { entryid, approve }) => {
    const { module, entry } = findEntry(call, entryid);
    // Even teachers are refused where the database does not use approval.
    if (!settingsOf(module).approval || !teaches(call, module)) {
        throw notAllowed('Approve unapproved entries');
    }
    // With approve set to false, this withdraws an approval given earlier.
    entry.approved = approve;
    call.noteUpdate(module, 'entries', entry.id);

    return { status: true, warnings: [] };
});
