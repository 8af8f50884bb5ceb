import { SQLiteDB, SQLiteDBStatement } from '@classes/sqlitedb';

import { CoreOfflineTable } from './offline-table';
import {
    CoreOutboxClaimRecord,
    CoreOutboxNoteRecord,
    CoreOutboxNoteState,
    CoreRefusedWork,
    OUTBOX_CLAIMS_TABLE,
    OUTBOX_NOTES_TABLE,
    REFUSED_WORK_TABLE,
} from './tables';

/** What uploading gave, and when, in milliseconds. */
interface OutboxUpload {
    value: unknown;
    time: number;
}

/** How long it is kept what a row has turned out to be, in milliseconds, if nothing is unsure any more: clocks may be wrong. */
const CLAIM_LIFETIME = 24 * 60 * 60 * 1000;

export type OutboxUploads = Record<string, OutboxUpload>;

/** How far a row had come when the app last knew. */
export interface OutboxNote<Row> {
    state: CoreOutboxNoteState;
    /** Whether the site has taken any version of the row. */
    wasTaken: boolean;
    /** The row as it was sent, or is to be. */
    content: Row;
    uploads: OutboxUploads;
    /** The newest that was known to stand in the row's place on the site before the row was first sent. */
    newest: number | null;
    /** When its request left first, by the site's clock, in seconds: it can't have been made before. */
    departed: number | null;
    /** When it left last, by the device's clock, in seconds: it can't arrive much later. */
    leftAt: number | null;
    /** What the site answered to an earlier version that it has, if a later one has to change that. */
    answer?: unknown;
}

/** For how long what has left may still arrive, in seconds, once the app was closed. */
const ARRIVAL_TIME = 150;

/** What this run of the app knows of the rows of an account. */
class Memory {
    /** The rows that things on the site are, by table and id: several may ask for theirs at once. */
    readonly owners = new Map<string, string>();
    /** The rows whose request has ended, whatever came of it. */
    readonly ended = new Set<string>();
    /** When the site was first found to lack other rows that had left, by the device's clock, in seconds. */
    readonly missed = new Map<string, number>();
}

const memories = new WeakMap<SQLiteDB, Memory>();

/**
 * The waiting rows of one table and account, and notes of how far each has come. Every step is one transaction, so that the app
 * may be stopped between any two of them.
 */
export class OutboxRows<Row extends object> {
    private readonly memory: Memory;

    constructor(
        private readonly db: SQLiteDB,
        private readonly table: CoreOfflineTable<Row>,
    ) {
        this.memory = memories.get(db) ?? new Memory();
        memories.set(db, this.memory);
    }

    async getAll(): Promise<Row[]> {
        return (await this.db.getAllRecords(this.table.name)).map((record) => this.table.toRow(record));
    }

    /** The row as it is now; nothing when it is gone. */
    async getCurrent(row: Row): Promise<Row | undefined> {
        const [current] = await this.db.getRecords(this.table.name, this.getKey(row));

        return current && this.table.toRow(current);
    }

    /** Whether the table still holds just this content. */
    async holds(row: Row): Promise<boolean> {
        return (await this.db.countRecords(this.table.name, this.table.toRecord(row))) > 0;
    }

    isSameRow(one: Row, other: Row): boolean {
        return this.getId(one) === this.getId(other);
    }

    isSameVersion(one: Row, other: Row): boolean {
        const write = (row: Row) => JSON.stringify(Object.entries(this.table.toRecord(row)).sort());

        return write(one) === write(other);
    }

    /** @param draftRemoval Removes the draft of what the row holds. */
    async put(row: Row, draftRemoval: readonly SQLiteDBStatement[] = []): Promise<void> {
        await this.db.executeBatch([this.db.getSqlInsertQuery(this.table.name, this.table.toRecord(row)), ...draftRemoval]);
    }

    /** Has a row wait again whose correction was refused, unless something newer waits in its place. */
    async restore(row: Row, correction: Row): Promise<void> {
        if (!this.isSameVersion(row, correction) && !(await this.getCurrent(row))) {
            await this.put(row);
        }
    }

    /** Removes a row that nobody has changed since. */
    async withdraw(row: Row): Promise<void> {
        await this.db.deleteRecords(this.table.name, this.table.toRecord(row));
    }

    async getNote(row: Row): Promise<OutboxNote<Row> | undefined> {
        const [note] = await this.db.getRecords<CoreOutboxNoteRecord>(OUTBOX_NOTES_TABLE, { id: this.getId(row) });

        return note && this.parseNote(note);
    }

    /** Notes how far a row has come. */
    async setNote(note: OutboxNote<Row>): Promise<void> {
        const { state, content, wasTaken, uploads, newest, departed, leftAt, answer } = note;
        await this.db.insertRecord(OUTBOX_NOTES_TABLE, {
            id: this.getId(content),
            state,
            taken: Number(wasTaken),
            content: JSON.stringify(content),
            uploads: JSON.stringify(uploads),
            newest,
            departed,
            leftat: leftAt,
            answer: toText(answer),
        });
    }

    /** Notes that a request leaves which takes a row to the site. */
    noteDeparture(row: Row): void {
        this.memory.ended.delete(this.getId(row));
        this.memory.missed.delete(this.getId(row));
    }

    noteEnd(row: Row): void {
        this.memory.ended.add(this.getId(row));
    }

    /**
     * Whether a row that has left, and that the site lacks, may still be on its way. When the app is closed while the line is gone, the system
     * goes on with its request: that arrives at most as long after the line is back as it was gone.
     *
     * @param leftAt When it left last, as its note has it.
     */
    mayArrive(row: Row, leftAt: number): boolean {
        const { ended, missed } = this.memory;
        const id = this.getId(row);
        const now = Date.now() / 1000;
        const missedAt = missed.get(id) ?? now;
        missed.set(id, missedAt);

        return !ended.has(id) && now - leftAt < Math.min(2 * (missedAt - leftAt), ARRIVAL_TIME);
    }

    /** Gives the first of some things on the site that is no other row of this table, and takes it for this one from then on. */
    async claimFirst<Entry extends { id: number }>(row: Row, entries: readonly Entry[]): Promise<Entry | undefined> {
        const claims = await this.db.getRecords<CoreOutboxClaimRecord>(OUTBOX_CLAIMS_TABLE, { origin: this.table.name });
        const stored = new Set(claims.map(({ entry }) => entry));
        const first = entries.find(({ id }) => !stored.has(id) && [undefined, this.getId(row)].includes(this.getOwner(id)));
        if (first) {
            this.memory.owners.set(this.getClaimId(first.id), this.getId(row));
        }

        return first;
    }

    /** Notes what on the site a row is. Other rows know it at once, and after a restart if the statements are run. */
    makeClaim(row: Row, entry: number): SQLiteDBStatement[] {
        this.memory.owners.set(this.getClaimId(entry), this.getId(row));

        return [
            [
                `DELETE FROM ${OUTBOX_CLAIMS_TABLE} WHERE time < ? AND ` +
                    `NOT EXISTS (SELECT 1 FROM ${OUTBOX_NOTES_TABLE} WHERE state = 'sent')`,
                [Date.now() - CLAIM_LIFETIME],
            ],
            [
                `INSERT OR REPLACE INTO ${OUTBOX_CLAIMS_TABLE} (origin, entry, time) VALUES (?, ?, ?)`,
                [this.table.name, entry, Date.now()],
            ],
        ];
    }

    /**
     * Takes a row out of the table if it still is what was sent. If it was changed meanwhile, it goes on waiting.
     *
     * @param refusal Set if the site refused the row: what the user is to be told, if anything.
     * @param changes What the row changed in stored answers.
     * @param answer What the site answered to it, if that is needed to change it there.
     * @return Whether the row is gone.
     */
    async remove(
        row: Row,
        refusal?: { notice?: Omit<CoreRefusedWork, 'id'> },
        changes: readonly SQLiteDBStatement[] = [],
        answer?: unknown,
    ): Promise<boolean> {
        const { name } = this.table;
        const [isUnchanged, rowParams] = this.db.whereClause(this.table.toRecord(row));
        const [hasKey, keyParams] = this.db.whereClause(this.getKey(row));
        const exists = `EXISTS (SELECT 1 FROM ${name} WHERE ${hasKey})`;
        const statements = [...changes];
        const id = this.getId(row);

        if (refusal?.notice) {
            const columns = Object.keys(refusal.notice);
            statements.push([
                `INSERT INTO ${REFUSED_WORK_TABLE} (${columns.join(', ')}) SELECT ${columns.map(() => '?').join(', ')} ` +
                    `WHERE EXISTS (SELECT 1 FROM ${name} WHERE ${isUnchanged})`,
                [...Object.values(refusal.notice), ...rowParams],
            ]);
        }
        statements.push(
            [`DELETE FROM ${name} WHERE ${isUnchanged}`, rowParams],
            [
                `UPDATE ${OUTBOX_NOTES_TABLE} SET state = CASE WHEN ${exists} THEN 'changed' ELSE 'gone' END, ` +
                    'taken = max(taken, ?), answer = coalesce(?, answer) WHERE id = ?',
                [...keyParams, refusal ? 0 : 1, toText(answer), id],
            ],
            [`SELECT ${exists} AS remains`, keyParams],
        );

        const results = await this.db.executeBatch(statements);

        return !results[results.length - 1].rows.item(0).remains;
    }

    /** Runs statements that belong to a row which never was in the table. */
    async run(statements: readonly SQLiteDBStatement[]): Promise<void> {
        if (statements.length) {
            await this.db.executeBatch(statements);
        }
    }

    /** Rows that are gone while what belongs to them may still be there. */
    async getLeftovers(): Promise<Row[]> {
        const notes = await this.db.getRecords<CoreOutboxNoteRecord>(OUTBOX_NOTES_TABLE, { state: 'gone' });

        return notes.filter(({ id }) => JSON.parse(id)[0] === this.table.name).map((note) => this.parseNote(note).content);
    }

    /** Drops the note of a row that is gone with all that belonged to it. */
    async forget(row: Row): Promise<void> {
        await this.db.deleteRecords(OUTBOX_NOTES_TABLE, { id: this.getId(row), state: 'gone' });
    }

    /** Text that tells a row from those of all outboxes. */
    getId(row: Row): string {
        const { name, key } = this.table;

        return JSON.stringify([name, ...key.map((column) => row[column])]);
    }

    private getOwner(entry: number): string | undefined {
        return this.memory.owners.get(this.getClaimId(entry));
    }

    private getClaimId(entry: number): string {
        return `${this.table.name}#${entry}`;
    }

    private getKey(row: Row): Record<string, string | number | null> {
        return Object.fromEntries(this.table.key.map((column) => [column, row[column] as string | number | null]));
    }

    private parseNote(note: CoreOutboxNoteRecord): OutboxNote<Row> {
        const { state, taken, content, uploads, newest, departed, leftat, answer } = note;

        return {
            state,
            wasTaken: taken === 1,
            content: JSON.parse(content),
            uploads: JSON.parse(uploads),
            newest,
            departed: departed ?? null,
            leftAt: leftat ?? null,
            answer: answer ? JSON.parse(answer) : undefined,
        };
    }
}

const toText = (answer: unknown): string | null => (answer === undefined ? null : JSON.stringify(answer));
