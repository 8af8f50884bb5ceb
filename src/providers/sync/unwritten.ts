import type { SQLiteDB } from '@classes/sqlitedb';

import type { OutboxNote } from './outbox-rows';

/** What a full device has no room for: it holds for as long as the app runs. */
export interface OutboxUnwritten {
    note: OutboxNote<unknown>;
    /** Whether the site has the row, which could not be removed. */
    isTaken: boolean;
}

const unwrittenOf = new WeakMap<SQLiteDB, Map<string, OutboxUnwritten>>();

/** By the ids of the rows. */
export function getUnwritten(db: SQLiteDB): Map<string, OutboxUnwritten> {
    const unwritten = unwrittenOf.get(db) ?? new Map<string, OutboxUnwritten>();
    unwrittenOf.set(db, unwritten);

    return unwritten;
}

/** Text that tells a row from those of all outboxes. */
export function getRowId<Row extends object>(table: string, key: readonly (keyof Row)[], row: Row): string {
    return JSON.stringify([table, ...key.map((column) => row[column])]);
}

/** Whether the site has this very row, which is only still there because nothing can be removed. */
export function isTaken(db: SQLiteDB, id: string, row: object): boolean {
    const unwritten = unwrittenOf.get(db)?.get(id);

    return !!unwritten?.isTaken && JSON.stringify(unwritten.note.content) === JSON.stringify(row);
}
