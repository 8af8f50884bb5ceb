import { inject, Service } from '@angular/core';

import { SQLiteDB, SQLiteDBStatement } from '@classes/sqlitedb';
import { CoreAppProvider } from '@providers/app';

import { CoreSite } from '../site';

/** Has what is stored of an account name the address that its site has moved to. */
@Service()
export class CoreSiteMoves {
    private readonly app = inject(CoreAppProvider);

    /**
     * Answers of the site, drafts and waiting work hold addresses of its files and pages, which would lead nowhere, or to whoever has
     * the old address by then. It may run again after it was stopped.
     */
    async rewrite(site: CoreSite, from: string, to: string): Promise<void> {
        await this.rewriteDatabase(site.getDb(), from, to);
        // What serves all accounts, such as the queue of downloads.
        await this.rewriteDatabase(this.app.getDB(), from, to, site.getId());
    }

    /** @param siteId Only the rows of this account, in tables that tell whose their rows are. */
    private async rewriteDatabase(db: SQLiteDB, from: string, to: string, siteId?: string): Promise<void> {
        const columns = await db.getRecordsSql<{ owner: string; name: string; isKey: number; hasSite: number }>(
            `SELECT t.name AS owner, c.name AS name, c.pk AS isKey,
                    EXISTS (SELECT 1 FROM pragma_table_info(t.name) WHERE name = 'siteId') AS hasSite
             FROM sqlite_master t, pragma_table_info(t.name) c
             WHERE t.type = 'table' AND t.name NOT LIKE 'sqlite%'`,
        );
        // With the slash: "school.example" begins the names of other hosts too. Sites may write JSON with escaped ones.
        const [old, escapedOld, fresh, escapedFresh] = [from, to].flatMap((url) => [`${url}/`, `${url}/`.replaceAll('/', '\\/')]);
        await db.executeBatch(
            columns
                .filter(({ isKey, hasSite }) => !isKey && (!siteId || hasSite))
                .map(({ owner, name }): SQLiteDBStatement => {
                    const [table, column] = [owner, name].map((text) => `"${text.replaceAll('"', '""')}"`);

                    return [
                        `UPDATE ${table} SET ${column} = replace(replace(${column}, ?, ?), ?, ?)
                         WHERE typeof(${column}) = 'text' AND (instr(${column}, ?) OR instr(${column}, ?))
                         ${siteId ? 'AND siteId = ?' : ''}`,
                        [old, fresh, escapedOld, escapedFresh, old, escapedOld, ...(siteId ? [siteId] : [])],
                    ];
                }),
        );
    }
}
