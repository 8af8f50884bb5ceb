import { inject } from '@angular/core';

import { SQLiteDB, SQLiteDBRecord, SQLiteDBResultSet, SQLiteDBStatement, SQLiteDBValue } from '@classes/sqlitedb';
import { DatabaseError, DeviceDatabases } from '@device/databases';

/** A database of the desktop app or the browser: always open, and talkative about statements that fail. */
export class DeviceSQLiteDB extends SQLiteDB {
    // No fields with initialisers here: they would run after the base class has opened the database, and wipe what it set.

    constructor(name: string) {
        super(name);
    }

    override init(): void {
        this.db = inject(DeviceDatabases);
        super.init();
    }

    override async open(): Promise<void> {}

    override async close(): Promise<void> {}

    override execute<T = SQLiteDBRecord>(sql: string, params?: readonly SQLiteDBValue[]): Promise<SQLiteDBResultSet<T>> {
        return this.logFailure(super.execute<T>(sql, params));
    }

    override executeBatch(statements: readonly SQLiteDBStatement[]): Promise<SQLiteDBResultSet[]> {
        return this.logFailure(super.executeBatch(statements));
    }

    /** Writes the statement, never its values: they hold what people wrote, and their tokens. */
    private async logFailure<T>(result: Promise<T>): Promise<T> {
        try {
            return await result;
        } catch (error) {
            console.error((error as Partial<DatabaseError>).sql ?? this.name, error);
            throw error;
        }
    }
}
