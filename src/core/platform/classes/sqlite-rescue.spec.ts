import initialise, { type Database, type Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import { copyReadable, openWithoutHeader } from './sqlite-rescue';

describe('The rescue of a damaged database', () => {
    const rows = 5000;
    let sqlite: Sqlite3Static;
    let bytes: Uint8Array;

    beforeAll(async () => {
        sqlite = await initialise();
        const db = new sqlite.oo1.DB(':memory:');
        db.exec(`
            CREATE TABLE schema_versions (name TEXT PRIMARY KEY, version INTEGER);
            INSERT INTO schema_versions VALUES ('Notes', 1);
            CREATE TABLE notes (id INTEGER PRIMARY KEY, text TEXT);
            CREATE INDEX notes_text ON notes (text);
            WITH RECURSIVE n (id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n WHERE id < ${rows})
                INSERT INTO notes SELECT id, printf('Note %d %s', id, hex(zeroblob(50))) FROM n;
            CREATE TABLE marks (module INTEGER PRIMARY KEY);
            INSERT INTO marks VALUES (3), (7), (-1700000000000), (1800000000000);
        `);
        bytes = sqlite.capi.sqlite3_js_db_export(db);
        db.close();
    });

    const rescue = (damage: (image: Uint8Array) => void): Database => {
        const image = bytes.slice();
        damage(image);
        const copy = new sqlite.oo1.DB(':memory:');
        const damaged = openWithoutHeader(sqlite, image);
        expect(copyReadable(damaged, copy)).toBe(true);
        damaged.close();

        return copy;
    };
    const count = (db: Database, table: string) => db.selectValue(`SELECT COUNT(*) FROM ${table}`);

    it('gets everything back if only the beginning is gone', () => {
        const copy = rescue((image) => image.fill(0, 0, 100));
        expect([count(copy, 'notes'), count(copy, 'marks'), count(copy, 'schema_versions')]).toEqual([rows, 4, 1]);
        expect(copy.selectValue('PRAGMA integrity_check')).toBe('ok');
    });

    it('loses no more than the damaged places', () => {
        // The engine writes about every row that it cannot read.
        vi.spyOn(console, 'error').mockReturnValue();
        const copy = rescue((image) => {
            for (const page of [20, 21, 60]) {
                image.fill(0xff, page * 8192, (page + 1) * 8192);
            }
        });
        const left = Number(count(copy, 'notes'));
        expect(left).toBeGreaterThan(rows - 300);
        expect(left).toBeLessThan(rows);
        expect(count(copy, 'marks')).toBe(4);
        expect(copy.selectValue('PRAGMA integrity_check')).toBe('ok');
    });
});
