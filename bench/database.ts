// Records through the database layer, against the bare engine in the same worker.
import type { Benchmark, Sample } from './measure.ts';

const RECORDS = 10_000;

interface Times {
    write: number;
    read: number;
}

/** The parts of the app that are used here; it offers them to programs that drive it. */
interface Database {
    execute(sql: string): Promise<unknown>;
    insertRecords(table: string, records: object[]): Promise<void>;
    getAllRecords(table: string): Promise<object[]>;
}

const CREATE = 'CREATE TABLE IF NOT EXISTS bench (id INTEGER PRIMARY KEY, name TEXT, time INTEGER, data TEXT)';

export const benchDatabase: Benchmark = async ({ page, url, runs }) => {
    // Serves the engine from the installed package under the app's own address. The last part of
    // the path picks the file: `/bench-engine/index.mjs` becomes `dist/index.mjs`, and files that
    // the module loads from beside itself come the same way.
    await page.route('**/bench-engine/*', (route) =>
        route.fulfill({
            path: new URL(
                `../node_modules/@sqlite.org/sqlite-wasm/dist/${new URL(route.request().url()).pathname.split('/').at(-1)}`,
                import.meta.url,
            ).pathname,
        }),
    );
    await page.goto(url);
    // `measureApp` takes the database from this global, so it has to be there before the first
    // round.
    await page.waitForFunction(() => 'appProvider' in window);
    // The worker may have started before this line, when its event is already over. So the running
    // ones are looked at first, and the event is awaited if there are none.
    const worker = page.workers()[0] ?? (await page.waitForEvent('worker'));

    const measureApp = () =>
        page.evaluate(
            async ([create, count]): Promise<Times> => {
                const db = (window as unknown as { appProvider: { getDB(): Database } }).appProvider.getDB();
                await db.execute(create);
                // Each round writes the ids 0 to 9,999 again, so the rows of the round before have
                // to go first. This and the making of the records stay outside the times.
                await db.execute('DELETE FROM bench');
                const records = Array.from({ length: count }, (_, id) => ({
                    id,
                    name: `Record ${id}`,
                    time: 1_700_000_000 + id,
                    data: JSON.stringify({ id, text: 'What an answer of a site may hold' }),
                }));

                const start = performance.now();
                await db.insertRecords('bench', records);
                const written = performance.now();
                const read = await db.getAllRecords('bench');
                const end = performance.now();
                // Compares texts, so the rows have to come back in order of id and with their
                // columns in the order of the keys above: id, name, time, data.
                if (JSON.stringify(read) !== JSON.stringify(records)) {
                    throw new Error('The records that were read are not those that were written.');
                }

                return { write: written - start, read: end - written };
            },
            [CREATE, RECORDS] as const,
        );

    // The same records, storage and settings, by the engine's own interface.
    const measureEngine = () =>
        worker.evaluate(
            async ([create, count, engineUrl]): Promise<Times> => {
                // The function is sent to the worker anew each round, so what has to outlast a
                // round is kept on the global scope. The engine is thus opened in the first round
                // and reused afterwards.
                const scope = globalThis as unknown as {
                    bare?: import('@sqlite.org/sqlite-wasm').Database;
                    sqlite3ApiConfig?: object;
                };
                if (!scope.bare) {
                    // The engine reads this configuration while it initialises, so it has to be
                    // set before that.
                    scope.sqlite3ApiConfig = { disable: { vfs: { kvvfs: true, opfs: true, 'opfs-vfs': true, 'opfs-wl': true } } };
                    const { default: initialise } = (await import(engineUrl)) as typeof import('@sqlite.org/sqlite-wasm');
                    const sqlite = await initialise();
                    // The app shows its own engine one folder alone, whose files are taken.
                    Reflect.deleteProperty(navigator.storage, 'getDirectory');
                    // Deleting the app's own `getDirectory` uncovers the browser's method on the
                    // prototype. The pool asks for the directory while it is installed, so the
                    // order of these two lines matters.
                    const pool = await sqlite.installOpfsSAHPoolVfs({ name: 'bench' });
                    scope.bare = new pool.OpfsSAHPoolDb('/bench');
                    // Exclusive locking comes before WAL, because it lets SQLite do without the
                    // shared memory that WAL otherwise needs. A negative cache size counts KiB, so
                    // -2000 is about 2 MB.
                    scope.bare.exec(
                        `PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;
                        PRAGMA temp_store = MEMORY; PRAGMA secure_delete = ON; PRAGMA cache_size = -2000`,
                    );
                    scope.bare.exec(create);
                }
                const db = scope.bare;
                db.exec('DELETE FROM bench');
                // The same values as in `measureApp`, but as arrays in the order of the columns,
                // since the statement binds them by position.
                const rows = Array.from({ length: count }, (_, id) => [
                    id,
                    `Record ${id}`,
                    1_700_000_000 + id,
                    JSON.stringify({ id, text: 'What an answer of a site may hold' }),
                ]);

                const start = performance.now();
                // One transaction for all rows means one commit instead of 10,000. The commit is
                // over when the call returns, so it counts as writing.
                db.transaction(() => {
                    const insert = db.prepare('INSERT OR REPLACE INTO bench (id, name, time, data) VALUES (?, ?, ?, ?)');
                    for (const row of rows) {
                        // Runs the statement for this row and resets it, so that the one prepared
                        // statement serves every row.
                        insert.bind(row).stepReset();
                    }
                    insert.finalize();
                });
                const written = performance.now();
                // Makes an object of each row, as the app's side does, so both times include that
                // work.
                const read = db.selectObjects('SELECT * FROM bench');
                const end = performance.now();
                if (read.length !== count) {
                    throw new Error('Some records are missing.');
                }

                return { write: written - start, read: end - written };
            },
            [CREATE, RECORDS, `${url}/bench-engine/index.mjs`] as const,
        );

    const writes: Sample[] = [];
    const reads: Sample[] = [];
    // The first round warms both sides up.
    for (let run = 0; run <= runs; run++) {
        // One side after the other: both use the same worker, and would slow each other down if
        // they overlapped. With 10 runs there are 11 rounds, and round 0 is dropped. Opening the
        // bare engine falls into that round, and before its clock starts.
        const app = await measureApp();
        const baseline = await measureEngine();
        if (run > 0) {
            writes.push({ app: app.write, baseline: baseline.write });
            reads.push({ app: app.read, baseline: baseline.read });
        }
    }

    const baseline = 'bare engine, same worker';

    return [
        { name: `${RECORDS} records written`, baseline, limit: 1.5, samples: writes },
        { name: `${RECORDS} records read`, baseline, limit: 1.5, samples: reads },
    ];
};
