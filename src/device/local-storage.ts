/** Short texts by key that survive a restart. For what must be read before the database is open, or outlive its failure. */
export abstract class DeviceLocalStorage {
    /** Null too where nothing may be stored. */
    abstract get(key: string): string | null;
    /** Fails when the storage is full or refused. */
    abstract set(key: string, value: string): void;
    abstract remove(key: string): void;
}
