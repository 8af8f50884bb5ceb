import { DeviceFileError } from './files';

/** What a statement binds and gives back. */
export type DatabaseValue = string | number | Uint8Array | null;

export type DatabaseStatement = readonly [sql: string, params?: readonly DatabaseValue[]];

export interface DatabaseResult {
    readonly columns: readonly string[];
    /** The values of all rows, one row after the other. */
    readonly values: readonly DatabaseValue[];
    /** The id of the row that the statement inserted, or else of the last one inserted before it. */
    readonly insertId: number;
}

/** What people can do something about: the device has no space left, or what was stored cannot be read any more. */
export type DatabaseFault = 'full' | 'damaged';

/** What the engine says about a statement that it refused. The values bound to it are never part of this. */
export class DatabaseError extends Error {
    override readonly name = 'DatabaseError';
    readonly sql?: string;
    readonly fault?: DatabaseFault;

    constructor(message: string, { sql, fault, cause }: { sql?: string; fault?: DatabaseFault; cause?: unknown } = {}) {
        super(message, { cause });
        this.sql = sql;
        this.fault = fault;
    }
}

export const isDeviceFull = (error: unknown): boolean =>
    (error instanceof DatabaseError && error.fault === 'full') ||
    (error instanceof DeviceFileError && error.code === DeviceFileError.QUOTA_EXCEEDED);

/** In bytes. What is kept for a full device does not help with more, and each try takes its time. */
const LARGEST_HELPED = 8_000_000;

/** The device's SQL databases, each known by its name. */
export abstract class DeviceDatabases {
    /** Opens a database, and creates it when it is missing. */
    abstract open(name: string): Promise<void>;

    /** Runs the statements in one transaction: either all take effect or none. */
    abstract run(name: string, statements: readonly DatabaseStatement[]): Promise<DatabaseResult[]>;

    abstract close(name: string): Promise<void>;

    /** Removes a database with all it holds, whether it is open or not. */
    abstract delete(name: string): Promise<void>;

    /** The names of all databases that are there, where the device can tell. */
    async list(): Promise<string[]> {
        return [];
    }

    /**
     * Writes a file that cannot be had again. On a full device it gets room from what the databases keep for that time.
     *
     * @param size How large it is, in bytes.
     */
    async withRoom<T>(size: number, write: () => Promise<T>): Promise<T> {
        for (;;) {
            try {
                return await write();
            } catch (error) {
                if (!isDeviceFull(error) || size > LARGEST_HELPED || !(await this.giveRoom())) {
                    throw error;
                }
            }
        }
    }

    /** To be told when something else than the databases finds no room. */
    noteFull(): void {}

    /** Whether there is room for everything again, after it was noted that there is none. */
    async findRoom(): Promise<boolean> {
        return true;
    }

    /** Gives whether there was anything left to give. It may not be enough yet. */
    protected async giveRoom(): Promise<boolean> {
        return false;
    }

    /** Whether a database was found damaged since the app started, and holds only what could be read of it. */
    wasRescued(_name: string): boolean {
        return false;
    }

    /**
     * Runs work that must not be begun again elsewhere before it has ended, such as sending what leaves a table afterwards. Where
     * several windows share the databases, they stay with this one until then. Such work is not nested.
     */
    keepDuring<T>(work: () => Promise<T>): Promise<T> {
        return work();
    }
}
