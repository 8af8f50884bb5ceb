import { inject, Service } from '@angular/core';

import type { CorePromiseDefer } from '@classes/promise-defer';

import { CoreCountries } from './countries';
import type { CoreFileSizeSum } from './dom-types';
import * as objects from './objects';
import * as promises from './promises';
import { CoreUtilsProvider } from './utils';

/** What scripts of sites find in `CoreUtilsProvider` besides its own operations. */
@Service()
export class CoreUtilsProviderForScripts {
    private readonly service = inject(CoreUtilsProvider);
    private readonly countries = inject(CoreCountries);

    promiseDefer<T = void>(): CorePromiseDefer<T> {
        return Promise.withResolvers<T>();
    }

    /** Fails with an error whose `timeout` is true when the promise takes longer than that many milliseconds. */
    timeoutPromise<T>(promise: Promise<T>, time: number): Promise<T> {
        return promises.timeoutPromise(promise, time);
    }

    async promiseFails(promise: Promise<unknown>): Promise<boolean> {
        return !(await this.service.promiseWorks(promise));
    }

    /** The sites on which a test succeeds; without `checkAll`, the first one speaks for all. Never fails. */
    filterEnabledSites<P extends unknown[]>(
        siteIds: string[],
        isEnabledFn: (siteId: string, ...params: P) => boolean | Promise<boolean>,
        checkAll: boolean,
        ...params: P
    ): Promise<string[]> {
        return promises.filterEnabledSites(siteIds, isEnabledFn, checkAll, params);
    }

    /**
     * Whether the second value has all that the first one has. Numbers equal their texts, and null equals nothing at all.
     *
     * @param maxLevels How deep to look: at 0, two records are always equal.
     */
    basicLeftCompare(itemA: unknown, itemB: unknown, maxLevels = 0): boolean {
        return objects.basicLeftCompare(itemA, itemB, maxLevels);
    }

    objectToArray<T>(obj: Record<string | number, T> | null | undefined): T[] {
        return Object.values(obj ?? {});
    }

    /** The record with its properties in the order of their values. */
    sortValues<T>(obj: T): T {
        if (!obj || typeof obj !== 'object' || Array.isArray(obj)) {
            return obj;
        }

        return this.service.objectToKeyValueMap(
            this.service.objectToArrayOfObjects(obj, 'name', 'value', false, true),
            'name',
            'value',
        ) as T;
    }

    mergeArraysWithoutDuplicates<T>(array1: readonly T[], array2: readonly T[], key?: keyof T & string): T[] {
        return this.service.uniqueArray([...array1, ...array2], key);
    }

    /** Whether both hold the same value under the key; a missing one counts as an empty text. */
    sameAtKeyMissingIsBlank(obj1: object, obj2: object, key: string): boolean {
        const textOf = (obj: object) => String((obj as objects.CoreRecord)[key] ?? '');

        return textOf(obj1) === textOf(obj2);
    }

    // Countries.

    async getCountryList(): Promise<Record<string, string>> {
        return this.service.objectToKeyValueMap(await this.countries.getSortedList(), 'code', 'name');
    }

    getCountryKeysList(): Promise<string[]> {
        return this.countries.getKeys();
    }

    getCountryKeysListForLanguage(lang: string): Promise<string[]> {
        return this.countries.getKeysOf(lang);
    }

    // Texts and files.

    indexOfRegexp(array: readonly string[] | null | undefined, regex: RegExp): number {
        return array?.findIndex((text) => text.search(regex) !== -1) ?? -1;
    }

    filterByRegexp(array: readonly string[] | null | undefined, regex: RegExp): string[] {
        return array?.filter((text) => text.search(regex) !== -1) ?? [];
    }

    sumFileSizes(files: readonly { filesize?: number | null }[]): CoreFileSizeSum {
        return {
            size: files.reduce((size, file) => size + (file.filesize ?? 0), 0),
            total: files.every((file) => this.service.notNullOrUndefined(file.filesize)),
        };
    }
}
