import type { AddonModGlossaryEntry, AddonModGlossaryListing } from './records';

/** A way of going through a glossary. */
export interface AddonModGlossaryBrowseMode extends AddonModGlossaryListing {
    key: string;
    /** What sites call it: several ways may share a name. */
    viewMode: 'letter' | 'cat' | 'date' | 'author';
    /** Key of its name. */
    label: string;
    /** What stands above the entries that belong together. */
    divider?: 'letter' | 'category' | 'author';
    /** The list of those that the first one leaves out. */
    rest?: AddonModGlossaryListing;
}

export const ALL_CATEGORIES = 0;
/** For what is in no category. */
const NOT_CATEGORISED = -1;

const GET_BY_CATEGORY = 'mod_glossary_get_entries_by_category';

export const BROWSE_BY_LETTER: AddonModGlossaryBrowseMode = {
    key: 'letter_all',
    viewMode: 'letter',
    label: 'addon.mod_glossary.byalphabet',
    method: 'mod_glossary_get_entries_by_letter',
    params: { letter: 'ALL' },
    divider: 'letter',
};

export const NEWEST_FIRST: AddonModGlossaryBrowseMode = {
    key: 'newest_first',
    viewMode: 'date',
    label: 'addon.mod_glossary.bynewestfirst',
    method: 'mod_glossary_get_entries_by_date',
    params: { order: 'CREATION', sort: 'DESC' },
};

const BROWSE_MODES: AddonModGlossaryBrowseMode[] = [
    BROWSE_BY_LETTER,
    {
        key: 'cat_all',
        viewMode: 'cat',
        label: 'addon.mod_glossary.bycategory',
        method: GET_BY_CATEGORY,
        params: { categoryid: ALL_CATEGORIES },
        divider: 'category',
        rest: { method: GET_BY_CATEGORY, params: { categoryid: NOT_CATEGORISED } },
    },
    NEWEST_FIRST,
    {
        key: 'recently_updated',
        viewMode: 'date',
        label: 'addon.mod_glossary.byrecentlyupdated',
        method: 'mod_glossary_get_entries_by_date',
        params: { order: 'UPDATE', sort: 'DESC' },
    },
    {
        key: 'author_all',
        viewMode: 'author',
        label: 'addon.mod_glossary.byauthor',
        method: 'mod_glossary_get_entries_by_author',
        params: { letter: 'ALL', field: 'LASTNAME', sort: 'ASC' },
        divider: 'author',
    },
];

/** The ways that a glossary offers, in the order that its teacher chose. */
export function getBrowseModes(names: readonly string[] = []): AddonModGlossaryBrowseMode[] {
    return names.flatMap((name) => BROWSE_MODES.filter(({ viewMode }) => viewMode === name));
}

/** An entry as a list shows it. */
export interface AddonModGlossaryListedEntry {
    entry: AddonModGlossaryEntry;
    /** Without markup. */
    title: string;
    /** The beginning of what it says. */
    summary: string;
    /** Whether either of them holds formulas, written in TeX. */
    hasFormulas: boolean;
}

/** Gives the text above each entry with which another part of the list begins. */
export function findDividers(
    entries: readonly AddonModGlossaryListedEntry[],
    divider: AddonModGlossaryBrowseMode['divider'],
    language?: string,
): (string | undefined)[] {
    const { compare } = new Intl.Collator(language, { sensitivity: 'base' });
    const letterOf = ({ title, entry }: AddonModGlossaryListedEntry) =>
        (Array.from(title.trim() || entry.concept)[0] ?? '').toLocaleUpperCase(language);

    return entries.map((listed, index) => {
        const before = entries.at(index - 1)!;
        switch (divider) {
            case 'letter': {
                const letter = letterOf(listed);

                // Sites put words with accents among those without.
                return !index || compare(letter, letterOf(before)) ? letter : undefined;
            }
            case 'category':
                return !index || listed.entry.categoryname !== before.entry.categoryname ? listed.entry.categoryname : undefined;
            case 'author':
                // Two people may share a name.
                return !index || listed.entry.userid !== before.entry.userid ? listed.entry.userfullname : undefined;
            default:
                return undefined;
        }
    });
}
