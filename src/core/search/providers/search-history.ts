import { inject, Service } from '@angular/core';

import { SQLiteDB } from '@classes/sqlitedb';
import { CoreSitesProvider } from '@providers/sites';

/** A text that was searched in one place of the app. */
export interface CoreSearchHistoryItem {
    searcharea: string;
    /** Milliseconds. */
    lastused: number;
    times: number;
    searchedtext: string;
}

/** Remembers, for each account, what was searched lately. */
@Service()
export class CoreSearchHistoryProvider {
    protected static readonly HISTORY_TABLE = 'search_history';
    protected static readonly HISTORY_LIMIT = 10;

    private readonly sites = inject(CoreSitesProvider);

    constructor() {
        void this.sites.registerSiteSchema({
            name: 'CoreSearchHistoryProvider',
            version: 1,
            tables: [
                {
                    name: CoreSearchHistoryProvider.HISTORY_TABLE,
                    columns: [
                        { name: 'searcharea', type: 'TEXT', notNull: true },
                        { name: 'lastused', type: 'INTEGER', notNull: true },
                        { name: 'times', type: 'INTEGER', notNull: true },
                        { name: 'searchedtext', type: 'TEXT', notNull: true },
                    ],
                    primaryKeys: ['searcharea', 'searchedtext'],
                },
            ],
        });
    }

    /** The latest first. */
    async getSearchHistory(searchArea: string, siteId?: string): Promise<CoreSearchHistoryItem[]> {
        return this.read(searchArea, await this.sites.getSiteDb(siteId));
    }

    async insertOrUpdateSearchText(searchArea: string, text: string, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        if (await this.updateExistingItem(searchArea, text, db)) {
            return;
        }
        await db.insertRecord<CoreSearchHistoryItem>(CoreSearchHistoryProvider.HISTORY_TABLE, {
            searcharea: searchArea,
            lastused: Date.now(),
            times: 1,
            searchedtext: text,
        });
        await this.controlSearchLimit(searchArea, db);
    }

    /** Gives false when the text is not there yet. */
    protected async updateExistingItem(searchArea: string, text: string, db: SQLiteDB): Promise<boolean> {
        const key = { searcharea: searchArea, searchedtext: text };
        try {
            const { times } = await db.getRecord<CoreSearchHistoryItem>(CoreSearchHistoryProvider.HISTORY_TABLE, key);
            await db.updateRecords(CoreSearchHistoryProvider.HISTORY_TABLE, { lastused: Date.now(), times: times + 1 }, key);

            return true;
        } catch {
            return false;
        }
    }

    /** Forgets the text that was not used for the longest time, when there are too many. */
    protected async controlSearchLimit(searchArea: string, db: SQLiteDB): Promise<void> {
        const items = await this.read(searchArea, db);
        const last = items.at(-1);
        if (last && items.length > CoreSearchHistoryProvider.HISTORY_LIMIT) {
            await db.deleteRecords(CoreSearchHistoryProvider.HISTORY_TABLE, {
                searcharea: searchArea,
                searchedtext: last.searchedtext,
            });
        }
    }

    private async read(searchArea: string, db: SQLiteDB): Promise<CoreSearchHistoryItem[]> {
        const items = await db.getRecords<CoreSearchHistoryItem>(CoreSearchHistoryProvider.HISTORY_TABLE, {
            searcharea: searchArea,
        });

        return items.sort((a, b) => b.lastused - a.lastused);
    }
}
