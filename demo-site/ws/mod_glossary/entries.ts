// What a glossary holds, and how it is written in answers.
import type { Call } from '../../call.ts';
import { fullName } from '../../people.ts';
import type { RatingSettings } from '../../ratings.ts';
import { context, type Module, type SiteState } from '../../state.ts';

/**
 * Entries refer to their glossary by nothing but the list they are stored in. findEntry looks
 * through every glossary by id alone, so an id must not occur twice, even in two different
 * glossaries.
 */
export interface Entry {
    id: number;
    user: number;
    concept: string;
    /** HTML; its own files are named `@@PLUGINFILE@@/name`. */
    definition: string;
    timecreated: number;
    timemodified: number;
    approved: boolean;
    /** By their place among those of the glossary. */
    categories: number[];
    /**
     * Searched together with the concept, even when the definition is left out of a search.
     */
    aliases: string[];
    usedynalink: boolean;
    casesensitive: boolean;
    fullmatch: boolean;
    /**
     * When this is missing, the answer has no tags key at all, while an empty list gives an empty
     * one.
     */
    tags?: string[];
}

export interface GlossarySettings extends RatingSettings {
    displayformat?: string;
    browsemodes?: string[];
    categories?: string[];
    allowcomments?: boolean;
    allowduplicatedentries?: boolean;
    usedynalink?: boolean;
    /** Whether entries wait until a teacher approves them. */
    approval?: boolean;
    /** Whether only teachers add entries. */
    readonly?: boolean;
}

/**
 * Each setting may be missing, so callers bring their own default.
 */
export const settingsOf = (module: Module): GlossarySettings => module.settings;
/**
 * Handed out as the stored list: adding an entry pushes straight onto it, so a caller that wants
 * another order must sort a copy.
 */
export const entriesOf = (site: SiteState, module: Module): Entry[] => site.store(`mod_glossary:${module.id}`, () => []);
/**
 * For instance 3, place 0 becomes 31 and place 1 becomes 32. Ids stay distinct between glossaries
 * while each has at most ten categories. Subtracting the id of place 0 gives the place back.
 */
export const categoryId = (module: Module, place: number): number => module.instance * 10 + place + 1;

/** Where the files lie that belong to an entry. */
export const areaOf = (module: Module, entry: number, name: 'attachment' | 'entry'): string =>
    `${context.module(module.id)}/mod_glossary/${name}/${entry}`;

/**
 * Checks no rights itself, so callers must first settle that the user may see the entry.
 */
export function describeEntry(call: Call, module: Module, entry: Entry): object {
    // The author must still be among the site's users, since the name is read from this record.
    const user = call.site.users.get(entry.user)!;
    const attachments = call.site.filesIn(areaOf(module, entry.id, 'attachment')).map((file) => call.file(file));
    const inline = call.site.filesIn(areaOf(module, entry.id, 'entry')).map((file) => call.file(file));

    return {
        id: entry.id,
        glossaryid: module.instance,
        userid: entry.user,
        userfullname: fullName(user),
        userpictureurl: call.userPicture(user),
        concept: call.name(entry.concept),
        definition: call.text(entry.definition, areaOf(module, entry.id, 'entry')),
        definitionformat: 1,
        // Both are left out where there are none.
        ...(inline.length ? { definitioninlinefiles: inline } : {}),
        attachment: attachments.length > 0,
        ...(attachments.length ? { attachments } : {}),
        timecreated: entry.timecreated,
        timemodified: entry.timemodified,
        usedynalink: entry.usedynalink,
        casesensitive: entry.casesensitive,
        fullmatch: entry.fullmatch,
        approved: entry.approved,
        ...(entry.tags ? { tags: entry.tags.map((name, index) => describeTag(entry, name, index)) } : {}),
    };
}

/**
 * The id is only the tag's place within this entry, counted from 1. The instance id joins entry
 * and place: entry 12 with index 3 gives 123, which stays distinct for up to ten tags an entry.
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

/** The entries that carry a tag, for its page. */
export const listTagged = (call: Call, tag: string) =>
    [...call.site.modules.values()]
        .filter((module) => module.modname === 'glossary' && call.canOpen(module))
        .flatMap((module) =>
            entriesOf(call.site, module)
                .filter(({ tags }) => tags?.includes(tag))
                .map((entry) => ({ module, entry })),
        );
