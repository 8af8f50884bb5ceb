import SparkMD5 from 'spark-md5';

import { SQLiteDB, SQLiteDBStatement, SQLiteDBValue } from '@classes/sqlitedb';

import { isDeviceFull } from '@device/databases';
import { PACKAGES_TABLE } from '@providers/filepool/tables';
import { CoreConstants } from '@singletons/constants';

import { CoreSiteAnswer } from './answer';
import { getWrittenKey, isWrittenKey } from './cache-keys';
import { CoreSiteRequestPreSets } from './records';
import { WS_CACHE_TABLE as TABLE } from './table-names';

export interface CoreSiteCacheRow {
    id: string;
    data: string | null;
    /** When the answer was stored, in milliseconds; the same below zero once it was invalidated, or 0 by older versions of the app. */
    expirationTime: number;
}

/** What the site answered to a call, and to which one. */
export interface CoreSiteCacheRequest {
    /** Found from the function and its converted arguments. */
    cacheId: string;
    /** The id that older versions of the app gave the same call. */
    oldCacheId: () => string;
    preSets: CoreSiteRequestPreSets;
}

/** Who has asked for answers: a component, or one of its instances. */
export interface CoreSiteAnswerOwner {
    component: string;
    componentId?: number;
}

/** What a change on the site does to the answers that are stored under a key. */
export interface CoreStoredAnswerChange {
    cacheKey: string;
    /** Changes an answer in place. */
    change(answer: unknown): void;
}

/**
 * "current": nothing is known to have changed. "invalidated": something may have. "overtaken": the stored answer has a change that
 * this one may lack.
 */
export type CoreSiteAnswerAge = 'current' | 'invalidated' | 'overtaken';

const DOWNLOADED = `SELECT component, componentId FROM ${PACKAGES_TABLE} WHERE status <> '${CoreConstants.NOT_DOWNLOADED}'`;

interface LookUpOptions {
    /** Whether to look by the presets' key, whatever the arguments were. */
    byKey?: boolean;
    /** How long an answer stays fresh, in milliseconds. Without it any age will do. */
    lifetime?: number;
}

/**
 * The answers that an account has seen. Nothing is ever thrown away for its age, so that it still serves offline. But a text as it was
 * written goes once what is shown of it has changed, unless it was read since: whoever writes on must not begin with an older version.
 */
export class CoreSiteResponseCache {
    /** Ends when the last change that was begun is written. */
    private lastChange: Promise<unknown> = Promise.resolve();

    constructor(private readonly db: SQLiteDB) {}

    async get(request: CoreSiteCacheRequest, { byKey = false, lifetime }: LookUpOptions): Promise<CoreSiteAnswer | undefined> {
        const row = (byKey && (await this.getByKey(request))) || (await this.getById(request));
        if (!row?.data || (lifetime !== undefined && !this.isFresh(row, lifetime))) {
            return undefined;
        }
        try {
            const answer = CoreSiteAnswer.fromText(row.data);
            answer.isOutdated = row.expirationTime <= 0;
            answer.storedAt = Math.abs(row.expirationTime) || undefined;

            // Better none than one that nobody can use.
            return answer.isUsable(request.preSets.shape) ? answer : undefined;
        } catch {
            return undefined;
        }
    }

    /**
     * Looks for something in the answers whose keys begin alike, the newest first.
     *
     * @param text What an answer holds that is worth a look. Most are long, and take their time to parse.
     * @param pick Gives what is wanted of an answer, if it has it.
     */
    async find<T>(
        keyStart: string,
        text: string,
        pick: (answer: unknown, cacheKey: string) => T | undefined,
    ): Promise<T | undefined> {
        // The range uses the index on the keys; `LIKE` would read every answer that is stored.
        const rows = await this.db.getRecordsSql<{ id: string; key: string }>(
            `SELECT id, key FROM ${TABLE} WHERE key >= ? AND key < ? AND instr(data, ?) ORDER BY rowid DESC`,
            [keyStart, `${keyStart}\u{10ffff}`, text],
        );
        for (const { id, key } of rows) {
            const [row] = await this.db.getRecords<CoreSiteCacheRow>(TABLE, { id });
            try {
                const found = pick(JSON.parse(row.data ?? ''), key);
                if (found !== undefined) {
                    return found;
                }
            } catch {
                // An answer of another form, or gone meanwhile.
            }
        }

        return undefined;
    }

    /** @param age How the answer stands to what has happened on the site since it was asked for. */
    /** @param askedAt When the site was asked, in milliseconds. */
    async save({ cacheId, preSets }: CoreSiteCacheRequest, data: string, age: CoreSiteAnswerAge, askedAt: number): Promise<void> {
        const { cacheKey, component, componentId, uniqueCacheKey } = preSets;
        if (age !== 'current') {
            const [stored] = await this.db.getRecords<CoreSiteCacheRow>(TABLE, { id: cacheId }, '', 'expirationTime');
            // One that came since tells more.
            if (stored && (age === 'overtaken' || stored.expirationTime > askedAt)) {
                return;
            }
        }
        const statements: SQLiteDBStatement[] = [
            this.db.getSqlInsertQuery(TABLE, {
                id: cacheId,
                data,
                expirationTime: age === 'current' ? Date.now() : -Date.now(),
                key: cacheKey || undefined,
                component: component || undefined,
                componentId: (component && componentId) || undefined,
            }),
        ];
        if (cacheKey && !isWrittenKey(cacheKey)) {
            statements.unshift([
                `DELETE FROM ${TABLE} WHERE key = ? AND ABS(expirationTime) < ? AND EXISTS (SELECT 1 FROM ${TABLE} WHERE id = ? AND data <> ?)`,
                [getWrittenKey(cacheKey), askedAt, cacheId, data],
            ]);
        }
        // Without a key this would take every answer that has none.
        if (uniqueCacheKey && cacheKey) {
            statements.unshift([`DELETE FROM ${TABLE} WHERE key = ?`, [cacheKey]]);
        }
        try {
            await this.db.executeBatch(statements);
        } catch (error) {
            if (!isDeviceFull(error)) {
                throw error;
            }
            // The oldest make room: an answer that is stored again gets a new place at the end. What was downloaded stays, and what leads to it.
            const isKept = `component IS NOT NULL AND (componentId IS NULL OR (component, componentId) IN (${DOWNLOADED}))`;
            const sum = 'SUM(octet_length(data)) OVER (ORDER BY rowid)';
            const others = `SELECT rowid, ${sum} - octet_length(data) AS before FROM ${TABLE} WHERE NOT (${isKept})`;
            await this.db.executeBatch([
                [`DELETE FROM ${TABLE} WHERE rowid IN (SELECT rowid FROM (${others}) WHERE before < ?)`, [2 * data.length]],
                ...statements,
            ]);
        }
    }

    /**
     * Enters changes into the stored answers, and makes those old. Changes are made one after another, since each begins with what
     * the one before left.
     *
     * @param write Writes them, in one transaction with whatever belongs to them.
     * @param outdated Keys of answers that only become old. One that ends in ":" means all that begin so.
     */
    change<T>(
        changes: readonly CoreStoredAnswerChange[],
        write: (statements: readonly SQLiteDBStatement[]) => Promise<T>,
        outdated: readonly string[] = [],
    ): Promise<T> {
        const invalidation = [...outdated, ...outdated.map(getWrittenKey)].map((key) =>
            key.endsWith(':')
                ? this.getInvalidation('key >= ? AND key < ?', [key, `${key}\u{10ffff}`])
                : this.getInvalidation('key = ?', [key]),
        );
        if (!changes.length) {
            return write(invalidation);
        }
        const written = this.lastChange.then(async () => write([...(await this.prepareChanges(changes)), ...invalidation]));
        this.lastChange = written.catch(() => undefined);

        return written;
    }

    async delete({ cacheId, preSets: { cacheKey = '' } }: CoreSiteCacheRequest): Promise<void> {
        await this.db.execute(`DELETE FROM ${TABLE} WHERE id = ? OR key = ?`, [cacheId, getWrittenKey(cacheKey)]);
    }

    /**
     * Makes answers old. What is old already is left alone, since writing a long answer again takes time; and the rows are
     * looked up first, which the index on the keys can do without touching any answer.
     */
    async invalidate(where = '1 = 1', params: SQLiteDBValue[] = []): Promise<boolean> {
        const [sql, values] = this.getInvalidation(where, params);
        const { rows } = await this.db.execute(`${sql} RETURNING 1`, values);

        return rows.length > 0;
    }

    /** Whether any of them was stored before a time, in milliseconds. */
    async hasOlder(cacheIds: readonly string[], time: number): Promise<boolean> {
        const ids = cacheIds.map(() => '?').join();
        const where = `id IN (${ids}) AND ABS(expirationTime) < ?`;

        return !!(await this.db.getFieldSql<number>(`SELECT EXISTS (SELECT 1 FROM ${TABLE} WHERE ${where})`, [
            ...cacheIds,
            time,
        ]));
    }

    async getSize(component?: string, componentId?: number): Promise<number> {
        const conditions = { ...(component !== undefined && { component }), ...(componentId !== undefined && { componentId }) };
        const [where, params] = this.db.whereClause(conditions);

        // Its bytes are known without reading a text.
        const sql = `SELECT SUM(octet_length(data)) FROM ${TABLE} WHERE ${where}`;

        return (await this.db.getFieldSql<number | null>(sql, params)) ?? 0;
    }

    async deleteComponents(owners: readonly CoreSiteAnswerOwner[]): Promise<void> {
        if (owners.length) {
            await this.db.executeBatch(
                owners.map(({ component, componentId }) => {
                    const [where, params] = this.db.whereClause({ component, ...(componentId && { componentId }) });

                    return [`DELETE FROM ${TABLE} WHERE ${where}`, params];
                }),
            );
        }
    }

    private getInvalidation(where: string, params: SQLiteDBValue[]): [sql: string, params: SQLiteDBValue[]] {
        const rows = `SELECT rowid FROM ${TABLE} WHERE ${where} AND expirationTime > 0`;

        return [`UPDATE ${TABLE} SET expirationTime = -expirationTime WHERE rowid IN (${rows})`, params];
    }

    private async prepareChanges(changes: readonly CoreStoredAnswerChange[]): Promise<SQLiteDBStatement[]> {
        const statements: SQLiteDBStatement[] = [];
        const changesOfKeys = Map.groupBy(changes, (change) => change.cacheKey);
        for (const [cacheKey, ofKey] of changesOfKeys) {
            for (const { id, data, expirationTime } of await this.db.getRecords<CoreSiteCacheRow>(TABLE, { key: cacheKey })) {
                const changed = changeText(data, ofKey);
                if (changed !== undefined) {
                    // What was stored meanwhile was asked for later, so the site has told the change itself.
                    statements.push([
                        `UPDATE ${TABLE} SET data = ?, expirationTime = -ABS(expirationTime) WHERE id = ? AND ABS(expirationTime) = ?`,
                        [changed, id, Math.abs(expirationTime)],
                    ]);
                }
            }
            const writtenKey = getWrittenKey(cacheKey);
            if (!isWrittenKey(cacheKey) && !changesOfKeys.has(writtenKey)) {
                statements.push([`DELETE FROM ${TABLE} WHERE key = ?`, [writtenKey]]);
            }
        }

        return statements;
    }

    private isFresh({ expirationTime }: CoreSiteCacheRow, lifetime: number): boolean {
        const now = Date.now();

        // A time to come means that the clock was set back: who knows how old the answer is.
        return expirationTime > 0 && expirationTime <= now && now <= expirationTime + lifetime;
    }

    private async getByKey({ cacheId, preSets }: CoreSiteCacheRequest): Promise<CoreSiteCacheRow | undefined> {
        if (!preSets.cacheKey) {
            return undefined;
        }
        // An answer that is stored again gets a new place: the newest is at the end.
        const rows = await this.db.getRecords<CoreSiteCacheRow>(TABLE, { key: preSets.cacheKey }, 'rowid DESC');

        return rows.find(({ id }) => id === cacheId) ?? rows[0];
    }

    private async getById({ cacheId, oldCacheId }: CoreSiteCacheRequest): Promise<CoreSiteCacheRow | undefined> {
        const [row] = await this.db.getRecords<CoreSiteCacheRow>(TABLE, { id: cacheId });
        if (row) {
            return row;
        }

        const oldId = oldCacheId();
        const [oldRow] = await this.db.getRecords<CoreSiteCacheRow>(TABLE, { id: oldId });
        if (oldRow) {
            // The answer found is good even if its new name cannot be written.
            this.db.updateRecords(TABLE, { id: cacheId }, { id: oldId }).catch(() => undefined);
        }

        return oldRow;
    }
}

/** The answer after the changes; nothing when it cannot be changed. */
function changeText(text: string | null, changes: readonly CoreStoredAnswerChange[]): string | undefined {
    try {
        const answer: unknown = JSON.parse(text ?? '');
        changes.forEach(({ change }) => change(answer));

        return JSON.stringify(answer);
    } catch {
        // An answer of another form, or an error that was stored in its place.
        return undefined;
    }
}

/** The name under which an answer is stored: the same for equal arguments, in whatever order they stand. */
export function getCacheId(method: string, data: object, stringify: (data: object) => string): string {
    return SparkMD5.hash(`${method}:${stringify(data)}`);
}
