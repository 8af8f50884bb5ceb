import { TestBed } from '@angular/core/testing';

import { CoreError } from '@classes/error';
import { CoreLangProvider } from '@providers/lang';
import { CoreLoggerProvider } from '@providers/logger';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreUtilsProvider } from './utils';
import { CoreUtilsProviderForScripts } from './utils-for-scripts';

describe('CoreUtilsProvider', () => {
    let utils: CoreUtilsProvider;
    const tables: Record<string, Record<string, string>> = {};
    const logError = vi.fn();
    const lang = { default: 'es', getCurrentLanguage: async () => 'en' };

    beforeEach(() => {
        logError.mockReset();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreLoggerProvider, useValue: { getInstance: () => ({ error: logError }) } },
                {
                    provide: CoreLangProvider,
                    useValue: {
                        ...lang,
                        getDefaultLanguage: () => lang.default,
                        getFallbackLanguage: () => 'en',
                        getTranslationTable: async (code: string) => tables[code],
                    },
                },
            ],
        });
        useTexts({
            'core.decsep': ',',
            'assets.countries.ES': 'Spain',
            'assets.countries.AX': 'Åland',
            'assets.countries.ZW': 'Zimbabwe',
        });
        utils = TestBed.inject(CoreUtilsProvider);
    });

    describe('promises', () => {
        const after = async (time: number, error?: string) => {
            await utils.wait(time);
            if (error) {
                throw error;
            }
        };

        beforeEach(() => vi.useFakeTimers());
        afterEach(() => vi.useRealTimers());

        it('waits for all, and fails with the last failure', async () => {
            const ended = vi.fn();
            utils.allPromises([after(30, 'a'), after(10, 'b'), after(20, 'c')]).catch(ended);

            await vi.advanceTimersByTimeAsync(29);
            expect(ended).not.toHaveBeenCalled();
            await vi.advanceTimersByTimeAsync(1);
            expect(ended).toHaveBeenCalledWith('a');
            await expect(utils.allPromises([])).resolves.toBeUndefined();
            await expect(utils.allPromises(undefined)).resolves.toBeUndefined();
        });

        it('runs steps behind the blocking ones before them', async () => {
            const events: string[] = [];
            const step = (name: string, blocking: boolean, error?: string) => ({
                func: async (time: number) => {
                    events.push(`${name} starts`);
                    await after(time, error);
                    events.push(`${name} ends`);
                },
                params: [10],
                blocking,
            });
            const thrown = {
                func: () => {
                    throw new Error('thrown');
                },
            };

            const run = utils.executeOrderedPromises([step('a', false), step('b', true, 'b failed'), thrown, step('c', true)]);
            const failure = expect(run).rejects.toBe('b failed');
            expect(events).toEqual([]);
            await vi.advanceTimersByTimeAsync(20);
            await failure;
            expect(events).toEqual(['a starts', 'b starts', 'a ends', 'c starts', 'c ends']);
            expect(logError).toHaveBeenCalledWith('thrown');
            await expect(utils.executeOrderedPromises([thrown])).resolves.toBeUndefined();
        });

        it('limits the time', async () => {
            const late = expect(TestBed.inject(CoreUtilsProviderForScripts).timeoutPromise(after(20), 10)).rejects.toMatchObject({
                timeout: true,
            });
            const start = vi.spyOn(globalThis, 'setTimeout');
            const end = vi.spyOn(globalThis, 'clearTimeout');
            const early = expect(TestBed.inject(CoreUtilsProviderForScripts).timeoutPromise(after(5, 'failed'), 10)).rejects.toBe(
                'failed',
            );
            const limit = start.mock.results[start.mock.calls.findIndex(([, delay]) => delay === 10)].value;
            await vi.advanceTimersByTimeAsync(20);
            await Promise.all([late, early]);
            expect(end).toHaveBeenCalledWith(limit);
            vi.restoreAllMocks();
        });

        it('calls a debounced function once, with the latest arguments', () => {
            const fn = vi.fn();
            const debounced = utils.debounce(fn, 1000);
            for (const text of ['a', 'b', 'c']) {
                debounced(text);
                vi.advanceTimersByTime(999);
            }
            expect(fn).not.toHaveBeenCalled();
            vi.advanceTimersByTime(1);
            expect(fn.mock.calls).toEqual([['c']]);
        });

        it('finds the sites that have something', async () => {
            const test = vi.fn(async (id: string, wanted: string) => {
                if (id === 'broken') {
                    throw new Error();
                }

                return id === wanted;
            });

            expect(
                await TestBed.inject(CoreUtilsProviderForScripts).filterEnabledSites(['a', 'broken', 'b'], test, true, 'b'),
            ).toEqual(['b']);
            expect(await TestBed.inject(CoreUtilsProviderForScripts).filterEnabledSites(['a', 'b'], test, false, 'a')).toEqual([
                'a',
                'b',
            ]);
            expect(await TestBed.inject(CoreUtilsProviderForScripts).filterEnabledSites(['a', 'b'], test, false, 'b')).toEqual(
                [],
            );
            expect(await TestBed.inject(CoreUtilsProviderForScripts).filterEnabledSites([], test, true, 'b')).toEqual([]);
            expect(test).toHaveBeenCalledTimes(5);
        });
    });

    describe('records and lists', () => {
        it('clones, but shares files and what lies too deep', () => {
            const nest = (levels: number): object => (levels ? { inner: nest(levels - 1) } : {});
            const source = {
                list: [{ a: 1 }],
                entry: { isFile: true, isDirectory: false, name: 'a' },
                file: new File(['x'], 'a.txt'),
                deep: nest(25),
                none: undefined,
            };

            const copy = utils.clone(source);

            expect(copy).toEqual(source);
            expect(copy.list[0]).not.toBe(source.list[0]);
            expect(copy.entry).toBe(source.entry);
            expect(copy.file).toBe(source.file);
            expect(logError).toHaveBeenCalledTimes(1);
        });

        it.each([
            [{ a: '1', b: null }, { a: 1, c: 5 }, 1, true],
            [{ a: { x: 1 } }, { a: { x: 2 } }, 1, true],
            [{ a: { x: 1 } }, { a: { x: 2 } }, 2, false],
            [{ a: 'x' }, { a: 'y' }, 0, true],
            ['2.50', 2.5, 0, true],
            ['', null, 0, false],
            [false, 0, 0, false],
        ])('compares %j with %j', (a, b, levels, equal) => {
            expect(TestBed.inject(CoreUtilsProviderForScripts).basicLeftCompare(a, b, levels)).toBe(equal);
        });

        it('builds the parameters of requests', () => {
            expect(utils.objectToArrayOfObjects({ b: { c: [5, null] }, a: 1, d: null }, 'name', 'value', true)).toEqual([
                { name: 'a', value: 1 },
                { name: 'b[c][0]', value: 5 },
            ]);
            expect(utils.objectToArrayOfObjects(null, 'name', 'value')).toEqual([]);
            expect(utils.objectToGetParams({ a: true, b: { c: 2 }, d: null, e: 'x y', f: [1, 2] })).toBe(
                'a=1&b[c]=2&e=x%20y&f=1%2C2',
            );
        });

        it('turns records and lists into each other', () => {
            expect(TestBed.inject(CoreUtilsProviderForScripts).objectToArray({ 10: 'c', 2: 'a', 7: 'b' })).toEqual([
                'a',
                'b',
                'c',
            ]);
            expect(utils.objectToKeyValueMap([{ id: 1, html: 'x' }], 'id', 'html')).toEqual({ 1: 'x' });
            const result = { 9: { id: 9 } };
            expect(utils.arrayToObject([{ id: 1 }], 'id', result)).toBe(result);
            expect(result).toEqual({ 1: { id: 1 }, 9: { id: 9 } });
            expect(utils.arrayToObject(['a'])).toEqual({ a: 'a' });
            expect(utils.prefixKeys({ a: 1 }, 'x-')).toEqual({ 'x-a': 1 });
            expect(utils.sortAndStringify({ b: [{ z: 1, y: 2 }], a: { d: 1, c: 2 } })).toBe(
                '{"a":{"c":2,"d":1},"b":[{"z":1,"y":2}]}',
            );
            expect(Object.keys(TestBed.inject(CoreUtilsProviderForScripts).sortValues({ a: 'z', b: 'y' }))).toEqual(['b', 'a']);
        });

        it('drops duplicates', () => {
            expect(utils.uniqueArray<unknown>([1, '1', 2])).toEqual([1, 2]);
            expect(utils.uniqueArray([{ a: 1 }, { a: 1 }, { a: 2 }], 'a')).toEqual([{ a: 1 }, { a: 2 }]);
            expect(TestBed.inject(CoreUtilsProviderForScripts).mergeArraysWithoutDuplicates([3, 1], [1, 2])).toEqual([3, 1, 2]);
        });

        it('builds trees, no deeper than allowed', () => {
            const nodes = [1, 2, 3, 4, 5, 6, 7].map((id) => ({ id, parent: String(id - 1) }));

            const [root] = utils.formatTree(nodes);

            const fourth = root.children[0].children[0].children[0];
            expect(fourth.children.map((node) => [node.id, String(node.parent)])).toEqual([
                [5, '4'],
                [6, '4'],
                [7, '4'],
            ]);
            expect(
                utils.formatTree([
                    { id: 2, parent: 1 },
                    { id: 3, parent: 2 },
                    { id: 1, parent: 0 },
                ]),
            ).toEqual([{ id: 1, parent: 0, children: [] }]);
            expect(logError).toHaveBeenCalledWith('Node parent:1 not found on formatTree');
        });
    });

    describe('errors', () => {
        class CoreTestError extends CoreError {}

        it.each([
            [{ errorcode: 'invalidtoken' }, false],
            [{ errorcode: 'sitemaintenance' }, false],
            [{ errorcode: 'upgraderunning' }, false],
            [{ errorcode: 'enablewsdescription' }, false],
            [{ errorcode: 'servicenotavailable' }, false],
            [{ errorcode: 'dbconnectionfailed' }, false],
            [{ errorcode: 'dmlreadexception' }, false],
            [{ errorcode: 'dmlwriteexception' }, false],
            [{ errorcode: 'locktimeout' }, false],
            [{ errorcode: 'unknowntothisapp' }, true],
            [{ errorcode: 'invalidrecord' }, true],
            [{ errorcode: 'accessexception' }, true],
            [{ errorcode: 'accessexception', message: 'x Invalid token - token expired' }, false],
            [{ warningcode: '1' }, true],
            [{ message: 'No network' }, false],
            [new CoreTestError('x'), false],
            ['text', false],
            [undefined, false],
        ])('tells whether the site refused: %j', (error, refused) => {
            expect(utils.isWebServiceError(error)).toBe(refused);
        });

        it('makes refusals, but none of a lost connection', () => {
            expect(utils.isWebServiceError(utils.createFakeWSError(''))).toBe(true);
            expect(utils.createFakeWSError('core.ok', true).message).toBe('OK');
            const wrapped = utils.createFakeWSError(new CoreTestError('No network'));
            expect([wrapped.message, utils.isWebServiceError(wrapped)]).toEqual(['No network', false]);
            expect(utils.isWebServiceError(utils.createFakeWSError({ message: 'x', errorcode: 'invalidrecord' }))).toBe(true);
        });

        it('names errors after their classes, and explains missing data', () => {
            const error = new CoreTestError('x');

            expect([error.name, error instanceof CoreError]).toEqual(['CoreTestError', true]);
            expect(utils.addDataNotDownloadedError(undefined, 'Default.')).toMatch(/^Default\.<br><br>\w/);
            expect(utils.addDataNotDownloadedError({ errorcode: 'x', message: 'Refused.' })).toBe('Refused.');
        });
    });

    describe('small values', () => {
        it.each([
            ['1 234,5', false, 1234.5],
            ['1 000 000', true, 1000000],
            ['12abc', true, false],
            ['12abc', false, 12],
            ['abc', false, false],
            ['  ', true, ''],
            [null, true, ''],
            [undefined, false, false],
            [0, true, 0],
            [1.234, true, 1.234],
            ['82.5', true, 82.5],
            ['82,5', true, 82.5],
            ['−٨٢٫٥', true, -82.5],
            ['0.125', true, 0.125],
            ['1,250', true, 1.25],
            ['1.250', true, false],
            ['1.234,5', true, 1234.5],
            ['1,234,567.5', true, 1234567.5],
            ['1.2.3', true, false],
        ])('reads the number %j (strict: %s)', (text, strict, value) => {
            expect(utils.unformatFloat(text, strict)).toBe(value);
        });

        it('writes numbers', () => {
            expect([2.5, '0.25', null, false, 0].map((value) => utils.formatFloat(value))).toEqual(['2,5', '0,25', '', '', '0']);
        });

        it('tells set from cleared flags', () => {
            const values = [true, 1, '1', 'true', false, 0, '0', 'false', null, undefined];

            expect(values.filter((value) => utils.isTrueOrOne(value))).toEqual([true, 1, '1', 'true']);
            expect(values.filter((value) => utils.isFalseOrZero(value))).toEqual([false, 0, '0', 'false']);
        });

        it('looks at the names and sizes of files', () => {
            const files = [{ filename: 'a.txt' }, { filename: '', name: 'b.txt' }, { name: 'a.txt' }];

            expect(utils.hasRepeatedFilenames(files)).toContain('a.txt');
            expect(utils.hasRepeatedFilenames(files.slice(1))).toBe(false);
            expect(TestBed.inject(CoreUtilsProviderForScripts).sumFileSizes([{ filesize: 10 }, {}])).toEqual({
                size: 10,
                total: false,
            });
            expect(TestBed.inject(CoreUtilsProviderForScripts).sumFileSizes([{ filesize: 0 }])).toEqual({ size: 0, total: true });
            expect(TestBed.inject(CoreUtilsProviderForScripts).indexOfRegexp(['image/png', 'video/mp4'], /^video/g)).toBe(1);
        });

        it('makes menus and ids', () => {
            expect(utils.makeMenuFromList('Poor, Good &amp; neat', 'None')).toEqual([
                { label: 'None', value: 0 },
                { label: 'Poor', value: 1 },
                { label: 'Good & neat', value: 2 },
            ]);
            expect([utils.getUniqueId('a'), utils.getUniqueId('b'), utils.getUniqueId('a')]).toEqual([1, 1, 2]);
        });

        it('lists countries by name, from a language that has them', async () => {
            tables['es'] = {};
            tables['en'] = { 'assets.countries.ZW': '', 'assets.countries.ES': '', 'assets.countries.AX': '', 'core.ok': '' };

            expect((await utils.getCountryListSorted()).map(({ name }) => name)).toEqual(['Åland', 'Spain', 'Zimbabwe']);
            expect(await TestBed.inject(CoreUtilsProviderForScripts).getCountryList()).toEqual({
                AX: 'Åland',
                ES: 'Spain',
                ZW: 'Zimbabwe',
            });
            expect([utils.getCountryName('ES'), utils.getCountryName('XX')]).toEqual(['Spain', 'XX']);

            tables['en'] = {};
            await expect(TestBed.inject(CoreUtilsProviderForScripts).getCountryList()).rejects.toThrow('Countries not found.');
        });
    });
});
