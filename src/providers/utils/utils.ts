import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreAnyError, CoreErrorRecord } from '@classes/error';
import { FormField, InAppBrowserOptions, InAppBrowserWindow } from '@device/in-app-browser';
import { DeviceClipboard } from '@device/clipboard';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreWSError } from '@providers/ws/error';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCountries, CoreCountry } from './countries';
import { CoreDomUtils } from './dom';
import * as objects from './objects';
import { CoreOpener } from './open';
import * as promises from './promises';
import { CoreQRScan } from './qr-scan';
import { CoreTextUtilsProvider } from './text';
import { readTypedNumber, roundToDecimals, writeNumber } from './text-functions';

export type { CorePromiseDefer } from '@classes/promise-defer';
export type { CoreCountry } from './countries';
export type { CoreFileSizeSum } from './dom-types';
export type { CoreTreeNode } from './objects';
export type { CoreOrderedPromiseData } from './promises';

/** An option of a menu. */
export interface CoreMenuItem<V extends string | number = number> {
    label: string;
    value: V | number;
}

/** Failures that say nothing about the request: the same one may succeed later. */
const PASSING_ERRORS = new Set([
    // The login deals with these.
    'invalidtoken',
    'userdeleted',
    'forcepasswordchangenotice',
    'usernotfullysetup',
    'sitepolicynotagreed',

    // The site is closed for a while, or its service is switched off.
    'upgraderunning',
    'sitemaintenance',
    'enablewsdescription',
    'webservicesnotenabled',
    'servicenotavailable',
    // Of the app itself: by what it knows, the site does not offer the function.
    'functionmissing',
    // The same: an upload broke off, and nobody can tell why.
    'uploadbroken',

    // It cannot reach, read or write its database.
    'dbconnectionfailed',
    'dmlreadexception',
    'dmlwriteexception',
    'dmltransactionexception',

    // It is busy, and gave up waiting for its turn.
    'locktimeout',
    'sessioncannotobtainlock',
    'sessionwaiterr',
]);

/** What everything else uses: promises, records and lists, errors of sites, numbers, countries, flags. */
@Service()
export class CoreUtilsProvider {
    readonly DONT_CLONE = objects.DONT_CLONE;

    /** The last number given out, by name. */
    readonly uniqueIds: Record<string, number> = {};

    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreUtilsProvider');
    private readonly translate = inject(TranslateService);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly countries = inject(CoreCountries);
    private readonly clipboard = inject(DeviceClipboard);
    private readonly injector = inject(Injector);

    // Promises.

    /** Waits for all of them, and only then fails if any failed: with the error that came last. */
    allPromises(list: readonly unknown[] | null | undefined): Promise<void> {
        return promises.allPromises(list);
    }

    /** Runs steps, each after the last blocking one before it. All run, whatever fails; then it fails like `allPromises`. */
    executeOrderedPromises(steps: readonly promises.CoreOrderedPromiseData[]): Promise<void> {
        return promises.executeOrderedPromises(steps, (error) =>
            this.logger.error(this.textUtils.getErrorMessageFromError(error)),
        );
    }

    /** Never fails: a failure gives no value. */
    ignoreErrors<T>(promise: Promise<T>): Promise<T | undefined>;
    ignoreErrors<T, F>(promise: Promise<T>, fallback: F): Promise<T | F>;
    async ignoreErrors<T, F>(promise: Promise<T>, fallback?: F): Promise<T | F | undefined> {
        try {
            return await promise;
        } catch {
            return fallback;
        }
    }

    promiseWorks(promise: Promise<unknown>): Promise<boolean> {
        return promises.promiseWorks(promise);
    }

    wait(milliseconds: number): Promise<void> {
        return new Promise((resolve) => setTimeout(resolve, milliseconds));
    }

    /** A function that calls the given one with its latest arguments, once it has not been called for that long. */
    debounce<P extends unknown[]>(fn: (...params: P) => unknown, delay: number): (...params: P) => void {
        let timer: ReturnType<typeof setTimeout> | undefined;

        return (...params) => {
            clearTimeout(timer);
            timer = setTimeout(() => fn(...params), delay);
        };
    }

    // Records and lists.

    /** A deep copy of lists and records. */
    clone<T>(source: T): T {
        return objects.clone(source, (value) => this.logger.error('Max depth reached when cloning object.', value));
    }

    /** The record as the list of names and values that web services take; nested names are written `outer[inner]`. */
    objectToArrayOfObjects<K extends string, V extends string, T = unknown>(
        obj: object | null | undefined,
        keyName: K,
        valueName: V,
        sortByKey = false,
        sortByValue = false,
    ): (Record<K, string> & Record<V, T>)[] {
        const entries = obj ? objects.flattenNames(obj) : [];
        if (sortByKey) {
            entries.sort(([nameA], [nameB]) => objects.compare(nameA, nameB));
        } else if (sortByValue) {
            entries.sort(([, valueA], [, valueB]) => objects.compare(valueA, valueB));
        }

        return entries.map(([name, value]) => ({ [keyName]: name, [valueName]: value }) as Record<K, string> & Record<V, T>);
    }

    objectToGetParams(object: object): string {
        return objects.objectToGetParams(object as objects.CoreRecord);
    }

    /** Maps one property of the records to another. */
    objectToKeyValueMap<T = unknown>(
        list: readonly object[] | null | undefined,
        keyName: string,
        valueName: string,
    ): Record<string, T> {
        return Object.fromEntries(
            ((list ?? []) as objects.CoreRecord[]).map((record) => [String(record[keyName]), record[valueName] as T]),
        );
    }

    /** Maps a property of the entries, or else each entry itself, to the entry. */
    arrayToObject<T>(
        list: readonly T[] | null | undefined,
        key?: keyof T & string,
        result: Record<string, T> = {},
    ): Record<string, T> {
        for (const entry of list ?? []) {
            result[String(key ? entry[key] : entry)] = entry;
        }

        return result;
    }

    prefixKeys<T>(data: Record<string, T>, prefix: string): Record<string, T> {
        return Object.fromEntries(Object.entries(data).map(([name, value]) => [prefix + name, value]));
    }

    sortProperties<T>(obj: T): T {
        return objects.sortProperties(obj);
    }

    /** JSON that is the same for records of the same content. */
    sortAndStringify(obj: object): string {
        return JSON.stringify(this.sortProperties(obj));
    }

    /** The entries, each once. With a key, the value of that property decides. The number 1 and the text "1" are the same. */
    uniqueArray<T>(array: readonly T[], key?: keyof T & string): T[] {
        const seen = new Set<unknown>();

        return array.filter((entry) => {
            const value: unknown = key ? entry[key] : entry;
            const identity = value && typeof value === 'object' ? value : String(value);
            const isNew = !seen.has(identity);
            seen.add(identity);

            return isNew;
        });
    }

    notNullOrUndefined<T>(value: T): value is NonNullable<T> {
        return value !== null && value !== undefined;
    }

    /** Turns a list in which parents come before their children into a tree. The nodes themselves are changed. */
    formatTree<T extends object>(
        list: readonly T[],
        parentFieldName = 'parent',
        idFieldName = 'id',
        rootParentId: string | number = 0,
        maxDepth = 5,
    ): objects.CoreTreeNode<T>[] {
        return objects.formatTree(list, { parent: parentFieldName, id: idFieldName, rootParentId, maxDepth }, (message) =>
            this.logger.error(message),
        );
    }

    // Errors.

    /**
     * Whether the site itself refused the request. If so, sending the same again is of no use; after any other failure (no
     * connection, an ended session, trouble of the site's own) it may succeed later.
     */
    isWebServiceError(error: unknown): boolean {
        if (!error || typeof error !== 'object') {
            return false;
        }

        const { errorcode, warningcode, message } = error as CoreErrorRecord;
        const isTokenExpired = errorcode === 'accessexception' && !!message?.includes('Invalid token - token expired');

        return (
            this.notNullOrUndefined(warningcode) ||
            (this.notNullOrUndefined(errorcode) && !PASSING_ERRORS.has(errorcode) && !isTokenExpired)
        );
    }

    /**
     * The same as `CoreWSError.refused`, by the name that scripts of sites know. A failure given in place of the message stays what
     * it was, so a lost connection never becomes a refusal.
     */
    createFakeWSError(message: string | CoreErrorRecord, needsTranslate = false): CoreWSError {
        if (typeof message !== 'string') {
            return new CoreWSError({ ...message, message: this.textUtils.getErrorMessageFromError(message) });
        }

        return CoreWSError.refused(message && needsTranslate ? this.translate.instant(message) : message);
    }

    /** What to show, as HTML, when some data failed to download. */
    addDataNotDownloadedError(error: CoreAnyError, defaultError = ''): string {
        const message = this.textUtils.getErrorMessageFromError(error) || defaultError;

        return this.isWebServiceError(error)
            ? message
            : `${message}<br><br>${this.translate.instant('core.errorsomedatanotdownloaded')}`;
    }

    // Numbers and flags.

    /** A number as people of the current language write it. */
    formatFloat(float: number | string | boolean | null | undefined): string {
        if (float === null || float === undefined || typeof float === 'boolean') {
            return '';
        }

        return writeNumber(float, this.translate.instant('core.decsep'));
    }

    /** The same for a share of a hundred, with two decimals at most. */
    formatPercentage(percentage: number): string {
        return this.translate.instant('core.percentagenumber', { $a: this.formatFloat(roundToDecimals(percentage, 2)) });
    }

    /**
     * Reads a number that somebody typed, with a point or a comma: false for a bad one, an empty text for an empty one.
     *
     * @param strict Whether the whole text must be a number, not only its beginning.
     */
    unformatFloat(localeFloat: number | string | null | undefined, strict = false): number | false | '' {
        if (localeFloat === undefined) {
            // What the field of a badly typed number reports.
            return false;
        }

        const text = String(localeFloat ?? '').trim();
        if (!text) {
            return '';
        }

        const number =
            typeof localeFloat === 'number' ? text : readTypedNumber(text, this.translate.instant('core.decsep') as string);
        const value = parseFloat(number);

        return Number.isNaN(value) || (strict && !Number.isFinite(Number(number))) ? false : value;
    }

    /** Whether a flag is set. Flags come as booleans, numbers and texts. */
    isTrueOrOne(value: unknown): boolean {
        return value === true || value === 1 || value === 'true' || value === '1';
    }

    /** Whether a flag is explicitly cleared: a missing one is not. */
    isFalseOrZero(value: unknown): boolean {
        return value === false || value === 0 || value === 'false' || value === '0';
    }

    /** A number not given before for that name, for ids of elements. */
    getUniqueId(name: string): number {
        this.uniqueIds[name] = (this.uniqueIds[name] ?? 0) + 1;

        return this.uniqueIds[name];
    }

    /** The options of a list such as a grading scale, numbered from 1, behind a default one if it has a label. */
    makeMenuFromList<V extends string | number = number>(
        list: string,
        defaultLabel?: string,
        separator = ',',
        defaultValue?: V,
    ): CoreMenuItem<V>[] {
        const items = list
            .split(separator)
            .map((label, index) => ({ label: this.textUtils.readName(label).trim(), value: index + 1 }));

        return defaultLabel ? [{ label: defaultLabel, value: defaultValue ?? 0 }, ...items] : items;
    }

    getCountryListSorted(): Promise<CoreCountry[]> {
        return this.countries.getSortedList();
    }

    getCountryName(code: string): string {
        return this.countries.getName(code);
    }

    /** False, or the message about the first name that occurs twice. */
    hasRepeatedFilenames(files: readonly { filename?: string; name?: string }[] | null | undefined): false | string {
        const names = (files ?? []).map((file) => file.filename || file.name);
        const repeated = names.find((name, index) => names.indexOf(name) !== index);

        return repeated === undefined ? false : this.translate.instant('core.filenameexist', { $a: repeated });
    }

    /** Copies the text, and says so. */
    async copyToClipboard(text: string): Promise<void> {
        try {
            await this.clipboard.copy(text);
            CoreDomUtils.instance.showToast('core.copiedtoclipboard', true);
        } catch (error) {
            CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorcopying', true);
        }
    }

    // Outside the app's own page.

    /** Opens a file of the device with whatever can show it. Fails with a translated text. */
    openFile(path: string, isWaiting?: () => boolean): Promise<void> {
        return this.injector.get(CoreOpener).openFile(path, isWaiting);
    }

    /** Opens an address in a window over the app; what happens there is told to the app's events. */
    openInApp(url: string, options?: InAppBrowserOptions): InAppBrowserWindow | undefined {
        return this.injector.get(CoreOpener).openInApp(url, options);
    }

    /** Closes the window that `openInApp` opened last, or all of them. */
    closeInAppBrowser(closeAll?: boolean): void {
        this.injector.get(CoreOpener).closeInAppBrowser(closeAll);
    }

    openInBrowser(url: string): void {
        this.injector.get(CoreOpener).openInBrowser(url);
    }

    /** Posts a form to an address, whose answer shows in the system's browser. Gives whether it opened. */
    postInBrowser(url: string, fields: readonly FormField[]): Promise<boolean> {
        return this.injector.get(CoreOpener).postInBrowser(url, fields);
    }

    /** Shows a file of a site without downloading it first. Fails with a translated text. */
    openOnlineFile(url: string): Promise<void> {
        return this.injector.get(CoreOpener).openOnlineFile(url);
    }

    /** Fails when the type cannot be told. */
    getMimeTypeFromUrl(url: string): Promise<string> {
        return this.injector.get(CoreOpener).getMimeTypeFromUrl(url);
    }

    /** Whether fetching the address ends at another one. Never fails. */
    checkRedirect(url: string): Promise<boolean> {
        return this.injector.get(CoreOpener).checkRedirect(url);
    }

    /** Whether this device scans codes. */
    canScanQR(): boolean {
        return this.injector.get(CoreQRScan).canScanQR();
    }

    /** Shows the scanning screen. Resolves with nothing when the user closed it. */
    scanQR(title?: string): Promise<string | undefined> {
        return this.injector.get(CoreQRScan).scanQR(title);
    }

    startScanQR(): Promise<string> {
        return this.injector.get(CoreQRScan).startScanQR();
    }

    stopScanQR(data?: unknown, isError?: boolean): void {
        this.injector.get(CoreQRScan).stopScanQR(data, isError);
    }
}

export class CoreUtils extends makeSingleton(CoreUtilsProvider) {}
