import { TestBed } from '@angular/core/testing';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreLoginErrors } from './login-errors';
import { CoreLoginNavigation } from './navigation';
import { CoreLoginSession } from './session';
import { CoreLoginSignOn } from './sign-on';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { CoreCustomURLSchemesHandleError, CoreCustomURLSchemesProvider } from './urlschemes';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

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
        tellWhoIsLoggedIn: vi.fn(),
        isUser: vi.fn(async (_fullName: string) => true),
        canLeaveAccount: vi.fn(async () => true),
        confirmAndOpenBrowserForSSOLogin: vi.fn(),
    };
    const router = { enter: vi.fn(), changeAccount: vi.fn(), hasMainMenu: vi.fn() };
    const links = { handleLink: vi.fn(async () => true), handleRootURL: vi.fn() };
    const confirm = vi.fn(async (_question: string) => undefined);

    /** A token of the demo site that no account of the app has. */
    async function getToken(username = 'teacher'): Promise<string> {
        return (await sites.getUserToken(school.url, username, 'quenlark-demo')).token;
    }

    const handle = (url: string) => schemes.handleCustomURL(`quenlarkapp://${url}`);
    const host = () => school.url.replace('http://', '');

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
        TestBed.inject(CoreInitDelegate).executeInitProcesses();
    });

    it.each([
        ['quenlarkapp://school.example', true],
        ['QuenlarkApp://school.example', true],
        ['https://school.example?next=quenlarkapp://token=abc', false],
    ])('knows whether %s is meant for the app', (url, expected) => expect(schemes.isCustomURL(url)).toBe(expected));

    it('adds the account of a token only with the yes of whose it is, and logs no secret', async () => {
        useTexts({ 'core.login.isthatyouinlink': '{{name}} on {{site}}?' });
        const token = await getToken();
        const log = vi.spyOn(console, 'debug');
        const url = `${school.url}?token=${token}&privateToken=P`;

        confirm.mockRejectedValueOnce(new CoreCanceledError());
        await expect(handle(url)).rejects.toMatchObject({ data: { isAuthenticationURL: true, siteUrl: school.url } });
        await expect(sites.hasSites()).resolves.toBe(false);

        await handle(url);
        expect(confirm.mock.calls.map(([question]) => question)).toEqual(Array(2).fill(`Jonas Lindqvist on ${host()}?`));
        await expect(sites.getSites()).resolves.toMatchObject([{ siteUrl: school.url }]);
        // It is stored only; opening it is up to the link.
        expect(sites.isLoggedIn()).toBe(false);
        expect(links.handleRootURL).toHaveBeenCalledOnce();
        expect(JSON.stringify(log.mock.calls)).not.toContain(token);
    });

    it('opens what a launch names in the account that it belongs to', async () => {
        const student = await logIn(school.url);
        const teacher = await logIn(school.url, 'teacher');

        await handle(`student@${host()}?redirect=${encodeURIComponent('/course/view.php?id=2')}`);
        expect(links.handleLink).toHaveBeenLastCalledWith(`${school.url}/course/view.php?id=2`, 'student');

        await handle(`link=student@${school.url}/`);
        expect((await sites.getSite(student)).getURL()).toBe(school.url);
        expect(links.handleRootURL.mock.lastCall?.[0]).toBe(await sites.getSite(student));
        // Somebody else on this device may have sent it.
        expect(confirm).toHaveBeenCalledTimes(2);

        await handle(`link=${school.url}/mod/page/view.php?id=5`);
        expect(links.handleLink).toHaveBeenLastCalledWith(`${school.url}/mod/page/view.php?id=5`, undefined);

        // The token that an account already has changes nothing.
        await handle(`${host()}?token=${sites.getCurrentSite()?.getToken()}`);
        expect(confirm).toHaveBeenCalledTimes(2);
        expect(sites.getCurrentSiteId()).toBe(teacher);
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
            await expect(handle(url)).rejects.toMatchObject({ error: 'core.errorurlschemeinvalidsite', data: undefined });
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
            expect(login.tellWhoIsLoggedIn).toHaveBeenCalledExactlyOnceWith(false);
        });

        it('opens the account of somebody who may be another than the user only with their yes', async () => {
            const siteId = await logIn(school.url);
            await sites.setSiteLoggedOut(siteId, true);
            await sites.logout();
            login.validateBrowserSSOLogin.mockResolvedValue({ siteUrl: school.url, token: await getToken('student') });
            login.isUser.mockResolvedValueOnce(false);
            await handle(answer);
            expect(login.isUser).toHaveBeenCalledExactlyOnceWith('Amara Okafor');
            expect(sites.isLoggedIn()).toBe(false);
            expect((await sites.getSite(siteId)).isLoggedOut()).toBe(true);

            await handle(answer);
            expect(sites.getCurrentSiteId()).toBe(siteId);

            // Nor is a browser empty because its last user has deleted their account.
            await sites.deleteSite(siteId);
            await handle(answer);
            expect(login.isUser).toHaveBeenCalledTimes(3);
            expect(login.tellWhoIsLoggedIn).not.toHaveBeenCalled();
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
            expect(login.isUser).toHaveBeenCalledTimes(questions);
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
