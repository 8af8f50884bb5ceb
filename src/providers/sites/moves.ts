import { inject, Service } from '@angular/core';

import { SQLiteDB, SQLiteDBStatement } from '@classes/sqlitedb';
import { CoreAppProvider } from '@providers/app';
import { FILES_TABLE } from '@providers/filepool/tables';

import { CoreSite } from '../site';

/** Has what is stored of an account name the address that its site has moved to. */
@Service()
export class CoreSiteMoves {
    private readonly app = inject(CoreAppProvider);

    /**
     * Whether most of what was downloaded is known by the new address already: accounts did not always go along when their site moved,
     * and then only their files did.
     */
    async hasFilesOf(site: CoreSite, from: string, to: string): Promise<boolean> {
        const files = await site.getDb().getRecordsSql<{ url: string }>(`SELECT url FROM ${FILES_TABLE}`);
        // One address may lie below the other.
        const addresses = [from, to].sort((one, other) => other.length - one.length);
        const owners = files.map(({ url }) => addresses.find((address) => url.startsWith(`${address}/`)));
        const count = (address: string) => owners.filter((owner) => owner === address).length;

        return count(to) > count(from);
    }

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
        const steps = [old, fresh, escapedOld, escapedFresh];
        if (fresh.startsWith(old)) {
            // What is new already holds the old address too, and must not get the folder twice.
            steps.unshift(fresh, old, escapedFresh, escapedOld);
        }
        const replaced = (column: string) => 'replace('.repeat(steps.length / 2) + column + ', ?, ?)'.repeat(steps.length / 2);
        await db.executeBatch(
            columns
                .filter(({ isKey, hasSite }) => !isKey && (!siteId || hasSite))
                .map(({ owner, name }): SQLiteDBStatement => {
                    const [table, column] = [owner, name].map((text) => `"${text.replaceAll('"', '""')}"`);

                    return [
                        `UPDATE ${table} SET ${column} = ${replaced(column)}
                         WHERE typeof(${column}) = 'text' AND (instr(${column}, ?) OR instr(${column}, ?))
                         ${siteId ? 'AND siteId = ?' : ''}`,
                        [...steps, old, escapedOld, ...(siteId ? [siteId] : [])],
                    ];
                }),
        );
    }
}
