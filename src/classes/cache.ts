interface CachedValue {
    value: unknown;
    /** When it was set, in milliseconds; 0 once invalidated. */
    timemodified: number;
}

export type CoreCacheEntry = Record<string, CachedValue>;

/** Keeps values in memory for a few minutes, grouped into entries. */
export class CoreCache {
    private static readonly MAX_AGE = 300000;

    private readonly store = new Map<string, CoreCacheEntry>();

    clear(): void {
        this.store.clear();
    }

    getEntry(id: string | number): CoreCacheEntry {
        const key = String(id);
        let entry = this.store.get(key);
        if (!entry) {
            entry = Object.create(null) as CoreCacheEntry;
            this.store.set(key, entry);
        }

        return entry;
    }

    /** The value, unless it is too old; with `ignoreInvalidate`, whatever its age. */
    getValue<T = unknown>(id: string | number, name: string, ignoreInvalidate = false): T | undefined {
        const cached = this.getEntry(id)[name];
        const usable = cached && (ignoreInvalidate || cached.timemodified + CoreCache.MAX_AGE >= Date.now());

        return usable ? (cached.value as T) : undefined;
    }

    /** Makes the values of an entry count as too old. */
    invalidate(id: string | number): void {
        for (const cached of Object.values(this.getEntry(id))) {
            cached.timemodified = 0;
        }
    }

    setValue<T>(id: string | number, name: string, value: T): T {
        this.getEntry(id)[name] = { value, timemodified: Date.now() };

        return value;
    }
}
