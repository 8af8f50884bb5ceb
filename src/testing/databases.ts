import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import { packStatements, SQLiteConnection, unpackResults } from '@core/platform/classes/sqlite-engine';
import { DatabaseResult, DatabaseStatement, DeviceDatabases } from '@device/databases';

let loading: Promise<Sqlite3Static> | undefined;

/** The real engine, once for all tests of a file. */
function loadEngine(): Promise<Sqlite3Static> {
    return (loading ??= (async () => {
        const { default: initialise } = await import('@sqlite.org/sqlite-wasm');

        return initialise();
    })());
}

/** Databases as the app has them, but in memory: they last as long as this object, whatever is closed meanwhile. */
export class MemoryDatabases extends DeviceDatabases {
    private readonly connections = new Map<string, SQLiteConnection>();

    async open(name: string): Promise<void> {
        const sqlite = await loadEngine();
        if (!this.connections.has(name)) {
            this.connections.set(name, new SQLiteConnection(sqlite, new sqlite.oo1.DB(':memory:')));
        }
    }

    async run(name: string, statements: readonly DatabaseStatement[]): Promise<DatabaseResult[]> {
        const connection = this.connections.get(name);
        if (!connection) {
            throw new Error(`The database '${name}' is not open.`);
        }

        return unpackResults(connection.run(packStatements(statements)));
    }

    async close(): Promise<void> {}

    async delete(name: string): Promise<void> {
        this.connections.get(name)?.close();
        this.connections.delete(name);
    }

    /** What the next start of the app finds once this one is killed: whatever it still does changes nothing any more. */
    kill(): MemoryDatabases {
        const next = new MemoryDatabases();
        this.connections.forEach((connection, name) => next.connections.set(name, connection));
        this.run = () => new Promise(() => undefined);

        return next;
    }

    override async list(): Promise<string[]> {
        return this.getNames();
    }

    /** Names of the databases that exist. */
    getNames(): string[] {
        return [...this.connections.keys()];
    }
}
