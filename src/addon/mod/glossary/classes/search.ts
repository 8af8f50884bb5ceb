import type { CoreListPart, CoreListPlace } from '@classes/paged-list';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModGlossaryProvider } from '../providers/glossary';
import type { AddonModGlossaryEntries, AddonModGlossaryEntry, AddonModGlossaryListing } from '../providers/records';

const { LIMIT_ENTRIES } = AddonModGlossaryProvider;

/** A stored entry, with what of it is searched. */
interface StoredEntry {
    entry: AddonModGlossaryEntry;
    concept: string;
    all: string;
}

/** Looks for words in a glossary: on the site, or in what the device has of it if that cannot be asked. */
export class AddonModGlossarySearch {
    private stored?: Promise<StoredEntry[]>;

    constructor(
        private readonly glossaries: AddonModGlossaryProvider,
        private readonly glossaryId: number,
        private readonly options: CoreActivityWSOptions,
    ) {}

    /** What a list of found entries reads: first those whose concept has the words, then those that use them to explain it. */
    createReader(query: string): (place: CoreListPlace) => Promise<CoreListPart<AddonModGlossaryEntry>> {
        const start = { fullsearch: 0, page: 0 };
        let next: typeof start | undefined = start;

        return async ({ page }) => {
            const found = new Map<number, AddonModGlossaryEntry>();
            let place = page ? next : start;
            while (place && found.size < LIMIT_ENTRIES) {
                const { entries, count } = await this.find(query, place.fullsearch, place.page);
                entries.forEach((entry) => found.set(entry.id, found.get(entry.id) ?? entry));
                if ((place.page + 1) * LIMIT_ENTRIES < Number(count)) {
                    place = { ...place, page: place.page + 1 };
                } else {
                    place = place.fullsearch ? undefined : { fullsearch: 1, page: 0 };
                }
            }
            next = place;

            return { entries: [...found.values()], canLoadMore: !!place };
        };
    }

    private find(query: string, fullsearch: number, page: number): Promise<AddonModGlossaryEntries> {
        const listing: AddonModGlossaryListing = {
            method: 'mod_glossary_get_entries_by_search',
            params: { query, fullsearch, order: 'CONCEPT', sort: 'ASC' },
        };

        return this.glossaries.getEntries(this.glossaryId, listing, page, {
            ...this.options,
            // Nobody comes back to each beginning of a word.
            saveToCache: false,
            standIn: () => this.findStored(query, !!fullsearch, page),
        });
    }

    private async findStored(query: string, isFull: boolean, page: number): Promise<AddonModGlossaryEntries> {
        this.stored ??= this.readStored();
        const words = query.toLocaleLowerCase().split(/\s+/);
        const found = (await this.stored).filter(({ concept, all }) =>
            words.every((word) => (isFull ? all : concept).includes(word)),
        );
        const entries = found.slice(page * LIMIT_ENTRIES, (page + 1) * LIMIT_ENTRIES).map(({ entry }) => entry);

        return { entries, count: found.length };
    }

    private async readStored(): Promise<StoredEntry[]> {
        const entries = await this.glossaries.getStoredEntries(this.glossaryId, this.options);

        return entries.map((entry) => {
            const concept = this.glossaries.getWords(entry.concept);

            return { entry, concept, all: `${concept}\n${this.glossaries.getWords(entry.definition)}` };
        });
    }
}
