import type { Database, PreparedStatement, SqlValue, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

/** Says which tables a database holds, so it must not claim more than what was rescued. */
const VERSIONS_TABLE = 'schema_versions';
const HEADER_SIZE = 100;
/** How many gaps of a table are looked into. Each is half of the one before, so this finds what lies between damaged places. */
const MAX_GAPS = 500;

/** Ids are made of times in milliseconds, too, and are negative for what only the device has. */
const MAX_ID = 2 ** 52;

interface SchemaEntry {
    type: string;
    name: string;
    sql: string;
}

/** Reads on until the first row that cannot be read. Gives whether there was none. */
function readRows(statement: PreparedStatement, use: (row: SqlValue[]) => void): boolean {
    try {
        while (statement.step()) {
            use(statement.get([]));
        }

        return true;
    } catch {
        return false;
    } finally {
        statement.finalize();
    }
}

/**
 * Copies what can be read of a damaged database into an empty one.
 *
 * @return Whether there was anything to read.
 */
export function copyReadable(from: Database, to: Database): boolean {
    const schema: SchemaEntry[] = [];
    const isSchemaWhole = readRows(
        from.prepare(
            "SELECT type, name, sql FROM sqlite_master WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'",
        ),
        ([type, name, sql]) => schema.push({ type, name, sql } as SchemaEntry),
    );

    to.exec('BEGIN');
    for (const { name, sql } of schema.filter(({ type }) => type === 'table')) {
        to.exec(sql);
        if (isSchemaWhole || name !== VERSIONS_TABLE) {
            copyTable(from, to, `"${name.replaceAll('"', '""')}"`);
        }
    }
    schema.filter(({ type }) => type !== 'table').forEach(({ sql }) => to.exec(sql));
    to.exec('COMMIT');

    return schema.length > 0;
}

function copyTable(from: Database, to: Database, table: string): void {
    const { columnCount } = from.prepare(`SELECT * FROM ${table}`);
    const insert = to.prepare(`INSERT OR IGNORE INTO ${table} VALUES (${Array(columnCount).fill('?').join()})`);
    /** Copies rows between two ids, and gives the last one that it came to before a damaged place. */
    const copy = (after: number, before: number, order: 'ASC' | 'DESC'): { isWhole: boolean; last?: number } => {
        let last: number | undefined;
        const isWhole = readRows(
            from.prepare(`SELECT rowid, * FROM ${table} WHERE rowid > ${after} AND rowid < ${before} ORDER BY rowid ${order}`),
            ([id, ...values]) => {
                insert.bind(values).stepReset();
                last = Number(id);
            },
        );

        return { isWhole, last };
    };

    const gaps: [after: number, before: number][] = [[-MAX_ID, MAX_ID]];
    for (let count = 0; gaps.length && count < MAX_GAPS; count++) {
        const [after, before] = gaps.shift()!;
        const start = copy(after, before, 'ASC');
        if (start.isWhole) {
            continue;
        }
        const from = start.last ?? after;
        const end = copy(from, before, 'DESC').last ?? before;
        const middle = Math.floor((from + end) / 2);
        if (middle > from) {
            gaps.push([from, middle], [middle - 1, end]);
        }
    }
    insert.finalize();
}

/** Opens the bytes of a database whose very beginning is damaged: what stands there is the same in all of ours. */
export function openWithoutHeader(sqlite: Sqlite3Static, bytes: Uint8Array): Database {
    const model = new sqlite.oo1.DB(':memory:');
    model.exec('CREATE TABLE model (id)');
    const image = bytes.slice();
    image.set(sqlite.capi.sqlite3_js_db_export(model).subarray(0, HEADER_SIZE));
    const header = new DataView(image.buffer);
    const pageSize = header.getUint16(16);
    header.setUint32(28, Math.floor(image.length / pageSize));
    model.close();

    return openImage(sqlite, image);
}

function openImage({ capi, oo1, wasm }: Sqlite3Static, image: Uint8Array): Database {
    const db = new oo1.DB(':memory:');
    const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE;
    const result = capi.sqlite3_deserialize(
        db.pointer!,
        'main',
        wasm.allocFromTypedArray(image),
        image.length,
        image.length,
        flags,
    );
    db.checkRc(result);

    return db;
}
