// What a database holds, and how it is written in answers.
import type { Call } from '../../call.ts';
import { fullName } from '../../people.ts';
import type { RatingSettings } from '../../ratings.ts';
import { context, type Module, type SiteState } from '../../state.ts';

export type FieldType =
    | 'checkbox'
    | 'date'
    | 'file'
    | 'latlong'
    | 'menu'
    | 'multimenu'
    | 'number'
    | 'picture'
    | 'radiobutton'
    | 'text'
    | 'textarea'
    | 'url';

/**
 * A field carries no id. Its place in the settings' list stands in for one, both in fieldId and as
 * the key of an entry's contents, so inserting or moving a field makes existing entries point at
 * the wrong one.
 */
export interface Field {
    type: FieldType;
    name: string;
    description?: string;
    required?: boolean;
    param1?: string;
    param2?: string;
    param3?: string;
}

/** What an entry has of a field: its two columns. Files lie in the field's area. */
export type Content = [content: string, content1?: string];

/**
 * Group 0 means that the entry belongs to no group.
 */
export interface Entry {
    id: number;
    user: number;
    group: number;
    timecreated: number;
    timemodified: number;
    approved: boolean;
    /** By the place of the field. */
    contents: Map<number, Content>;
    /**
     * Missing and empty differ: without the list the answer has no tags key at all, while an empty
     * list is sent as such.
     */
    tags?: string[];
}

export interface DataSettings extends RatingSettings {
    fields?: Field[];
    approval?: boolean;
    manageapproved?: boolean;
    comments?: boolean;
    /** Seconds. */
    timeavailablefrom?: number;
    timeavailableto?: number;
    listtemplate?: string;
    listtemplateheader?: string;
    listtemplatefooter?: string;
    singletemplate?: string;
    addtemplate?: string;
    asearchtemplate?: string;
}

/**
 * Hands out the settings without filling in defaults, so callers must cope with missing values
 * themselves.
 */
export const settingsOf = (module: Module): DataSettings => module.settings;
export const fieldsOf = (module: Module): Field[] => settingsOf(module).fields ?? [];
/**
 * Instance 3 gives 301 for its first field. getSortValue compares against the same formula to find
 * the field again, so ids must come from here. Beyond 100 fields they would run into those of the
 * next instance.
 */
export const fieldId = (module: Module, place: number): number => module.instance * 100 + place + 1;
/**
 * Callers push to and splice this array directly, so it must remain the stored one and not become
 * a copy.
 */
export const entriesOf = (site: SiteState, module: Module): Entry[] => site.store(`mod_data:${module.id}`, () => []);

/** Where the files lie that an entry has of a field. */
export const areaOf = (module: Module, entry: number, place: number): string =>
    `${context.module(module.id)}/mod_data/entry/${entry * 100 + place}`;

export function describeField(call: Call, module: Module, field: Field, place: number): object {
    return {
        id: fieldId(module, place),
        dataid: module.instance,
        type: field.type,
        name: call.name(field.name),
        description: field.description ?? '',
        required: !!field.required,
        param1: field.param1 ?? '',
        param2: field.param2 ?? '',
        param3: field.param3 ?? '0',
        param4: '',
        param5: '',
    };
}

export function describeEntry(call: Call, module: Module, entry: Entry, withContents: boolean): object {
    const isOwn = entry.user === call.user.id;
    const { approval, manageapproved } = settingsOf(module);
    // Authors may change their entry freely where no approval is needed, and otherwise until it is
    // approved. After that it takes manageapproved, and a missing value counts as no.
    const mayChange = isOwn && (!approval || !entry.approved || !!manageapproved);

    // The author must still be among the site's users, as the name is read without a fallback.
    // Contents are added only on request, which spares findOwn the work.
    return {
        id: entry.id,
        userid: entry.user,
        groupid: entry.group,
        dataid: module.instance,
        timecreated: entry.timecreated,
        timemodified: entry.timemodified,
        approved: entry.approved,
        canmanageentry: call.site.teaches(call.user, module.course) || mayChange,
        fullname: fullName(call.site.users.get(entry.user)!),
        // Older sites leave them out.
        ...(entry.tags ? { tags: entry.tags.map((name, index) => describeTag(entry, name, index)) } : {}),
        ...(withContents ? { contents: describeContents(call, module, entry) } : {}),
    };
}

/**
 * The id is only the tag's place within its entry, so the same name can have different ids
 * elsewhere. Instance ids stay unique up to ten tags per entry: entry 12 has 120 to 129, and an
 * eleventh would take 130 from entry 13.
 */
const describeTag = (entry: Entry, name: string, index: number) => ({
    id: index + 1,
    name,
    rawname: name,
    isstandard: false,
    tagcollid: 1,
    taginstanceid: entry.id * 10 + index,
    taginstancecontextid: 1,
    itemid: entry.id,
    ordering: index,
    flag: 0,
});

/** Fields that an entry never had are missing. */
function describeContents(call: Call, module: Module, entry: Entry): object[] {
    // The map's key is the field's place, which leads both to the field id and to the area where
    // its files lie.
    return [...entry.contents].map(([place, [content, content1]]) => {
        const files = call.site.filesIn(areaOf(module, entry.id, place)).map((file) => call.file(file));

        // Built with the same formula as the item number in areaOf: entry 12 and place 3 give 1203
        // in both.
        return {
            id: entry.id * 100 + place,
            fieldid: fieldId(module, place),
            recordid: entry.id,
            // Embedded files keep their placeholders: the files beside tell where they are.
            content,
            content1: content1 ?? null,
            content2: null,
            content3: null,
            content4: null,
            files,
        };
    });
}

/** The entries that carry a tag, for its page. */
export const listTagged = (call: Call, tag: string) =>
    [...call.site.modules.values()]
        .filter((module) => module.modname === 'data' && call.canOpen(module))
        .flatMap((module) =>
            entriesOf(call.site, module)
                .filter((entry) => entry.tags?.includes(tag))
                .map((entry) => ({ module, entry, author: fullName(call.site.users.get(entry.user)!) })),
        );
