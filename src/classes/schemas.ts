import type { SQLiteDB, SQLiteDBValue } from './sqlitedb';

export interface SQLiteDBColumnSchema {
    name: string;
    /** Without a type, values are stored as they are given. */
    type?: 'TEXT' | 'INTEGER' | 'REAL' | (string & {});
    primaryKey?: boolean;
    /** Only with `primaryKey`. */
    autoIncrement?: boolean;
    notNull?: boolean;
    unique?: boolean;
    check?: string;
    /** Written into the SQL as it stands: a text carries its own quotes. */
    default?: SQLiteDBValue | boolean;
}

export interface SQLiteDBForeignKeySchema {
    columns: string[];
    table: string;
    foreignColumns?: string[];
    /** SQL after the reference, such as `ON DELETE CASCADE`. */
    actions?: string;
}

export interface SQLiteDBTableSchema {
    name: string;
    columns: SQLiteDBColumnSchema[];
    /** A key of several columns, in place of one column's `primaryKey`. */
    primaryKeys?: string[];
    uniqueKeys?: string[][];
    foreignKeys?: SQLiteDBForeignKeySchema[];
    tableCheck?: string;
}

/** Tables of the app's own database, with a version that grows whenever they change. */
export interface CoreAppSchema {
    /** Unique among the schemas of a database: the name of the class that declares it. */
    name: string;
    version: number;
    tables?: SQLiteDBTableSchema[];
    /** Moves what older versions stored. Version 0 means that this database never had the schema. */
    migrate?(db: SQLiteDB, oldVersion: number): Promise<unknown> | void;
}

/** Tables that every account's database gets. */
export interface CoreSiteSchema extends Omit<CoreAppSchema, 'migrate'> {
    migrate?(db: SQLiteDB, oldVersion: number, siteId: string): Promise<unknown> | void;
    /** Tables whose rows may go when the user clears the account's stored data. */
    canBeCleared?: string[];
    /** Whether the schema is only for the account that is current when it is registered. */
    onlyCurrentSite?: boolean;
    /** The only account that the schema is for. Set by the registry. */
    siteId?: string;
}

/** A row of the table that says which version of each schema a database holds. */
export interface CoreSchemaVersion {
    name: string;
    version: number;
}

/** Definition of a table that says which version of each schema a database holds. */
export function schemaVersionsTable(name: string): SQLiteDBTableSchema {
    return {
        name,
        columns: [
            { name: 'name', type: 'TEXT', primaryKey: true },
            { name: 'version', type: 'INTEGER' },
        ],
    };
}

/**
 * Reads the installed version of every schema. It fails when the read fails: taking that for a new database would skip the
 * migrations and then note them as done.
 */
export async function getSchemaVersions(db: SQLiteDB, versionsTable: string): Promise<Map<string, number>> {
    const rows = await db.getAllRecords<CoreSchemaVersion>(versionsTable);

    return new Map(rows.map(({ name, version }) => [name, version]));
}

/**
 * Brings one schema of a database up to date: tables, then migration, then the note of its version, so that whatever fails is
 * tried again from the same version.
 *
 * @param migrate The schema's own migration, with what it needs besides the version.
 */
export async function installSchema(
    db: SQLiteDB,
    versionsTable: string,
    schema: Pick<CoreAppSchema, 'name' | 'version' | 'tables'>,
    migrate?: () => Promise<unknown> | void,
): Promise<void> {
    if (schema.tables) {
        await db.createTablesFromSchema(schema.tables);
    }
    await migrate?.();
    await db.insertRecord(versionsTable, { name: schema.name, version: schema.version });
}
