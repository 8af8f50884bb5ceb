import type { Database, SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import { openPrivateFiles } from './private-files';
import { copyReadable, openWithoutHeader } from './sqlite-rescue';

/** Where databases lie. */
export interface SQLiteStore {
    readonly isKept: boolean;
    open(name: string): Promise<Database>;
    delete(name: string): void;
    getNames(): string[];
    /**
     * Replaces a damaged database, which is closed, by what can be read of it.
     *
     * @return Whether all its tables are there again.
     */
    rescue(name: string): boolean;
    pause(): void;
    resume(): Promise<void>;
}

const FOLDER = '.quenlark-databases';
/** The engine puts its files into a folder of this name. */
const POOL_FOLDER = '.opaque';
/** What every file of the pool begins with, in bytes. */
const POOL_HEADER_SIZE = 4096;
const LOGS = ['-wal', '-journal'];
/** A rescued database before it takes the place of the damaged one. */
const RESCUED = '.rescued';

/** How long the handles of a tab that has just gone may keep the files busy, in milliseconds. */
const BUSY_TIMEOUT = 15000;

const fileOf = (name: string) => `/${encodeURIComponent(name)}`;

/** How browsers say that somebody else has a file. That of iPhones has a name of its own for it. */
const BUSY = ['NoModificationAllowedError', 'InvalidStateError'];

/** Tries again while another tab's worker is still letting go of the files. */
export async function whenFree<T>(operation: () => Promise<T>): Promise<T> {
    const deadline = Date.now() + BUSY_TIMEOUT;
    for (;;) {
        try {
            return await operation();
        } catch (error) {
            if (!BUSY.includes((error as Error).name) || Date.now() > deadline) {
                throw error;
            }
            await new Promise((resolve) => setTimeout(resolve, 50));
        }
    }
}

/** A full device refuses to open even a folder that is there, if asked to create it otherwise. */
async function openFolder(parent: FileSystemDirectoryHandle, name: string): Promise<FileSystemDirectoryHandle> {
    try {
        return await parent.getDirectoryHandle(name);
    } catch {
        return parent.getDirectoryHandle(name, { create: true });
    }
}

/**
 * Shows the engine no more of the browser's private file system than the folder that it will use. It would begin by making a file
 * just to throw it away again, which a full device refuses, and which takes time on any other.
 */
function showOnly(folder: FileSystemDirectoryHandle): void {
    const root = {
        getDirectoryHandle: async () => ({ getDirectoryHandle: async () => folder }),
        getFileHandle: async () => ({ createSyncAccessHandle: async () => ({ close: () => undefined }) }),
        removeEntry: async () => undefined,
    };
    Object.defineProperty(navigator.storage, 'getDirectory', { value: async () => root, configurable: true });
}

async function holdsData(folder: FileSystemDirectoryHandle): Promise<boolean> {
    for await (const file of folder.values()) {
        if (file.kind === 'file' && (await file.getFile()).size > POOL_HEADER_SIZE) {
            return true;
        }
    }

    return false;
}

const findFolder = async () => openFolder(await openFolder(await openPrivateFiles(), FOLDER), POOL_FOLDER);

let pools = 0;

function openPool(sqlite: Sqlite3Static, folder: FileSystemDirectoryHandle): Promise<SAHPoolUtil> {
    showOnly(folder);
    // One that was paused would look for the files where they may not be found any more.
    const name = `quenlark-${++pools}`;

    return whenFree(() =>
        sqlite.installOpfsSAHPoolVfs({
            name,
            directory: FOLDER,
            // Without this, a start that fails deletes everything that is stored.
            preserveOnInitFailure: true,
            // The last level at which it tells why a file failed.
            ...{ forceReinitIfPreviouslyFailed: true, verbosity: 1 },
        }),
    );
}

/** Opens the stored databases. Where nothing can be stored, and nothing is, the new ones are in memory. */
export async function openStore(sqlite: Sqlite3Static): Promise<SQLiteStore> {
    let folder: FileSystemDirectoryHandle | undefined;
    try {
        folder = await findFolder();

        return new FileStore(sqlite, await openPool(sqlite, folder));
    } catch (error) {
        // A full device cannot even read its list of files. Browsers that store nothing say something else.
        const isUnreadable = (error as Error).name === 'InvalidStateError';
        if (folder ? await holdsData(folder) : isUnreadable) {
            throw error;
        }

        return new MemoryStore(sqlite);
    }
}

/** Databases in the browser's private file system. */
class FileStore implements SQLiteStore {
    readonly isKept = true;

    constructor(
        private readonly sqlite: Sqlite3Static,
        private pool: SAHPoolUtil,
    ) {}

    async open(name: string): Promise<Database> {
        this.finishRescue(name);
        // Each database takes a file for itself and one for its log, and a big sort may need some for a moment. They are made ahead,
        // so a full device can do without.
        const names = new Set(this.getNames()).add(name);
        await this.pool.reserveMinimumCapacity(2 * names.size + 4).catch(() => undefined);

        const db = new this.pool.OpfsSAHPoolDb(fileOf(name));
        try {
            // Nobody else reads these files, so the log needs no shared memory. A commit is whole once it is written, also when
            // the tab dies; only a power cut may take back the last ones. What is deleted is overwritten: it may be the key of an
            // account. All accounts that were asked for stay open, and what they read comes as fast with a small cache, in KB.
            db.exec(
                `PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA temp_store = MEMORY;
                PRAGMA secure_delete = ON; PRAGMA cache_size = -2000`,
            );
        } catch (error) {
            db.close();
            throw error;
        }

        return db;
    }

    delete(name: string): void {
        // The database last: without its log it would lack what was written last, should this be stopped in between.
        for (const suffix of [...LOGS, '']) {
            this.pool.unlink(fileOf(name) + suffix);
        }
    }

    getNames(): string[] {
        return this.pool
            .getFileNames()
            .filter((file) => ![...LOGS, RESCUED].some((suffix) => file.endsWith(suffix)))
            .map((file) => decodeURIComponent(file.slice(1)));
    }

    rescue(name: string): boolean {
        const rescued = new this.sqlite.oo1.DB(':memory:');
        const isWhole =
            this.copyFrom(() => new this.pool.OpfsSAHPoolDb(fileOf(name)), rescued) ??
            this.copyFrom(() => openWithoutHeader(this.sqlite, this.pool.exportFile(fileOf(name))), rescued) ??
            false;

        // A database without any page is no file.
        rescued.exec('PRAGMA user_version = 1');
        this.pool.importDb(fileOf(name) + RESCUED, this.sqlite.capi.sqlite3_js_db_export(rescued));
        rescued.close();
        this.finishRescue(name);

        return isWhole;
    }

    pause(): void {
        this.pool.pauseVfs();
    }

    async resume(): Promise<void> {
        this.pool = await openPool(this.sqlite, await findFolder());
    }

    /** Gives nothing if there is nothing to read. */
    private copyFrom(open: () => Database, rescued: Database): boolean | undefined {
        let damaged: Database | undefined;
        try {
            damaged = open();

            return copyReadable(damaged, rescued);
        } catch {
            return undefined;
        } finally {
            damaged?.close();
        }
    }

    /** Puts a rescued database in its place, also when the tab died before that was done. */
    private finishRescue(name: string): void {
        const rescued = fileOf(name) + RESCUED;
        if (this.pool.getFileNames().includes(rescued)) {
            const bytes = this.pool.exportFile(rescued);
            this.delete(name);
            this.pool.importDb(fileOf(name), bytes);
            this.pool.unlink(rescued);
        }
    }
}

/** Databases that last as long as the page, where a browser has no private file system or does not let this page use it. */
class MemoryStore implements SQLiteStore {
    readonly isKept = false;
    private readonly names = new Set<string>();

    constructor(private readonly sqlite: Sqlite3Static) {}

    async open(name: string): Promise<Database> {
        this.names.add(name);

        return new this.sqlite.oo1.DB(':memory:');
    }

    delete(name: string): void {
        this.names.delete(name);
    }

    getNames(): string[] {
        return [...this.names];
    }

    rescue(): boolean {
        return false;
    }

    // The other tabs have databases of their own.
    pause(): void {}
    async resume(): Promise<void> {}
}
