import initialise, { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import type { DatabaseError } from '@device/databases';

import { RunResult, SQLiteConnection, StatementRun } from './sqlite-engine';
import type { SQLiteAnswer, SQLiteRequest } from './sqlite-messages';

/** How long the handles of a tab that has just gone may keep the files busy, in milliseconds. */
const BUSY_TIMEOUT = 15000;

const STORE = { name: 'quenlark', directory: '.quenlark-databases' };

/** Loads the engine before anybody asks for it. The files are opened only once they belong to this tab. */
const engine = loadEngine();
let sqlite: Sqlite3Static;
let pool: SAHPoolUtil;
const connections = new Map<string, SQLiteConnection>();

const fileOf = (database: string) => `/${encodeURIComponent(database)}`;

/** Tries again while another tab's worker is still letting go of the files. */
async function whenFree<T>(operation: () => Promise<T>): Promise<T> {
    const deadline = Date.now() + BUSY_TIMEOUT;
    for (;;) {
        try {
            return await operation();
        } catch (error) {
            if ((error as Error).name !== 'NoModificationAllowedError' || Date.now() > deadline) {
                throw error;
            }
            await new Promise((resolve) => setTimeout(resolve, 50));
        }
    }
}

function loadEngine(): Promise<Sqlite3Static> {
    // The engine's other storages need headers that a site may not send, and only complain here.
    Object.assign(globalThis, {
        sqlite3ApiConfig: { disable: { vfs: { kvvfs: true, opfs: true, 'opfs-vfs': true, 'opfs-wl': true } } },
    });
    const options = { locateFile: () => self.name };

    return (initialise as (options: { locateFile: () => string }) => Promise<Sqlite3Static>)(options);
}

async function start(): Promise<void> {
    sqlite = await engine;
    pool = await whenFree(() =>
        sqlite.installOpfsSAHPoolVfs({
            ...STORE,
            // Without this, a start that fails deletes everything that is stored.
            preserveOnInitFailure: true,
            ...{ forceReinitIfPreviouslyFailed: true, verbosity: 0 },
        }),
    );
}

async function open(database: string): Promise<SQLiteConnection> {
    const known = connections.get(database);
    if (known) {
        return known;
    }

    // Each database takes a file for itself and one for its log, and a big sort may need some for a moment.
    const names = new Set(pool.getFileNames().filter((name) => !name.endsWith('-wal') && !name.endsWith('-journal')));
    await pool.reserveMinimumCapacity(2 * names.add(fileOf(database)).size + 4);

    const db = new pool.OpfsSAHPoolDb(fileOf(database));
    // Nobody else reads these files, so the log needs no shared memory. A commit is whole once it is written, also when the
    // tab dies; only a power cut may take back the last ones.
    db.exec(
        'PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA temp_store = MEMORY',
    );
    const connection = new SQLiteConnection(sqlite, db);
    connections.set(database, connection);

    return connection;
}

function closeAll(): void {
    for (const [database, connection] of connections) {
        connection.close();
        connections.delete(database);
    }
}

async function handle(request: SQLiteRequest): Promise<RunResult[] | undefined> {
    switch (request[1]) {
        case 'start':
            await start();
            break;
        case 'open':
            await open(request[2]);
            break;
        case 'run':
            return (await open(request[2])).run(request[3] as StatementRun[]);
        case 'delete':
            connections.get(request[2])?.close();
            connections.delete(request[2]);
            for (const suffix of ['-wal', '-journal', '']) {
                pool.unlink(fileOf(request[2]) + suffix);
            }
            break;
        case 'pause':
            closeAll();
            pool.pauseVfs();
            break;
        case 'resume':
            await whenFree(() => pool.unpauseVfs());
            break;
    }

    return undefined;
}

/** Requests are answered one after the other, in the order in which they came. */
let queue: Promise<void> = Promise.resolve();

addEventListener('message', ({ data }: MessageEvent<SQLiteRequest>) => {
    queue = queue.then(async () => {
        let answer: SQLiteAnswer;
        try {
            answer = [data[0], await handle(data)];
        } catch (error) {
            answer = [data[0], undefined, (error as Error).message, (error as Partial<DatabaseError>).sql];
        }
        postMessage(answer);
    });
});
