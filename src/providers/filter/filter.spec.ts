import { TestBed } from '@angular/core/testing';

import { CoreSite, CoreSiteInfo } from '../site';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreAppProvider } from '../app';
import { CoreEventsProvider } from '../events';
import { CoreSitesProvider } from '../sites';
import { CoreSitesFactoryProvider } from '../sites-factory';
import { siteSchema } from '../sites/tables';
import { CoreWSProvider } from '../ws';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreFilterDefaultHandler } from './default-filter';
import { CoreFilterDelegate } from './delegate';
import { CoreFilterContext, CoreFilterProvider, CoreFilterRecord, CoreFilterTextOptions } from './filter';
import { CoreFilterHelperProvider } from './filter-helper';

const HOME = 1;

const record = (
    filter: string,
    contextlevel: string,
    instanceid: number,
    localstate = 0,
    inheritedstate = 1,
): CoreFilterRecord => ({
    contextid: 10,
    contextlevel,
    filter,
    inheritedstate,
    instanceid,
    localstate,
});

describe('Filters of a site', () => {
    let filters: CoreFilterProvider;
    let delegate: CoreFilterDelegate;
    const site = {
        getExpirationDelay: () => 1000,
        getId: () => 'site1',
        getSiteHomeId: () => HOME,
        findStored: vi.fn(),
        isFeatureDisabled: vi.fn(() => false),
        isSilent: () => false,
        read: vi.fn(),
        wsAvailable: vi.fn(() => true),
    };

    const course = {
        canGetCourseBlocks: vi.fn(() => true),
        getCourseBlocks: async () => [{ instanceid: 7 }, { instanceid: 8 }],
        getSections: async () => [
            { modules: [{ id: 5, uservisible: true }] },
            {
                modules: [
                    { id: 6, uservisible: true },
                    { id: 9, uservisible: false },
                    { id: 10, uservisible: false },
                ],
            },
        ],
        // Somebody has come to it from a notification.
        wasModuleOpen: (id: number) => id === 10,
    };

    const addHandler = (filterName: string, filter: (text: string) => string, applies = true) => {
        class Handler extends CoreFilterDefaultHandler {
            override name = filterName;
            override filterName = filterName;
            override filter = filter;
            override shouldBeApplied = () => applies;
        }
        delegate.registerHandler(new Handler());
    };

    beforeEach(async () => {
        vi.clearAllMocks();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreCourseProvider, useValue: course },
                { provide: CoreCoursesProvider, useValue: { getCourseIdsIfEnrolled: async () => [3, 2, HOME] } },
            ],
        });
        useTexts();
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site as unknown as CoreSite);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site as unknown as CoreSite);
        filters = TestBed.inject(CoreFilterProvider);
        delegate = TestBed.inject(CoreFilterDelegate);
        addHandler('a', (text) => `${text}a`);
        addHandler('b', (text) => `${text}b`);
        addHandler('broken', () => {
            throw new Error();
        });
        addHandler('idle', () => 'never', false);
        await delegate.updateHandlers();
    });

    it('runs those that are on, in the order of the site', async () => {
        const list = [
            record('b', 'course', 2),
            record('broken', 'course', 2),
            record('idle', 'course', 2),
            record('unknown', 'course', 2),
            record('a', 'course', 2, -1),
            record('a', 'course', 2, 0, -1),
            record('a', 'course', 2, 1, -1),
        ];

        await expect(delegate.filterText('<NoLink>x</nolink> ', list)).resolves.toBe('x ba');
        await expect(delegate.filterText('', list, {}, ['b'])).resolves.toBe('a');
    });

    it.each<[string, CoreFilterTextOptions, string, string]>([
        ['no context', {}, '<b>x</b>', '<b>x</b>'],
        ['a context', { contextLevel: 'course' }, 'x', 'xa'],
        ['plain text', { clean: true }, '<b>x</b>\n&lt;i&gt;', 'x<br><i>'],
        ['one line', { clean: true, singleLine: true }, 'x\r\ny', 'x y'],
        ['a short plain text', { clean: true, shortenLength: 8 }, '<b>some long words</b>', 'some…'],
        [
            'a short text with tags',
            { shortenLength: 8 },
            '<p title="some words"><b>some long</b> words</p><p>x</p>',
            '<p title="some words"><b>some…</b></p>',
        ],
        ['a mark', { highlight: 'b' }, '<b>ab</b>', '<b>a<mark class="matchtext">b</mark></b>'],
        ['a mark in plain text', { clean: true, highlight: 'x' }, '&lt;x&gt;', '&lt;<mark class="matchtext">x</mark>&gt;'],
    ])('formats a text with %s', async (_name, options, text, formatted) => {
        const given = { ...options };

        await expect(filters.formatText(text, options, [record('a', 'course', 2)])).resolves.toBe(formatted);
        expect(options).toEqual(given);
    });

    it.each<[string, CoreFilterContext[], CoreFilterContext[], Record<string, Record<number, Partial<CoreFilterRecord>[]>>]>([
        [
            'one context, with all that the site answers',
            [{ contextlevel: 'module', instanceid: 5 }],
            [{ contextlevel: 'module', instanceid: 5 }],
            { module: { 5: [record('a', 'course', HOME, -1)] } },
        ],
        [
            'the system, in the person of the home course',
            [{ contextlevel: 'system', instanceid: 0 }],
            [{ contextlevel: 'course', instanceid: HOME }],
            { system: { 0: [{ ...record('a', 'system', 0, 1), contextid: -1 }] } },
        ],
        [
            'both at once',
            [
                { contextlevel: 'system', instanceid: 0 },
                { contextlevel: 'course', instanceid: HOME },
            ],
            [{ contextlevel: 'course', instanceid: HOME }],
            {
                system: { 0: [{ ...record('a', 'system', 0, 1), contextid: -1 }] },
                course: { [HOME]: [record('a', 'course', HOME, -1)] },
            },
        ],
    ])('are known for %s', async (_name, contexts, sent, expected) => {
        site.read.mockResolvedValue({ filters: [record('a', 'course', HOME, -1)] });

        await expect(filters.getAvailableInContexts(contexts)).resolves.toEqual(expected);
        expect(site.read.mock.calls[0][1]).toEqual({ contexts: sent });
    });

    it('are remembered while they are fresh, and offline for good', async () => {
        vi.useFakeTimers({ toFake: ['Date'] });
        site.read.mockResolvedValue({ filters: [] });
        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(true);
        const ask = async () => {
            await filters.getAvailableInContext('course', 2);

            return site.read.mock.calls.length;
        };

        expect([await ask(), await ask()]).toEqual([1, 1]);
        vi.setSystemTime(Date.now() + 1001);
        isOnline.mockReturnValue(false);
        expect(await ask()).toBe(1);
        isOnline.mockReturnValue(true);
        expect(await ask()).toBe(2);
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.WS_CACHE_INVALIDATED, {}, 'site1');
        expect(await ask()).toBe(3);
        vi.useRealTimers();
    });

    it('keep no text waiting for a site that has told them, and are what it says by now the next time', async () => {
        vi.useFakeTimers({ toFake: ['Date'] });
        const info = { functions: [{ name: 'core_filters_get_available_in_context' }] } as CoreSiteInfo;
        const account = TestBed.inject(CoreSitesFactoryProvider).makeSite('id', 'https://school.example', 'token', info);
        await account.getDb().createTablesFromSchema(siteSchema.tables!);
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getSite').mockResolvedValue(account);
        let answer: Promise<unknown>;
        const say = (filter: string) => ({ filters: [record(filter, 'course', HOME), record(filter, 'course', 2)] });
        const call = vi.spyOn(TestBed.inject(CoreWSProvider), 'call').mockImplementation(() => answer as never);
        const helper = TestBed.inject(CoreFilterHelperProvider);
        const ask = async () => (await helper.getFilters('course', 2)).map(({ filter }) => filter);

        answer = Promise.resolve(say('a'));
        await expect(ask()).resolves.toEqual(['a']);
        const { length } = call.mock.calls;

        vi.setSystemTime(Date.now() + account.getExpirationDelay(CoreSite.FREQUENCY_RARELY) + 1);
        const late = Promise.withResolvers<unknown>();
        answer = late.promise;
        await expect(ask()).resolves.toEqual(['a']);
        // Nobody has waited in vain.
        expect(account.isSilent()).toBe(false);
        late.resolve(say('b'));
        await vi.waitFor(async () => expect(await ask()).toEqual(['b']));
        expect(call).toHaveBeenCalledTimes(2 * length);

        // Whoever synchronises by hand wants what is new.
        answer = Promise.resolve(say('a'));
        await account.invalidateWsCache();
        await expect(ask()).resolves.toEqual(['a']);
        vi.useRealTimers();
    });

    it('are known offline of an activity whose course has got another one since', async () => {
        const toContexts = (...ids: number[]) => ids.map((instanceid) => ({ contextlevel: 'module', instanceid }));
        const stored: [contexts: CoreFilterContext[], filters: CoreFilterRecord[]][] = [
            [toContexts(5, 6), [record('b', 'module', 5)]],
            [toContexts(7, 6, 5), [record('a', 'module', 5), record('a', 'module', 6), record('a', 'module', 7)]],
            [toContexts(15), [record('b', 'module', 15)]],
        ];
        site.findStored.mockImplementation(
            async (start: string, _text: string, pick: (answer: object, key: string) => unknown) => {
                const entries = stored.map(
                    ([contexts, found]) => [filters.getAvailableInContextsCacheKey(contexts), found] as const,
                );

                return entries.filter(([key]) => key.startsWith(start)).find(([key, found]) => pick({ filters: found }, key));
            },
        );
        site.read.mockImplementation(async (_name, _data, { standIn }: { standIn: () => Promise<unknown> }) => {
            return (await standIn()) ?? Promise.reject(new Error());
        });

        await expect(filters.getAvailableInContexts(toContexts(5, 6, 7, 8))).resolves.toEqual({
            module: { 5: [record('b', 'module', 5)], 6: [], 7: [record('a', 'module', 7)], 8: [] },
        });
        await expect(filters.getAvailableInContexts(toContexts(9))).rejects.toThrow();
    });

    it.each([
        ['all handlers for a site that cannot tell', false, [], true, 4],
        ['none for a site without any that the app treats', true, [record('idle', 'course', HOME)], false, 0],
        ['those of the context', true, [record('a', 'course', HOME)], true, 1],
    ])('are chosen: %s', async (_name, canTell, answer, filter, count) => {
        site.wsAvailable.mockReturnValue(canTell);
        site.read.mockResolvedValue({ filters: answer });
        const options: CoreFilterTextOptions = {};

        await expect(TestBed.inject(CoreFilterHelperProvider).getFilters('module', 5, options)).resolves.toHaveLength(count);
        expect(options).toEqual({ contextLevel: 'module', instanceId: 5, filter });
    });

    it.each([
        ['module', 5, 6, [5, 6]],
        ['course', 2, 3, [3, 2, HOME]],
        ['block', 7, 8, [7, 8]],
    ])('are asked for once for all of a %s and its siblings', async (level, first, second, family) => {
        site.wsAvailable.mockReturnValue(true);
        site.read.mockImplementation(async (_name: string, { contexts }: { contexts: CoreFilterContext[] }) => ({
            filters: contexts.map(({ contextlevel, instanceid }) => record('a', contextlevel, instanceid)),
        }));
        const helper = TestBed.inject(CoreFilterHelperProvider);
        const ask = (instance: number) => helper.getFilters(level, instance, { courseId: 2 });
        const asked = () => site.read.mock.calls.map(([, { contexts }]) => contexts as CoreFilterContext[]);
        const siblings = family.map((instanceid) => ({ contextlevel: level, instanceid }));

        await expect(ask(first)).resolves.toEqual([record('a', level, first)]);
        await expect(ask(second)).resolves.toEqual([record('a', level, second)]);
        // The first question is whether the site has any filter to treat.
        expect(asked()).toEqual([[{ contextlevel: 'course', instanceid: HOME }], siblings]);

        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.WS_CACHE_INVALIDATED, {}, 'site1');
        await ask(second);
        expect(asked().slice(2)).toContainEqual(siblings);
    });

    it('are those of one context where its siblings are not known, and none for a hidden module', async () => {
        site.wsAvailable.mockReturnValue(true);
        site.read.mockResolvedValue({ filters: [record('a', 'course', HOME)] });
        course.canGetCourseBlocks.mockReturnValueOnce(false);
        const helper = TestBed.inject(CoreFilterHelperProvider);

        await helper.getFilters('block', 7, { courseId: 2 });
        expect(site.read.mock.lastCall?.[1]).toEqual({ contexts: [{ contextlevel: 'block', instanceid: 7 }] });
        await expect(helper.getFilters('module', 9, { courseId: 2 })).resolves.toEqual([]);
    });

    it('are those of a module that has come, or was opened, since its course was read', async () => {
        site.wsAvailable.mockReturnValue(true);
        site.read.mockResolvedValue({ filters: [record('a', 'course', HOME)] });
        const helper = TestBed.inject(CoreFilterHelperProvider);

        for (const instanceid of [10, 11]) {
            await expect(helper.getFilters('module', instanceid, { courseId: 2 })).resolves.toHaveLength(1);
            expect(site.read.mock.lastCall?.[1]).toEqual({ contexts: [{ contextlevel: 'module', instanceid }] });
        }
    });
});
