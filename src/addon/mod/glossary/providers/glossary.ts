import { inject, Service } from '@angular/core';

import { CoreCourseActivityReadOptions, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { readPages } from '@providers/utils/promises';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { foldLetters } from '@providers/utils/text-functions';
import { CoreWSError } from '@providers/ws';

import { ALL_CATEGORIES, BROWSE_BY_LETTER, type AddonModGlossaryListedEntry } from './browse-modes';
import type {
    AddonModGlossaryCategory,
    AddonModGlossaryEntries,
    AddonModGlossaryEntry,
    AddonModGlossaryEntryAnswer,
    AddonModGlossaryGlossary,
    AddonModGlossaryListing,
} from './records';

const GET_ENTRY = 'mod_glossary_get_entry_by_id';
const ENTRY = { id: 0, glossaryid: 0, concept: '', definition: '' } as const;

/** How much of a definition a list holds, to the end of a formula that begins there. It shows two lines. */
const SUMMARY = /^(?:\\\([^]*?\\\)|\\\[[^]*?\\\]|\$\$[^]*?\$\$|[^]){0,160}/;
const FORMULA = /\\\(|\\\[|\$\$/;

/** What an entry says, and how it is linked. */
export interface AddonModGlossaryNewEntry {
    glossaryid: number;
    concept: string;
    /** HTML. */
    definition: string;
    options: {
        /** Other words for the same, separated by commas. */
        aliases: string;
        categories: number[];
        /** Absent where the glossary links nothing. */
        usedynalink?: boolean;
        casesensitive?: boolean;
        fullmatch?: boolean;
    };
}

declare module '@providers/events' {
    interface CoreEventsData {
        /** Somebody has written an entry. */
        [AddonModGlossaryProvider.ADD_ENTRY_EVENT]: CoreEventSiteData & { glossaryId: number };
    }
}

type AddonModGlossaryReadOptions = CoreCourseActivityReadOptions & {
    standIn?: () => Promise<AddonModGlossaryEntries | undefined>;
};

/** Reads glossaries, and adds to them. */
@Service()
export class AddonModGlossaryProvider {
    static readonly COMPONENT = 'bvaModGlossary';
    static readonly ADD_ENTRY_EVENT = 'addon_mod_glossary_add_entry';
    static readonly LIMIT_ENTRIES = 50;
    static readonly LIMIT_CATEGORIES = 50;
    static readonly SHOW_ALL_CATEGORIES = ALL_CATEGORIES;

    readonly records = new CoreCourseActivityRecords<AddonModGlossaryGlossary>({
        type: 'glossary',
        component: AddonModGlossaryProvider.COMPONENT,
        method: 'mod_glossary_get_glossaries_by_courses',
        list: 'glossaries',
    });

    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    /** A page of a list. Pages begin at fixed places, so that a list reads on from what is stored. */
    getEntries(
        glossaryId: number,
        listing: AddonModGlossaryListing,
        page: number,
        options?: AddonModGlossaryReadOptions,
    ): Promise<AddonModGlossaryEntries> {
        const limit = AddonModGlossaryProvider.LIMIT_ENTRIES;

        return this.getEntriesFrom(glossaryId, listing, page * limit, limit, options);
    }

    getEntriesFrom(
        glossaryId: number,
        { method, params }: AddonModGlossaryListing,
        from: number,
        limit: number,
        options?: AddonModGlossaryReadOptions,
    ): Promise<AddonModGlossaryEntries> {
        return this.records.read<AddonModGlossaryEntries>(
            glossaryId,
            method,
            { id: glossaryId, ...params, from, limit },
            { entries: [ENTRY], count: 0 },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );
    }

    async getAllEntries(
        glossaryId: number,
        listing: AddonModGlossaryListing,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModGlossaryEntry[]> {
        const pages = await readPages(
            (page) => this.getEntries(glossaryId, listing, page, options),
            ({ count }) => Math.ceil(Number(count) / AddonModGlossaryProvider.LIMIT_ENTRIES),
        );

        return pages.flatMap(({ entries }) => entries);
    }

    async getAllCategories(glossaryId: number, options?: CoreActivityWSOptions): Promise<AddonModGlossaryCategory[]> {
        const limit = AddonModGlossaryProvider.LIMIT_CATEGORIES;
        const categories: AddonModGlossaryCategory[] = [];
        for (let from = 0, count = 1; from < count; from += limit) {
            const answer = await this.records.read<{ categories: AddonModGlossaryCategory[]; count: number }>(
                glossaryId,
                'mod_glossary_get_categories',
                { id: glossaryId, from, limit },
                { categories: [{ id: 0, name: '' }], count: 0 },
                { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
            );
            categories.push(...answer.categories);
            count = Number(answer.count);
        }

        return categories;
    }

    /** What was read in a list opens from it without a connection too, only without its ratings. */
    getEntry(entryId: number, options: CoreActivityWSOptions = {}): Promise<AddonModGlossaryEntryAnswer> {
        const standIn = async () => {
            const site = await this.sites.getSite(options.siteId);

            return site.findStored<Partial<AddonModGlossaryEntries>, AddonModGlossaryEntryAnswer>(
                `${AddonModGlossaryProvider.COMPONENT}:about:`,
                String(entryId),
                ({ entries }) => {
                    const entry = entries?.find(({ id }) => Number(id) === entryId);

                    return entry && { entry };
                },
            );
        };

        return this.records.read<AddonModGlossaryEntryAnswer>(
            `entry${entryId}`,
            GET_ENTRY,
            { id: entryId },
            { entry: ENTRY },
            { ...options, standIn },
        );
    }

    invalidateEntry(entryId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`entry${entryId}`, siteId);
    }

    /** The key under which an entry is stored with its ratings. */
    getEntryKey(entryId: number): string {
        return this.records.getAnswerKey(`entry${entryId}`, GET_ENTRY);
    }

    canAddEntries({ canaddentry }: AddonModGlossaryGlossary): boolean {
        return !!Number(canaddentry) && !!this.sites.getCurrentSite()?.wsAvailable('mod_glossary_add_entry');
    }

    /** Gives the id of the new entry. */
    async addEntryOnline(
        { glossaryid, concept, definition, options }: AddonModGlossaryNewEntry,
        attachmentsId: number,
        siteId?: string,
    ): Promise<number> {
        const site = await this.sites.getSite(siteId);
        const values = {
            ...options,
            categories: options.categories.join(','),
            attachmentsid: attachmentsId || undefined,
        };
        const { entryid } = await site.write<{ entryid?: number }>('mod_glossary_add_entry', {
            glossaryid,
            concept,
            definition: site.isVersionGreaterEqualThan('3.2.2') ? definition : this.textUtils.cleanTags(definition),
            definitionformat: 1,
            options: Object.entries(values)
                .filter(([, value]) => value !== undefined)
                .map(([name, value]) => ({ name, value: typeof value === 'boolean' ? Number(value) : value })),
        });
        if (!entryid) {
            throw CoreWSError.refused();
        }

        return Number(entryid);
    }

    /** Whether an entry that is stored on the device has this concept. */
    async isConceptStored(glossaryId: number, concept: string, siteId?: string): Promise<boolean> {
        const found = await this.records.findStored<AddonModGlossaryEntries, true>(
            glossaryId,
            BROWSE_BY_LETTER.method,
            JSON.stringify(concept).slice(1, -1),
            ({ entries }) => (entries.some((entry) => entry.concept === concept) ? true : undefined),
            siteId,
        );

        return !!found;
    }

    logView(glossaryId: number, mode: string, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_glossary_view_glossary', { id: glossaryId, mode }, glossaryId, name, siteId);
    }

    logEntryView(entryId: number, glossaryId: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_glossary_view_entry', { id: entryId }, glossaryId, name, siteId);
    }

    /** What a text says, for searching in it. */
    getWords(html: string): string {
        return foldLetters(this.textUtils.toLine(html));
    }

    /** An entry as lists show it. */
    summarize(entry: AddonModGlossaryEntry): AddonModGlossaryListedEntry {
        const title = this.textUtils.readName(entry.concept);
        const [summary] = SUMMARY.exec(this.textUtils.toLine(entry.definition))!;

        return { entry, title, summary, hasFormulas: FORMULA.test(title + summary) };
    }

    /** Everything that the device holds of a glossary's entries, by their concepts. */
    async getStoredEntries(glossaryId: number, options: CoreActivityWSOptions): Promise<AddonModGlossaryEntry[]> {
        const stored = { ...options, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const entries: AddonModGlossaryEntry[] = [];
        try {
            for (let page = 0, count = 1; page * AddonModGlossaryProvider.LIMIT_ENTRIES < count; page++) {
                const answer = await this.getEntries(glossaryId, BROWSE_BY_LETTER, page, stored);
                entries.push(...answer.entries);
                count = Number(answer.count);
            }
        } catch {
            // People have not read further, nor downloaded it.
        }

        return entries;
    }
}
