import { TestBed } from '@angular/core/testing';

import { DatabaseError } from '@device/databases';
import { CoreAppProvider } from './app';
import { CoreEventName, CoreEventsProvider } from './events';
import { CoreSitesFactoryProvider } from './sites-factory';
import { CoreSiteReader } from './site/reader';
import { patienceEnd } from './site/requests';
import { CoreSiteSilence } from './site/silence';
import { filepoolSchema, PACKAGES_TABLE } from './filepool/tables';
import { siteSchema } from './sites/tables';
import { CoreUtils } from './utils/utils';
import { CoreWSError, CoreWSPreSets, CoreWSProvider } from './ws';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';

import { CoreSite, CoreSiteInfo, CoreSiteWSPreSets } from './site';
import { CoreSiteAutoLogin } from './site/auto-login';
import { CoreBrowserLogins } from './site/browser-logins';

const siteUrl = 'https://school.example/site';
const batch = 'tool_mobile_call_external_functions';
const refusal = new CoreWSError({ errorcode: 'nopermission', message: 'No.' });
const lost = new CoreWSError({ message: 'Lost' });

const infoWith = (...functions: string[]): CoreSiteInfo => ({
    username: 'student',
    userid: 7,
    siteurl: siteUrl,
    functions: functions.map((name) => ({ name })),
});

/** Stands for a file that says why there is none. */
const JSON_ANSWER = 299;

describe('CoreSite', () => {
    let site: CoreSite;
    let call: ReturnType<typeof vi.fn<(method: string, data: Record<string, unknown>, preSets: CoreWSPreSets) => unknown>>;
    let count: number;

    const makeSite = async (info?: CoreSiteInfo): Promise<void> => {
        site = TestBed.inject(CoreSitesFactoryProvider).makeSite('id', siteUrl, 'token', info, 'private');
        await site.getDb().createTablesFromSchema(siteSchema.tables!);
    };
    const read = (preSets?: CoreSiteWSPreSets, data: object = { id: 1 }) =>
        site.read<{ count: number }>('core_get', data, preSets);
    const age = (milliseconds: number) =>
        site.getDb().updateRecords(CoreSite.WS_CACHE_TABLE, { expirationTime: Date.now() - milliseconds });

    beforeEach(async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        vi.spyOn(console, 'error').mockReturnValue();
        count = 0;
        call = vi.fn(() => ({ count: ++count }));
        vi.spyOn(TestBed.inject(CoreWSProvider), 'call').mockImplementation(
            async (...args) => call(...(args as Parameters<typeof call>)) as never,
        );
        await makeSite();
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    describe('asking the site', () => {
        type BatchData = { requests: { function: string; arguments: string }[] };
        const answerBatch = (_: string, data: unknown) => ({
            responses: (data as BatchData).requests.map((request) => ({ error: false, data: request.arguments })),
        });

        beforeEach(() => makeSite(infoWith('core_get', 'local_mobile_core_old', batch)));

        it('sends ten requests as one, and the eleventh after a moment', async () => {
            call.mockImplementation((method, data) => (method === batch ? answerBatch(method, data) : { alone: true }));
            const answers = await Promise.all(Array.from({ length: 11 }, (_, id) => read({ filter: false }, { id })));

            expect(answers).toEqual([...Array.from({ length: 10 }, (_, id) => ({ id: `${id}` })), { alone: true }]);
            expect(call.mock.calls.map(([method]) => method)).toEqual([batch, 'core_get']);
            expect((call.mock.calls[0][1] as BatchData).requests[0]).toEqual({
                function: 'core_get',
                arguments: '{"id":"0"}',
                settingfilter: '0',
                settingfileurl: '1',
            });
            expect(call.mock.calls[1][1]).toMatchObject({ brelvowssettingfilter: 'false', brelvowssettingfileurl: 'true' });
        });

        it('sends what reads apart from what changes something, which is waited for longer', async () => {
            call.mockReturnValue({});
            await Promise.all([site.write('core_get'), read()]);
            expect(call.mock.calls.map(([, , { isChange }]) => !!isChange).sort()).toEqual([false, true]);
        });

        it('sends at once and alone what a site takes only for a short time', async () => {
            call.mockReturnValue({});
            await Promise.all([read(), site.write('core_get'), site.write('core_get', {}, { isUrgent: true })]);
            expect(call.mock.calls.map(([method, , { isUrgent }]) => [method, !!isUrgent])[0]).toEqual(['core_get', true]);
        });

        it('fails one request of a batch without its neighbours, whatever is wrong with its answer', async () => {
            call.mockReturnValue({
                responses: [
                    { error: false, data: '{"fine":1}' },
                    { error: true, exception: JSON.stringify({ errorcode: 'nopermission', message: 'No.' }) },
                    { error: false, data: '{"cut' },
                    { error: false, data: 'null' },
                    { error: false, data: '"words"' },
                ],
            });
            const answers = await Promise.allSettled([0, 1, 2, 3, 4].map((id) => read({}, { id })));

            expect(answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : answer.reason.message))).toEqual([
                { fine: 1 },
                'No.',
                'core.errorinvalidresponse',
                'core.serverconnection',
                'core.errorinvalidresponse',
            ]);
            await expect(site.getDb().countRecords(CoreSite.WS_CACHE_TABLE)).resolves.toBe(1);
        });

        it('takes no trouble of the site in a batch for a refusal', async () => {
            const exception = JSON.stringify({ errorcode: 'generalexceptionmessage', message: 'Out of memory' });
            call.mockReturnValue({
                responses: [
                    { error: true, exception },
                    { error: true, exception },
                ],
            });
            const answers = await Promise.allSettled([read({}, { id: 1 }), read({}, { id: 2 })]);
            const reasons = answers.map((answer) => answer.status === 'rejected' && answer.reason);
            expect(reasons).toEqual(Array(2).fill(expect.objectContaining({ message: 'Out of memory', errorcode: undefined })));
        });

        it('lets no request go down with another that a firewall turns away', async () => {
            call.mockImplementation((method, data) => {
                if (method === batch || (data as { id: string }).id === '2') {
                    throw CoreWSError.refused('Turned away');
                }

                return { fine: 1 };
            });
            const answers = await Promise.allSettled([read({}, { id: 1 }), read({}, { id: 2 })]);

            expect(answers.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
        });

        it('asks again for what a batch left out, but not for ever', async () => {
            call.mockReturnValueOnce({ responses: [{ data: '1', error: false }] });
            const preSets: CoreSiteWSPreSets = { typeExpected: 'number' };
            call.mockReturnValueOnce(2);
            await expect(Promise.all([read(preSets, { id: 1 }), read(preSets, { id: 2 })])).resolves.toEqual([1, 2]);

            call.mockReturnValueOnce({ responses: [] });
            call.mockReturnValueOnce(3).mockReturnValueOnce(4);
            await expect(Promise.all([read(preSets, { id: 3 }), read(preSets, { id: 4 })])).resolves.toEqual([3, 4]);
            expect(call).toHaveBeenCalledTimes(5);
        });

        it('sends a long list alone, where it can be cut', async () => {
            const splitRequest = { param: 'ids', maxLength: 2 };
            call.mockImplementation((method, data) => (method === batch ? answerBatch(method, data) : { alone: true }));

            await expect(
                Promise.all([read({ splitRequest }, { ids: [1, 2, 3] }), read({ splitRequest }, { ids: [1, 2] }), read()]),
            ).resolves.toEqual([{ alone: true }, { ids: ['1', '2'] }, { id: '1' }]);
        });

        it('uses the name that the extended service gives a function, and fails for a missing one', async () => {
            await site.read('core_old');
            expect(call.mock.calls[0][0]).toBe('local_mobile_core_old');
            await expect(site.read('core_missing')).rejects.toMatchObject({ message: 'core.wsfunctionnotavailable' });
            expect(site.wsAvailable('core_old')).toBe(true);
            expect(site.wsAvailable('core_old', false)).toBe(false);
        });

        it('leaves long characters out once the site proved unable to store them', async () => {
            const error = new CoreWSError({ errorcode: 'dmlwriteexception', message: 'Error writing to database' });
            call.mockImplementation((_, data) => {
                if (JSON.stringify(data).includes('😀')) {
                    throw error;
                }

                return { text: data['text'] };
            });
            await expect(site.write('core_get', { text: 'Hi 😀' }, { skipQueue: true })).resolves.toEqual({ text: 'Hi ' });

            call.mockImplementation(() => {
                throw error;
            });
            await makeSite();
            await expect(site.write('core_get', { text: 'Hi 😀' })).rejects.toBe(error);
            call.mockImplementation((_, data) => data['text']);
            await expect(site.write('core_get', { text: 'Hi 😀' }, { typeExpected: 'string' })).resolves.toBe('Hi 😀');
        });
    });

    describe('remembering answers', () => {
        it('sends equal reads once and gives each caller a copy', async () => {
            const [first, second] = await Promise.all([read(), read({}, { id: '1' })]);
            first.count = 99;

            expect(second).toEqual({ count: 1 });
            await expect(read()).resolves.toEqual({ count: 1 });
            expect(call).toHaveBeenCalledTimes(1);
        });

        it('joins the newest of equal reads, unless told not to', async () => {
            const answers = await Promise.all([read(), read({ getFromCache: false }), read()]);

            // The first one looks for a stored answer before it asks.
            expect(answers).toEqual([{ count: 2 }, { count: 1 }, { count: 1 }]);
        });

        it('joins no read that a silent site has lost, and lets its late answer replace no newer one', async () => {
            const lost = Promise.withResolvers<{ count: number }>();
            call.mockReturnValueOnce(lost.promise);
            const first = read();
            vi.spyOn(TestBed.inject(CoreSiteSilence), 'hasLost').mockReturnValue(true);
            await expect(read()).resolves.toEqual({ count: 1 });

            lost.resolve({ count: 7 });
            await expect(first).resolves.toEqual({ count: 7 });
            await expect(read({ forceOffline: true })).resolves.toEqual({ count: 1 });
        });

        it('keeps the late answer of a read that was lost where all that is stored is older', async () => {
            await read();
            await age(1e9);
            const slow = Promise.withResolvers<{ count: number }>();
            call.mockReturnValueOnce(slow.promise);
            const first = read();
            const fails = vi.spyOn(TestBed.inject(CoreSiteSilence), 'hasLost').mockReturnValue(true);
            call.mockImplementationOnce(() => {
                throw lost;
            });
            await expect(read()).resolves.toEqual({ count: 1 });
            fails.mockRestore();

            slow.resolve({ count: 7 });
            await first;
            await expect(read({ forceOffline: true })).resolves.toEqual({ count: 7 });
        });

        it('joins no read that is content with less', async () => {
            await read();
            await age(1e9);
            const { promise, reject } = Promise.withResolvers<never>();
            call.mockReturnValueOnce(promise);
            const strict = read({ getFromCache: false, emergencyCache: false });
            const stored = read({ omitExpires: true, forceOffline: true });
            await expect(stored).resolves.toEqual({ count: 1 });

            call.mockImplementationOnce(() => {
                throw lost;
            });
            const usual = read();
            reject(lost);
            await expect(strict).rejects.toBe(lost);
            await expect(usual).resolves.toEqual({ count: 1 });

            await expect(Promise.all([read({ omitExpires: true }), read()])).resolves.toEqual([{ count: 1 }, { count: 2 }]);
        });

        it.each([
            ['fresh', { updateFrequency: 1 }, 1200000 - 1000, 1],
            ['old', { updateFrequency: 1 }, 1200000 + 1, 2],
            ['of another day, but any age will do', { omitExpires: true }, 86400000, 1],
            ['of an unknown frequency', { updateFrequency: 9 }, 420001, 2],
            ['of a time to come, as after setting the clock back', {}, -60000, 2],
        ])('answers from an entry that is %s', async (_, preSets, milliseconds, expected) => {
            await read();
            await age(milliseconds);

            await expect(read(preSets)).resolves.toEqual({ count: expected });
        });

        it('keeps answers longer where data may cost money', async () => {
            vi.spyOn(TestBed.inject(CoreAppProvider), 'isNetworkAccessLimited').mockReturnValue(true);

            expect(site.getExpirationDelay(CoreSite.FREQUENCY_USUALLY)).toBe(630000);
        });

        it('shows what was seen when there is no network, and when the site fails', async () => {
            await read({ cacheKey: 'bvTest:1' });
            await site.invalidateWsCacheForKeyStartingWith('bvTest:');
            setOnline(false);
            await expect(read()).resolves.toEqual({ count: 1 });
            await expect(read({ forceOffline: true }, { id: 2 })).rejects.toMatchObject({ message: 'core.networkerrormsg' });
            expect(call).toHaveBeenCalledTimes(1);

            setOnline(true);
            call.mockImplementation(() => {
                throw lost;
            });
            await expect(read()).resolves.toEqual({ count: 1 });
            await expect(read({ getFromCache: false })).resolves.toEqual({ count: 1 });
            await expect(read({ getFromCache: false, emergencyCache: false })).rejects.toBe(lost);
            await expect(read({}, { id: 2 })).rejects.toBe(lost);
            await expect(read({ cacheKey: 'bvTest:1', getEmergencyCacheUsingCacheKey: true }, { id: 2 })).resolves.toEqual({
                count: 1,
            });
        });

        it('shows the newest answer of a kind when there is none to the very same question', async () => {
            await read({ cacheKey: 'bvTest:1' });
            await read({ cacheKey: 'bvTest:1' }, { id: 2 });
            call.mockImplementation(() => {
                throw lost;
            });
            const preSets = { cacheKey: 'bvTest:1', getEmergencyCacheUsingCacheKey: true };
            await expect(read(preSets, { id: 3 })).resolves.toEqual({ count: 2 });
        });

        it('does what the presets say of a refusal', async () => {
            await read();
            await age(1e9);
            call.mockImplementation(() => {
                throw refusal;
            });
            await expect(read({ deleteCacheIfWSError: true })).rejects.toBe(refusal);
            await expect(read()).rejects.toBe(refusal);

            await expect(read({ cacheErrors: ['nopermission'] })).rejects.toBe(refusal);
            call.mockClear();
            await expect(read()).rejects.toMatchObject({ errorcode: 'nopermission', message: 'No.' });
            expect(call).not.toHaveBeenCalled();
        });

        it('never takes a broken entry for an answer', async () => {
            await read();
            await site.getDb().updateRecords(CoreSite.WS_CACHE_TABLE, { data: '{"cou' });

            await expect(read()).resolves.toEqual({ count: 2 });
        });

        it('shows what was seen when the site is silent, and keeps what it says in the end', async () => {
            await read();
            await age(1e9);
            const outlasts = vi.spyOn(TestBed.inject(CoreSiteSilence), 'outlasts').mockResolvedValue(true);
            const { promise, resolve } = Promise.withResolvers<{ count: number }>();
            call.mockReturnValue(promise);
            await expect(Promise.all([read(), read({ getFromCache: false })])).resolves.toEqual([{ count: 1 }, { count: 1 }]);
            const strict = read({ getFromCache: false, emergencyCache: false });
            const first = read({}, { id: 2 });
            await expect(read({ patient: false }, { id: 3 })).rejects.toMatchObject({ message: 'core.serverconnection' });
            const announced = vi.fn();
            TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.LATE_ANSWER, announced, site.id);

            resolve({ count: 5 });
            await expect(Promise.all([strict, first])).resolves.toEqual([{ count: 5 }, { count: 5 }]);
            outlasts.mockResolvedValue(false);
            // Once, for the screens that show the older one.
            expect(announced).toHaveBeenCalledOnce();
            await expect(read({ forceOffline: true })).resolves.toEqual({ count: 5 });
        });

        it('lets who sends something wait for a silent site until somebody wants to change it', async () => {
            vi.spyOn(TestBed.inject(CoreSiteSilence), 'outlasts').mockResolvedValue(true);
            call.mockReturnValue(new Promise(() => undefined));
            const end = Promise.withResolvers<never>();
            const asked = patienceEnd.run(end.promise, () => [read(), site.write('core_set', {})]);
            const others = vi.fn();
            [asked[1], read()].forEach((answer) => void answer.then(others, others));
            end.reject(lost);
            await expect(asked[0]).rejects.toBe(lost);
            expect(others).not.toHaveBeenCalled();
        });

        it('tells of a late answer once it can be read, also when it was made old on its way', async () => {
            const preSets = { cacheKey: 'bvTest:1' };
            await read(preSets);
            await age(1e9);
            vi.spyOn(TestBed.inject(CoreSiteSilence), 'outlasts').mockResolvedValue(true);
            const { promise, resolve } = Promise.withResolvers<{ count: number }>();
            call.mockReturnValue(promise);
            await expect(read(preSets)).resolves.toEqual({ count: 1 });
            await site.invalidateWsCacheForKey(preSets.cacheKey);
            const shown = new Promise((show) =>
                TestBed.inject(CoreEventsProvider).on(
                    CoreEventsProvider.LATE_ANSWER,
                    () => show(read({ ...preSets, forceOffline: true })),
                    site.id,
                ),
            );

            resolve({ count: 5 });
            await expect(shown).resolves.toEqual({ count: 5 });
        });

        it('lets a screen take over what is stored by now, without repeating what it has asked', async () => {
            const reader = new CoreSiteReader();
            const unstored = { getFromCache: false, saveToCache: false };
            const load = async () => {
                await Promise.resolve();
                const stored = await read({ cacheKey: 'bvTest:1' });
                const news = await read({ cacheKey: 'bvTest:2', getFromCache: false }, { id: 2 });
                const form = await read(unstored, { id: 3 });

                return [stored, news, form].map(({ count }) => count);
            };
            await read({ cacheKey: 'bvTest:1' });
            await age(1e9);
            const outlasts = vi.spyOn(TestBed.inject(CoreSiteSilence), 'outlasts').mockResolvedValueOnce(true);
            const late = Promise.withResolvers<{ count: number }>();
            call.mockReturnValueOnce(late.promise);
            const heard = new Promise<boolean[]>((resolve) =>
                TestBed.inject(CoreEventsProvider).on(
                    CoreEventsProvider.LATE_ANSWER,
                    ({ cacheId = '' }) => resolve([reader, new CoreSiteReader()].map((one) => one.hasAsked(cacheId))),
                    site.id,
                ),
            );
            await expect(reader.read(load)).resolves.toEqual([1, 2, 3]);
            outlasts.mockResolvedValue(false);
            late.resolve({ count: 10 });
            await expect(heard).resolves.toEqual([true, false]);

            await age(1e9);
            call.mockClear();
            const takeOver = async () => {
                let counts: number[] = [];
                await reader.takeOver(async () => (counts = await load()));

                return counts;
            };
            await expect(takeOver()).resolves.toEqual([10, 2, 3]);
            expect(call).not.toHaveBeenCalled();
            // Only what was made old is asked again; and all of it by whoever loads the screen anew.
            await site.invalidateWsCacheForKey('bvTest:1');
            await takeOver();
            expect(call).toHaveBeenCalledOnce();
            await reader.read(load);
            expect(call).toHaveBeenCalledTimes(3);
        });

        it('has screens ask again for what people wanted anew once the site is back, until they get it, but no busy site at each answer', async () => {
            const reader = new CoreSiteReader();
            const load = () => read({ cacheKey: 'bvTest:1' });
            const heard = vi.fn();
            TestBed.inject(CoreEventsProvider).on(
                CoreEventsProvider.LATE_ANSWER,
                ({ cacheId = '' }) => heard(reader.hasAsked(cacheId)),
                site.id,
            );
            const comeBack = async () => {
                await new Promise((resolve) => setTimeout(resolve));
                TestBed.inject(CoreSiteSilence).ended.next(site.getURL());
                await new Promise((resolve) => setTimeout(resolve));
            };
            await reader.read(load);
            await age(1e9);
            call.mockRejectedValue(lost);
            await reader.read(load);
            await comeBack();
            expect(heard).not.toHaveBeenCalled();

            await site.invalidateWsCacheForKey('bvTest:1');
            await expect(reader.read(load)).resolves.toEqual({ count: 1 });
            await comeBack();
            expect(heard.mock.calls).toEqual([[true]]);
            await reader.takeOver(load);
            await comeBack();
            expect(heard).toHaveBeenCalledTimes(1);
            vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 5000);
            await comeBack();
            expect(heard).toHaveBeenCalledTimes(2);
            call.mockResolvedValue({ count: 5 });
            await reader.takeOver(load);
            await comeBack();
            expect(heard).toHaveBeenCalledTimes(2);
            await expect(load()).resolves.toEqual({ count: 5 });
        });

        it.each(['', 'NoDelegate_CoreOffline'])(
            'has a screen ask again for what it did not get when people came back to it (without %j)',
            async (features) => {
                site.setConfig({ tool_mobile_disabledfeatures: features });
                const reader = new CoreSiteReader();
                let shown = 0;
                const load = async () => void (shown = (await read({ cacheKey: 'bvTest:1' })).count);
                const takeOver = () => reader.takeOver(load).catch(() => undefined);
                const takeLate = vi.fn(takeOver);
                TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.LATE_ANSWER, takeLate, site.id);
                await reader.read(load);
                await age(1e9);

                reader.forgetAnswers();
                await site.invalidateOlder(reader.getAsked(), 1e6);
                call.mockRejectedValue(lost);
                await takeOver();
                await new Promise((resolve) => setTimeout(resolve));
                call.mockResolvedValue({ count: 5 });
                TestBed.inject(CoreSiteSilence).ended.next(site.getURL());
                await vi.waitUntil(() => shown === 5, 3000);
                expect(takeLate).toHaveBeenCalledOnce();
            },
        );

        it('has a screen take over what somebody else has got meanwhile', async () => {
            const reader = new CoreSiteReader();
            let shown = 0;
            const load = async () => void (shown = (await read()).count);
            TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.LATE_ANSWER, () => reader.takeOver(load), site.id);
            await reader.read(load);
            await age(1e9);
            await site.invalidateOlder(reader.getAsked(), 1e6);
            call.mockRejectedValue(lost);
            await reader.takeOver(load);
            await new Promise((resolve) => setTimeout(resolve));
            call.mockClear().mockResolvedValue({ count: 5 });
            await read();
            await vi.waitUntil(() => shown === 5);
            expect(call).toHaveBeenCalledOnce();
        });

        it.each([refusal, new CoreWSError({ errorcode: 'invalidtoken' })])(
            'has no screen ask again by itself for what the site refuses, or wants a login for (%j)',
            async (error) => {
                const reader = new CoreSiteReader();
                const heard = vi.fn();
                TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.LATE_ANSWER, heard, site.id);
                await reader.read(() => read());
                await age(1e9);
                await site.invalidateOlder(reader.getAsked(), 1e6);
                call.mockRejectedValue(error);
                await reader.takeOver(() => read());
                await new Promise((resolve) => setTimeout(resolve));
                TestBed.inject(CoreSiteSilence).ended.next(site.getURL());
                await new Promise((resolve) => setTimeout(resolve));
                expect(heard).not.toHaveBeenCalled();
            },
        );

        it('waits longer for a slow site when the stored answer is outdated, unless it tells what the user changed', async () => {
            await read({ cacheKey: 'bvTest:1' });
            await read({ cacheKey: 'bvTest:2' }, { id: 2 });
            await site.invalidateWsCacheForKeyStartingWith('bvTest:');
            const silence = TestBed.inject(CoreSiteSilence);
            vi.spyOn(silence, 'outlasts').mockResolvedValue(true);
            const { promise, resolve } = Promise.withResolvers<{ count: number }>();
            call.mockReturnValue(promise);
            const refreshed = read({ cacheKey: 'bvTest:1' });
            await vi.waitFor(() => expect(call).toHaveBeenCalledTimes(3));
            const isSilent = vi.spyOn(silence, 'isSilent').mockReturnValue(true);
            await expect(read()).resolves.toEqual({ count: 1 });

            resolve({ count: 3 });
            await expect(refreshed).resolves.toEqual({ count: 3 });

            isSilent.mockReturnValue(false);
            call.mockReturnValue(new Promise(() => undefined));
            await site.changeStored<{ count: number }>('bvTest:2', (answer) => void (answer.count = 20));
            await site.invalidateWsCacheForKeyStartingWith('bvTest:');
            const answers = [read({ cacheKey: 'bvTest:1' }), read({ cacheKey: 'bvTest:2' }, { id: 2 })];
            await expect(Promise.all(answers)).resolves.toEqual([{ count: 3 }, { count: 20 }]);
        });

        it('takes and keeps only what the reader can use', async () => {
            const shape = { items: [{ id: 0, name: '' }] } as const;
            const readItems = () => site.read<{ items: { id: number; name: string }[] }>('core_items', {}, { shape });
            const good = { items: [{ id: '1', name: 'One' }] };
            call.mockReturnValueOnce({}).mockReturnValueOnce(good);
            await expect(readItems()).rejects.toMatchObject({ message: 'core.errorinvalidresponse' });
            await expect(readItems()).resolves.toEqual(good);

            for (const bad of [
                {},
                [],
                { items: {} },
                { items: [null] },
                { items: [{ id: 'x', name: '' }] },
                { items: [{ id: 2 }] },
            ]) {
                await age(1e9);
                call.mockReturnValueOnce(bad);
                await expect(readItems()).resolves.toEqual(good);
            }

            // One odd record costs nobody the others, and null says the same as nothing.
            const odd = { items: [{ id: 1, name: null }, { id: '1', name: 'One', more: null }, null], extra: null };
            await age(1e9);
            call.mockReturnValueOnce(odd);
            const tidy = { items: [{ ...good.items[0], more: undefined }], extra: undefined };
            await expect(readItems()).resolves.toStrictEqual(tidy);
            await expect(readItems()).resolves.toStrictEqual(tidy);
            // Scripts of sites may tell the two apart.
            await expect(site.read('core_items', {})).resolves.toEqual({
                items: [{ ...good.items[0], more: null }],
                extra: null,
            });

            // Who answers questions needs all of them.
            await age(1e9);
            call.mockReturnValueOnce({ items: [...good.items, { id: 2 }] });
            const whole = { 'items!': [{ id: 0, name: '' }] } as const;
            await expect(
                site.read<{ items: { id: number; name: string }[] }>('core_items', {}, { shape: whole }),
            ).resolves.toStrictEqual(tidy);

            // An older version of the app may have stored anything.
            await site.getDb().updateRecords(CoreSite.WS_CACHE_TABLE, { data: '{}' });
            call.mockReturnValueOnce(good);
            await expect(readItems()).resolves.toEqual(good);
        });

        it('enters what the site has taken into what is stored, also when older answers are still on their way', async () => {
            const cacheKey = 'bvTest:1';
            const change = (answer: unknown) => void ((answer as { count: number }).count += 10);
            const add = () =>
                site.enterChanges([{ cacheKey, change }], async (statements) => {
                    // Others may make the same old at that moment.
                    await site.invalidateWsCacheForKey(cacheKey);
                    await site.getDb().executeBatch([...statements]);
                });
            await read({ cacheKey });
            await read({ cacheKey }, { id: 2 });
            await read({}, { id: 3 });
            await Promise.all([add(), add()]);

            const { promise, resolve } = Promise.withResolvers<{ count: number }>();
            call.mockReturnValueOnce(promise);
            const before = read({ cacheKey });
            await vi.waitFor(() => expect(call).toHaveBeenCalledTimes(4));
            // Somebody else, who needs what the site says now, asks the same.
            call.mockReturnValueOnce({ count: 21 });
            await read({ cacheKey, getFromCache: false });
            await add();
            resolve({ count: 1 });
            await before;
            setOnline(false);
            await expect(Promise.all([1, 2, 3].map((id) => read({}, { id })))).resolves.toEqual([
                { count: 31 },
                { count: 32 },
                { count: 3 },
            ]);

            setOnline(true);
            await expect(read()).resolves.toEqual({ count: 4 });
        });

        it('keeps a text as it was written only with the answer that shows it', async () => {
            const cacheKey = 'bvTest:1';
            const original = { cacheKey, filter: false };
            const isKept = () =>
                CoreUtils.instance.promiseWorks(site.read('core_get', { id: 1 }, { ...original, forceOffline: true }));
            const say = (value: number) => call.mockReturnValueOnce({ count: value });
            const fresh = { cacheKey, getFromCache: false };
            const change = (value: number) =>
                site.changeStored<{ count: number }>(cacheKey, (answer) => void (answer.count = value));
            const cases: [what: string, happens: () => Promise<unknown>, stays: boolean][] = [
                ['made old', () => site.invalidateWsCacheForKey(cacheKey), true],
                ['read again, and still the same', () => (say(1), read(fresh)), true],
                ['changed on the site', () => (say(2), read(fresh)), false],
                ['changed by the user', () => change(2), false],
                [
                    'changed, and both read since',
                    () => (say(2), say(2), Promise.all([read({ ...original, getFromCache: false }), read(fresh)])),
                    true,
                ],
            ];
            for (const [what, happens, stays] of cases) {
                say(1);
                await read(fresh);
                say(1);
                await read({ ...original, getFromCache: false });
                // The clock of the cache counts milliseconds.
                await new Promise((resolve) => setTimeout(resolve, 5));
                await happens();
                expect([what, await isKept()]).toEqual([what, stays]);
            }

            for (const makeOld of [
                () => site.invalidateWsCacheForKey(cacheKey),
                () => site.invalidateWsCacheForKeyStartingWith('bvTest:'),
                () => site.enterChanges([], (statements) => site.getDb().executeBatch([...statements]), ['bvTest:']),
            ]) {
                await read(original);
                const calls = call.mock.calls.length;
                await makeOld();
                await read(original);
                expect(call).toHaveBeenCalledTimes(calls + 1);
            }
        });

        it('keeps the newest of equal answers, whichever comes last', async () => {
            const { promise, resolve } = Promise.withResolvers<{ count: number }>();
            call.mockReturnValueOnce(promise);
            const before = read();
            await vi.waitFor(() => expect(call).toHaveBeenCalledTimes(1));
            call.mockReturnValueOnce({ count: 21 });
            await read({ getFromCache: false });
            resolve({ count: 1 });
            await before;
            await expect(read()).resolves.toEqual({ count: 21 });
        });

        it('keeps one answer for a key that wants one', async () => {
            await read({}, { id: 0 });
            for (const id of [1, 2]) {
                await read({ cacheKey: 'bvTest:1', uniqueCacheKey: true }, { id });
            }
            await read({ uniqueCacheKey: true }, { id: 3 });

            const rows = await site.getDb().getRecords(CoreSite.WS_CACHE_TABLE, undefined, 'rowid', 'key, data');
            expect(rows).toEqual([
                { key: null, data: '{"count":1}' },
                { key: 'bvTest:1', data: '{"count":3}' },
                { key: null, data: '{"count":4}' },
            ]);
        });

        it('takes no answer for fresh that was on its way when the user changed something', async () => {
            const { promise, resolve } = Promise.withResolvers<{ count: number }>();
            call.mockReturnValueOnce(promise);
            const before = read({ cacheKey: 'bvTest:1' });
            await vi.waitFor(() => expect(call).toHaveBeenCalled());
            await site.invalidateWsCacheForKey('bvTest:1');
            const after = read({ cacheKey: 'bvTest:1' });
            await expect(after).resolves.toEqual({ count: 1 });
            resolve({ count: 0 });
            await expect(before).resolves.toEqual({ count: 0 });

            // Nor does it take the place of the one that was asked for later.
            await expect(read()).resolves.toEqual({ count: 1 });
        });

        it('counts and frees what a component takes', async () => {
            const component = 'bvaModTest';
            await read({ component, componentId: 1 }, { id: 1 });
            await read({ component, componentId: 2 }, { id: 2 });
            await read({}, { id: 3 });
            const size = '{"count":1}'.length;

            await expect(site.getComponentCacheSize(component)).resolves.toBe(2 * size);
            await expect(site.getComponentCacheSize(component, 1)).resolves.toBe(size);
            await site.deleteComponentFromCache(component, 1);
            await expect(site.getCacheUsage()).resolves.toBe(2 * size);
        });

        it('gives a new answer the place of the oldest on a full device, and none of what was downloaded', async () => {
            call.mockImplementation((_, { id }) => ({ count: 7, text: String(id).repeat(30_000) }));
            const db = site.getDb();
            await db.createTablesFromSchema(filepoolSchema.tables!);
            const component = 'bvaModTest';
            const download = { component, updated: 1, status: 'outdated' };
            await db.insertRecord(PACKAGES_TABLE, { ...download, id: 'a', componentId: 1 });
            await db.insertRecord(PACKAGES_TABLE, { ...download, id: 'b', componentId: 3, status: 'not_downloaded' });
            const keep = async (id: number, known: number) => {
                const preSets = [{}, { component, componentId: 1 }, { component }, { component, componentId: 3 }][id] ?? {};
                await read(preSets, { id });
                await vi.waitFor(async () => expect(await db.countRecords(CoreSite.WS_CACHE_TABLE)).toBe(known));
            };
            for (const id of [1, 2, 3, 4, 5]) {
                await keep(id, id);
            }
            await db.execute('PRAGMA max_page_count = 1');
            const write = db.executeBatch.bind(db);
            vi.spyOn(db, 'executeBatch').mockImplementation((statements) =>
                write(statements).catch((cause) => Promise.reject(new DatabaseError('Full', { fault: 'full', cause }))),
            );
            await keep(6, 4);
            const rows = await db.getAllRecords<{ data: string }>(CoreSite.WS_CACHE_TABLE);
            expect(rows.map(({ data }) => (JSON.parse(data) as { text: string }).text[0])).toEqual(['1', '2', '5', '6']);
        });

        it('stores nothing on a site that forbids it', async () => {
            await read();
            site.setConfig({ tool_mobile_disabledfeatures: 'NoDelegate_CoreTag,NoDelegate_CoreOffline' });
            await expect(read()).resolves.toEqual({ count: 2 });
            setOnline(false);

            await expect(read()).rejects.toMatchObject({ message: 'core.errorofflinedisabled' });
        });
    });

    describe('a session that ends', () => {
        const expired = new CoreWSError({ errorcode: 'invalidtoken', message: 'Invalid token - token not found' });

        it.each<[CoreEventName, Partial<CoreWSError>]>([
            ['session_expired', { errorcode: 'invalidtoken' }],
            ['session_expired', { errorcode: 'accessexception', message: 'Invalid token - token expired' }],
            ['password_change_forced', { errorcode: 'forcepasswordchangenotice' }],
            ['user_not_fully_setup', { errorcode: 'usernotfullysetup' }],
            ['site_policy_not_agreed', { errorcode: 'sitepolicynotagreed' }],
        ])('is told as %s, once for all requests made together', async (event, fields) => {
            const heard: unknown[] = [];
            TestBed.inject(CoreEventsProvider).on(event, (data) => heard.push(data));
            call.mockImplementation(() => {
                throw new CoreWSError(fields);
            });
            await Promise.allSettled([1, 2, 3].map((id) => read({}, { id })));
            expect(heard).toEqual([{ siteId: 'id' }]);

            await read().catch(() => undefined);
            expect(heard).toHaveLength(2);
        });

        it('goes on with a token that came meanwhile', async () => {
            const heard = vi.fn();
            TestBed.inject(CoreEventsProvider).on('session_expired', heard);
            call.mockImplementation((_, __, preSets) => {
                if (preSets.wsToken === 'token') {
                    site.setToken('new');
                    throw expired;
                }

                return { with: preSets.wsToken };
            });

            await expect(read()).resolves.toEqual({ with: 'new' });
            expect(heard).not.toHaveBeenCalled();
        });

        it('goes on where the site has moved to, with all that was asked before and after', async () => {
            await makeSite(infoWith('core_get', batch));
            const heard = vi.fn();
            TestBed.inject(CoreEventsProvider).on('session_expired', heard);
            const moved = 'https://moved.example';
            call.mockImplementation((_, data, preSets) => {
                if (preSets.siteUrl !== moved) {
                    site.siteUrl = moved;
                    throw expired;
                }
                const requests = data['requests'] as object[] | undefined;

                return requests ? { responses: requests.map(() => ({ error: false, data: '{"count":1}' })) } : { count: 1 };
            });
            await expect(read({}, { id: 1 })).resolves.toEqual({ count: 1 });

            site.siteUrl = siteUrl;
            const before = read({}, { id: 2 });
            site.siteUrl = moved;
            await expect(Promise.all([before, read({}, { id: 3 })])).resolves.toEqual([{ count: 1 }, { count: 1 }]);
            expect(heard).not.toHaveBeenCalled();
        });

        it('sends what was asked before a login and after it together, with the token that came', async () => {
            await makeSite(infoWith('core_get', batch));
            const heard = vi.fn();
            TestBed.inject(CoreEventsProvider).on('session_expired', heard);
            call.mockImplementation((_, data, { wsToken }) => {
                if (wsToken === 'token') {
                    throw expired;
                }

                return { responses: (data['requests'] as object[]).map(() => ({ error: false, data: '{"count":1}' })) };
            });
            const before = read({}, { id: 1 });
            site.setToken('new');
            await expect(Promise.all([before, read({}, { id: 2 })])).resolves.toEqual([{ count: 1 }, { count: 1 }]);
            expect(heard).not.toHaveBeenCalled();
        });
    });

    it.each([
        ['2019052000', '3.7', true],
        ['2019052000', '3.8', false],
        ['2019052000', ['3.6.5', '3.7.2'], false],
        ['2019052000', ['3.6.5', '3.8'], false],
        ['2018120310', ['3.6.5', '3.8'], true],
        ['2020092400', '4.0', true],
        ['2020061511', '3.9.12', false],
        ['2020061512', '3.9.12', true],
        ['2020061512', [], false],
    ])('finds out whether version %s is at least %j', (version, releases, expected) => {
        site.setInfo({ ...infoWith(), version });

        expect(site.isVersionGreaterEqualThan(releases)).toBe(expected);
    });

    it.each([
        [`${siteUrl}/mod/page/view.php?id=1`, true],
        [siteUrl, true],
        ['http://www.school.example/site/', true],
        [`${siteUrl}/user/repository/manage_ajax.php/mod/x.php`, true],
        [`${siteUrl}/pluginfile.php/5/mod_resource/content/1/course/view.php`, true],
        [`${siteUrl}/2023`, true],
        [`${siteUrl}/2023/mod/page/view.php?id=1`, false],
        ['http://www.school.example/site/old/2023/course/view.php?id=1', false],
        ['https://school.example/sites/1', false],
        ['https://school.example.org/site/1', false],
        ['https://school.example@evil.example/site/1', false],
        ['https://school.example:8443/site/', false],
        ['mailto:a@school.example', false],
        ['/site/1', false],
        ['', false],
    ])('knows whether %s is in the site', (url, expected) => expect(site.containsUrl(url)).toBe(expected));

    it('asks for the public configuration in the way that the site understands', async () => {
        const ajax = vi.spyOn(TestBed.inject(CoreWSProvider), 'callAjax');
        const error = new CoreWSError({ errorcode: 'codingerror' });
        ajax.mockRejectedValueOnce(error).mockResolvedValueOnce({ httpswwwroot: 'https://www.school.example' });
        await site.getPublicConfig();
        expect(ajax.mock.lastCall?.[2]).toEqual({ siteUrl, noLogin: true, useGet: true });
        expect(site.getURL()).toBe('https://www.school.example');

        ajax.mockRejectedValueOnce(error).mockRejectedValueOnce(lost);
        await expect(site.getPublicConfig()).rejects.toBe(error);
        site.setInfo({ ...infoWith(), version: '2019052000' });
        ajax.mockClear().mockRejectedValue(error);
        await expect(site.getPublicConfig()).rejects.toBe(error);
        expect(ajax).toHaveBeenCalledTimes(1);
    });

    it('logs the user in on the way to a page, when the site gives a key for it', async () => {
        site.setInfo(infoWith('tool_mobile_get_autologin_key'));
        const url = `${siteUrl}/my?a=b&c`;
        // Nobody is logged in for a page of somebody who only has a folder there.
        const others = ['~mallory/', '%7Emallory/a.html', 'x%2f~mallory/'].map((page) => `${siteUrl}/${page}`);
        // Nor where the account's token would go to an app that a link names.
        others.push(...['admin/tool', '/l%6Fcal'].map((folder) => `${siteUrl}/${folder}/mobile/launch.php?urlscheme=mallory`));
        for (const page of [...others, 'https://other.example/', siteUrl.replace('//', '//mallory@')]) {
            await expect(site.getAutoLoginUrl(page, false)).resolves.toBe(page);
        }

        call.mockReturnValueOnce({ autologinurl: `${siteUrl}/login.php` });
        await expect(site.getAutoLoginUrl(url, false)).resolves.toBe(url);
        call.mockReturnValueOnce({ autologinurl: `${siteUrl}/login.php`, key: 'k' });
        await expect(site.getAutoLoginUrl(url, false)).resolves.toBe(
            `${siteUrl}/login.php?userid=7&key=k&urltogo=${encodeURIComponent(url)}`,
        );

        // The site gives no second key so soon.
        await expect(site.getAutoLoginUrl(url, false)).resolves.toBe(url);
        expect(call).toHaveBeenCalledTimes(2);
    });

    it.each([
        ['/pluginfile.php/5/a/b/7/c.html', '/pluginfile.php/5/a/b/7/c.html?forcedownload=1', true],
        [
            '/%70luginfile.php/5/a/b/7/c.svg?forcedownload=0&+forcedownload=0&forcedownload[]=0#d',
            '/%70luginfile.php/5/a/b/7/c.svg?forcedownload=1#d',
            true,
        ],
        ['/tokenpluginfile.php/K/5/a/b/7/c.html?x', '/tokenpluginfile.php/K/5/a/b/7/c.html?forcedownload=1&x', true],
        // Whether these keep to it is not known.
        ['/mod/x/pluginfile.php/5/a/b/7/c.html', '/mod/x/pluginfile.php/5/a/b/7/c.html?forcedownload=1', false],
        ['/pluginfile.php%2F5/a/b/7/c.html', '/pluginfile.php%2F5/a/b/7/c.html?forcedownload=1', false],
        ['/pluginfile.php/5?file=/5/a/b/7/c.html', '/pluginfile.php/5?forcedownload=1&file=/5/a/b/7/c.html', false],
    ])('logs nobody in where a page of others would be shown: %s', async (path, download, logsIn) => {
        site.setInfo(infoWith('tool_mobile_get_autologin_key'));
        call.mockReturnValue({ autologinurl: `${siteUrl}/login.php`, key: 'k' });

        const address = siteUrl + download;
        await expect(site.getAutoLoginUrl(siteUrl + path, false)).resolves.toBe(
            logsIn ? `${siteUrl}/login.php?userid=7&key=k&urltogo=${encodeURIComponent(address)}` : address,
        );
    });

    it('waits for the key of a slow site, and keeps one that comes too late for the next page', async () => {
        vi.useFakeTimers();
        site.setInfo(infoWith('tool_mobile_get_autologin_key'));
        const address = `${siteUrl}/my`;
        const key = { autologinurl: `${siteUrl}/login.php`, key: 'k' };
        const open = async (wait: number): Promise<string> => {
            const opened = site.getAutoLoginUrl(address, false);
            await vi.advanceTimersByTimeAsync(wait);

            return opened;
        };
        const after = (delay: number, answer: () => unknown) =>
            call.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, delay)).then(answer));

        after(12000, () => Promise.reject(lost));
        expect(await open(4500)).toBe(address);
        await vi.advanceTimersByTimeAsync(7500);
        // By now it is known to be silent.
        after(4000, () => key);
        expect(await open(2500)).toBe(address);
        expect(await open(1500)).toContain('key=k');
        // It lets somebody in once, and the site gives no other so soon.
        expect(await open(0)).toBe(address);

        await vi.advanceTimersByTimeAsync(CoreSiteAutoLogin.INTERVAL * 1000);
        after(12000, () => key);
        expect(await open(4500)).toBe(address);
        await vi.advanceTimersByTimeAsync(CoreSiteAutoLogin.KEY_LIFE);
        expect(await open(0)).toBe(address);
        expect(call).toHaveBeenCalledTimes(3);

        await vi.advanceTimersByTimeAsync(CoreSiteAutoLogin.INTERVAL * 1000);
        after(4000, () => key);
        expect(await open(4000)).toContain('key=k');
    });

    it('opens no page as the user of another account, whom the browser still knows', async () => {
        const address = `${siteUrl}/my`;
        const logins = TestBed.inject(CoreBrowserLogins);
        await logins.note(siteUrl, 'another');
        await expect(site.getAutoLoginUrl(address, false)).rejects.toThrow('core.browserofother');

        // Another site on the same host is none of it.
        await logins.note(siteUrl, site.getId());
        await logins.note(new URL('/elsewhere', siteUrl).href, 'another');
        await expect(site.getAutoLoginUrl(address, false)).resolves.toBe(address);
    });

    it.each([
        [{ code: '0' }, { code: 0, service: 'local_mobile', coreSupported: false }],
        [{ code: '3', error: 'Off' }, { code: 0 }],
        [{ code: '2', error: 'Off' }, 'core.login.webservicesnotenabled'],
        [{}, { code: 0, warning: 'core.login.localmobileunexpectedresponse' }],
        [null, { code: 0 }],
        [{ errorcode: 'requirecorrectaccess', error: 'Other address' }, 'Other address'],
    ])('reads %j of the extended service', async (body, expected) => {
        vi.spyOn(TestBed.inject(CoreWSProvider), 'sendHTTPRequest').mockResolvedValue({ body } as never);

        await expect(site.checkLocalMobilePlugin().catch((error) => error)).resolves.toEqual(expected);
        expect(site.getURL()).toBe(expected === 'Other address' ? 'https://www.school.example/site' : siteUrl);
    });

    it.each([
        // What the site says to the key, and to the token.
        ['hands out', 200, 200, 'key', false],
        ['refuses, but gives for the token', 403, 200, 'token', false],
        ['hides from the key, but gives for the token', 404, 200, 'token', false],
        ['has no more', 404, 404, 'key', true],
        ['says nothing about that a browser may read', 0, 200, 'key', true],
        ['is too busy for', 429, 200, 'key', true],
        ['refuses, and says so in a file', 403, JSON_ANSWER, 'key', true],
        ['refuses in a file, but gives for the token', JSON_ANSWER, 200, 'token', false],
    ])(
        'keeps the token out of the addresses of files after one that the site %s',
        async (_case, byKey, byToken, form, asksAgain) => {
            const url = `${siteUrl}/pluginfile.php/1/a.png`;
            const head = vi.spyOn(TestBed.inject(CoreWSProvider), 'performHead').mockImplementation(async (address) => {
                const status = address.includes('/tokenpluginfile.php/key/') ? byKey : byToken;

                const headers = new Headers({ 'Content-Type': status === JSON_ANSWER ? 'application/json' : 'image/png' });

                return status >= 200 && status < 300 ? ({ headers, status: 200 } as never) : Promise.reject({ status });
            });
            site.setInfo({ ...infoWith(), userprivateaccesskey: 'key' });
            const fixed =
                form === 'key'
                    ? `${siteUrl}/tokenpluginfile.php/key/1/a.png?offline=1`
                    : `${siteUrl}/webservice/pluginfile.php/1/a.png?token=${site.getToken()}&offline=1`;
            await expect(Promise.all([1, 2].map(() => site.checkAndFixPluginfileURL(url)))).resolves.toEqual([fixed, fixed]);
            expect(site.fixPluginfileURL('https://other.example/pluginfile.php/1')).toBe(
                'https://other.example/pluginfile.php/1',
            );

            head.mockClear();
            await expect(site.checkTokenPluginFile(url)).resolves.toBe(form === 'key');
            expect(head.mock.calls.length > 0).toBe(asksAgain);
        },
    );

    it('writes a setting only if it is new, and keeps the last of several', async () => {
        await site.setLocalSiteConfig('order', 'name');
        const write = vi.spyOn(site.getDb(), 'insertRecord');
        await site.setLocalSiteConfig('order', 'name');
        expect(write).not.toHaveBeenCalled();
        await Promise.all(['date', 'name'].map((order) => site.setLocalSiteConfig('order', order)));
        expect(await site.getLocalSiteConfig('order')).toBe('name');
    });

    it('keeps settings of the account', async () => {
        await expect(site.getLocalSiteConfig('sort')).rejects.toThrow();
        await expect(site.getLocalSiteConfig('sort', 'name')).resolves.toBe('name');
        await site.setLocalSiteConfig('sort', 3);
        await expect(site.getLocalSiteConfig('sort', 0)).resolves.toBe(3);
        await site.deleteSiteConfig('sort');
        await expect(site.getLocalSiteConfig('sort', 0)).resolves.toBe(0);
    });
});
