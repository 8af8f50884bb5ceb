import { linkedSignal, type Signal } from '@angular/core';

/** Sites give players another name in each answer, which nobody sees. */
const NAMES = / id="[^"]*"/g;

/**
 * A list that is read again and again. Entries that are told the same again stay the same objects, so that nothing is drawn anew: people may
 * hear, watch or select it.
 *
 * @param getTold What makes an entry what it is, as far as it can be seen: by default all of it, as the list had it at first.
 */
export function keepSameEntries<T>(
    source: () => readonly T[],
    getTold: (entry: T) => unknown = (entry) =>
        JSON.stringify(entry, (_, value: unknown) => (typeof value === 'string' ? value.replace(NAMES, '') : value)),
): Signal<readonly T[]> {
    const told = new WeakMap<object & T, unknown>();

    return linkedSignal<readonly T[], readonly T[]>({
        source,
        computation: (entries, previous) => {
            const known = Map.groupBy(previous?.value ?? [], (entry) => told.get(entry as object & T));

            return entries.map((entry) => {
                const now = getTold(entry);
                const same = known.get(now)?.shift() ?? entry;
                told.set(same as object & T, now);

                return same;
            });
        },
    }).asReadonly();
}
