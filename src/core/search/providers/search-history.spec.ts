import { TestBed } from '@angular/core/testing';

import { SQLiteDB } from '@classes/sqlitedb';
import { CoreSitesProvider } from '@providers/sites';
import { MemoryDatabases } from '@testing/databases';
import { provideTesting } from '@testing/providers';

import { CoreSearchHistoryProvider } from './search-history';

describe('CoreSearchHistoryProvider', () => {
    it('remembers the last ten texts of each place', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const db = new SQLiteDB('history', TestBed.inject(MemoryDatabases, new MemoryDatabases()));
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getSiteDb').mockResolvedValue(db);
        vi.spyOn(sites, 'registerSiteSchema').mockImplementation(({ tables }) => db.createTablesFromSchema(tables!));
        const now = vi.spyOn(Date, 'now');
        let time = 0;
        now.mockImplementation(() => ++time);

        const history = TestBed.inject(CoreSearchHistoryProvider);
        const texts = async (area = 'a') => (await history.getSearchHistory(area)).map((item) => item.searchedtext);
        for (let index = 1; index <= 10; index++) {
            await history.insertOrUpdateSearchText('a', `text ${index}`);
        }
        await history.insertOrUpdateSearchText('b', 'text 1');
        await history.insertOrUpdateSearchText('a', 'text 1');
        expect((await texts()).slice(0, 2)).toEqual(['text 1', 'text 10']);
        expect((await history.getSearchHistory('a'))[0].times).toBe(2);

        await history.insertOrUpdateSearchText('a', 'text 11');
        expect(await texts()).toHaveLength(10);
        expect(await texts()).not.toContain('text 2');
        expect(await texts('b')).toEqual(['text 1']);
        now.mockRestore();
    });
});
