import { HttpEventType, HttpResponse } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting, TestRequest } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';

import { CoreInterceptor } from '@classes/interceptor';
import { DeviceNativeHttp } from '@device/native-http';
import { provideTesting } from '@testing/providers';

import { CoreAppProvider } from './app';
import { CoreWSPreSets, CoreWSProvider } from './ws';

const siteUrl = 'https://school.example';

describe('CoreWSProvider', () => {
    let ws: CoreWSProvider;
    let http: HttpTestingController;

    const call = (preSets: Partial<CoreWSPreSets> = {}, data: object = {}, method = 'core_test') =>
        ws.call(method, data, { siteUrl, wsToken: 'secret', ...preSets });
    const sent = (): TestRequest[] => http.match(() => true);
    const answerWith = (body: Parameters<TestRequest['flush']>[0]): void => sent().forEach((request) => request.flush(body));

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting(), provideHttpClientTesting()] });
        ws = TestBed.inject(CoreWSProvider);
        http = TestBed.inject(HttpTestingController);
        vi.spyOn(console, 'warn').mockReturnValue();
        vi.spyOn(console, 'error').mockReturnValue();
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    it('takes no answer for a refusal that a request got after it was led elsewhere, and had lost what it held', async () => {
        const answer = call();
        const error = { exception: 'invalid_parameter_exception', errorcode: 'invalidparameter', message: 'No' };
        const [request] = sent();
        request.event(new HttpResponse({ body: error, url: request.request.url.replace('//', '//www.') }));

        await expect(answer).rejects.toMatchObject({ errorcode: 'invalidtoken' });
    });

    it('posts a form whose address holds no secret', async () => {
        const answer = call({}, { courseids: ['1', '2'], options: { deep: 'a b' } });
        const [{ request }] = sent();

        expect(request.urlWithParams).toBe(`${siteUrl}/webservice/rest/server.php?brelvowsrestformat=json&wsfunction=core_test`);
        expect(request.headers.get('Content-Type')).toBe('application/x-www-form-urlencoded');
        expect(decodeURIComponent(request.body)).toBe(
            'courseids[0]=1&courseids[1]=2&options[deep]=a b&wsfunction=core_test&wstoken=secret',
        );
        http.verify();
        void answer.catch(() => undefined);
    });

    it.each([
        ['a number zero', { typeExpected: 'number' }, '0', 0],
        ['a boolean', { typeExpected: 'boolean' }, 'false', false],
        ['no answer where none is needed', { responseExpected: false }, null, {}],
        ['a null text where none is needed', { typeExpected: 'boolean', responseExpected: false }, 'null', {}],
        ['a list', {}, [1], [1]],
        ['a text', { typeExpected: 'string' }, 'words', 'words'],
    ] as const)('accepts %s', async (_, preSets, body, expected) => {
        const answer = call(preSets);
        answerWith(body as string);

        await expect(answer).resolves.toEqual(expected);
    });

    it.each([
        ['no answer', {}, null, { message: 'core.serverconnection' }],
        ['words for a number', { typeExpected: 'number' }, 'many', { message: 'core.errorinvalidresponse' }],
        ['a page for a boolean', { typeExpected: 'boolean' }, '<p>Log in</p>', { message: 'core.errorinvalidresponse' }],
        ['a text for a record', {}, 'words', { message: 'core.errorinvalidresponse' }],
        ['a refusal', {}, { exception: 'e', errorcode: 'c', message: 'No.', debuginfo: 'd' }, { errorcode: 'c', message: 'No.' }],
        ['a debug note', {}, { debuginfo: 'd', message: 'Oops' }, { message: 'Error. Oops' }],
        [
            'a refusal where a number was asked for',
            { typeExpected: 'number' },
            '{"exception":"e","errorcode":"invalidtoken","message":"Invalid token"}',
            { errorcode: 'invalidtoken', message: 'Invalid token' },
        ],
    ] as const)('fails on %s', async (_, preSets, body, expected) => {
        const answer = call(preSets);
        answerWith(body as string);

        await expect(answer).rejects.toMatchObject(expected);
    });

    it('tells a lost connection and a missing network from a refusal', async () => {
        const lost = call();
        sent()[0].error(new ProgressEvent('error'));
        await expect(lost).rejects.toMatchObject({ message: 'core.serverconnection', errorcode: undefined });

        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        await expect(call()).rejects.toMatchObject({ message: 'core.networkerrormsg', errorcode: undefined });
        http.verify();
    });

    it.each([
        ['a call', () => call()],
        ['any other request', async () => (await ws.sendHTTPRequest(siteUrl, { method: 'get' })).body],
    ])('waits for a long answer to %s while something of it arrives, and no longer', async (_, ask) => {
        vi.useFakeTimers();
        const slow = ask();
        const stuck = expect(ask()).rejects.toThrow();
        const [slowRequest, stuckRequest] = sent();
        // Else browsers tell only of the whole.
        expect(slowRequest.request.reportDownloadProgress).toBe(true);
        for (let loaded = 1; loaded < 5; loaded++) {
            slowRequest.event({ type: HttpEventType.DownloadProgress, loaded });
            await vi.advanceTimersByTimeAsync(ws.getRequestTimeout() - 1);
        }
        slowRequest.flush({ all: true });
        expect(await slow).toEqual({ all: true });
        await stuck;
        expect(stuckRequest.cancelled).toBe(true);
    });

    it('waits for what changes something until it cannot arrive any more', async () => {
        vi.useFakeTimers();
        const lost = expect(call({ isChange: true })).rejects.toThrow();
        const [request] = sent();
        await vi.advanceTimersByTimeAsync(149_000);
        expect(request.cancelled).toBe(false);
        await vi.advanceTimersByTimeAsync(2000);
        await lost;
    });

    it('gives up what a site takes only for a minute while it can be sent again, also on the road', async () => {
        vi.useFakeTimers();
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isNetworkAccessLimited').mockReturnValue(true);
        const lost = expect(call({ isChange: true, isUrgent: true })).rejects.toThrow();
        const [request] = sent();
        await vi.advanceTimersByTimeAsync(31_000);
        expect(request.cancelled).toBe(true);
        await lost;
    });

    it('takes what a firewall turns away for refused, as long as the site answers other requests', async () => {
        const getCode = async (isSiteThere: boolean) => {
            const failure = call().catch(({ errorcode }) => errorcode);
            const turnAway = (request: TestRequest) => request.flush('<h1>No</h1>', { status: 403, statusText: 'Forbidden' });
            sent().forEach(turnAway);
            const [probe] = await vi.waitUntil(() => {
                const probes = sent();

                return probes.length && probes;
            });
            if (isSiteThere) {
                probe.flush({ errorcode: 'missingparam' });
            } else {
                turnAway(probe);
            }

            return failure;
        };
        expect([await getCode(true), await getCode(false)]).toEqual(['notdone', undefined]);
    });

    describe('when a site has too many requests', () => {
        const tooMany = (request: TestRequest, retryAfter?: string): void =>
            request.flush('', {
                status: 429,
                statusText: 'Too Many Requests',
                headers: retryAfter === undefined ? {} : { 'Retry-After': retryAfter },
            });

        beforeEach(() => vi.useFakeTimers());

        it('holds all calls, then lets one go every 200 ms', async () => {
            const answers = [call(), call()];
            sent().forEach((request) => tooMany(request, '7'));
            await vi.advanceTimersByTimeAsync(0);
            answers.push(call({ siteUrl: 'https://other.example' }));

            await vi.advanceTimersByTimeAsync(7199);
            expect(sent()).toHaveLength(0);
            for (const index of [0, 1, 2]) {
                await vi.advanceTimersByTimeAsync(index ? 200 : 1);
                answerWith({ index });
            }
            await expect(Promise.all(answers)).resolves.toEqual([{ index: 0 }, { index: 1 }, { index: 2 }]);

            const free = call();
            answerWith({ free: true });
            await expect(free).resolves.toEqual({ free: true });
        });

        it('gives up what is still sent back after a minute, with all that waits behind it', async () => {
            const answers = [call(), call()].map((answer) => answer.catch((error: Error) => error));
            const isOver = vi.fn();
            void Promise.all(answers).then(isOver);
            for (let passed = 0; passed < 70; passed++) {
                sent().forEach((request) => tooMany(request));
                await vi.advanceTimersByTimeAsync(1000);
            }
            expect(isOver).toHaveBeenCalledExactlyOnceWith(
                [0, 1].map(() => expect.objectContaining({ message: 'core.serverconnection' })),
            );

            const free = call();
            answerWith({ free: true });
            await expect(free).resolves.toEqual({ free: true });
        });

        it.each([
            ['nothing', undefined, 5],
            ['zero', '0', 5],
            ['a date', 'Wed, 21 Oct 2026 07:28:00 GMT', 5],
            ['a day', '86400', 60],
        ])('waits a bearable time when told %s', async (_, retryAfter, seconds) => {
            const answer = call();
            tooMany(sent()[0], retryAfter);
            await vi.advanceTimersByTimeAsync(seconds * 1000 + 199);
            expect(sent()).toHaveLength(0);
            await vi.advanceTimersByTimeAsync(1);
            answerWith({ late: true });

            await expect(answer).resolves.toEqual({ late: true });
        });
    });

    it('sends a long list in slices and joins the answers in their order', async () => {
        const list = Array.from({ length: 25 }, (_, index) => String(index));
        const answer = call({ splitRequest: { param: 'tocheck', maxLength: 10 } }, { tocheck: list });
        const requests = sent();
        expect(requests.map(({ request }) => request.body.match(/tocheck/g).length)).toEqual([10, 10, 5]);
        requests.reverse().forEach((request, index) => request.flush({ instances: [2 - index], warnings: [] }));

        await expect(answer).resolves.toEqual({ instances: [0, 1, 2], warnings: [] });
    });

    it('turns values into texts', () => {
        expect(
            ws.convertValuesToString({
                a: [1, null, 2],
                b: true,
                c: null,
                d: { e: undefined, f: 'x' },
                brelvowssettingfilter: true,
            }),
        ).toEqual({ a: ['1', '2'], b: '1', d: { f: 'x' }, brelvowssettingfilter: 'true' });
        expect(ws.convertValuesToString({ a: 'Hi 😀', b: '  ' }, true)).toEqual({ a: 'Hi ', b: '  ' });
        expect(ws.convertValuesToString({ a: { b: ['😀'] } }, true)).toBeNull();
        const copied = '<img src="https://site.example/tokenpluginfile.php/KEY/1/a.png?offline=1">';
        expect(ws.convertValuesToString({ a: [{ b: copied }] })).toEqual({
            a: [{ b: '<img src="https://site.example/pluginfile.php/1/a.png">' }],
        });
    });

    it('writes records as form fields', () => {
        const data = { x: null, l: [1, 2], r: { k: true, n: null } };

        expect(decodeURIComponent(CoreInterceptor.serialize(data))).toBe('l[0]=1&l[1]=2&r[k]=true');
        expect(decodeURIComponent(CoreInterceptor.serialize(data, true))).toBe('x=&l[0]=1&l[1]=2&r[k]=true');
        expect(CoreInterceptor.serialize({ 'a b': 'c&d' })).toBe('a%20b=c%26d');
    });

    it('says after a call without token whether the site has the function', async () => {
        const ajax = () => ws.callAjax('core_test', { id: 3 }, { siteUrl });
        const good = ajax();
        const [{ request }] = http.match(`${siteUrl}/lib/ajax/service.php?info=core_test`).map((one) => {
            one.flush([{ error: false, data: { fine: 1 } }]);

            return one;
        });
        expect(JSON.parse(request.body)).toEqual([{ index: 0, methodname: 'core_test', args: { id: '3' } }]);
        await expect(good).resolves.toEqual({ fine: 1 });

        for (const [body, expected] of [
            [[{ error: true, exception: { errorcode: 'invalidrecord', message: 'm' } }], { available: -1, message: 'm' }],
            [[{ error: true, exception: { errorcode: 'other' } }], { available: 1 }],
            [
                { error: 'Coding error', errorcode: 'codingerror' },
                { available: 1, errorcode: 'codingerror' },
            ],
            [[], { available: 0, message: 'core.serverconnection' }],
        ] as const) {
            const bad = ajax();
            answerWith(body as object);
            await expect(bad).rejects.toMatchObject(expected);
        }

        const missing = ajax();
        sent()[0].flush('', { status: 404, statusText: 'Not Found' });
        await expect(missing).rejects.toMatchObject({ available: -1 });
    });

    it('shares a request for headers while it runs, and remembers the type of a file', async () => {
        const url = `${siteUrl}/file`;
        const answers = Promise.all([ws.getRemoteFileMimeType(url), ws.getRemoteFileSize(url)]);
        const headers = { 'Content-Type': 'text/html; charset=utf-8', 'Content-Length': '0' };
        http.expectOne(url).flush('', { headers });
        await expect(answers).resolves.toEqual(['text/html', -1]);

        await expect(ws.getRemoteFileMimeType(url)).resolves.toBe('text/html');
        http.expectNone(url);
        const again = ws.getRemoteFileSize(url);
        http.expectOne(url).flush('', { headers: { 'Content-Length': '12' } });
        await expect(again).resolves.toBe(12);
    });

    it('keeps tokens out of the words of a failure', async () => {
        const text = ws.getText(`${siteUrl}/webservice/pluginfile.php/1/a.css?token=0a1b2c3d&offline=1`);
        sent()[0].flush('', { status: 403, statusText: 'Forbidden' });
        const error = await text.catch((failure) => failure);

        expect(error).toMatchObject({ status: 403, url: `${siteUrl}/webservice/pluginfile.php/1/a.css?token=secret&offline=1` });
        expect(error.message).toContain('403');
        expect(JSON.stringify(error) + error.message).not.toContain('0a1b2c3d');
    });

    describe('without returning before the answer is there', () => {
        const posted = vi.fn();
        let answer: { status: number; responseText: string };

        beforeEach(() => {
            vi.stubGlobal(
                'XMLHttpRequest',
                class {
                    open = posted;
                    setRequestHeader = posted;
                    send = posted;
                    status = answer.status;
                    responseText = answer.responseText;
                },
            );
        });

        afterEach(() => vi.unstubAllGlobals());

        it.each([
            [200, '{"status":true}', { status: true }],
            [200, '{"exception":"e","message":"No."}', { error: true, message: 'No.' }],
            [200, '<p>Log in</p>', { error: true, message: 'core.serverconnection' }],
            [200, '12', { error: true, message: 'core.errorinvalidresponse' }],
            [500, 'Broken', { error: true, message: 'Broken' }],
            [0, '', { error: true, message: '' }],
        ])('returns what status %s with %s means', (status, responseText, expected) => {
            answer = { status, responseText };

            expect(ws.syncCall('core_test', { done: true }, { siteUrl, wsToken: 'secret' })).toEqual(expected);
            expect(posted).toHaveBeenLastCalledWith('done=1&wsfunction=core_test&wstoken=secret');
        });
    });
});

describe('CoreWSProvider on a device with an HTTP client of its own', () => {
    it('sends requests through it', async () => {
        const native = {
            setDefaultHeader: vi.fn(),
            sendRequest: vi.fn(async () => ({ status: 299, data: 'text', headers: { 'Content-Type': 'text/plain' } })),
        };
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: DeviceNativeHttp, useValue: native }] });
        const response = await TestBed.inject(CoreWSProvider).performHead(siteUrl);

        expect(native.setDefaultHeader).toHaveBeenCalledWith('User-Agent', navigator.userAgent);
        expect(native.sendRequest).toHaveBeenCalledWith(siteUrl, { method: 'head', responseType: 'text', timeout: 30000 });
        expect(response).toMatchObject({ status: 299, statusText: '', url: '', body: 'text' });
        expect(response.headers.get('content-type')).toBe('text/plain');
    });
});
