import { DatabaseError, DatabaseResult, DatabaseStatement, DeviceDatabases } from '@device/databases';

import type { SQLiteDBTableSchema } from './schemas';
import { checkName, SQLiteDBConditions, SQLiteDBFields, SQLiteDBRecord, SQLiteDBValue, SQLiteQueries } from './sqlite-queries';

export type { SQLiteDBConditions, SQLiteDBFields, SQLiteDBQuery, SQLiteDBRecord, SQLiteDBValue } from './sqlite-queries';

export type SQLiteDBStatement = string | readonly [sql: string, params?: readonly SQLiteDBValue[]];

export interface SQLiteDBResultSet<T = SQLiteDBRecord> {
    rows: {
        readonly length: number;
        item(index: number): T;
    };
    /** The id of the row that the statement inserted. */
    insertId: number;
}

function readRecord(columns: readonly string[], values: readonly unknown[], row: number): unknown {
    const record: Record<string, unknown> = {};
    const start = row * columns.length;
    for (let column = 0; column < columns.length; column++) {
        record[columns[column]] = values[start + column];
    }

    return record;
}

function toResultSet<T>({ columns, values, insertId }: DatabaseResult): SQLiteDBResultSet<T> {
    return {
        rows: {
            length: columns.length ? values.length / columns.length : 0,
            item: (index) => readRecord(columns, values, index) as T,
        },
        insertId,
    };
}

/**
 * One named database, and records in place of SQL.
 *
 * Values are always bound as parameters. Statements may be issued right after the object is made: they wait until it is open.
 */
export class SQLiteDB extends SQLiteQueries {
    /** Completes when the database is open. */
    promise!: Promise<void>;
    protected db!: DeviceDatabases;
    /** Why tables must not be used, by what finds their names. */
    private refusedTables?: Map<RegExp, string>;

    constructor(
        readonly name: string,
        db?: DeviceDatabases,
    ) {
        super();

        if (db) {
            this.db = db;
        }
        this.init();
    }

    // ---- What differs between devices.

    async close(): Promise<void> {
        await this.promise;
        await this.db.close(this.name);
    }

    /** Drops every table that the app created. */
    async emptyDatabase(): Promise<void> {
        const names = await this.getRecordsSql<{ name: string; type: string }>(
            "SELECT name, type FROM sqlite_master WHERE type IN ('table', 'view') " +
                "AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' AND name NOT LIKE '\\_%' ESCAPE '\\'",
        );

        await this.executeBatch(names.map(({ name, type }) => `DROP ${type} IF EXISTS "${name.replaceAll('"', '""')}"`));
    }

    async execute<T = SQLiteDBRecord>(sql: string, params: readonly SQLiteDBValue[] = []): Promise<SQLiteDBResultSet<T>> {
        await this.promise;
        this.checkTables(sql);
        const [result] = await this.db.run(this.name, [[sql, params]]);

        return toResultSet<T>(result);
    }

    /** Runs all statements or, when one fails, none. */
    async executeBatch(statements: readonly SQLiteDBStatement[]): Promise<SQLiteDBResultSet[]> {
        await this.promise;
        const pairs = statements.map((statement): DatabaseStatement => (typeof statement === 'string' ? [statement] : statement));
        pairs.forEach(([sql]) => this.checkTables(sql));
        const results = await this.db.run(this.name, pairs);

        return results.map((result) => toResultSet(result));
    }

    /** Makes every statement fail that names one of these tables. */
    refuseTables(names: readonly string[], reason: string): void {
        this.refusedTables ??= new Map();
        for (const name of names) {
            this.refusedTables.set(new RegExp(`\\b${checkName(name)}\\b`, 'i'), reason);
        }
    }

    init(): void {
        this.promise = this.db.open(this.name);
        // Whoever issues a statement gets the failure; nobody may ever ask.
        this.promise.catch(() => undefined);
    }

    /** Opens the database again after `close`. */
    open(): Promise<void> {
        this.init();

        return this.promise;
    }

    private checkTables(sql: string): void {
        for (const [name, reason] of this.refusedTables ?? []) {
            if (name.test(sql)) {
                throw new DatabaseError(reason, { sql });
            }
        }
    }

    // ---- Tables.

    async createTableFromSchema(table: SQLiteDBTableSchema): Promise<void> {
        await this.execute(this.buildTableSql(table));
    }

    async createTablesFromSchema(tables: readonly SQLiteDBTableSchema[]): Promise<void> {
        if (tables.length) {
            await this.executeBatch(tables.map((table) => this.buildTableSql(table)));
        }
    }

    /** Fails when there is no such table. */
    async tableExists(tableName: string): Promise<void> {
        await this.recordExists('sqlite_master', { type: 'table', tbl_name: tableName });
    }

    private getColumns(table: string): Promise<{ name: string }[]> {
        return this.getRecordsSql<{ name: string }>('SELECT name FROM pragma_table_info(?)', [checkName(table)]);
    }

    async dropTable(tableName: string): Promise<void> {
        await this.execute(`DROP TABLE IF EXISTS ${checkName(tableName)}`);
    }

    // ---- Writing.

    /** Replaces the whole row that has the same key: fields that the record does not name are lost. Gives the row's id. */
    async insertRecord<T extends SQLiteDBFields<T>>(table: string, data: T): Promise<number> {
        const [sql, params] = this.getSqlInsertQuery(table, data);
        const { insertId } = await this.execute(sql, params);

        return insertId;
    }

    /** Inserts all records or, when one is refused, none. */
    async insertRecords<T extends SQLiteDBFields<T>>(table: string, dataObjects: readonly T[]): Promise<void> {
        if (!Array.isArray(dataObjects)) {
            return Promise.reject();
        }

        await this.executeBatch(dataObjects.map((data: T) => this.getSqlInsertQuery(table, data)));
    }

    /** Copies every row of another table that has the same columns. */
    async insertRecordsFrom(table: string, source: string): Promise<void> {
        const columns = await this.getColumns(source);
        const names = columns.map(({ name }) => checkName(name)).join(',');

        await this.execute(`INSERT OR REPLACE INTO ${checkName(table)} (${names}) SELECT ${names} FROM ${source}`);
    }

    /** Without conditions every row changes. */
    async updateRecords<T extends SQLiteDBFields<T>>(table: string, data: T, conditions?: SQLiteDBConditions): Promise<void> {
        const [where, whereParams] = this.whereClause(conditions);

        await this.updateRecordsWhere(table, data, where, whereParams);
    }

    async updateRecordsWhere<T extends SQLiteDBFields<T>>(
        table: string,
        data: T,
        where?: string,
        whereParams?: readonly SQLiteDBValue[],
    ): Promise<void> {
        this.formatDataToInsert(data);
        const fields = Object.keys(data ?? {});
        if (!fields.length) {
            return;
        }

        const assignments = fields.map((field) => `${checkName(field)} = ?`).join(', ');
        const params = Object.values<SQLiteDBValue>(data as SQLiteDBRecord);

        await this.execute(
            `UPDATE ${checkName(table)} SET ${assignments}${where ? ` WHERE ${where}` : ''}`,
            where && whereParams ? [...params, ...whereParams] : params,
        );
    }

    /** Without conditions every row goes. */
    async deleteRecords(table: string, conditions?: SQLiteDBConditions): Promise<void> {
        const [where, params] = this.whereClause(conditions);
        await this.execute(`DELETE FROM ${checkName(table)} WHERE ${where}`, params);
    }

    async deleteRecordsList(
        table: string,
        field: string,
        values: readonly (SQLiteDBValue | boolean | undefined)[],
    ): Promise<void> {
        const [where, params] = this.whereClauseList(field, values);
        await this.execute(`DELETE FROM ${checkName(table)} WHERE ${where}`, params);
    }

    // ---- Reading.

    /** Gives the first matching record, and fails when there is none. */
    async getRecord<T = SQLiteDBRecord>(table: string, conditions?: SQLiteDBConditions): Promise<T> {
        const [record] = await this.getRecords<T>(table, conditions, '', '*', 0, 1);
        if (record === undefined) {
            throw new Error(`No record of '${table}' matches.`);
        }

        return record;
    }

    /** @param sort SQL after ORDER BY. @param fields SQL after SELECT. */
    async getRecords<T = SQLiteDBRecord>(
        table: string,
        conditions?: SQLiteDBConditions,
        sort = '',
        fields = '*',
        limitFrom = 0,
        limitNum = 0,
    ): Promise<T[]> {
        const [where, params] = this.whereClause(conditions);

        return this.getRecordsSelect<T>(table, where, params, sort, fields, limitFrom, limitNum);
    }

    async getAllRecords<T = SQLiteDBRecord>(table: string): Promise<T[]> {
        return this.getRecords<T>(table);
    }

    async getRecordsList<T = SQLiteDBRecord>(
        table: string,
        field: string,
        values: readonly (SQLiteDBValue | boolean | undefined)[],
    ): Promise<T[]> {
        const [where, params] = this.whereClauseList(field, values);

        return this.getRecordsSelect<T>(table, where, params);
    }

    /** @param select SQL after WHERE. @param sort SQL after ORDER BY. @param fields SQL after SELECT. */
    async getRecordsSelect<T = SQLiteDBRecord>(
        table: string,
        select = '',
        params: readonly SQLiteDBValue[] = [],
        sort = '',
        fields = '*',
        limitFrom = 0,
        limitNum = 0,
    ): Promise<T[]> {
        const where = select ? ` WHERE ${select}` : '';
        const order = sort ? ` ORDER BY ${sort}` : '';

        return this.getRecordsSql<T>(`SELECT ${fields} FROM ${checkName(table)}${where}${order}`, params, limitFrom, limitNum);
    }

    async getRecordsSql<T = SQLiteDBRecord>(
        sql: string,
        params: readonly SQLiteDBValue[] = [],
        limitFrom?: number | string | null,
        limitNum?: number | string | null,
    ): Promise<T[]> {
        const [from, count] = this.normaliseLimitFromNum(limitFrom, limitNum);
        const { rows } = await this.execute<T>(from || count ? `${sql} LIMIT ${from}, ${count || -1}` : sql, params);

        return Array.from({ length: rows.length }, (_, index) => rows.item(index));
    }

    /** The first column of the first row. */
    async getFieldSql<T extends SQLiteDBValue = SQLiteDBValue>(sql: string, params: readonly SQLiteDBValue[] = []): Promise<T> {
        const [record] = await this.getRecordsSql(sql, params);
        if (!record) {
            throw new Error('The query gives no row.');
        }

        return Object.values(record)[0] as T;
    }

    async countRecords(table: string, conditions?: SQLiteDBConditions): Promise<number> {
        const [where, params] = this.whereClause(conditions);

        return this.getFieldSql<number>(`SELECT COUNT(*) FROM ${checkName(table)} WHERE ${where}`, params);
    }

    /** Fails when no record matches. */
    async recordExists(table: string, conditions?: SQLiteDBConditions): Promise<void> {
        await this.getRecord(table, conditions);
    }
}
