import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineRow, CoreOfflineTable, integer, text } from '@providers/sync/offline-table';

/** Statements that were made at once, and wait to be sent. */
export type CoreXAPIStatementDBRecord = CoreOfflineRow<CoreXAPIOfflineProvider['statements']>;

/** Keeps statements until the site has them. */
@Service()
export class CoreXAPIOfflineProvider {
    readonly statements = new CoreOfflineTable(
        'core_xapi_statements',
        {
            contextid: integer,
            /** Grows within a context. */
            id: integer,
            /** What they are posted to. */
            component: text,
            /** JSON. */
            statements: text,
            courseid: integer,
            activityid: integer,
            /** Name of the activity. */
            extra: text,
        },
        ['contextid', 'id'],
    );
    /** The last ones that were taken in each context: players say again what they are not sure to have said. */
    private readonly taken = new CoreOfflineTable('core_xapi_taken', { contextid: integer, id: integer }, ['contextid']);

    private readonly sites = inject(CoreSitesProvider);

    /** 0 before there were any. */
    async getLastId(contextId: number, siteId: string): Promise<number> {
        const [last] = await this.taken.getAll({ contextid: contextId }, siteId);

        return last?.id ?? 0;
    }

    /** Stores new ones of a context. Those that were taken before are left out. */
    async save(contextId: number, rows: readonly CoreXAPIStatementDBRecord[], siteId: string): Promise<void> {
        const last = await this.getLastId(contextId, siteId);
        const newer = rows.filter(({ id }) => id > last);
        if (newer.length) {
            const db = await this.sites.getSiteDb(siteId);
            const id = Math.max(...newer.map((row) => row.id));
            await db.executeBatch([
                ...newer.map((row) => db.getSqlInsertQuery(this.statements.name, this.statements.toRecord(row))),
                db.getSqlInsertQuery(this.taken.name, { contextid: contextId, id }),
            ]);
        }
    }
}
