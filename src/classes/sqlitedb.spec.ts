/*
 * Runs `SQLiteDB` on databases from the testing helper, so the SQL it makes is executed as well as
 * compared as text. The tests of the builders need no rows and check exact strings with their
 * parameters. The others write through one method and read back through another, so a wrong clause
 * shows up as wrong rows. They share the `notes` table, whose unique title and default size decide
 * several of the expected results.
 */
import { MemoryDatabases } from '@testing/databases';

import { SQLiteDB, SQLiteDBValue } from './sqlitedb';

describe('SQLiteDB', () => {
    let db: SQLiteDB;

    beforeEach(async () => {
        // The object is not awaited, as its statements wait for the opening themselves. A new one
        // for each test lets the ids start at 1, which many expectations rely on.
        db = new SQLiteDB('test', new MemoryDatabases());
        await db.createTableFromSchema({
            name: 'notes',
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
                { name: 'title', type: 'TEXT', unique: true },
                { name: 'size', type: 'INTEGER', default: 7 },
            ],
        });
    });

    // Gives the ids 1, 2 and 3 in this order. The null of 'b' is stored as NULL and does not
    // become the default 7, since only undefined fields are left out.
    const insertThree = () =>
        db.insertRecords<{ title: string; size: number | null }>('notes', [
            { title: 'a', size: 1 },
            { title: 'b', size: null },
            { title: 'c', size: 3 },
        ]);

    it('builds the SQL of a table', () => {
        // Covers the parts that must vanish: `autoIncrement` without `primaryKey`, the empty
        // unique key and the foreign key without columns add nothing to the SQL.
        expect(
            db.buildCreateTableSql(
                'a',
                [
                    { name: 'x', type: 'TEXT', notNull: true, unique: true, check: 'x > 0', default: "'b'" },
                    { name: 'y', autoIncrement: true, default: 0 },
                ],
                ['x', 'y'],
                [['y'], []],
                [
                    { columns: [], table: 'b' },
                    { columns: ['x'], table: 'b', foreignColumns: ['id'], actions: 'ON DELETE CASCADE' },
                ],
                'x <> y',
            ),
        ).toBe(
            "CREATE TABLE IF NOT EXISTS a (x TEXT NOT NULL UNIQUE CHECK (x > 0) DEFAULT 'b', y DEFAULT 0, PRIMARY KEY (x, y), " +
                'UNIQUE (y), CHECK (x <> y), FOREIGN KEY (x) REFERENCES b (id) ON DELETE CASCADE)',
        );
    });

    // Each case holds the arguments and then the expected SQL with its parameters. The third
    // argument counts only for an empty list, and a list of one value becomes a plain comparison
    // instead of IN.
    it.each<[Parameters<SQLiteDB['getInOrEqual']>, [string, SQLiteDBValue[]]]>([
        [[[]], ['', []]],
        [
            [[], true, null],
            [' IS NULL', []],
        ],
        [
            [[], false, null],
            [' IS NOT NULL', []],
        ],
        [
            [[], true, 5],
            ['= ?', [5]],
        ],
        [[7], ['= ?', [7]]],
        [
            [[7], false],
            ['<> ?', [7]],
        ],
        [
            [[1, 2, 3], false],
            ['NOT IN (?,?,?)', [1, 2, 3]],
        ],
    ])('compares with %j', (args, expected) => {
        expect(db.getInOrEqual(...args)).toEqual(expected);
    });

    it('builds conditions', () => {
        expect(db.whereClause({})).toEqual(['1 = 1', []]);
        // NULL is never equal to anything in SQL, so null and undefined become IS NULL and bind
        // nothing; only 2 remains as a parameter.
        expect(db.whereClause({ a: null, b: 2, c: undefined })).toEqual(['a IS NULL AND b = ? AND c IS NULL', [2]]);
        // An empty list has to match no row. A clause that was merely left out would make
        // `deleteRecordsList` delete everything.
        expect(db.whereClauseList('f', [])).toEqual(['1 = 2', []]);
        // True is bound as 1, and null moves out of the list because IN does not find NULL. That
        // leaves two placeholders for three values.
        expect(db.whereClauseList('f', [true, null, 3])).toEqual(['f IS NULL OR f IN (?,?)', [1, 3]]);
        expect(db.whereClauseList('f', [null, undefined])).toEqual(['f IS NULL', []]);
    });

    it('reads a part of the rows', async () => {
        await insertThree();
        const titles = async (from?: number | string, count?: number | string) =>
            (await db.getRecordsSql<{ title: string }>('SELECT * FROM notes ORDER BY title', [], from, count)).map(
                ({ title }) => title,
            );

        // Both limits normalise to 0, so no LIMIT is added.
        await expect(titles('', -1)).resolves.toEqual(['a', 'b', 'c']);
        // A start without a usable count becomes `LIMIT 1, -1`, where SQLite takes the negative
        // count as no limit.
        await expect(titles('1', -7)).resolves.toEqual(['b', 'c']);
        await expect(titles(0, 1)).resolves.toEqual(['a']);
        await expect(titles(2.7, 5)).resolves.toEqual(['c']);
    });

    it('writes, finds, changes and deletes records', async () => {
        await insertThree();

        await expect(db.getRecord('notes', { size: null })).resolves.toEqual({ id: 2, title: 'b', size: null });
        await expect(db.getRecord('notes', { title: 'z' })).rejects.toThrow();
        await expect(db.recordExists('notes', { title: 'z' })).rejects.toThrow();
        await expect(db.countRecords('notes')).resolves.toBe(3);
        await expect(db.getRecordsList('notes', 'title', [])).resolves.toEqual([]);
        await expect(db.getRecordsList('notes', 'size', [null, 3])).resolves.toHaveLength(2);

        await db.updateRecords('notes', { size: 9 }, { title: 'a' });
        // Without fields there is nothing to set, so this returns before any SQL is run and the
        // sizes stay as they are.
        await db.updateRecords('notes', {});
        // Changes 'b' by its NULL and 'c' by its 3. The new value is bound before the parameters
        // of the condition, in the order of the placeholders.
        await db.updateRecordsWhere('notes', { size: 8 }, 'size IS NULL OR size = ?', [3]);
        await expect(db.getRecords('notes', {}, 'title DESC', 'size')).resolves.toEqual([{ size: 8 }, { size: 8 }, { size: 9 }]);

        await db.deleteRecordsList('notes', 'title', ['a', 'c']);
        await expect(db.getAllRecords('notes')).resolves.toEqual([{ id: 2, title: 'b', size: 8 }]);
        await db.deleteRecords('notes');
        await expect(db.countRecords('notes')).resolves.toBe(0);
    });

    it('leaves absent fields out, also of the record given, and replaces whole rows', async () => {
        const record: { id?: number; title: string; size?: number } = { id: undefined, title: 'a', size: 1 };
        await expect(db.insertRecord('notes', record)).resolves.toBe(1);
        expect(Object.keys(record)).toEqual(['title', 'size']);

        // The equal title makes SQLite remove row 1 and insert a new one. Hence the id 2, and the
        // size falls back to 7 instead of keeping 1.
        await expect(db.insertRecord('notes', { title: 'a' })).resolves.toBe(2);
        await expect(db.getAllRecords('notes')).resolves.toEqual([{ id: 2, title: 'a', size: 7 }]);
    });

    it('keeps every value as it was', async () => {
        // A column without a type has no affinity, so SQLite converts none of the values on their
        // way in.
        await db.execute('CREATE TABLE kept (value)');
        const values = [
            0,
            -1,
            2 ** 31,
            1700000000000,
            -(2 ** 53) + 1,
            0.1,
            1e300,
            '',
            "it's; --",
            'ñ 漢字 🎓\0x',
            'x'.repeat(1e6),
            null,
        ];
        await db.insertRecords<{ value: SQLiteDBValue }>(
            'kept',
            values.map((value) => ({ value })),
        );

        await expect(db.getAllRecords('kept')).resolves.toEqual(values.map((value) => ({ value })));
    });

    it('does all of a batch or nothing', async () => {
        // The third statement repeats the title 'a' and breaks the unique rule, which must also
        // undo the two before it.
        await expect(
            db.executeBatch([
                ['INSERT INTO notes (title) VALUES (?)', ['a']],
                "INSERT INTO notes (title) VALUES ('b')",
                ['INSERT INTO notes (title) VALUES (?)', ['a']],
            ]),
        ).rejects.toThrow('UNIQUE');
        await expect(db.countRecords('notes')).resolves.toBe(0);
        await expect(db.executeBatch([])).resolves.toEqual([]);

        const results = await db.executeBatch([
            ['INSERT INTO notes (title) VALUES (?)', ['a']],
            ['INSERT INTO notes (title) VALUES (?)', ['b']],
            ['SELECT title FROM notes WHERE id < ?', [2]],
            ['SELECT title FROM notes WHERE id < ?', [1]],
            ['SELECT title FROM notes WHERE id < ?', [3]],
        ]);
        // The ids start at 1 again because the undone batch took its counter back too.
        expect(results.slice(0, 2).map(({ insertId }) => insertId)).toEqual([1, 2]);
        expect(results.slice(2).map(({ rows }) => rows.length)).toEqual([1, 0, 2]);
        expect(results[4].rows.item(1)).toEqual({ title: 'b' });
    });

    it('takes thousands of rows at once, and nothing but a list', async () => {
        const notes = (name: string) => Array.from({ length: 5000 }, (_, index) => ({ title: `${name} ${index}` }));
        await db.insertRecords('notes', notes('Note'));
        // The last record holds an object, which cannot be bound. The 5000 valid ones before it
        // must not stay either.
        await expect(db.insertRecords('notes', [...notes('Other'), { title: {} as string }])).rejects.toThrow('no database');
        await expect(db.countRecords('notes')).resolves.toBe(5000);
        await expect(db.insertRecords('notes', {} as never)).rejects.toBeUndefined();
    });

    it('lets no name bring SQL of its own', async () => {
        const name = 'notes; DROP TABLE notes';
        await expect(db.getRecords(name)).rejects.toThrow();
        await expect(db.insertRecord('notes', { 'title) VALUES (1); --': 1 })).rejects.toThrow();
        await expect(db.deleteRecords('notes', { '1 = 1 OR title': 'a' })).rejects.toThrow();
        await expect(db.updateRecords('notes', { 'size = 1, title': 'a' })).rejects.toThrow();
        await expect(db.getRecordsList('notes', '1 = 1 OR title', ['a'])).rejects.toThrow();
    });

    it('sees tables as they are now, whatever was read before', async () => {
        await insertThree();
        await db.getAllRecords('notes');
        // The columns stand in another order than in `notes`, so the copy is right only if values
        // are matched by name.
        await db.execute('CREATE TABLE copy (id INTEGER, size INTEGER, title TEXT)');
        await db.insertRecordsFrom('copy', 'notes');
        await expect(db.getRecord('copy', { id: 3 })).resolves.toEqual({ id: 3, title: 'c', size: 3 });

        await db.dropTable('notes');
        await expect(db.tableExists('notes')).rejects.toThrow();
        // The same name now has another column, so anything remembered from the earlier `SELECT *`
        // would give wrong records.
        await db.execute('CREATE TABLE notes (other TEXT)');
        await db.tableExists('notes');
        await db.insertRecord('notes', { other: 'x' });
        await expect(db.getAllRecords('notes')).resolves.toEqual([{ other: 'x' }]);
    });

    it('empties a database that has indexes, views and tables of the engine', async () => {
        // An underscore is a wildcard in LIKE unless escaped. `sqliteTable` must go although it
        // begins like the engine's own tables, while `_bookkeeping` is spared for its leading
        // underscore.
        await db.executeBatch([
            'CREATE INDEX notes_size ON notes (size)',
            'CREATE VIEW big AS SELECT * FROM notes WHERE size > 5',
            'CREATE TABLE _bookkeeping (id)',
            'CREATE TABLE sqliteTable (id)',
        ]);
        await db.emptyDatabase();
        // The second call finds no names and has to cope with an empty batch.
        await db.emptyDatabase();

        const left = await db.getRecordsSql<{ name: string }>(
            "SELECT name FROM sqlite_master WHERE name NOT LIKE 'sqlite!_%' ESCAPE '!'",
        );
        expect(left).toEqual([{ name: '_bookkeeping' }]);
    });
});
