import { inject, Service } from '@angular/core';

import type {
    CoreAttachment,
    CoreFileDescription,
    CoreFileUploaderOfflineFiles,
} from '@core/fileuploader/providers/fileuploader';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreFileProvider } from '@providers/file';
import { CoreOfflineColumn, CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';
import { promiseWorks } from '@providers/utils/promises';

import type { AddonModDataSubfields } from '../classes/field-handler';
import type { AddonModDataSubfieldValue } from './records';

export type AddonModDataAction = 'add' | 'edit' | 'delete' | 'approve' | 'disapprove';

/** Something that the user did to an entry and that the site does not know yet. */
export type AddonModDataOfflineAction = CoreOfflineRow<AddonModDataOfflineProvider['actions']>;

const TABLE = 'addon_mod_data_entry_1';
const OLDER_TABLE = 'addon_mod_data_entry';

/** Keeps what users did in databases until the site has it. */
@Service()
export class AddonModDataOfflineProvider {
    /** At most one action of each kind for an entry. */
    readonly actions = new CoreOfflineTable(
        TABLE,
        {
            dataid: integer,
            courseid: integer,
            /** Of a new entry. */
            groupid: integer,
            action: text as CoreOfflineColumn<AddonModDataAction>,
            /** Negative for an entry that only the device has: minus the time of its making in milliseconds. */
            entryid: integer,
            /** What was written. In place of files it says which there are, for their folder. */
            fields: json<AddonModDataSubfieldValue[]>(),
            /** Milliseconds. */
            timemodified: integer,
            /** For an approval: when the entry that the user saw was changed, in seconds. Nothing where that is not known. */
            shown: json<number | null>(),
        },
        ['dataid', 'entryid', 'action'],
        {
            name: 'AddonModDataOfflineProvider',
            version: 1,
            migrate: async (db, oldVersion) => {
                if (!oldVersion && (await promiseWorks(db.tableExists(OLDER_TABLE)))) {
                    const records = await db.getAllRecords(OLDER_TABLE);
                    await db.insertRecords(
                        TABLE,
                        records.map((record) => ({ ...record, shown: 'null' })),
                    );
                    await db.dropTable(OLDER_TABLE);
                }
            },
        },
    );

    private readonly files = inject(CoreFileProvider);
    private readonly uploader = inject(CoreFileUploaderProvider);

    /** What waits of a database, the oldest first. */
    async getDatabaseEntries(dataid: number, siteId?: string): Promise<AddonModDataOfflineAction[]> {
        return inOrder(await this.actions.getAll({ dataid }, siteId));
    }

    /** The same of one entry. */
    async getEntryActions(dataid: number, entryid: number, siteId?: string): Promise<AddonModDataOfflineAction[]> {
        return inOrder(await this.actions.getAll({ dataid, entryid }, siteId));
    }

    /** Where the files of an entry wait, each in the folder of its field. */
    getEntryFolder({ dataid, entryid }: Pick<AddonModDataOfflineAction, 'dataid' | 'entryid'>, siteId: string): string {
        return `${this.files.getSiteFolder(siteId)}/offlinedatabase/${dataid}/${entryid}`;
    }

    getEntryFieldFolder(dataid: number, entryid: number, fieldId: number, siteId: string): string {
        return `${this.getEntryFolder({ dataid, entryid }, siteId)}/${fieldId}`;
    }

    /** The files that an action brings for a field. */
    async getFieldFiles(
        { dataid, entryid }: Pick<AddonModDataOfflineAction, 'dataid' | 'entryid'>,
        fieldId: number,
        stored: CoreFileUploaderOfflineFiles | undefined,
        siteId: string,
    ): Promise<CoreAttachment[]> {
        const folder = this.getEntryFieldFolder(dataid, entryid, fieldId, siteId);

        return this.uploader.markOfflineFiles(await this.uploader.getStoredFilesFromOfflineFilesObject(stored, folder));
    }

    /** What a site would tell of the files that an action brings. */
    async describeFiles({ fields }: AddonModDataOfflineAction): Promise<CoreFileDescription[]> {
        const files = fields.map(async ({ value }) => {
            const stored = decode(value);

            return isStoredFiles(stored) ? this.uploader.describeStoredFiles(stored) : [];
        });

        return (await Promise.all(files)).flat();
    }
}

const inOrder = (actions: AddonModDataOfflineAction[]) => actions.sort((a, b) => a.timemodified - b.timemodified);

/** What an action says of one field; nothing if it leaves the field alone. */
export function readSubfields(values: AddonModDataSubfieldValue[], fieldId: number): AddonModDataSubfields | undefined {
    const own = values.filter(({ fieldid }) => Number(fieldid) === fieldId);

    return own.length ? Object.fromEntries(own.map(({ subfield, value }) => [subfield, decode(value)])) : undefined;
}

export function writeSubfields(fieldid: number, values: AddonModDataSubfields): AddonModDataSubfieldValue[] {
    return Object.entries(values).map(([subfield, value]) => ({ fieldid, subfield, value: encode(value) }));
}

const encode = (value: unknown): string =>
    value === '' || value === undefined || value === null || value === false ? '' : JSON.stringify(value);

const decode = (value: unknown): unknown => {
    try {
        return typeof value === 'string' && value ? JSON.parse(value) : value;
    } catch {
        return value;
    }
};

/** Whether a value stands for files that wait on the device, or that the site has already. */
export const isStoredFiles = (value: unknown): value is CoreFileUploaderOfflineFiles =>
    !!value && typeof value === 'object' && 'online' in value;
