import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreWSError } from '@providers/ws/error';

import { AddonModGlossaryNewEntry, AddonModGlossaryProvider } from './glossary';
import { AddonModGlossaryOfflineProvider, AddonModGlossaryWaitingEntry } from './glossary-offline';
import { AddonModGlossarySyncProvider } from './glossary-sync';
import type { AddonModGlossaryEntries, AddonModGlossaryEntry, AddonModGlossaryGlossary } from './records';

interface ListOptions extends CoreActivityWSOptions {
    /** Where the page begins. */
    from?: number;
    limit?: number;
}

/** What may be said of a new entry, as sites are told. */
export interface EntryOptions {
    aliases?: string;
    /** Their ids, separated by commas. */
    categories?: string;
    usedynalink?: boolean | number;
    casesensitive?: boolean | number;
    fullmatch?: boolean | number;
}

interface AddOptions extends CoreActivityWSOptions {
    /** Milliseconds. */
    timeCreated?: number;
    /** An entry that waits, in whose place this one comes. */
    discardEntry?: { concept: string; timecreated: number };
    allowOffline?: boolean;
    checkDuplicates?: boolean;
}

type Fetch = (...args: unknown[]) => Promise<AddonModGlossaryEntries>;

/** What scripts of sites find in `AddonModGlossaryProvider` besides its own operations. */
@Service()
export class AddonModGlossaryProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModGlossaryGlossary> {
    private readonly glossaries = inject(AddonModGlossaryProvider);
    private readonly offline = inject(AddonModGlossaryOfflineProvider);
    private readonly sync = inject(AddonModGlossarySyncProvider);
    private readonly translate = inject(TranslateService);

    constructor() {
        super(inject(AddonModGlossaryProvider).records);
    }

    getCourseGlossaries(courseId: number, options?: CoreActivityWSOptions): Promise<AddonModGlossaryGlossary[]> {
        return this.records.getAll(courseId, options);
    }

    getGlossary(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModGlossaryGlossary> {
        return this.records.get(courseId, cmId, options);
    }

    getGlossaryById(courseId: number, glossaryId: number, options?: CoreActivityWSOptions): Promise<AddonModGlossaryGlossary> {
        return this.records.find(courseId, 'id', glossaryId, options);
    }

    getEntriesByLetter(glossaryId: number, letter: string, options?: ListOptions): Promise<AddonModGlossaryEntries> {
        return this.list(glossaryId, 'letter', { letter }, options);
    }

    getEntriesByDate(glossaryId: number, order: string, sort: string, options?: ListOptions): Promise<AddonModGlossaryEntries> {
        return this.list(glossaryId, 'date', { order, sort }, options);
    }

    getEntriesByAuthor(
        glossaryId: number,
        letter: string,
        field: string,
        sort: string,
        options?: ListOptions,
    ): Promise<AddonModGlossaryEntries> {
        return this.list(glossaryId, 'author', { letter, field, sort }, options);
    }

    getEntriesByCategory(glossaryId: number, categoryId: number, options?: ListOptions): Promise<AddonModGlossaryEntries> {
        return this.list(glossaryId, 'category', { categoryid: categoryId }, options);
    }

    getEntriesBySearch(
        glossaryId: number,
        query: string,
        fullSearch: boolean | number,
        order: string,
        sort: string,
        options?: ListOptions,
    ): Promise<AddonModGlossaryEntries> {
        return this.list(glossaryId, 'search', { query, fullsearch: Number(fullSearch), order, sort }, options);
    }

    /** @param fetchFunction One of the five above. */
    fetchEntries(fetchFunction: Fetch, fetchArguments: unknown[], options?: ListOptions): Promise<AddonModGlossaryEntries> {
        return fetchFunction(...fetchArguments, options);
    }

    async fetchAllEntries(
        fetchFunction: Fetch,
        fetchArguments: unknown[],
        options?: CoreActivityWSOptions,
    ): Promise<AddonModGlossaryEntry[]> {
        const all: AddonModGlossaryEntry[] = [];
        for (;;) {
            const { entries, count } = await fetchFunction(...fetchArguments, { ...options, from: all.length });
            all.push(...entries);
            if (!entries.length || all.length >= Number(count)) {
                return all;
            }
        }
    }

    /**
     * Gives the id of the new entry, or false if it waits on the device. One that brings a draft area of the site with it never waits:
     * the site would forget the area.
     */
    async addEntry(
        glossaryId: number,
        concept: string,
        definition: string,
        _courseId: number,
        entryOptions: EntryOptions = {},
        attach = 0,
        { siteId = this.sites.getCurrentSiteId(), timeCreated, discardEntry, ...options }: AddOptions = {},
    ): Promise<number | false> {
        const [old] = discardEntry ? await this.offline.entries.getAll({ glossaryid: glossaryId, ...discardEntry }, siteId) : [];
        if (!options.allowOffline || attach) {
            const add = () => this.addEntryOnline(glossaryId, concept, definition, entryOptions, attach, siteId);

            return old ? this.replaceOnline(old, add, siteId) : add();
        }
        // In the place of the old one, so that the site never gets both.
        timeCreated = old?.timecreated ?? timeCreated;
        if (options.checkDuplicates && (await this.isConceptUsed(glossaryId, concept, { siteId, timeCreated }))) {
            throw new CoreError(this.translate.instant('addon.mod_glossary.errconceptalreadyexists'));
        }
        const entry = {
            ...toEntry(glossaryId, concept, definition, entryOptions),
            userid: (await this.sites.getSite(siteId)).getUserId(),
            timecreated: timeCreated || Date.now(),
            files: { online: [], offline: 0 },
        };
        const result = await this.sync.outbox.submit(entry, siteId);

        return result.sent && result.answer;
    }

    /** Sends what comes in the place of an entry that waits, which stays until the site has taken it. */
    private async replaceOnline(old: AddonModGlossaryWaitingEntry, add: () => Promise<number>, siteId: string): Promise<number> {
        const editing = this.sync.outbox.edit(old, siteId);
        try {
            if (!(await editing.row)) {
                throw CoreWSError.refused(this.translate.instant('core.alreadysent'));
            }
            const id = await add();
            await this.sync.outbox.withdraw(old, siteId, true);

            return id;
        } finally {
            editing.end();
        }
    }

    addEntryOnline(
        glossaryId: number,
        concept: string,
        definition: string,
        options: EntryOptions = {},
        attachId = 0,
        siteId?: string,
    ): Promise<number> {
        return this.glossaries.addEntryOnline(toEntry(glossaryId, concept, definition, options), attachId, siteId);
    }

    async isConceptUsed(
        glossaryId: number,
        concept: string,
        { siteId, timeCreated }: CoreActivityWSOptions & { timeCreated?: number } = {},
    ): Promise<boolean> {
        return (
            (await this.offline.isConceptUsed(glossaryId, concept, timeCreated, siteId)) ||
            this.glossaries.isConceptStored(glossaryId, concept, siteId)
        );
    }

    isPluginEnabledForEditing(): boolean {
        return this.sites.wsAvailableInCurrentSite('mod_glossary_add_entry');
    }

    // What was answered about a glossary gets old together.

    invalidateCourseGlossaries(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    invalidateEntriesByLetter(glossaryId: number, _letter?: string, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(glossaryId, siteId);
    }

    invalidateEntriesByDate(glossaryId: number, _order?: string, _sort?: string, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(glossaryId, siteId);
    }

    invalidateEntriesByAuthor(
        glossaryId: number,
        _letter?: string,
        _field?: string,
        _sort?: string,
        siteId?: string,
    ): Promise<void> {
        return this.records.invalidateAnswers(glossaryId, siteId);
    }

    invalidateEntriesByCategory(glossaryId: number, _categoryId?: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(glossaryId, siteId);
    }

    invalidateEntriesBySearch(
        glossaryId: number,
        _query?: string,
        _fullSearch?: boolean | number,
        _order?: string,
        _sort?: string,
        siteId?: string,
    ): Promise<void> {
        return this.records.invalidateAnswers(glossaryId, siteId);
    }

    invalidateCategories(glossaryId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(glossaryId, siteId);
    }

    async invalidateEntries(entries: Pick<AddonModGlossaryEntry, 'id'>[], siteId?: string): Promise<void> {
        await Promise.all(entries.map(({ id }) => this.glossaries.invalidateEntry(id, siteId)));
    }

    async invalidateGlossaryEntries(
        { id, coursemodule: cmId }: AddonModGlossaryGlossary,
        onlyEntriesList = false,
        siteId?: string,
    ): Promise<void> {
        const entries = onlyEntriesList ? [] : await this.glossaries.getStoredEntries(id, { cmId, siteId });
        await Promise.all([this.records.invalidateAnswers(id, siteId), this.invalidateEntries(entries, siteId)]);
    }

    override async invalidateContent(moduleId: number, courseId: number): Promise<void> {
        const glossary = await this.getGlossary(courseId, moduleId);
        await this.utils.allPromises([this.invalidateGlossaryEntries(glossary), this.invalidateCourseGlossaries(courseId)]);
    }

    private list(
        glossaryId: number,
        by: string,
        params: Record<string, string | number>,
        { from = 0, limit = AddonModGlossaryProvider.LIMIT_ENTRIES, ...options }: ListOptions = {},
    ): Promise<AddonModGlossaryEntries> {
        const listing = { method: `mod_glossary_get_entries_by_${by}`, params };

        return this.glossaries.getEntriesFrom(glossaryId, listing, from, limit, options);
    }
}

/** A new entry as the app keeps it. */
export function toEntry(
    glossaryid: number,
    concept: string,
    definition: string,
    { aliases = '', categories = '', ...options }: EntryOptions,
): AddonModGlossaryNewEntry {
    const flags = Object.entries(options).map(([name, value]) => [name, !!Number(value)]);
    const ids = String(categories).split(',').filter(Boolean).map(Number);

    return { glossaryid, concept, definition, options: { aliases, categories: ids, ...Object.fromEntries(flags) } };
}
