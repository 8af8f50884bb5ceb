import type { SQLiteDB } from '@classes/sqlitedb';

import type { CoreFilepoolFileEntry } from './records';
import { FILES_TABLE } from './tables';

/** How large the files of an account are, by their paths: to open thousands of them takes seconds. */
export async function getStoredSizes(db: SQLiteDB): Promise<Map<string, number>> {
    // What is noted of a file with copies is the size of all together.
    const files = await db
        .getRecordsSelect<CoreFilepoolFileEntry>(FILES_TABLE, 'copies IS NULL', [], '', 'path, size')
        // Then each file tells its own.
        .catch(() => []);

    return new Map(files.map(({ path, size }) => [path, size]));
}
