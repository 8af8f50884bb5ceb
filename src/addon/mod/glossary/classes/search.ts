import type { CoreListPart, CoreListPlace } from '@classes/paged-list';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { foldLetters } from '@providers/utils/text-functions';

import { AddonModGlossaryProvider } from '../providers/glossary';
import type { AddonModGlossaryEntries, AddonModGlossaryEntry, AddonModGlossaryListing } from '../providers/records';

const { LIMIT_ENTRIES } = AddonModGlossaryProvider;

/** A stored entry, with what of it is searched. */
interface StoredEntry {
    entry: AddonModGlossaryEntry;
    concept: string;
    all: string;
}

/** What was found, and whether the device has answered in place of the site. */
type Answer = AddonModGlossaryEntries & { isStored?: boolean };

/** Looks for words in a glossary: on the site, or in what the device has of it if that cannot be asked. */
export class AddonModGlossarySearch {
    private stored?: Promise<StoredEntry[]>;

    constructor(
        private readonly glossaries: AddonModGlossaryProvider,
        private readonly glossaryId: number,
        private readonly options: CoreActivityWSOptions,
    ) {}

    /** What a list of found entries reads: first those whose concept has the words, then those that use them to explain it. */
    createReader(query: string): (place: CoreListPlace) => Promise<CoreListPart<AddonModGlossaryEntry> & { isStored: boolean }> {
        const start = { fullsearch: 0, page: 0 };
        let next: typeof start | undefined = start;
        /** Whoever has begun the list goes on with it: the other one counts other words. */
        let isStored = false;

        return async ({ page }) => {
            const found = new Map<number, AddonModGlossaryEntry>();
            let place = page ? next : start;
            let isAnyStored = page > 0 && isStored;
            while (place && found.size < LIMIT_ENTRIES) {
                const answer: Answer = await (isAnyStored
                    ? this.findStored(query, place.fullsearch, place.page)
                    : this.find(query, place.fullsearch, place.page, !page));
                const { entries, count } = answer;
                isAnyStored ||= !!answer.isStored;
                entries.forEach((entry) => found.set(entry.id, found.get(entry.id) ?? entry));
                if ((place.page + 1) * LIMIT_ENTRIES < Number(count)) {
                    place = { ...place, page: place.page + 1 };
                } else {
                    place = place.fullsearch ? undefined : { fullsearch: 1, page: 0 };
                }
            }
            next = place;
            isStored = isAnyStored;

            return { entries: [...found.values()], canLoadMore: !!place, isStored };
        };
    }

    private find(query: string, fullsearch: number, page: number, mayBeStored: boolean): Promise<Answer> {
        const listing: AddonModGlossaryListing = {
            method: 'mod_glossary_get_entries_by_search',
            params: { query, fullsearch, order: 'CONCEPT', sort: 'ASC' },
        };

        return this.glossaries.getEntries(this.glossaryId, listing, page, {
            ...this.options,
            // Nobody comes back to each beginning of a word.
            saveToCache: false,
            ...(mayBeStored && { standIn: () => this.findStored(query, fullsearch, page) }),
        });
    }

    private async findStored(query: string, fullsearch: number, page: number): Promise<Answer> {
        this.stored ??= this.readStored();
        const words = foldLetters(query).split(/\s+/);
        const found = (await this.stored).filter(({ concept, all }) =>
            words.every((word) => (fullsearch ? all : concept).includes(word)),
        );
        const entries = found.slice(page * LIMIT_ENTRIES, (page + 1) * LIMIT_ENTRIES).map(({ entry }) => entry);

        return { entries, count: found.length, isStored: true };
    }

    private async readStored(): Promise<StoredEntry[]> {
        const entries = await this.glossaries.getStoredEntries(this.glossaryId, this.options);

        return entries.map((entry) => {
            const concept = this.glossaries.getWords(entry.concept);

            return { entry, concept, all: `${concept}\n${this.glossaries.getWords(entry.definition)}` };
        });
    }
}
