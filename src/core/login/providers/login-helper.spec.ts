import { TestBed } from '@angular/core/testing';
import SparkMD5 from 'spark-md5';

import { CoreConfigConstants } from '@configconstants';
import { CoreConstants } from '@singletons/constants';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { DeviceInAppBrowser, InAppBrowserWindow } from '@device/in-app-browser';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventSessionExpiredData, CoreEventsProvider } from '@providers/events';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError, CoreWSProvider } from '@providers/ws';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';

import { CoreLoginCronHandler } from './cron-handler';
import { CoreLoginErrors } from './login-errors';
import { CoreLoginHelperProvider } from './login-helper-for-scripts';
import { CoreLoginNavigation } from './navigation';
import { CoreLoginPasswords } from './passwords';
import { CoreLoginQuestions } from './questions';
import { CoreLoginSession } from './session';
import { CoreLoginSignOn } from './sign-on';
import { formatProfileFieldsForSignup, getValidIdentityProviders } from './site-settings';

const MENU = 'CoreMainMenuPage';
const RECONNECT = 'CoreLoginReconnectPage';

describe('CoreLoginHelperProvider', () => {
    let school: RunningDemoSite;
    let helper: CoreLoginHelperProvider;
    let navigation: CoreLoginNavigation;
    let passwords: CoreLoginPasswords;
    let session: CoreLoginSession;
    let signOn: CoreLoginSignOn;
    let stack: TestStack;
    let app: CoreAppProvider;
    let sites: CoreSitesProvider;
    let events: CoreEventsProvider;
    let opened: { url: string; isLaunchStored: boolean }[];
    let overlays: TestOverlays;

    beforeAll(async () => (school = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => school.close());

    beforeEach(() => {
        school.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        helper = TestBed.inject(CoreLoginHelperProvider);
        navigation = TestBed.inject(CoreLoginNavigation);
        passwords = TestBed.inject(CoreLoginPasswords);
        session = TestBed.inject(CoreLoginSession);
        signOn = TestBed.inject(CoreLoginSignOn);
        app = TestBed.inject(CoreAppProvider);
        sites = TestBed.inject(CoreSitesProvider);
        events = TestBed.inject(CoreEventsProvider);
        overlays = TestBed.inject(TestOverlays);
        stack = new TestStack();
        app.setRootNavController(stack.controller);

        opened = [];
        const config = TestBed.inject(CoreConfigProvider);
        const open = async (url: string) => {
            // What is stored at the very moment when the browser opens.
            const stored = config.has(CoreConstants.LOGIN_LAUNCH_DATA);
            opened.push({ url, isLaunchStored: await stored });
        };
        const utils = TestBed.inject(CoreUtilsProvider);
        vi.spyOn(utils, 'openInBrowser').mockImplementation((url) => void open(url));
        vi.spyOn(utils, 'openInApp').mockImplementation((url) => void open(url));
    });

    afterEach(() => vi.restoreAllMocks());

    describe('leading to a screen', () => {
        it('gives every page of the login area a sensible way back', async () => {
            await navigation.goToNoSitePage(undefined, 'CoreLoginCredentialsPage', { siteUrl: 'a' });
            expect(stack.names).toEqual(['CoreLoginSitePage', 'CoreLoginCredentialsPage']);
            // Another link to the site leaves what is typed there; the password of another site must not go to this one.
            const form = stack.top;
            await navigation.goToNoSitePage(undefined, 'CoreLoginCredentialsPage', { siteUrl: 'a', urlToOpen: 'a/x' });
            expect(stack.top).toBe(form);
            expect(form?.params).toEqual({ siteUrl: 'a', urlToOpen: 'a/x' });
            await navigation.goToNoSitePage(undefined, 'CoreLoginCredentialsPage', { siteUrl: 'b' });
            expect(stack.names).toEqual(['CoreLoginSitePage', 'CoreLoginCredentialsPage']);
            expect(stack.top?.params).toEqual({ siteUrl: 'b' });

            await logIn(school.url);
            await navigation.goToNoSitePage(undefined, 'CoreLoginSitePage');
            expect(stack.names).toEqual(['CoreLoginSitesPage', 'CoreLoginSitePage']);
            await navigation.goToNoSitePage(undefined, 'CoreLoginCredentialsPage');
            expect(stack.names).toEqual(['CoreLoginSitesPage', 'CoreLoginSitePage', 'CoreLoginCredentialsPage']);
            await navigation.goToNoSitePage(undefined, 'CoreLoginSitesPage');
            expect(stack.names).toEqual(['CoreLoginSitesPage']);
        });

        it('keeps the last page asked for until the main menu opens, for five seconds', () => {
            vi.useFakeTimers();
            const shown: string[] = [];
            events.on(CoreEventsProvider.LOAD_PAGE_MAIN_MENU, ({ redirectPage }) => shown.push(redirectPage));

            void helper.loadPageInMainMenu('TestFirst');
            void helper.loadPageInMainMenu('TestSecond');
            vi.advanceTimersByTime(4000);
            app.setMainMenuOpen(1, true);
            expect(shown).toEqual(['TestSecond']);

            app.setMainMenuOpen(1, false);
            void helper.loadPageInMainMenu('TestLate');
            vi.advanceTimersByTime(5000);
            app.setMainMenuOpen(2, true);
            expect(shown).toEqual(['TestSecond']);
            vi.useRealTimers();
        });

        it('keeps the last notice that somebody tapped until they have logged in, however long that takes', async () => {
            const siteId = await logIn(school.url);
            vi.useFakeTimers();
            const shown: string[] = [];
            events.on(CoreEventsProvider.LOAD_PAGE_MAIN_MENU, ({ redirectPage }) => shown.push(redirectPage));
            const router = TestBed.inject(CoreRouter);

            router.want({ siteId, page: 'TestFirst' });
            void helper.redirect('TestSecond', {}, siteId);
            vi.advanceTimersByTime(60_000);
            app.setMainMenuOpen(1, true);
            expect(shown).toEqual(['TestSecond']);

            // After the end of a session the menu still stands below the login.
            router.want({ siteId, page: 'TestFirst' });
            void helper.redirect('TestThird', {}, siteId);
            app.setMainMenuOpen(1, true);
            expect(shown).toEqual(['TestSecond', 'TestThird']);
            vi.useRealTimers();
        });

        it('opens a page of another account, through a restart where plug-ins are loaded', async () => {
            await helper.redirect('TestPage', {});
            expect(stack.names).toEqual(['CoreLoginSitesPage']);

            const student = await logIn(school.url);
            const teacher = await logIn(school.url, 'teacher');
            await helper.redirect('TestPage', { id: 1 }, student);
            expect(sites.getCurrentSiteId()).toBe(student);
            expect(stack.names).toEqual([MENU]);
            const shown = vi.fn();
            events.on(CoreEventsProvider.LOAD_PAGE_MAIN_MENU, shown);
            app.setMainMenuOpen(1, true);
            expect(shown).toHaveBeenCalledExactlyOnceWith({ redirectPage: 'TestPage', redirectParams: { id: 1 } });

            TestBed.inject(CoreSitePluginsLoading).hasSitePluginsLoaded = true;
            await helper.redirect('TestPage', { id: 2 }, teacher);
            expect(sites.isLoggedIn()).toBe(false);
            expect(app.getRedirect()).toMatchObject({ siteId: teacher, page: 'TestPage', params: { id: 2 } });
            app.storeRedirect('', '', '');
        });
    });

    it('leads nobody away from what a site wants next, while that is still coming in', async () => {
        await logIn(school.url);
        await helper.goToSiteInitialPage();
        const coming = stack.controller.push('CoreLoginSitePolicyPage', {});
        await helper.goToSiteInitialPage();
        await coming;
        expect(stack.names).toEqual([MENU, 'CoreLoginSitePolicyPage']);
    });

    it('has for scripts of sites whatever they call, though others do the work', async () => {
        const screens = 'goToAddSite goToNoSitePage goToSiteInitialPage openMainMenu loadSiteAndPage loadPageInMainMenu redirect';
        const demands =
            'sessionExpired passwordChangeForced sitePolicyNotAgreed getSitePolicy acceptSitePolicy openInAppForEdit checkLogout ' +
            'isSiteLoggedOut';
        const signOns =
            'isSSOLoginNeeded isSSOEmbeddedBrowser shouldShowSSOConfirm confirmAndOpenBrowserForSSOLogin openBrowserForSSOLogin ' +
            'openBrowserForOAuthLogin prepareForSSOLogin validateBrowserSSOLogin getOAuthIdFromParams handleSSOLoginAuthentication';
        const resets =
            'forgottenPasswordClicked canRequestPasswordReset requestPasswordReset openForgottenPassword openChangePassword';
        const errors = 'treatUserTokenError showNotConfirmedModal getErrorMessages';
        const settings =
            'getLogoUrl getLogoutLabel getDisabledFeatures isFeatureDisabled isEmailSignupDisabled isForgottenPasswordDisabled ' +
            'getValidIdentityProviders formatProfileFieldsForSignup isFixedUrlSet hasSeveralFixedSites getFixedSites isSiteUrlAllowed';
        const known = [screens, demands, signOns, resets, errors, settings].join(' ').split(' ');
        const asScripts = helper as unknown as Record<string, (...args: unknown[]) => unknown>;
        expect(known.filter((name) => typeof asScripts[name] !== 'function')).toEqual([]);

        expect(asScripts['isFeatureDisabled']('x', { tool_mobile_disabledfeatures: 'x,y' })).toBe(true);
        await asScripts['goToAddSite'](true);
        expect(stack.names).toEqual(['CoreLoginSitePage']);
        helper.waitingForBrowser = true;
        expect(session.waitingForBrowser).toBe(true);
    });

    it('opens a link after its account has logged in again, without which the site tells nothing', async () => {
        const student = await logIn(school.url);
        await logIn(school.url, 'teacher');
        await sites.setSiteLoggedOut(student, true);
        const asked = new Promise<CoreEventSessionExpiredData>((resolve) =>
            events.on(CoreEventsProvider.SESSION_EXPIRED, resolve),
        );
        const url = `${school.url}/mod/page/view.php?id=12`;
        const action = vi.fn();
        await TestBed.inject(CoreContentLinksHelperProvider).openIn(student, url, { action });
        expect([(await asked).siteId, action.mock.calls]).toEqual([student, []]);

        const links = TestBed.inject(CoreContentLinksDelegate);
        vi.spyOn(links, 'getActionsFor').mockResolvedValue([{ message: '', icon: '', sites: [student], action }]);
        await helper.goToSiteInitialPage();
        app.setMainMenuOpen(1, true);
        await vi.waitUntil(() => action.mock.calls.length);
        expect(links.getActionsFor).toHaveBeenCalledExactlyOnceWith(url);
    });

    describe('logging in with a browser', () => {
        const browserLogin = () =>
            helper.openBrowserForSSOLogin(school.url, CoreConstants.LOGIN_SSO_CODE, 'service', undefined, 'TestPage');
        const answerTo = (url: string, siteUrl = school.url) =>
            SparkMD5.hash(siteUrl + new URL(url).searchParams.get('passport')) + ':::token:::private';

        it('records the login before the browser opens', async () => {
            await browserLogin();
            await vi.waitUntil(() => opened.length);
            const scheme = TestBed.inject(DeviceInAppBrowser).getReturnScheme();
            expect(opened[0].url).toMatch(
                /^http:.*\/local\/mobile\/launch\.php\?service=service&passport=\d+(\.\d+)?(e-\d+)?&urlscheme=/,
            );
            expect(opened[0].url.endsWith(scheme)).toBe(true);
            expect(opened[0].isLaunchStored).toBe(true);
        });

        it('takes the answer to the last login, once, signed with either scheme', async () => {
            await browserLogin();
            await vi.waitUntil(() => opened.length);
            const secure = school.url.replace('http:', 'https:');
            const answer = answerTo(opened[0].url, secure);
            await expect(signOn.validateBrowserSSOLogin(answer)).resolves.toEqual({
                siteUrl: secure,
                token: 'token',
                privateToken: 'private',
                pageName: 'TestPage',
                pageParams: {},
                ssoUrlParams: {},
            });
            await expect(signOn.validateBrowserSSOLogin(answer)).rejects.toThrow('core.login.signonnotexpected');
        });

        it('takes nothing after a forged answer, not even the right one', async () => {
            await browserLogin();
            await vi.waitUntil(() => opened.length);
            await expect(signOn.validateBrowserSSOLogin('forged:::token')).rejects.toThrow('core.login.signonnotexpected');
            await expect(signOn.validateBrowserSSOLogin(answerTo(opened[0].url))).rejects.toThrow();
        });

        it('offers the identity providers that the site has and the app may use', async () => {
            const provider = (id: number, root = school.url) => ({
                name: `${id}`,
                url: `${root}/auth/oauth2/login.php?id=${id}`,
            });
            const config = {
                wwwroot: school.url,
                identityproviders: [provider(1), provider(2), provider(3, 'https://elsewhere.example')],
                tool_mobile_disabledfeatures: 'NoDelegate_IdentityProvider_2',
            };
            expect(getValidIdentityProviders(config).map(({ name }) => name)).toEqual(['1']);
            expect(getValidIdentityProviders(config, 'NoDelegate_IdentityProviders')).toEqual([]);

            await expect(helper.openBrowserForOAuthLogin(school.url, { name: '', url: `${school.url}/auth` })).resolves.toBe(
                false,
            );
            await expect(helper.openBrowserForOAuthLogin(school.url, provider(1))).resolves.toBe(true);
            await vi.waitUntil(() => opened.length);
            expect(opened).toEqual([
                { url: expect.stringMatching(/\/admin\/tool\/mobile\/launch\.php\?.*&oauthsso=1$/), isLaunchStored: true },
            ]);
        });
    });

    describe('when a session ends', () => {
        it('asks for the password above the main menu, and leads back to it', async () => {
            const siteId = await logIn(school.url);
            await helper.goToSiteInitialPage();
            const [menu] = stack.controller.pages();

            await Promise.all([session.sessionExpired({ siteId }), session.sessionExpired({ siteId })]);
            await session.sessionExpired({ siteId: 'other' });
            expect(stack.names).toEqual([MENU, RECONNECT]);
            expect(stack.top?.params).toMatchObject({ siteId, infoSiteUrl: school.url, siteUrl: school.url });

            await helper.goToSiteInitialPage(stack.controller);
            expect(stack.controller.pages()).toEqual([menu]);

            // So that nothing is lost there that was being written, whatever else the site asks for.
            session.passwordChangeForced(siteId);
            await vi.waitUntil(() => stack.top?.name === 'CoreLoginChangePasswordPage');
            expect(stack.controller.pages()[0]).toBe(menu);
        });

        it('takes the question for the password away again if a link has brought a login while it was coming in', async () => {
            const siteId = await logIn(school.url);
            await helper.goToSiteInitialPage();
            const show = stack.show.bind(stack);
            vi.spyOn(stack, 'show').mockImplementationOnce(async (change) => {
                sites.getCurrentSite()!.setToken('another');
                void helper.goToSiteInitialPage();

                return show(change);
            });
            await session.sessionExpired({ siteId });
            expect(stack.names).toEqual([MENU]);
        });

        it('gives neither token nor password to where somebody on the way may have led', async () => {
            const siteId = await logIn(school.url);
            await helper.goToSiteInitialPage();
            const check = await sites.checkSite(school.url);
            const elsewhere = { siteUrl: 'https://elsewhere.example', warning: 'core.login.connectionnotencrypted' };
            vi.spyOn(sites, 'checkSite').mockResolvedValue({ ...check, ...elsewhere });
            const follow = vi.spyOn(sites, 'followSite');
            await session.sessionExpired({ siteId });
            expect(stack.names).toEqual([MENU]);
            expect(follow).not.toHaveBeenCalled();
        });

        it('shows the place of the user anew once after a site has moved, however many requests have failed', async () => {
            const siteId = await logIn(school.url);
            await helper.goToSiteInitialPage();
            const tab = new TestStack(stack.controller);
            await tab.controller.setPages([{ name: 'TestHome' }, { name: 'TestCourse' }]);
            const place = tab.top;
            const insert = vi.spyOn(tab.controller, 'insert');
            const check = await sites.checkSite(school.url);
            vi.spyOn(sites, 'checkSite').mockResolvedValue({ ...check, siteUrl: 'https://moved.example' });
            vi.spyOn(sites, 'followSite').mockResolvedValue(true);

            await Promise.all([session.sessionExpired({ siteId }), session.sessionExpired({ siteId })]);
            expect(tab.names).toEqual(['TestHome', 'TestCourse']);
            expect(tab.top).not.toBe(place);
            expect(insert).toHaveBeenCalledTimes(1);

            // A page that is still coming in is the place of the user by then.
            const below = tab.top;
            const show = tab.show.bind(tab);
            vi.spyOn(tab, 'show').mockImplementationOnce(async (change) => {
                await new Promise((resolve) => setTimeout(resolve));

                return show(change);
            });
            const arriving = { id: 1 };
            void tab.controller.push('TestForum', arriving);
            await session.sessionExpired({ siteId });
            expect(tab.names).toEqual(['TestHome', 'TestCourse', 'TestForum']);
            expect(tab.controller.pages()[1]).toBe(below);
            expect(insert).toHaveBeenLastCalledWith(3, 'TestForum', arriving, { animate: false });
        });

        it.each([
            ['says that there is no network', {}, [MENU]],
            ['asks for the password if the site ends the session there', { errorcode: 'invalidtoken' }, [MENU, RECONNECT]],
        ])('%s when a site that has moved cannot be followed', async (_, fields, names) => {
            const siteId = await logIn(school.url);
            await helper.goToSiteInitialPage();
            const check = await sites.checkSite(school.url);
            vi.spyOn(sites, 'checkSite').mockResolvedValue({ ...check, siteUrl: 'https://moved.example' });
            vi.spyOn(sites, 'followSite').mockRejectedValue(new CoreWSError({ message: 'No way', ...fields }));
            await session.sessionExpired({ siteId });
            expect(stack.names).toEqual(names);
            if (names.length === 1) {
                expect((await overlays.nextAlert()).textContent).toContain('No way');
            }
        });

        it('takes along what is stored when a site moves while the app is open', async () => {
            // The files are among it.
            TestBed.inject(CoreFilepoolStore);
            const siteId = await logIn(school.url);
            const siteUrl = school.control.move();
            await TestBed.inject(CoreLoginCronHandler).execute(siteId);
            await expect(sites.getSites([siteId])).resolves.toMatchObject([{ siteUrl }]);
        });

        it('asks nobody who has logged in again before the site had answered', async () => {
            const siteId = await logIn(school.url);
            await helper.goToSiteInitialPage();
            const checkSite = sites.checkSite.bind(sites);
            vi.spyOn(sites, 'checkSite').mockImplementation(async (url) => {
                await sites.updateSiteTokenBySiteId(siteId, 'another');

                return checkSite(url);
            });
            await session.sessionExpired({ siteId });
            expect(stack.names).toEqual([MENU]);
        });

        it('keeps nobody waiting for a silent site', async () => {
            const siteId = await logIn(school.url);
            vi.spyOn(sites, 'checkSite').mockReturnValue(new Promise(() => undefined));
            vi.useFakeTimers();
            void session.sessionExpired({ siteId });
            const waited = session.whenSiteChecked();
            await vi.advanceTimersByTimeAsync(10_000);
            vi.useRealTimers();
            await waited;
        });

        it('asks once before it opens a browser', async () => {
            const siteId = await logIn(school.url);
            school.control.setPublicConfig('typeoflogin', CoreConstants.LOGIN_SSO_CODE);

            const expired = [session.sessionExpired({ siteId }), session.sessionExpired({ siteId })];
            await (await overlays.nextAlert()).press('core.ok');
            await Promise.all(expired);
            await session.sessionExpired({ siteId });
            expect(overlays.alerts).toHaveLength(1);
            expect(session.waitingForBrowser).toBe(true);
            await vi.waitUntil(() => opened.length);

            session.waitingForBrowser = false;
            const again = session.sessionExpired({ siteId });
            await vi.waitUntil(() => overlays.alerts.length === 2);
            await (await overlays.nextAlert()).press('core.cancel');
            await again;
            expect(sites.isLoggedIn()).toBe(false);
        });

        it('asks nothing else for as long as the user thinks about whose login a browser has brought', async () => {
            const siteId = await logIn(school.url);
            school.control.setPublicConfig('typeoflogin', CoreConstants.LOGIN_SSO_CODE);
            // The mark of the sign-on itself ends after some seconds.
            const account = { id: '', siteUrl: school.url, token: '', privateToken: '', loggedOut: false };
            const asked = session.waitForUser(TestBed.inject(CoreLoginQuestions).isUser(account));
            const alert = await overlays.nextAlert();
            await session.sessionExpired({ siteId });
            expect(overlays.alerts).toHaveLength(1);
            await alert.press('core.yes');
            expect(await asked).toBe(true);
        });

        it('leaves a logged-out account whose site cannot be reached, and only that', async () => {
            const siteId = await logIn(school.url);
            vi.spyOn(sites, 'checkSite').mockRejectedValue(new Error('No way'));
            await session.sessionExpired({ siteId });
            expect(sites.isLoggedIn()).toBe(true);
            const alert = await overlays.nextAlert();
            expect(alert.textContent).toContain('No way');
            await alert.dismiss();

            await sites.setSiteLoggedOut(siteId, true);
            await session.sessionExpired({ siteId });
            expect(sites.isLoggedIn()).toBe(false);
            expect((await overlays.nextAlert()).textContent).toContain('No way');
        });
    });

    it('leaves the reconnect page of those who come back from a browser without a login, and of nobody else', async () => {
        const siteId = await logIn(school.url);
        await sites.setSiteLoggedOut(siteId, true);
        await stack.controller.setRoot(RECONNECT);
        session.checkLogout();
        expect(sites.isLoggedIn()).toBe(true);

        await helper.openBrowserForOAuthLogin(school.url, { name: '', url: `${school.url}?id=1` });
        app.startSSOAuthentication();
        session.checkLogout();
        expect(sites.isLoggedIn()).toBe(true);

        app.finishSSOAuthentication();
        await helper.openBrowserForOAuthLogin(school.url, { name: '', url: `${school.url}?id=1` });
        session.checkLogout();
        expect(sites.isLoggedIn()).toBe(false);
    });

    it('leads on whoever has filled in their profile only once the site has said so', async () => {
        const siteId = await logIn(school.url);
        const admitted = vi.fn();
        events.on(CoreEventsProvider.USER_ADMITTED, admitted);
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'openInApp').mockReturnValue({} as InAppBrowserWindow);
        const asked = session.profileNotComplete(siteId);
        await (await overlays.nextAlert()).press('core.ok');
        await asked;

        const isOnline = vi.spyOn(app, 'isOnline').mockReturnValue(false);
        await session.checkProfile();
        expect(admitted).not.toHaveBeenCalled();
        isOnline.mockRestore();
        // Nor is anybody led away from what the site wants next.
        await stack.controller.setRoot('CoreLoginSitePolicyPage');
        await session.checkProfile();
        expect(admitted).not.toHaveBeenCalled();
        await stack.controller.setRoot(MENU);
        await session.checkProfile();
        expect(admitted).toHaveBeenCalledOnce();
    });

    describe('when a login fails', () => {
        const treat = (errorcode?: string, password?: string) =>
            TestBed.inject(CoreLoginErrors).treatUserTokenError(
                school.url,
                new CoreWSError({ errorcode, message: 'Why' }),
                'unconfirmed',
                password,
            );

        it.each([
            [undefined, 'Why', []],
            ['forcepasswordchangenotice', 'Why', [/\/login\/change_password\.php$/]],
            ['usernotconfirmed', 'core.login.emailconfirmsentnoemail', []],
            ['connecttovantorapp', 'Why', []],
        ])('says what %s means', async (errorcode, text, urls) => {
            treat(errorcode);
            const alert = await overlays.nextAlert();
            expect(alert.textContent).toContain(text);
            await alert.dismiss();
            await vi.waitUntil(() => opened.length === urls.length);
            urls.forEach((url, index) => expect(opened[index].url).toMatch(url));
        });

        it('sends the e-mail again where the site can', async () => {
            treat('usernotconfirmed', 'quenlark-demo');
            await (await overlays.nextAlert()).press('core.login.resendemail');
            const success = await overlays.nextAlert();
            expect(success.textContent).toContain('core.login.emailconfirmsentsuccess');
            expect(school.control.mails()).toHaveLength(1);
            await success.dismiss();

            const warnings = [{ warningcode: 'x', message: 'No mail today' }];
            vi.spyOn(TestBed.inject(CoreWSProvider), 'callAjax').mockResolvedValue({ status: false, warnings });
            treat('usernotconfirmed', 'quenlark-demo');
            await (await overlays.nextAlert()).press('core.login.resendemail');
            expect((await overlays.nextAlert()).textContent).toContain('No mail today');
        });
    });

    it('finds the site policy and takes an agreement that was there already', async () => {
        const siteId = await logIn(school.url);
        await expect(session.getSitePolicy(siteId)).resolves.toContain('/user/policy.php');

        const site = await sites.getSite(siteId);
        const write = vi.spyOn(site, 'write');
        write.mockResolvedValueOnce({ status: false, warnings: [{ warningcode: 'x' }, { warningcode: 'alreadyagreed' }] });
        await expect(session.acceptSitePolicy(siteId)).resolves.toBeUndefined();
        write.mockResolvedValueOnce({ status: false, warnings: [{ warningcode: 'x' }] });
        await expect(session.acceptSitePolicy(siteId)).rejects.toEqual({ warningcode: 'x' });
    });

    it.each([
        [{ available: 1 }, true],
        [{ errorcode: 'codingerror' }, true],
        [{ errorcode: 'invalidrecord', available: -1 }, false],
        [{ available: 0 }, false],
    ])('knows from %o whether the app may ask for a new password', async (fields, expected) => {
        vi.spyOn(TestBed.inject(CoreWSProvider), 'callAjax').mockRejectedValue(new CoreWSError(fields));
        await expect(passwords.canRequestPasswordReset(school.url)).resolves.toBe(expected);
    });

    it('groups the fields of the sign-up by category, in the order of the categories', () => {
        const field = (shortname: string, categoryid: number, signup = 1) => ({
            shortname,
            categoryid,
            categoryname: `C${categoryid}`,
            signup,
        });
        const categories = formatProfileFieldsForSignup([field('a', 5), field('b', 2), field('c', 5), field('d', 1, 0)]);
        expect(categories.map(({ id, fields }) => [id, fields.map(({ shortname }) => shortname)])).toEqual([
            [2, ['b']],
            [5, ['a', 'c']],
        ]);
    });

    describe('in an edition with sites of its own', () => {
        const { siteurl } = CoreConfigConstants;
        afterEach(() => (CoreConfigConstants.siteurl = siteurl));

        it.each([
            ['', false, false, true],
            ['https://a.example', true, false, false],
            [[{ url: 'https://b.example/x/' }], true, false, true],
            [[{ url: 'https://a.example' }, { url: 'http://b.example/x' }], false, true, true],
        ])('knows of %o which may be used', async (urls, isFixed, isList, isAllowed) => {
            CoreConfigConstants.siteurl = urls;
            expect([helper.isFixedUrlSet(), helper.hasSeveralFixedSites()]).toEqual([isFixed, isList]);
            await expect(navigation.isSiteUrlAllowed('https://b.example/x')).resolves.toBe(isAllowed);

            await navigation.goToAddSite(true);
            expect(stack.names).toEqual([isFixed ? 'CoreLoginCredentialsPage' : 'CoreLoginSitePage']);
        });
    });

    it('shows only errors that nothing else leads the user through', async () => {
        const siteId = await logIn(school.url);
        school.control.expireTokens('student');
        const domUtils = TestBed.inject(CoreDomUtilsProvider);
        const site = await sites.getSite(siteId);
        const error = await site.read('core_course_get_contents', { courseid: 2 }).catch((failure) => failure);
        expect(error).toMatchObject({ errorcode: 'invalidtoken' });
        expect(domUtils.getErrorMessage(error)).toBeNull();
        expect(domUtils.getErrorMessage(new CoreWSError({ errorcode: 'nopermission', message: 'Why' }))).toBe('Why');
    });
});
