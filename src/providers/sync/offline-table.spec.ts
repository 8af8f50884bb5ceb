import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreAppProvider } from '../app';
import { CoreOfflineTable, integer, json, withNewColumn } from './offline-table';

it('finds work by its content that was stored before its table got a column', async () => {
    TestBed.configureTestingModule({ providers: provideTesting() });
    const db = TestBed.inject(CoreAppProvider).getDB();
    await db.execute('CREATE TABLE votes (id INTEGER PRIMARY KEY)');
    await db.insertRecord('votes', { id: 1 });
    const schema = withNewColumn('votes', ['shown', 'seen']);
    const columns = { id: integer, shown: json<string | null>(), seen: json<string | null>() };
    const table = TestBed.runInInjectionContext(() => new CoreOfflineTable('votes', columns, ['id'], schema));

    await schema.migrate!(db, 1, 'site');
    await schema.migrate!(db, 1, 'site');
    const row = table.toRow(await db.getRecord('votes', { id: 1 }));

    expect(row).toEqual({ id: 1, shown: null, seen: null });
    await db.deleteRecords('votes', table.toRecord(row));
    await expect(db.countRecords('votes')).resolves.toBe(0);
});
