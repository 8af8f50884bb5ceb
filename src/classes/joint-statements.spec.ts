import { MemoryDatabases } from '@testing/databases';

import { executeTogether } from './joint-statements';
import { SQLiteDB } from './sqlitedb';

describe('executeTogether', () => {
    it('does together what comes together, and lets nobody suffer from what another has asked', async () => {
        const db = new SQLiteDB('test', new MemoryDatabases());
        await db.execute('CREATE TABLE notes (title TEXT UNIQUE, size INTEGER)');
        const runs = vi.spyOn(MemoryDatabases.prototype, 'run');
        const insert = (title: string) => executeTogether(db, [db.getSqlInsertQuery('notes', { title })]);
        const find = (title: string) => executeTogether(db, ['SELECT 1', ['SELECT size FROM notes WHERE title = ?', [title]]]);
        const [, , , found, refused, other] = await Promise.allSettled([
            insert('a'),
            insert('b'),
            insert('c'),
            find('b'),
            executeTogether(db, [['INSERT INTO notes (nothing) VALUES (1)']]),
            insert('d'),
        ]);
        expect(found).toMatchObject({ status: 'fulfilled', value: [expect.anything(), { rows: { length: 1 } }] });
        expect([refused.status, other.status]).toEqual(['rejected', 'fulfilled']);
        expect(await db.countRecords('notes')).toBe(4);

        runs.mockClear();
        await Promise.all(Array.from({ length: 100 }, (_, index) => insert(`e${index}`)));
        expect(runs).toHaveBeenCalledTimes(2);
        runs.mockRestore();
    });
});
