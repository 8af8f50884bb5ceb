import type { Database, PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import { DatabaseError, DatabaseResult, DatabaseStatement, DatabaseValue } from '@device/databases';

import { SQLiteValues } from './sqlite-values';

/**
 * One SQL text, and all the times that it runs in a row with other values. A batch of thousands of inserts is one of these, so
 * that the text crosses to the worker, and is prepared, once.
 */
export type StatementRun = [sql: string, times: number, params: DatabaseValue[]];

/** The results of one run: the columns once, and the values of all rows in one list. */
export type RunResult = [columns: string[], values: DatabaseValue[], rowCounts: number[], insertIds: number[]];

const CACHED_STATEMENTS = 100;
/** The engine's own limit for a database. */
const MAX_PAGES = 4294967294;
/** How much must have been deleted until its room is given back, in bytes. */
const MUCH = 1_000_000;
/** How much may be left then, in bytes: it is written anew, and everybody who asks for something waits until that is done. */
const LITTLE = 8_000_000;

export function packStatements(statements: readonly DatabaseStatement[]): StatementRun[] {
    const runs: StatementRun[] = [];
    let last: StatementRun | undefined;
    for (const [sql, params = []] of statements) {
        if (last?.[0] === sql && last[2].length === last[1] * params.length) {
            last[1]++;
            for (const param of params) {
                last[2].push(param);
            }
        } else {
            last = [sql, 1, [...params]];
            runs.push(last);
        }
    }

    return runs;
}

export function unpackResults(results: readonly RunResult[]): DatabaseResult[] {
    return results.flatMap(([columns, values, rowCounts, insertIds]) => {
        if (insertIds.length === 1) {
            return { columns, values, insertId: insertIds[0] };
        }
        let start = 0;

        return insertIds.map((insertId, index) => {
            const from = start;
            start += rowCounts[index] * columns.length;

            return { columns, values: from === start ? [] : values.slice(from, start), insertId };
        });
    });
}

/** One open database, with its prepared statements kept. */
export class SQLiteConnection {
    private readonly statements = new Map<string, PreparedStatement>();
    private readonly values: SQLiteValues;

    constructor(
        private readonly sqlite: Sqlite3Static,
        private readonly db: Database,
    ) {
        this.values = new SQLiteValues(sqlite);
    }

    /** Runs everything in one transaction. */
    run(runs: readonly StatementRun[]): RunResult[] {
        const isOne = runs.length === 1 && runs[0][1] === 1;
        if (isOne) {
            return [this.runStatement(runs[0])];
        }

        this.db.exec('BEGIN');
        try {
            const results = runs.map((run) => this.runStatement(run));
            this.db.exec('COMMIT');

            return results;
        } catch (error) {
            // Some errors, such as a full disk, have ended the transaction already.
            if (!this.sqlite.capi.sqlite3_get_autocommit(this.db)) {
                this.db.exec('ROLLBACK');
            }
            throw error;
        }
    }

    /** The same, if the database has the place for it. */
    runInPlace(runs: readonly StatementRun[]): RunResult[] {
        // It cannot be limited to less than its size.
        this.db.exec('PRAGMA max_page_count = 1');
        try {
            return this.run(runs);
        } finally {
            this.db.exec(`PRAGMA max_page_count = ${MAX_PAGES}`);
        }
    }

    /** Empties the log, which holds what was deleted meanwhile. */
    emptyLog(): void {
        this.db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    }

    /**
     * Gives back the room of what was deleted. Whatever stops it, the database is as it was before or as it is afterwards; rows may get
     * other ids where a table names none, but stay in order.
     */
    giveBack(): void {
        const [pages, unused, size] = ['page_count', 'freelist_count', 'page_size'].map((name) =>
            Number(this.db.selectValue(`PRAGMA ${name}`)),
        );
        if (unused * size < MUCH) {
            return;
        }
        this.emptyLog();
        if ((pages - unused) * size <= LITTLE) {
            try {
                this.db.exec('VACUUM');
            } finally {
                this.emptyLog();
            }
        }
    }

    close(): void {
        for (const statement of this.statements.values()) {
            statement.finalize();
        }
        this.statements.clear();
        this.values.free();
        this.db.close();
    }

    private runStatement(run: StatementRun): RunResult {
        try {
            return this.runPrepared(run);
        } catch (error) {
            throw new DatabaseError((error as Error).message, { sql: run[0], cause: error });
        }
    }

    private runPrepared([sql, times, params]: StatementRun): RunResult {
        const statement = this.prepare(sql);
        const pointer = statement.pointer as number;
        const size = params.length / times;
        const values: DatabaseValue[] = [];
        const rowCounts: number[] = [];
        const insertIds: number[] = [];
        let columns: string[] = [];

        for (let time = 0; time < times; time++) {
            try {
                for (let index = 0; index < size; index++) {
                    this.values.bind(pointer, index + 1, params[time * size + index]);
                }
                let rows = 0;
                for (; statement.step(); rows++) {
                    // Only now: the tables may have changed since the statement was prepared.
                    columns = columns.length ? columns : statement.getColumnNames();
                    for (let column = 0; column < columns.length; column++) {
                        values.push(this.values.read(pointer, column));
                    }
                }
                rowCounts.push(rows);
                insertIds.push(Number(this.sqlite.capi.sqlite3_last_insert_rowid(this.db)));
            } finally {
                statement.reset(true);
            }
        }

        return [columns, values, rowCounts, insertIds];
    }

    private prepare(sql: string): PreparedStatement {
        let statement = this.statements.get(sql);
        if (statement) {
            // The one used last moves to the end, so that the first is the one to forget.
            this.statements.delete(sql);
        } else {
            statement = this.db.prepare(sql);
            const [oldest] = this.statements;
            if (oldest && this.statements.size >= CACHED_STATEMENTS) {
                oldest[1].finalize();
                this.statements.delete(oldest[0]);
            }
        }
        this.statements.set(sql, statement);

        return statement;
    }
}
