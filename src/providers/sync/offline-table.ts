import { inject } from '@angular/core';

import { CoreSiteSchema } from '@classes/schemas';
import { SQLiteDBConditions, SQLiteDBRecord } from '@classes/sqlitedb';
import { isDeviceFull } from '@device/databases';
import { promiseWorks } from '@providers/utils/promises';

import { CoreSitesProvider } from '../sites';

/** A column's type in the database, and what its rows give. */
export interface CoreOfflineColumn<T> {
    type: 'INTEGER' | 'REAL' | 'TEXT';
    isJson?: boolean;
    /** Only here for the type: never set. */
    value?: T;
}

export const integer: CoreOfflineColumn<number> = { type: 'INTEGER' };
export const real: CoreOfflineColumn<number> = { type: 'REAL' };
export const text: CoreOfflineColumn<string> = { type: 'TEXT' };

/** A column for lists, records, and values that may be null. */
export function json<T>(): CoreOfflineColumn<T> {
    return { type: 'TEXT', isJson: true };
}

/** What a table holds: `type Row = CoreOfflineRow<Store['responses']>`. */
export type CoreOfflineRow<Table> = Table extends CoreOfflineTable<infer Row> ? Row : never;

/**
 * A table of every account for what users do offline. Declare it as a field of the feature's offline store: that puts it into the
 * accounts' databases. An outbox sends what it holds.
 */
export class CoreOfflineTable<Row extends object> {
    protected readonly sites = inject(CoreSitesProvider);
    private readonly jsonColumns: string[];

    constructor(
        readonly name: string,
        /** What a row holds, by the names of the columns. */
        columns: { [Name in keyof Row]: CoreOfflineColumn<Row[Name]> },
        /** The columns that tell rows apart. */
        readonly key: readonly (keyof Row & string)[],
        /** A new version comes with a `migrate` that brings older tables up to date. */
        schema: Pick<CoreSiteSchema, 'name' | 'version' | 'migrate'> = { name, version: 1 },
    ) {
        const entries = Object.entries<CoreOfflineColumn<unknown>>(columns);
        this.jsonColumns = entries.filter(([, { isJson }]) => isJson).map(([column]) => column);
        const types = entries.map(([column, { type }]) => ({ name: column, type }));
        void this.sites.registerSiteSchema({ ...schema, tables: [{ name, columns: types, primaryKeys: [...key] }] });
    }

    /** Fails when there is no such row. */
    async get(conditions: Partial<Row>, siteId?: string): Promise<Row> {
        const db = await this.sites.getSiteDb(siteId);

        return this.toRow(await db.getRecord(this.name, this.toRecord(conditions)));
    }

    /** A database that cannot be read counts as empty. */
    async has(conditions: Partial<Row>, siteId?: string): Promise<boolean> {
        return promiseWorks(this.get(conditions, siteId));
    }

    async getAll(conditions: Partial<Row> = {}, siteId?: string): Promise<Row[]> {
        const db = await this.sites.getSiteDb(siteId);
        const records = await db.getRecords(this.name, this.toRecord(conditions));

        return records.map((record) => this.toRow(record));
    }

    /** A row with the same key makes place. */
    async put(row: Row, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.insertRecord(this.name, this.toRecord(row));
    }

    /** The same, and rows that it replaces go in the same moment. */
    async replace(replaced: Partial<Row>, row: Row, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const [where, params] = db.whereClause(this.toRecord(replaced));
        await db.executeBatch([
            [`DELETE FROM ${this.name} WHERE ${where}`, params],
            db.getSqlInsertQuery(this.name, this.toRecord(row)),
        ]);
    }

    /** The same for what must not keep people from going on where the device has no room for it. */
    async putIfRoom(row: Row, siteId?: string): Promise<void> {
        try {
            await this.put(row, siteId);
        } catch (error) {
            if (!isDeviceFull(error)) {
                throw error;
            }
        }
    }

    async delete(conditions: Partial<Row>, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.deleteRecords(this.name, this.toRecord(conditions));
    }

    /** A row as the database holds it. */
    toRecord(row: Partial<Row>): SQLiteDBConditions {
        const record: Record<string, unknown> = { ...row };
        for (const column of this.jsonColumns) {
            if (column in record) {
                record[column] = JSON.stringify(record[column]);
            }
        }

        return record as SQLiteDBConditions;
    }

    toRow(record: SQLiteDBRecord): Row {
        const row: Record<string, unknown> = { ...record };
        for (const column of this.jsonColumns) {
            row[column] = JSON.parse(record[column] as string);
        }

        return row as Row;
    }
}
