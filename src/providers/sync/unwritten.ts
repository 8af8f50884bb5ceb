import type { SQLiteDB } from '@classes/sqlitedb';
import { DeviceLocalStorage } from '@device/local-storage';
import { makeSingleton } from '@singletons/core.singletons';

import type { OutboxNote } from './outbox-rows';

class LocalStorage extends makeSingleton(DeviceLocalStorage) {}

/** What the database of a full device has no room for. */
export interface OutboxUnwritten {
    note: OutboxNote<unknown>;
    /** Whether the site has the row, which could not be removed. */
    isTaken: boolean;
}

interface Table<Row> {
    name: string;
    key: readonly (keyof Row)[];
}

const getStorageKey = (dbName: string) => `quenlark-unwritten-${dbName}`;

/**
 * Such notes of one account, by the ids of the rows. Most devices take these few texts even then, so that nothing is sent twice if the
 * app is stopped.
 */
class UnwrittenNotes {
    private readonly notes: Map<string, OutboxUnwritten>;

    constructor(private readonly storageKey: string) {
        this.notes = new Map(this.read());
    }

    get size(): number {
        return this.notes.size;
    }

    get(id: string): OutboxUnwritten | undefined {
        return this.notes.get(id);
    }

    set(id: string, unwritten: OutboxUnwritten): void {
        this.notes.set(id, unwritten);
        this.write();
    }

    delete(id: string): void {
        if (this.notes.delete(id)) {
            this.write();
        }
    }

    private read(): [string, OutboxUnwritten][] {
        try {
            return JSON.parse(LocalStorage.instance.get(this.storageKey) ?? '[]');
        } catch {
            return [];
        }
    }

    private write(): void {
        try {
            if (this.notes.size) {
                LocalStorage.instance.set(this.storageKey, JSON.stringify([...this.notes]));
            } else {
                LocalStorage.instance.remove(this.storageKey);
            }
        } catch {
            // Then it holds for as long as the app runs.
        }
    }
}

const unwrittenOf = new WeakMap<SQLiteDB, UnwrittenNotes>();

export function getUnwritten(db: SQLiteDB): UnwrittenNotes {
    const unwritten = unwrittenOf.get(db) ?? new UnwrittenNotes(getStorageKey(db.name));
    unwrittenOf.set(db, unwritten);

    return unwritten;
}

/** To be called when the database is deleted. */
export function forgetUnwritten(db: SQLiteDB): void {
    unwrittenOf.delete(db);
    LocalStorage.instance.remove(getStorageKey(db.name));
}

/** Text that tells a row from those of all outboxes. */
export function getRowId<Row extends object>({ name, key }: Table<Row>, row: Row): string {
    return JSON.stringify([name, ...key.map((column) => row[column])]);
}

/** Whether the site has this very row, which is only still there because nothing can be removed. */
export function isTaken<Row extends object>(db: SQLiteDB, table: Table<Row>, row: Row): boolean {
    const all = getUnwritten(db);
    // Every row that is read comes here, and hardly ever is a device full.
    const unwritten = all.size ? all.get(getRowId(table, row)) : undefined;

    return !!unwritten?.isTaken && JSON.stringify(unwritten.note.content) === JSON.stringify(row);
}
