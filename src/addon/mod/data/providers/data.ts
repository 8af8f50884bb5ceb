import { inject, Service } from '@angular/core';

import { CoreCourseActivityReadOptions, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import type { CoreRatingInfo } from '@core/rating/providers/records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { readPages } from '@providers/utils/promises';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreWSError } from '@providers/ws';

import {
    AddonModDataAccessInfo,
    AddonModDataDatabase,
    AddonModDataEntries,
    AddonModDataEntry,
    AddonModDataEntryAnswer,
    AddonModDataField,
    AddonModDataFieldNotification,
    AddonModDataReadOptions,
    AddonModDataSearchItem,
    AddonModDataSiteEntry,
    AddonModDataSubfieldValue,
} from './records';

const GET_ENTRIES = 'mod_data_get_entries';
const GET_ENTRY = 'mod_data_get_entry';

const ENTRY = {
    id: 0,
    userid: 0,
    'contents?': [{ fieldid: 0 }],
} as const;

interface SiteEntries {
    entries: AddonModDataSiteEntry[];
    totalcount: number;
    maxcount?: number;
}

interface SiteEntryAnswer {
    entry: AddonModDataSiteEntry;
    ratinginfo?: CoreRatingInfo;
}

interface SaveAnswer {
    newentryid?: number;
    updated?: boolean;
    generalnotifications?: string[];
    fieldnotifications?: AddonModDataFieldNotification[];
}

/** The site refused an entry because of some of its fields. */
export class AddonModDataFieldsError extends CoreWSError {
    constructor(
        readonly notifications: AddonModDataFieldNotification[],
        message = notifications.map(({ fieldname, notification }) => `${fieldname}: ${notification}`).join('\n'),
    ) {
        super({ message, errorcode: 'fieldnotifications' });
    }
}

/** Reads databases, and tells the site what the user does in them. */
@Service()
export class AddonModDataProvider {
    static readonly COMPONENT = 'bvaModData';
    static readonly PER_PAGE = 25;
    /** An entry was edited, approved, disapproved, deleted or restored on this device. */
    static readonly ENTRY_CHANGED = 'addon_mod_data_entry_changed';

    readonly records = new CoreCourseActivityRecords<AddonModDataDatabase>({
        type: 'data',
        component: AddonModDataProvider.COMPONENT,
        method: 'mod_data_get_databases_by_courses',
        list: 'databases',
    });

    private readonly sites = inject(CoreSitesProvider);
    private readonly texts = inject(CoreTextUtilsProvider);

    /** What the user may do in a group; 0 is that of all participants. */
    getDatabaseAccessInformation(
        dataId: number,
        { groupId = 0, ...options }: CoreActivityWSOptions & { groupId?: number } = {},
    ): Promise<AddonModDataAccessInfo> {
        return this.records.read<AddonModDataAccessInfo>(
            `${dataId}:access:${groupId}`,
            'mod_data_get_data_access_information',
            { databaseid: dataId, groupid: groupId },
            {},
            options,
        );
    }

    async getFields(dataId: number, options: CoreCourseActivityReadOptions = {}): Promise<AddonModDataField[]> {
        const { fields } = await this.records.read<{ fields: AddonModDataField[] }>(
            `${dataId}:fields`,
            'mod_data_get_fields',
            { databaseid: dataId },
            { 'fields!': [{ id: 0, type: '', name: '' }] },
            { updateFrequency: CoreSite.FREQUENCY_RARELY, ...options },
        );

        // Templates and forms ask for them by the names that people read.
        return fields.map((field) => ({ ...field, name: this.texts.readName(field.name) }));
    }

    async getEntries(dataId: number, options: AddonModDataReadOptions = {}): Promise<AddonModDataEntries> {
        const { groupId = 0, sort, order, page = 0, perPage, ...others } = options;
        const answer = await this.records.read<SiteEntries>(
            this.getEntriesAbout(dataId, groupId, page),
            GET_ENTRIES,
            { databaseid: dataId, ...this.getPaging({ groupId, sort, order, page, perPage }) },
            { entries: [ENTRY], totalcount: 0 },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...others },
        );

        return { ...answer, entries: answer.entries.map(indexContents) };
    }

    /** Every entry that the user may see in a group. */
    async fetchAllEntries(dataId: number, options: AddonModDataReadOptions = {}): Promise<AddonModDataEntry[]> {
        const { perPage = AddonModDataProvider.PER_PAGE } = options;
        const pages = await readPages(
            (page) => this.getEntries(dataId, { ...options, page }),
            ({ totalcount }) => (perPage > 0 ? Math.ceil(totalcount / perPage) : 1),
        );

        return pages.flatMap(({ entries }) => entries);
    }

    /** Looks for a text, or for what is wanted of single fields. */
    async searchEntries(
        dataId: number,
        {
            groupId = 0,
            sort,
            order,
            page = 0,
            perPage,
            search,
            advSearch,
            ...options
        }: AddonModDataReadOptions & { search?: string; advSearch?: AddonModDataSearchItem[] } = {},
    ): Promise<AddonModDataEntries> {
        const answer = await this.records.read<SiteEntries>(
            `${dataId}:search`,
            'mod_data_search_entries',
            {
                databaseid: dataId,
                ...this.getPaging({ groupId, sort, order, page, perPage }),
                ...(search !== undefined && { search }),
                ...(advSearch && { advsearch: advSearch }),
            },
            { entries: [ENTRY], totalcount: 0 },
            { readingStrategy: CoreSitesReadingStrategy.PreferNetwork, ...options },
        );

        return { ...answer, entries: answer.entries.map(indexContents) };
    }

    /** One entry, and how it is rated. What a list has shown opens without a connection too, then without ratings. */
    async getEntry(dataId: number, entryId: number, options: CoreActivityWSOptions = {}): Promise<AddonModDataEntryAnswer> {
        const { entry, ...others } = await this.records.read<SiteEntryAnswer>(
            `${dataId}:entry:${entryId}`,
            GET_ENTRY,
            { entryid: entryId, returncontents: 1 },
            { entry: ENTRY },
            {
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                ...options,
                standIn: () => this.findListedEntry(dataId, entryId, options.siteId),
            },
        );

        return { ...others, entry: indexContents(entry) };
    }

    /** Makes the lists old, and one entry if it is named. */
    async invalidateEntries(dataId: number, entryId?: number, siteId?: string): Promise<void> {
        await Promise.all([
            this.records.invalidateAnswers(`${dataId}:entries`, siteId),
            entryId && this.records.invalidateAnswers(`${dataId}:entry:${entryId}`, siteId),
        ]);
    }

    /** Tells the site of a view, now or later. */
    logView(id: number, name: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_data_view_database', { databaseid: id }, id, name, siteId);
    }

    /** Gives the id of the new entry. Fails with an `AddonModDataFieldsError` if the site does not like what is in it. */
    async addEntryOnline(dataId: number, data: AddonModDataSubfieldValue[], groupId: number, siteId?: string): Promise<number> {
        const { newentryid = 0 } = await this.save(
            'mod_data_add_entry',
            { databaseid: dataId, groupid: groupId, data },
            (answer) => !!answer.newentryid,
            siteId,
        );

        return newentryid;
    }

    /** Fails like `addEntryOnline`. */
    async editEntryOnline(entryId: number, data: AddonModDataSubfieldValue[], siteId?: string): Promise<void> {
        await this.save('mod_data_update_entry', { entryid: entryId, data }, ({ updated }) => !!updated, siteId);
    }

    async deleteEntryOnline(entryId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write('mod_data_delete_entry', { entryid: entryId }, { responseExpected: false });
    }

    async approveEntryOnline(entryId: number, approve: boolean, siteId?: string): Promise<void> {
        await (await this.sites.getSite(siteId)).write('mod_data_approve_entry', { entryid: entryId, approve: Number(approve) });
    }

    /** The keys of all stored answers that list entries of a group: those of its first page, or of the others. */
    getEntriesKey(dataId: number, groupId: number, isFirst: boolean): string {
        return this.records.getAnswerKey(this.getEntriesAbout(dataId, groupId, isFirst ? 0 : 1), GET_ENTRIES);
    }

    getEntryKey(dataId: number, entryId: number): string {
        return this.records.getAnswerKey(`${dataId}:entry:${entryId}`, GET_ENTRY);
    }

    private getEntriesAbout(dataId: number, groupId: number, page: number): string {
        return `${dataId}:entries:${groupId}:${page ? 'more' : 'first'}`;
    }

    /** Always all of it, so that stored answers are found again. */
    private getPaging({
        groupId,
        sort = 0,
        order = 'DESC',
        page,
        perPage = AddonModDataProvider.PER_PAGE,
    }: AddonModDataReadOptions) {
        return { groupid: groupId, returncontents: 1, sort, order, page, perpage: perPage };
    }

    private async save(
        method: string,
        params: Record<string, unknown>,
        isDone: (answer: SaveAnswer) => boolean,
        siteId?: string,
    ): Promise<SaveAnswer> {
        const answer = await (await this.sites.getSite(siteId)).write<SaveAnswer>(method, params);
        if (answer.fieldnotifications?.length) {
            throw new AddonModDataFieldsError(answer.fieldnotifications);
        }
        if (!isDone(answer)) {
            throw CoreWSError.refused(answer.generalnotifications?.join('\n'));
        }

        return answer;
    }

    private async findListedEntry(dataId: number, entryId: number, siteId?: string): Promise<SiteEntryAnswer | undefined> {
        const site = await this.sites.getSite(siteId);
        const isIt = ({ id }: AddonModDataSiteEntry) => id === entryId;

        return site.findStored<SiteEntries, SiteEntryAnswer>(
            this.records.getAnswerKey(`${dataId}:entries`, ''),
            String(entryId),
            ({ entries }) => entries.filter(isIt).map((entry) => ({ entry }))[0],
        );
    }
}

function indexContents({ contents = [], ...entry }: AddonModDataSiteEntry): AddonModDataEntry {
    return { ...entry, contents: Object.fromEntries(contents.map((content) => [content.fieldid, content])) };
}
