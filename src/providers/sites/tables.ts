import { CoreSiteSchema } from '@classes/schemas';
import { CONFIG_TABLE, WS_CACHE_TABLE } from '../site/table-names';
import { SQLiteDB } from '@classes/sqlitedb';

/** The tables that the site object itself keeps in its account's database: answers of the site, and local settings. */
export const siteSchema: CoreSiteSchema = {
    name: 'CoreSitesProvider',
    version: 2,
    canBeCleared: [WS_CACHE_TABLE],
    tables: [
        {
            name: WS_CACHE_TABLE,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'data', type: 'TEXT' },
                { name: 'key', type: 'TEXT' },
                { name: 'expirationTime', type: 'INTEGER' },
                { name: 'component', type: 'TEXT' },
                { name: 'componentId', type: 'INTEGER' },
            ],
        },
        {
            name: CONFIG_TABLE,
            columns: [{ name: 'name', type: 'TEXT', unique: true, notNull: true }, { name: 'value' }],
        },
    ],
    migrate: async (db, oldVersion) => {
        await moveOldAnswers(db, oldVersion);
        await addIndexes(db);
    },
};

/** Without them, finding the answers of a key or a component reads all of them, which may be a hundred megabytes. */
async function addIndexes(db: SQLiteDB): Promise<void> {
    const table = WS_CACHE_TABLE;
    await db.executeBatch([
        `CREATE INDEX IF NOT EXISTS ${table}_key ON ${table} (key, expirationTime)`,
        `CREATE INDEX IF NOT EXISTS ${table}_component ON ${table} (component, componentId)`,
    ]);
}

async function moveOldAnswers(db: SQLiteDB, oldVersion: number): Promise<void> {
    if (oldVersion !== 1 || !(await db.countRecords('sqlite_master', { type: 'table', name: 'wscache' }))) {
        return;
    }

    await db.executeBatch([
        `INSERT OR REPLACE INTO ${WS_CACHE_TABLE} (id, data, key, expirationTime)
            SELECT id, data, key, expirationTime FROM wscache`,
        'DROP TABLE wscache',
    ]);
}
