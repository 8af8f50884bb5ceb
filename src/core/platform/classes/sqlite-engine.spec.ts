/*
 * Checks on a real engine, in memory, when giveBack shrinks a database. Rows are written and
 * mostly or partly deleted, then page count and remaining rows are compared with those from
 * before.
 */
import initialise, { type Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import { SQLiteConnection } from './sqlite-engine';

describe('A database', () => {
    let sqlite: Sqlite3Static;

    beforeAll(async () => void (sqlite = await initialise()));

    // A row takes about 8 kB. The first case frees some 24 MB and keeps 80 kB, so it is rewritten;
    // the second keeps 12 MB, over the limit of 8; the third frees 0.8 MB, under the 1 that is
    // needed.
    it.each([
        ['gives back the room of what was deleted, and keeps all else as it was', 3000, 10, 0.1],
        ['goes on at once where much is left, though as much was deleted', 3000, 1500, 1],
        ['is left alone after small deletions', 110, 10, 1],
    ])('%s', (_case, count, left, share) => {
        const db = new sqlite.oo1.DB(':memory:');
        const connection = new SQLiteConnection(sqlite, db);
        const getSize = () => Number(db.selectValue('PRAGMA page_count'));
        // Reads by descending rowid, as ids may change but their order may not.
        const read = () => connection.run([['SELECT name FROM notes ORDER BY rowid DESC', 1, []]]);
        db.exec(`
            CREATE TABLE notes (name TEXT, text TEXT);
            WITH RECURSIVE n (id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n WHERE id < ${count})
                INSERT INTO notes SELECT 'Note ' || id, hex(zeroblob(4000)) FROM n;
            DELETE FROM notes WHERE rowid % ${count / left} > 0;
        `);
        const before = { size: getSize(), notes: read() };
        expect(before.notes[0][1]).toHaveLength(left);

        connection.giveBack();
        expect(getSize()).toBeLessThanOrEqual(before.size * share);
        // With a share of 1, this and the line before demand an unchanged size.
        expect(getSize() < before.size).toBe(share < 1);
        expect(read()).toEqual(before.notes);
        connection.close();
    });
});
