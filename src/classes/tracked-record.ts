import { signal } from '@angular/core';

/**
 * Lets templates follow properties of a record, whoever changes them and when: each is kept in a signal from then on. The record
 * stays the same object.
 */
export function trackProperties<T extends object>(record: T, names: readonly (keyof T)[]): T {
    for (const name of names) {
        if (Object.getOwnPropertyDescriptor(record, name)?.get) {
            continue;
        }
        const value = signal(record[name]);
        Object.defineProperty(record, name, {
            get: () => value(),
            set: (newValue: T[typeof name]) => value.set(newValue),
            enumerable: true,
            configurable: true,
        });
    }

    return record;
}
