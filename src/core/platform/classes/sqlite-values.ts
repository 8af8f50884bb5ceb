import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import type { DatabaseValue } from '@device/databases';

/** The engine's own functions, as its C interface has them. Pointers are numbers. */
interface EngineExports {
    sqlite3_bind_blob(statement: number, index: number, data: number, size: number, destructor: number): number;
    sqlite3_bind_double(statement: number, index: number, value: number): number;
    sqlite3_bind_int(statement: number, index: number, value: number): number;
    sqlite3_bind_int64(statement: number, index: number, value: bigint): number;
    sqlite3_bind_null(statement: number, index: number): number;
    sqlite3_bind_text(statement: number, index: number, text: number, size: number, destructor: number): number;
    sqlite3_column_blob(statement: number, column: number): number;
    sqlite3_column_bytes(statement: number, column: number): number;
    sqlite3_column_double(statement: number, column: number): number;
    sqlite3_column_text(statement: number, column: number): number;
    sqlite3_column_type(statement: number, column: number): number;
}

/** Makes the engine copy what it is given, so that the memory can be used again at once. */
const TRANSIENT = -1;

/** The memory for values that a connection keeps between them, in bytes. */
const LARGEST_KEPT = 65536;

/**
 * Carries values into the engine and out of it. The engine's own interface asks much of every single value; thousands of
 * records go through here in half the time.
 */
export class SQLiteValues {
    private readonly exports: EngineExports;
    private readonly encoder = new TextEncoder();
    private readonly decoder = new TextDecoder();
    private buffer = 0;
    private bufferSize = 0;

    constructor(private readonly sqlite: Sqlite3Static) {
        this.exports = sqlite.wasm.exports;
    }

    /** @param index Number of the placeholder, from 1. */
    bind(statement: number, index: number, value: DatabaseValue | boolean | undefined): void {
        const result = this.bindValue(statement, index, value);
        if (this.bufferSize > LARGEST_KEPT) {
            this.free();
        }
        if (result) {
            throw new this.sqlite.SQLite3Error(result);
        }
    }

    read(statement: number, column: number): DatabaseValue {
        const { exports } = this;
        const { SQLITE_INTEGER, SQLITE_FLOAT, SQLITE_TEXT, SQLITE_BLOB } = this.sqlite.capi;

        switch (exports.sqlite3_column_type(statement, column)) {
            case SQLITE_INTEGER:
            case SQLITE_FLOAT:
                return exports.sqlite3_column_double(statement, column);
            case SQLITE_TEXT: {
                const start = exports.sqlite3_column_text(statement, column);

                return this.decoder.decode(this.heap.subarray(start, start + exports.sqlite3_column_bytes(statement, column)));
            }
            case SQLITE_BLOB: {
                const start = exports.sqlite3_column_blob(statement, column);

                return this.heap.slice(start, start + exports.sqlite3_column_bytes(statement, column));
            }
            default:
                return null;
        }
    }

    free(): void {
        this.sqlite.wasm.dealloc(this.buffer);
        this.buffer = 0;
        this.bufferSize = 0;
    }

    private bindValue(statement: number, index: number, value: DatabaseValue | boolean | undefined): number {
        const { exports } = this;
        if (typeof value === 'string') {
            // A character takes three bytes at most.
            const start = this.reserve(value.length * 3);
            const { written } = this.encoder.encodeInto(value, this.heap.subarray(start, start + this.bufferSize));

            return exports.sqlite3_bind_text(statement, index, start, written, TRANSIENT);
        }
        if (typeof value === 'number') {
            if ((value | 0) === value) {
                return exports.sqlite3_bind_int(statement, index, value);
            }

            return Number.isSafeInteger(value)
                ? exports.sqlite3_bind_int64(statement, index, BigInt(value))
                : exports.sqlite3_bind_double(statement, index, value);
        }
        if (typeof value === 'boolean') {
            return exports.sqlite3_bind_int(statement, index, Number(value));
        }
        if (value === null || value === undefined) {
            return exports.sqlite3_bind_null(statement, index);
        }
        if (value instanceof Uint8Array) {
            const start = this.reserve(value.length);
            this.heap.set(value, start);

            return exports.sqlite3_bind_blob(statement, index, start, value.length, TRANSIENT);
        }
        throw new Error(`Placeholder ${index} was given what no database can hold: a number, a text or null is needed.`);
    }

    /** Memory of the engine may move whenever it grows. */
    private get heap(): Uint8Array {
        return this.sqlite.wasm.heap8u();
    }

    private reserve(size: number): number {
        if (size > this.bufferSize || !this.buffer) {
            this.free();
            this.bufferSize = Math.max(size, 4096);
            this.buffer = this.sqlite.wasm.alloc(this.bufferSize) as number;
        }

        return this.buffer;
    }
}
