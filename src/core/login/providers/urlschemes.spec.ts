import { TestBed } from '@angular/core/testing';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreConfigConstants } from '@configconstants';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreLoginErrors } from './login-errors';
import { CoreLoginNavigation } from './navigation';
import { CoreLoginQuestions } from './questions';
import { CoreLoginSession } from './session';
import { CoreLoginSignOn } from './sign-on';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { CoreCustomURLSchemesHandleError, CoreCustomURLSchemesProvider } from './urlschemes';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';

describe('CoreCustomURLSchemesProvider', () => {
    let school: RunningDemoSite;
    let sites: CoreSitesProvider;
    let schemes: CoreCustomURLSchemesProvider;

    const login = {
        validateBrowserSSOLogin: vi.fn(),
        isSiteUrlAllowed: vi.fn(async (_siteUrl: string) => true),
        isSSOLoginNeeded: vi.fn(() => false),
        getOAuthIdFromParams: vi.fn(),
        treatUserTokenError: vi.fn(),
        goToNoSitePage: vi.fn(),
        waitForUser: (asked: Promise<boolean>) => asked,
        canLeaveAccount: vi.fn(async () => true),
        confirmAndOpenBrowserForSSOLogin: vi.fn(),
    };
    const router = { enter: vi.fn(), changeAccount: vi.fn(), hasMainMenu: vi.fn() };
    const links = { handleLink: vi.fn(async () => true), handleLinkIn: vi.fn(async () => true), handleRootURL: vi.fn() };
    const confirm = vi.fn(async (_question: string) => undefined);
    const isUser = vi.fn(async () => true);
    const tellWhoIsLoggedIn = vi.fn();

    /** A token of the demo site that no account of the app has. */
    async function getToken(username = 'teacher'): Promise<string> {
        return (await sites.getUserToken(school.url, username, 'quenlark-demo')).token;
    }

    const handle = (url: string) => schemes.handleCustomURL(`quenlarkapp://${url}`);
    const host = () => school.url.replace('http://', '');
    /** What people were asked, as they read it. */
    const getQuestions = () => confirm.mock.calls.map(([question]) => TestBed.inject(CoreTextUtilsProvider).toLine(question));

    beforeAll(async () => (school = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => school.close());

    beforeEach(() => {
        vi.clearAllMocks();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                ...[CoreLoginErrors, CoreLoginNavigation, CoreLoginSession, CoreLoginSignOn].map((provide) => ({
                    provide,
                    useValue: login,
                })),
                { provide: CoreRouter, useValue: router },
                { provide: CoreContentLinksHelperProvider, useValue: links },
                { provide: CoreContentLinksDelegate, useValue: { getSiteUrl: () => undefined } },
            ],
        });
        sites = TestBed.inject(CoreSitesProvider);
        schemes = TestBed.inject(CoreCustomURLSchemesProvider);
        vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showConfirm').mockImplementation(confirm);
        Object.assign(TestBed.inject(CoreLoginQuestions), { isUser, tellWhoIsLoggedIn });
        useTexts({
            'core.login.isnewsite': '{{$a}} is new.',
            'core.login.isotheraccount': 'Another on {{$a}}?',
            'core.login.isyouraccount': 'Yours on {{$a}}?',
        });
        TestBed.inject(CoreInitDelegate).executeInitProcesses();
    });

    it.each([
        ['quenlarkapp://school.example', true],
        ['QuenlarkApp://school.example', true],
        ['https://school.example?next=quenlarkapp://token=abc', false],
    ])('knows whether %s is meant for the app', (url, expected) => expect(schemes.isCustomURL(url)).toBe(expected));

    it('adds the account of a token only with the yes of whose it is, and logs no secret', async () => {
        const hasSites = vi.spyOn(sites, 'hasSites').mockResolvedValue(true);
        const token = await getToken();
        const log = vi.spyOn(console, 'debug');
        const url = `${school.url}?token=${token}&privateToken=P`;

        school.control.forgetRequests();
        confirm.mockRejectedValueOnce(new CoreCanceledError());
        await expect(handle(url)).rejects.toMatchObject({ data: { isAuthenticationURL: true, siteUrl: school.url } });
        expect(school.control.requests()).toEqual([]);
        confirm.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new CoreCanceledError());
        await expect(handle(url)).rejects.toBeInstanceOf(CoreCustomURLSchemesHandleError);
        await expect(sites.getSites()).resolves.toEqual([]);

        await handle(url);
        const [site, account] = [`${host()} is new.`, `Yours on ${host()}? Jonas Lindqvist`];
        expect(getQuestions()).toEqual([site, site, account, site, account]);
        await expect(sites.getSites()).resolves.toMatchObject([{ siteUrl: school.url }]);
        // It is stored only; opening it is up to the link.
        expect(sites.isLoggedIn()).toBe(false);
        expect(links.handleRootURL).toHaveBeenCalledOnce();
        expect(JSON.stringify(log.mock.calls)).not.toContain(token);

        // Nothing of others is there to be reached. Whose account it is counts all the same.
        await sites.deleteSite((await sites.getSites())[0].id);
        hasSites.mockRestore();
        await handle(url);
        expect(getQuestions().slice(5)).toEqual([account]);
    });

    it('opens what a launch names in the account that it belongs to', async () => {
        const student = await logIn(school.url);
        const teacher = await logIn(school.url, 'teacher');

        const course = `${school.url}/course/view.php?id=2`;
        await handle(`student@${host()}?redirect=${encodeURIComponent('/course/view.php?id=2')}`);
        expect(links.handleLinkIn).toHaveBeenLastCalledWith(student, course);

        await handle(`link=student@${school.url}/`);
        expect((await sites.getSite(student)).getURL()).toBe(school.url);
        expect(links.handleRootURL.mock.lastCall?.[0]).toBe(await sites.getSite(student));
        // Somebody else on this device may have sent it.
        expect(getQuestions()).toEqual(Array(2).fill(`Another on ${host()}? Amara Okafor`));

        await handle(`link=${school.url}/mod/page/view.php?id=5`);
        expect(links.handleLink).toHaveBeenLastCalledWith(`${school.url}/mod/page/view.php?id=5`, undefined);

        // The token that an account already has changes nothing.
        await handle(`${host()}?token=${sites.getCurrentSite()?.getToken()}`);
        expect(confirm).toHaveBeenCalledTimes(2);
        expect(sites.getCurrentSiteId()).toBe(teacher);

        // Without anybody's account open, too.
        await sites.logout();
        await handle(`student@${host()}?redirect=${encodeURIComponent(course)}`);
        expect(getQuestions().at(-1)).toBe(`Yours on ${host()}? Amara Okafor`);
    });

    it('says once that a link leads into the account of another user of the site, whatever their name', async () => {
        await logIn(school.url);
        const token = await getToken();
        await handle(`${host()}?token=${token}&redirect=/mod/assign/view.php?id=5`);
        const [{ id }] = (await sites.getSites()).filter(({ fullName }) => fullName === 'Jonas Lindqvist');
        expect(links.handleLinkIn).toHaveBeenCalledExactlyOnceWith(id, `${school.url}/mod/assign/view.php?id=5`);
        await sites.deleteSite(id);
        await sites.logout();
        await handle(`${school.url}?token=${token}`);
        await logIn(school.url);
        await handle(`somebody@${school.url}`);
        const question = `Another on ${host()}?`;
        expect(getQuestions()).toEqual([`${question} Jonas Lindqvist`, `${question} Jonas Lindqvist`, question]);
    });

    it.each([
        ['school.example@evil.example?token=t', 'evil.example'],
        ['https://school.example\\@evil.example/?token=t', 'evil.example'],
        ['link=https://ѕсhооl.example/', 'xn--hl-fmcam3j.example'],
        ['link=https://evil.example:8443/school.example?to=https://school.example/', 'evil.example:8443/school.example'],
        [`${'school.example.'.repeat(9)}evil.example?token=t`, '…\u2060mple.school.example.evil.example'],
        ['not-the-tidewater-school.example.?token=t', 'not-the-tidewater-school.example'],
        [`evil.example/${'school.example/'.repeat(9)}?token=t`, 'evil.example/school.example/scho…'],
    ])('names whose site it is before it asks that for anything: %s', async (url, site) => {
        vi.spyOn(sites, 'hasSites').mockResolvedValue(true);
        const asked = [vi.spyOn(sites, 'checkSite'), vi.spyOn(sites, 'readAccount')];
        confirm.mockRejectedValueOnce(new CoreCanceledError());
        await expect(handle(url)).rejects.toBeInstanceOf(CoreCustomURLSchemesHandleError);
        expect(getQuestions()).toEqual([`${site} is new.`]);
        expect(asked.map((spy) => spy.mock.calls.length)).toEqual([0, 0]);
    });

    it('keeps to the way on which nobody listens in, whatever a link says', async () => {
        vi.spyOn(sites, 'getSites').mockResolvedValue([
            { id: 'own', siteUrl: 'https://known.example', siteHomeId: 1, isLoggedOut: false },
        ]);
        const read = vi.spyOn(sites, 'readAccount').mockRejectedValue(new Error());
        for (const address of ['http://known.example', 'http://other.example', 'https://www.known.example']) {
            await handle(`${address}?token=t`).catch(() => undefined);
        }
        expect(read.mock.calls.map(([siteUrl]) => siteUrl)).toEqual([
            'https://known.example',
            'http://other.example',
            'https://www.known.example',
        ]);
    });

    it('asks nobody about the site that their edition is for', async () => {
        const { siteurl } = CoreConfigConstants;
        CoreConfigConstants.siteurl = school.url;
        await handle(school.url).finally(() => (CoreConfigConstants.siteurl = siteurl));
        expect(login.goToNoSitePage).toHaveBeenCalledOnce();
        expect(confirm).not.toHaveBeenCalled();
    });

    it('warns whoever is led to a login on which others can listen in', async () => {
        const warn = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showErrorModal');
        const [siteUrl, warning] = ['http://school.example', 'core.login.connectionnotencrypted'];
        vi.spyOn(sites, 'checkSite').mockResolvedValueOnce({ siteUrl, code: 0, service: '', warning });
        await handle('link=https://school.example');
        expect(warn.mock.lastCall?.[0]).toBe(warning);
    });

    it('says so too where a site leads on to another one that is new', async () => {
        vi.spyOn(sites, 'hasSites').mockResolvedValue(true);
        const check = vi.spyOn(sites, 'checkSite');
        for (const url of ['known.example', 'known.example?token=t']) {
            check.mockResolvedValueOnce({ siteUrl: 'https://evil.example', code: 0, service: '' });
            confirm.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new CoreCanceledError());
            await expect(handle(url)).rejects.toBeInstanceOf(CoreCustomURLSchemesHandleError);
            expect(getQuestions().slice(-2)).toEqual(['known.example is new.', 'evil.example is new.']);
        }
    });

    it('leads on whoever renews the session of the open account with a code', async () => {
        const siteId = await logIn(school.url);
        await sites.setSiteLoggedOut(siteId, true);
        await handle(`${school.url}?token=${await getToken('student')}`);
        expect(sites.getCurrentSite()?.isLoggedOut()).toBe(false);
        expect(router.enter).toHaveBeenCalledOnce();
    });

    it('keeps what it is to open until the user is in, also through a browser', async () => {
        const link = `${school.url}/course/view.php?id=2`;
        await handle(`${school.url}?redirect=${encodeURIComponent('/course/view.php?id=2')}`);
        expect(login.goToNoSitePage.mock.lastCall?.[2]).toMatchObject({ urlToOpen: link });
        // What is undefined would leave the last link in the form that is open.
        await handle(school.url);
        expect(login.goToNoSitePage.mock.lastCall?.[2]).toMatchObject({ urlToOpen: '' });
        login.isSSOLoginNeeded.mockReturnValueOnce(true);
        await handle(`${school.url}?redirect=${encodeURIComponent(link)}`);
        expect(login.confirmAndOpenBrowserForSSOLogin.mock.lastCall?.[4]).toEqual({ url: link });
    });

    it('leads to a site that is not stored, from another one only with the user’s yes', async () => {
        const college = await startDemoSite({ port: 0, quiet: true });
        const id = await logIn(college.url);

        confirm.mockRejectedValueOnce(new CoreCanceledError());
        await expect(handle(`me@${host()}`)).rejects.toBeInstanceOf(CoreCustomURLSchemesHandleError);
        expect(sites.getCurrentSiteId()).toBe(id);

        await handle(`me@${host()}`);
        expect(sites.isLoggedIn()).toBe(false);
        expect(login.goToNoSitePage).toHaveBeenCalledWith(
            undefined,
            'CoreLoginCredentialsPage',
            expect.objectContaining({ siteUrl: school.url, username: 'me' }),
        );
        await college.close();
    });

    it('is led to no site that its edition is not for', async () => {
        const token = await getToken();
        const own = await logIn(school.url);
        login.isSiteUrlAllowed.mockImplementation(async (siteUrl) => siteUrl === 'https://own.example/');
        const check = vi.spyOn(sites, 'checkSite');

        for (const url of [
            `${school.url}?token=${token}`,
            `${host()}?token=${token}`,
            'https://other.example',
            'link=https://other.example/mod/page/view.php?id=5',
            'https://own.example:x@other.example',
        ]) {
            // Whoever knew the address would offer to log in there.
            await expect(handle(url)).rejects.toMatchObject({
                error: 'This app cannot be used with this site.',
                data: undefined,
            });
        }
        expect([check, confirm].map((spy) => spy.mock.calls.length)).toEqual([0, 0]);
        expect(await sites.getSitesIds()).toEqual([own]);
        await handle(`link=${school.url}/mod/page/view.php?id=5`);
        await handle('https://www.own.example').catch(() => undefined);
        expect(check).toHaveBeenCalledWith('https://www.own.example');
        login.isSiteUrlAllowed.mockImplementation(async () => true);
    });

    describe('with the answer to a sign-on', () => {
        const answer = `token=${btoa('signature:::token')}`;

        it('logs in once, however often the answer arrives', async () => {
            login.validateBrowserSSOLogin.mockResolvedValue({ siteUrl: school.url, token: await getToken() });
            const [first, second] = await Promise.allSettled([handle(`${answer}/#/`), handle(answer)]);

            expect(first.status).toBe('fulfilled');
            expect(second).toMatchObject({ status: 'rejected', reason: { error: 'Duplicated' } });
            expect(login.validateBrowserSSOLogin).toHaveBeenCalledExactlyOnceWith('signature:::token');
            expect(sites.getCurrentSite()?.getInfo()?.username).toBe('teacher');
            expect(confirm).not.toHaveBeenCalled();
            expect(router.enter).toHaveBeenCalledOnce();
            expect(tellWhoIsLoggedIn).toHaveBeenCalledExactlyOnceWith(false);
        });

        it('opens the account of somebody who may be another than the user only with their yes', async () => {
            const siteId = await logIn(school.url);
            await sites.setSiteLoggedOut(siteId, true);
            await sites.logout();
            login.validateBrowserSSOLogin.mockResolvedValue({ siteUrl: school.url, token: await getToken('student') });
            isUser.mockResolvedValueOnce(false);
            await handle(answer);
            expect(isUser).toHaveBeenCalledOnce();
            expect(sites.isLoggedIn()).toBe(false);
            expect((await sites.getSite(siteId)).isLoggedOut()).toBe(true);

            await handle(answer);
            expect(sites.getCurrentSiteId()).toBe(siteId);

            // Nor is a browser empty because its last user has deleted their account.
            await sites.deleteSite(siteId);
            await handle(answer);
            expect(isUser).toHaveBeenCalledTimes(3);
            expect(tellWhoIsLoggedIn).not.toHaveBeenCalled();
        });

        it('leaves no account whose user wants to keep what is written there, but renews its session', async () => {
            const siteId = await logIn(school.url);
            const token = await getToken();
            login.canLeaveAccount.mockResolvedValueOnce(false);
            login.validateBrowserSSOLogin.mockResolvedValue({ siteUrl: school.url, token });
            await handle(answer);
            expect(sites.getCurrentSiteId()).toBe(siteId);
            expect(router.enter).not.toHaveBeenCalled();

            const own = { siteUrl: school.url, token: await getToken('student'), siteId };
            login.validateBrowserSSOLogin.mockResolvedValue(own);
            await handle(answer);
            expect(login.canLeaveAccount).toHaveBeenCalledOnce();
            expect(sites.getCurrentSite()?.getToken()).toBe(own.token);
        });

        const page = { page: 'CoreUserProfilePage', params: { userId: 3 } };

        it.each([
            ['to where the user was', 'student', true, false, 'enter', page, 0],
            ['back to a main menu, which has kept the place', 'student', true, true, 'enter', {}, 0],
            // The browser knew somebody else.
            ['to no place of another', 'teacher', true, true, 'changeAccount', {}, 1],
            ['on whoever leaves one account for another', 'teacher', false, true, 'changeAccount', page, 1],
        ] as const)('leads %s', async (_, username, isRenewal, hasMainMenu, way, place, questions) => {
            router.hasMainMenu.mockReturnValue(hasMainMenu);
            const siteId = await logIn(school.url);
            const launch = { siteUrl: school.url, pageName: page.page, pageParams: page.params, ...(isRenewal && { siteId }) };
            login.validateBrowserSSOLogin.mockResolvedValue({ ...launch, token: await getToken(username) });
            await handle(answer);

            expect(router[way].mock.lastCall).toEqual([{ ...place, siteId: expect.any(String) }]);
            expect(isUser).toHaveBeenCalledTimes(questions);
            // Only somebody else takes the place of what is being written.
            expect(login.canLeaveAccount).toHaveBeenCalledTimes(questions);
        });

        it.each([
            ['stays in an account whose session could not be renewed', false],
            ['leaves one that was logged out', true],
        ])('%s', async (_, isLoggedOut) => {
            const siteId = await logIn(school.url);
            school.control.expireTokens('student');
            const token = await getToken('student');
            login.validateBrowserSSOLogin.mockResolvedValue({ siteUrl: school.url, token, siteId });
            if (isLoggedOut) {
                await sites.setSiteLoggedOut(siteId, true);
            }
            school.control.fail('error500', 'core_webservice_get_site_info');
            await schemes.openCustomURL(`quenlarkapp://${answer}`);
            school.control.behave();
            expect(login.treatUserTokenError).toHaveBeenCalledOnce();
            expect(sites.isLoggedIn()).toBe(!isLoggedOut);
        });

        it('changes nothing when the answer is forged or garbled, and takes the next one', async () => {
            const forged = new Error('Something is wrong');
            login.validateBrowserSSOLogin.mockRejectedValue(forged);
            await expect(handle(answer)).rejects.toEqual(new CoreCustomURLSchemesHandleError(forged));
            await expect(handle('token=%%%')).rejects.toEqual(new CoreCustomURLSchemesHandleError());
            await expect(sites.hasSites()).resolves.toBe(false);
        });
    });
});
