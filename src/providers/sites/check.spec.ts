import { HttpResponse } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';

import { CoreSite, CoreSitePublicConfig } from '../site';
import { CoreConfigConstants } from '@configconstants';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError, CoreWSHttpRequestOptions, CoreWSProvider } from '@providers/ws';
import { provideTesting } from '@testing/providers';

import { CoreSiteCheck } from './check';
import { CoreSiteFinder } from './finder';
import { convertVersionName, CoreSiteVersions } from './versions';

describe('CoreSiteCheck', () => {
    /** What the token page of each address answers; none means that nothing is there. */
    let answers: Record<string, unknown>;
    let requests: string[];
    let config: CoreSitePublicConfig | CoreWSError;
    let check: CoreSiteCheck;

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        check = TestBed.inject(CoreSiteCheck);
        answers = {};
        requests = [];
        config = { enablewebservices: 1, enablemobilewebservice: 1, typeoflogin: 2 };

        vi.spyOn(TestBed.inject(CoreWSProvider), 'sendHTTPRequest').mockImplementation(
            async <T>(url: string, { data }: CoreWSHttpRequestOptions) => {
                const address = url.replace('/login/token.php', '');
                requests.push(address);
                if (!(address in answers)) {
                    throw new Error('Nothing there');
                }
                const answer = answers[address];

                return new HttpResponse<T>({ body: (typeof answer === 'function' ? answer(data) : answer) as T });
            },
        );
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'checkRedirect').mockResolvedValue(true);
        vi.spyOn(CoreSite.prototype, 'checkLocalMobilePlugin').mockResolvedValue({ code: 0 });
        vi.spyOn(CoreSite.prototype, 'getPublicConfig').mockImplementation(async () => {
            if (config instanceof CoreWSError) {
                throw config;
            }

            return config;
        });
    });

    afterEach(() => vi.restoreAllMocks());

    const exists = { error: 'Invalid login', errorcode: 'invalidlogin' };

    it.each([
        ['school.example/', { 'https://school.example': exists }, 'https://school.example', undefined],
        ['school.example/?to=https://evil.example', { 'https://school.example': exists }, 'https://school.example', undefined],
        ['School.Example/Learn', { 'https://school.example/Learn': exists }, 'https://school.example/Learn', undefined],
        ['school.example', { 'http://school.example': exists }, 'http://school.example', 'core.login.connectionnotencrypted'],
        ['localhost:8200', { 'http://localhost:8200': exists }, 'http://localhost:8200', undefined],
        [
            'school.example',
            {
                'https://school.example': { error: 'No', errorcode: 'requirecorrectaccess' },
                'https://www.school.example': exists,
            },
            'https://www.school.example',
            undefined,
        ],
    ])('finds %s', async (address, there, siteUrl, warning) => {
        answers = there;
        await expect(check.checkSite(address)).resolves.toEqual({
            siteUrl,
            code: 2,
            warning,
            service: 'brelvo_mobile_app',
            config,
        });
    });

    it.each([
        ['mailto:me', {}, undefined, 'core.login.invalidsite', 0],
        ['https://school.example', {}, undefined, 'core.cannotconnecttrouble', 4],
        ['https://school.example', { 'https://school.example': null }, undefined, 'core.cannotconnect', 4],
        [
            'https://school.example',
            { 'https://school.example': { error: 'Off', errorcode: 'enablewsdescription' } },
            undefined,
            'Off',
            1,
        ],
        [
            'https://school.example',
            { 'https://school.example': exists },
            { enablewebservices: 0 },
            'core.login.webservicesnotenabled',
            1,
        ],
        [
            'https://school.example',
            { 'https://school.example': exists },
            { enablewebservices: 1, enablemobilewebservice: 1, maintenanceenabled: 1, maintenancemessage: 'Till noon' },
            'core.sitemaintenanceTill noon',
            1,
        ],
        [
            'https://school.example',
            { 'https://school.example': exists },
            new CoreWSError({ message: 'Odd', errorcode: 'codingerror', available: 1 }),
            'core.login.sitehasredirect',
            1,
        ],
    ])('refuses %s when %j answers', async (address, there, answer, message, requestCount) => {
        answers = there;
        config = answer ?? config;
        await expect(check.checkSite(address)).rejects.toMatchObject({ error: message });
        expect(requests).toHaveLength(requestCount);
    });

    it('warns where somebody on the way could have led the app elsewhere', async () => {
        answers = { 'http://school.example': exists };
        vi.mocked(CoreSite.prototype.getPublicConfig).mockImplementation(async function (this: CoreSite) {
            this.siteUrl = 'https://other.example';

            return config as CoreSitePublicConfig;
        });
        await expect(check.checkSite('school.example')).resolves.toMatchObject({ warning: 'core.login.connectionnotencrypted' });

        answers = { 'https://school.example': exists };
        await expect(check.checkSite('school.example')).resolves.toMatchObject({
            siteUrl: 'https://other.example',
            warning: undefined,
        });
    });

    it('warns of a connection that others can read, whatever else the site warns of', async () => {
        answers = { 'http://school.example': exists };
        vi.mocked(CoreSite.prototype.checkLocalMobilePlugin).mockResolvedValue({ code: 0, warning: 'other' });

        await expect(check.checkSite('school.example')).resolves.toMatchObject({ warning: 'core.login.connectionnotencrypted' });
    });

    it('asks for a token, once more with "www." when the site wants that, and never a third time', async () => {
        const url = 'https://school.example';
        const wrongAddress = { error: 'Wrong address', errorcode: 'requirecorrectaccess' };
        answers = { [url]: wrongAddress, 'https://www.school.example': { token: 'T' } };
        await expect(check.getUserToken(url, 'me', 'secret')).resolves.toEqual({
            token: 'T',
            siteUrl: 'https://www.school.example',
            privateToken: undefined,
        });

        answers = { [url]: wrongAddress, 'https://www.school.example': wrongAddress };
        requests.length = 0;
        await expect(check.getUserToken(url, 'me', 'secret')).rejects.toMatchObject({ errorcode: 'requirecorrectaccess' });
        expect(requests).toHaveLength(2);
    });

    it.each([
        [undefined, 'core.cannotconnecttrouble', undefined],
        [null, 'core.cannotconnecttrouble', undefined],
        [{}, 'core.login.invalidaccount', undefined],
        [{ error: 'Gone', errorcode: 'missingparam' }, 'core.login.sitehasredirect', undefined],
        [{ error: 'Wrong', errorcode: 'invalidlogin' }, 'Wrong', 'invalidlogin'],
    ])('explains the token answer %j', async (answer, error, errorcode) => {
        answers = answer === undefined ? {} : { 'https://school.example': answer };
        await expect(check.getUserToken('https://school.example', 'me', 'secret')).rejects.toMatchObject({ error, errorcode });
    });

    it('asks for tokens of the extended service when the site has it, at its real address too', async () => {
        answers = { 'https://school.example': exists };
        vi.mocked(CoreSite.prototype.checkLocalMobilePlugin).mockResolvedValue({ code: 1, service: 'local_mobile' });
        await check.checkSite('school.example');

        expect(check.determineService('http://school.example')).toBe('local_mobile');
        expect(check.determineService('https://other.example')).toBe('brelvo_mobile_app');
    });
});

describe('CoreSiteFinder', () => {
    it('knows the demo accounts, and asks the edition’s sites and its directory', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const finder = TestBed.inject(CoreSiteFinder);
        expect(finder.getDemoSite(' Student ')).toMatchObject({ username: 'student' });
        expect(finder.getDemoSite('constructor')).toBeUndefined();
        await expect(finder.search('tide')).resolves.toEqual([]);

        const own = { url: 'https://tide.example', name: 'Tidewater' };
        const found = { url: 'https://tides.example', name: 'Tides' };
        const body = [found];
        const { siteurl, sitedirectory } = CoreConfigConstants;
        Object.assign(CoreConfigConstants, {
            siteurl: [own, { url: 'https://other.example' }],
            sitedirectory: 'https://sites.example',
        });
        const send = vi.spyOn(TestBed.inject(CoreWSProvider), 'sendHTTPRequest').mockResolvedValue(new HttpResponse({ body }));
        try {
            await expect(finder.search(' Tide')).resolves.toEqual([own, found]);
            expect(send).toHaveBeenCalledWith('https://sites.example', { method: 'get', params: { search: 'tide' } });
        } finally {
            Object.assign(CoreConfigConstants, { siteurl, sitedirectory });
        }
    });
});

describe('versions', () => {
    it.each([
        [{ version: '2016052300' }, 1],
        [{ version: '2016052299', release: '3.0.5 (Build: 1)' }, -1],
        [{ release: '3.1 (Build: 20160523)' }, 1],
        [{ release: '3.10+' }, 1],
        [{ release: 'unknown' }, -1],
        [{ version: 2021051700, functions: [{ name: 'tool_program_get_user_programs' }] }, 3],
    ])('judges a site by %j', (info, outcome) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const site = { username: 'me', userid: 1, siteurl: 'https://school.example', ...info };
        expect(TestBed.inject(CoreSiteVersions).check(site)).toBe(outcome);
    });

    it.each([
        ['3.9.4', 30904],
        ['3.9.4-dev.1', 30904],
        ['3.9.4.1', 30904],
        ['3.10', 31000],
        ['4', 40000],
        ['3.9.4+', NaN],
    ])('reads app version %s', (name, value) => expect(convertVersionName(name)).toBe(value));
});
