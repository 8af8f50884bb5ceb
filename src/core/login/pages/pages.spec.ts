import { Type } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormGroup } from '@angular/forms';

import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreModals } from '@navigation/modals';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreConfigConstants } from '@configconstants';
import { CoreConstants } from '@singletons/constants';
import { CUSTOM_URL_SCHEME } from '@singletons/custom-url';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventsProvider } from '@providers/events';
import { CoreFeatures } from '@providers/features';
import { CoreInitDelegate } from '@providers/init';
import { CoreCustomURLs } from '@providers/links';
import type { CoreSitePublicConfig } from '@providers/site';
import { CoreSiteDirectoryEntry, CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSProvider } from '@providers/ws';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';

import { CoreLoginCronHandler } from '../providers/cron-handler';
import { CoreLoginSession } from '../providers/session';
import { CoreLoginStart } from '../providers/start';
import { CoreLoginCredentialsPage } from './credentials/credentials';
import { CoreLoginEmailSignupPage } from './email-signup/email-signup';
import { CoreLoginForgottenPasswordPage } from './forgotten-password/forgotten-password';
import { CoreLoginInitPage } from './init/init';
import { CoreLoginReconnectPage } from './reconnect/reconnect';
import { CoreLoginSitePage } from './site/site';
import { CoreLoginSitePolicyPage } from './site-policy/site-policy';
import { CoreLoginSitesPage } from './sites/sites';

const pages: Type<unknown>[] = [
    CoreLoginCredentialsPage,
    CoreLoginEmailSignupPage,
    CoreLoginForgottenPasswordPage,
    CoreLoginInitPage,
    CoreLoginReconnectPage,
    CoreLoginSitePage,
    CoreLoginSitePolicyPage,
    CoreLoginSitesPage,
];

/** What of the pages' members their templates see. */
type Members<Page, Seen> = Omit<Page, keyof Seen> & Seen;

describe('Login pages', () => {
    let school: RunningDemoSite;
    let sites: CoreSitesProvider;
    let stack: TestStack;
    const modals = { open: vi.fn(), prepare: vi.fn() };

    function create<Page>(page: Type<Page>, inputs: Record<string, unknown> = {}): ComponentFixture<Page> {
        const fixture = TestBed.createComponent(page);
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.detectChanges();

        return fixture;
    }

    beforeAll(async () => (school = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => school.close());

    beforeEach(() => {
        school.control.reset();
        stack = new TestStack();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: NavController, useValue: stack.controller },
                { provide: NAV_PAGE, useFactory: () => stack.top },
                { provide: CoreModals, useValue: modals },
            ],
        });
        // Their templates need a real browser.
        for (const page of pages) {
            TestBed.overrideComponent(page, {
                set: { template: '', templateUrl: undefined, styleUrl: undefined, styleUrls: [], imports: [] },
            });
        }
        sites = TestBed.inject(CoreSitesProvider);
        TestBed.inject(CoreAppProvider).setRootNavController(stack.controller);
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    it.each([
        [10_000, true],
        [21_000, false],
    ])('follows a page asked for %i ms before the start: %s', async (age, isFollowed) => {
        const siteId = await logIn(school.url);
        sites.unsetCurrentSite();
        const app = TestBed.inject(CoreAppProvider);
        vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() - age);
        app.storeRedirect(siteId, 'Page', { id: 1 });

        TestBed.inject(CoreInitDelegate).executeInitProcesses();
        create(CoreLoginInitPage);
        await vi.waitUntil(() => stack.top);
        expect(stack.names).toEqual([isFollowed ? 'CoreMainMenuPage' : 'CoreLoginSitesPage']);
        expect(TestBed.inject(CoreRouter).getPlace().page).toBe(isFollowed ? 'Page' : undefined);
        expect(app.getRedirect().siteId).toBeFalsy();
    });

    it('says whose account opens when the app starts again because a browser has brought somebody else', async () => {
        const siteId = await logIn(school.url);
        sites.unsetCurrentSite();
        TestBed.inject(CoreAppProvider).storeRedirect(siteId, '', {});
        TestBed.inject(CoreInitDelegate).executeInitProcesses();
        create(CoreLoginInitPage);
        await vi.waitUntil(() => TestBed.inject(TestOverlays).toasts.length);
        expect(stack.top).toMatchObject({ name: 'CoreMainMenuPage' });
    });

    it('lets a new user begin at once, and leads to accounts that it did not know of', async () => {
        const accounts = Promise.withResolvers<boolean>();
        vi.spyOn(sites, 'mayHaveSites').mockReturnValue(false);
        vi.spyOn(sites, 'checkForSites').mockReturnValue(accounts.promise);

        void TestBed.inject(CoreLoginStart).begin();
        await vi.waitUntil(() => stack.top);
        expect(stack.top).toMatchObject({ name: 'CoreLoginSitePage' });

        accounts.resolve(true);
        await vi.waitUntil(() => stack.top?.name === 'CoreLoginInitPage');
    });

    it('takes the answer to a sign-on that opened the app before anything else begins', async () => {
        sessionStorage.setItem('quenlark-launch', '://token=abc');
        const answered = Promise.withResolvers<void>();
        const open = vi.spyOn(TestBed.inject(CoreCustomURLs), 'openCustomURL').mockReturnValue(answered.promise);
        void TestBed.inject(CoreLoginStart).begin();
        expect(open).toHaveBeenCalledExactlyOnceWith('quenlarkapp://token=abc');
        await vi.waitUntil(() => stack.top?.name === 'CoreLoginInitPage');

        const hasSites = vi.spyOn(sites, 'checkForSites');
        TestBed.inject(CoreInitDelegate).executeInitProcesses();
        create(CoreLoginInitPage);
        await TestBed.inject(CoreInitDelegate).ready();
        await new Promise((resolve) => setTimeout(resolve));
        expect(hasSites).not.toHaveBeenCalled();
        // It was refused.
        answered.resolve();
        await vi.waitUntil(() => stack.top?.name === 'CoreLoginSitePage');
    });

    it('welcomes new users, but nobody who has begun before the welcome was there', async () => {
        const welcome = async (begin?: string) => {
            modals.open.mockClear();
            const fetched = Promise.withResolvers<void>();
            modals.prepare.mockReturnValue(fetched.promise);
            const page = create(CoreLoginSitePage).nativeElement as HTMLElement;
            await vi.waitUntil(() => modals.prepare.mock.calls.length);
            if (begin) {
                page.dispatchEvent(new Event(begin));
            }
            fetched.resolve();
            await new Promise((resolve) => setTimeout(resolve));
            modals.prepare.mockClear();

            return modals.open.mock.calls.length;
        };
        expect([await welcome(), await welcome('input'), await welcome('pointerdown')]).toEqual([1, 0, 0]);
    });

    it('shows the sites found for what was typed last, however late others are found', async () => {
        vi.useFakeTimers();
        const { sitedirectory } = CoreConfigConstants;
        CoreConfigConstants.sitedirectory = 'https://directory.example';
        const answers: Record<string, PromiseWithResolvers<CoreSiteDirectoryEntry[]>> = {};
        vi.spyOn(sites, 'findSites').mockImplementation((text) => (answers[text] = Promise.withResolvers()).promise);
        const page = create(CoreLoginSitePage).componentInstance as unknown as Members<
            CoreLoginSitePage,
            { searchSite(text: string): void; sites(): { title: string }[] }
        >;

        for (const text of ['s', 'sch', 'scho', 'school']) {
            page.searchSite(text);
            // The second one is found before the third one is looked for.
            answers['sch']?.resolve([{ url: 'https://schnitzel.example', name: 'Schnitzel' }]);
            await vi.advanceTimersByTimeAsync(0);
            expect(page.sites()).toEqual([]);
            await vi.advanceTimersByTimeAsync(1000);
        }
        answers['school'].resolve([{ url: 'https://school.example', name: 'School', alias: 'S' }]);
        await vi.advanceTimersByTimeAsync(0);
        answers['scho'].resolve([{ url: 'https://schooner.example', name: 'Schooner' }]);
        await vi.advanceTimersByTimeAsync(0);
        expect(page.sites().map(({ title }) => title)).toEqual(['School (S)']);

        CoreConfigConstants.sitedirectory = sitedirectory;
    });

    it('leads to the login where that of a scanned code has run out', async () => {
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'scanQR').mockResolvedValue(`${CUSTOM_URL_SCHEME}${school.url}?token=old`);
        TestBed.inject(CoreInitDelegate).executeInitProcesses();
        const scan = create(CoreLoginSitePage).componentInstance.scanQR();
        await (await TestBed.inject(TestOverlays).nextAlert()).press('core.ok');
        await scan;
        expect(stack.top?.name).toBe('CoreLoginCredentialsPage');
    });

    it.each([
        ['stays away from the site of a scanned address', ['core.cancel'], 0],
        ['stays away from the one to which that leads', ['core.login.goon', 'core.cancel'], 1],
        ['goes on with both', ['core.login.goon', 'core.login.goon'], 1],
    ])('%s when its user says so', async (_, answers, checks) => {
        await logIn(school.url);
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'scanQR').mockResolvedValue('https://school.example\n');
        const check = vi.spyOn(sites, 'checkSite');
        check.mockResolvedValue({ siteUrl: 'https://other.example', code: 0, service: '' });
        const scan = create(CoreLoginSitePage).componentInstance.scanQR();
        for (const answer of answers) {
            await (await TestBed.inject(TestOverlays).nextAlert()).press(answer);
        }
        await scan;
        expect(check).toHaveBeenCalledTimes(checks);
        expect(stack.top?.name).toBe(answers.includes('core.cancel') ? undefined : 'CoreLoginCredentialsPage');
    });

    it.each([
        ['has no account yet', [], 'https://school.example', 'https://school.example', []],
        ['scans a page of a site that the device knows', ['student'], '/course/view.php?id=2', '', []],
        ['scans one that is of another site there', ['student'], '/course/view.php?id=2', '/mine', ['core.login.goon']],
    ] as const)('asks whoever %s about a new site only if it is one', async (_, accounts, scanned, found, answers) => {
        for (const account of accounts) {
            await logIn(school.url, account);
        }
        sites.unsetCurrentSite();
        const toUrl = (address: string) => new URL(address, school.url).href.replace(/\/$/, '');
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'scanQR').mockResolvedValue(toUrl(scanned));
        vi.spyOn(sites, 'checkSite').mockResolvedValue({ siteUrl: toUrl(found), code: 0, service: '' });
        const scan = create(CoreLoginSitePage).componentInstance.scanQR();
        for (const answer of answers) {
            await (await TestBed.inject(TestOverlays).nextAlert()).press(answer);
        }
        await scan;
        expect(TestBed.inject(TestOverlays).alerts).toHaveLength(answers.length);
        expect(stack.top).toMatchObject({ name: 'CoreLoginCredentialsPage', params: { siteUrl: toUrl(found) } });
    });

    it('takes each deleted account off the list, also when two are deleted at once', async () => {
        for (const username of ['student', 'teacher', 'collector'] as const) {
            await logIn(school.url, username);
        }
        const page = create(CoreLoginSitesPage).componentInstance as unknown as Members<
            CoreLoginSitesPage,
            { sites(): Parameters<CoreLoginSitesPage['deleteSite']>[1][] }
        >;
        await vi.waitUntil(() => page.sites().length === 3);
        vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showDeleteConfirm').mockResolvedValue(undefined);

        const [first, second, third] = page.sites();
        await Promise.all([first, second].map((site) => page.deleteSite(new Event('click'), site)));
        expect(page.sites()).toEqual([third]);
        await expect(sites.getSitesIds()).resolves.toEqual([third.id]);
    });

    it('ends no account whose work has not arrived without saying so, and sends it first', async () => {
        const siteId = await logIn(school.url);
        const blog = ['user', 3, 'blog', 2, 'format_blog'] as const;
        const comments = TestBed.inject(CoreCommentsProvider);
        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        await comments.addComment('Has to arrive', ...blog);
        isOnline.mockReturnValue(true);
        const page = create(CoreLoginSitesPage).componentInstance as unknown as Members<
            CoreLoginSitesPage,
            { sites(): Parameters<CoreLoginSitesPage['deleteSite']>[1][] }
        >;
        await vi.waitUntil(() => page.sites().length === 1);
        const remove = () => page.deleteSite(new Event('click'), page.sites()[0]);
        const overlays = TestBed.inject(TestOverlays);

        const logOut = page.logOut(page.sites()[0]);
        await (await overlays.nextAlert()).press('core.cancel');
        await logOut;
        expect((await sites.getSite(siteId)).isLoggedOut()).toBe(false);

        school.control.fail('error500', 'core_comment_add_comments', 1);
        let deletion = remove();
        await (await overlays.nextAlert()).press('core.login.sendfirst');
        await deletion;
        expect(await sites.getSitesIds()).toEqual([siteId]);

        await (await overlays.nextAlert()).press('core.ok');
        await sites.logout();
        school.control.expireTokens('student');
        deletion = remove();
        await (await overlays.nextAlert()).press('core.login.sendfirst');
        await deletion;
        const reason = await overlays.nextAlert();
        expect(reason.textContent).toContain('core.lostconnection');
        await reason.press('core.ok');

        await logIn(school.url);
        deletion = remove();
        await (await overlays.nextAlert()).press('core.login.sendfirst');
        // Now that nothing waits there is only the usual question.
        await (await overlays.nextAlert()).press('core.delete');
        await deletion;
        expect(await sites.getSitesIds()).toEqual([]);
        await logIn(school.url);
        expect((await comments.getComments(...blog)).comments[0].content).toContain('Has to arrive');
    });

    it('offers what the site says now when a session is renewed, whatever was known before', async () => {
        const siteId = await logIn(school.url);
        school.control.setPublicConfig('tool_mobile_disabledfeatures', 'NoDelegate_ForgottenPassword');
        const checked = vi.fn();
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.LOGIN_SITE_CHECKED, checked);
        const open = () =>
            create(CoreLoginReconnectPage, { siteId, infoSiteUrl: school.url }).componentInstance as unknown as Members<
                CoreLoginReconnectPage,
                { showForgottenPassword(): boolean }
            >;
        const page = open();
        await vi.waitUntil(() => !page.showForgottenPassword());
        expect(checked).toHaveBeenCalledOnce();

        // Also to those who looked at another page meanwhile, and come back.
        const covered = open();
        covered.ionViewDidLeave();
        await vi.waitUntil(() => !covered.showForgottenPassword());
    });

    it.each([
        ['http://school.example', 'https://school.example', 'https://school.example'],
        ['http://school.example', 'http://www.school.example', 'http://www.school.example'],
        ['https://school.example', 'http://school.example', 'https://school.example'],
    ])('sends the password for %s, which is at %s now, to %s', async (infoSiteUrl, siteUrl, address) => {
        const siteId = await logIn(school.url);
        const site = await sites.getSite(siteId);
        site.siteUrl = infoSiteUrl;
        site.setInfo({ ...site.getInfo()!, siteurl: infoSiteUrl });
        vi.spyOn(site, 'getPublicConfig').mockRejectedValue(undefined);
        const send = vi.spyOn(sites, 'getUserToken').mockReturnValue(new Promise(() => undefined));
        const page = create(CoreLoginReconnectPage, { siteId, infoSiteUrl, siteUrl }).componentInstance as unknown as Members<
            CoreLoginReconnectPage,
            { site(): unknown; credForm: FormGroup }
        >;
        await vi.waitUntil(() => page.site());
        page.credForm.setValue({ password: 'secret' });
        void page.login();
        expect(send).toHaveBeenCalledExactlyOnceWith(address, 'student', 'secret');
    });

    it('leaves no other account when it hears late that a site tells no policy', async () => {
        await logIn(school.url);
        const policy = Promise.withResolvers<string>();
        vi.spyOn(TestBed.inject(CoreLoginSession), 'getSitePolicy').mockReturnValue(policy.promise);
        create(CoreLoginSitePolicyPage);
        await sites.logout();
        const other = await logIn(school.url, 'teacher');
        policy.reject();
        await new Promise((resolve) => setTimeout(resolve));
        expect(sites.getCurrentSiteId()).toBe(other);
        expect(TestBed.inject(TestOverlays).alerts).toHaveLength(0);
    });

    it('leads nobody on who has left the account before the site has heard that they agree', async () => {
        await logIn(school.url);
        const session = TestBed.inject(CoreLoginSession);
        const answer = Promise.withResolvers<void>();
        vi.spyOn(session, 'acceptSitePolicy').mockReturnValue(answer.promise);
        const accepting = create(CoreLoginSitePolicyPage).componentInstance.accept();
        await sites.logout();
        await stack.controller.setRoot('CoreLoginSitesPage');
        answer.resolve();
        await accepting;
        expect(stack.names).toEqual(['CoreLoginSitesPage']);
    });

    it('lets the login cover the policy, and leaves no other account by its question, should that still be open', async () => {
        await logIn(school.url);
        vi.spyOn(stack.controller, 'canGoBack').mockReturnValue(true);
        const page = create(CoreLoginSitePolicyPage).componentInstance;
        await expect(page.ionViewCanLeave(true)).resolves.toBe(true);
        await expect(page.ionViewCanLeave(false)).resolves.toBe(false);
        const question = await TestBed.inject(TestOverlays).nextAlert();
        await sites.logout();
        const other = await logIn(school.url, 'teacher');
        await question.press('core.login.policyleave');
        await new Promise((resolve) => setTimeout(resolve));
        expect(sites.getCurrentSiteId()).toBe(other);
    });

    it('asks only the people concerned to get a newer app', async () => {
        const student = await logIn(school.url);
        const college = await startDemoSite({ port: 0, quiet: true });
        const other = await logIn(college.url);
        school.control.minimumAppVersion('99.0');

        await TestBed.inject(CoreLoginCronHandler).execute(student);
        await TestBed.inject(TestOverlays).nextAlert();
        await vi.waitUntil(async () => (await sites.getSite(student)).isLoggedOut());
        expect(sites.getCurrentSiteId()).toBe(other);
        await college.close();
    });

    it('asks for a newer app only when nobody is thrown out of an exam by that', async () => {
        const siteId = await logIn(school.url);
        const config = { tool_mobile_minimumversion: '99.0' };
        await stack.controller.setRoot('CoreMainMenuPage');
        const tab = new TestStack(stack.controller);
        tab.hooks = { TestExam: { ionViewCanLeave: () => true } };
        await tab.controller.setPages([{ name: 'TestExam' }, { name: 'TestGlossary' }]);
        TestBed.inject(CoreAppProvider).setMainMenuOpen(1, true);
        await sites.checkApplication(config, siteId);

        // Nor does it matter that the session has ended meanwhile.
        await stack.controller.push('CoreLoginReconnectPage');
        vi.spyOn(await sites.getSite(siteId), 'getPublicConfig').mockResolvedValue(config);
        const page = create(CoreLoginReconnectPage, { siteId, infoSiteUrl: school.url }).componentInstance;
        await vi.waitUntil(() => page['config'] === config);
        expect(sites.getCurrentSite()?.isLoggedOut()).toBe(false);
        expect(TestBed.inject(TestOverlays).alerts).toHaveLength(0);

        await tab.controller.setRoot('TestGlossary');
        await expect(sites.checkApplication(config, siteId)).rejects.toThrow();
        expect(sites.isLoggedIn()).toBe(false);
    });

    it('keeps whoever is asked for the policy in the account while the site cannot be reached', async () => {
        await logIn(school.url);
        school.control.fail('cut', '*');
        const page = create(CoreLoginSitePolicyPage).componentInstance;
        await vi.waitUntil(() => page['screen'].loadError());
        expect(sites.isLoggedIn()).toBe(true);

        school.control.behave();
        await page.fetchSitePolicy();
        expect([page['screen'].loadError(), page['sitePolicy']()]).toEqual(['', expect.stringContaining('/user/policy.php')]);
    });

    it.each([
        ['wren@school', 'wren.abara@example.org', 'wren@school'],
        ['wren@example.com', 'wren@example.com', 'wren@example.com'],
        ['wren', 'wren.b@example.org', 'wren.b@example.org'],
    ])('has a site write to %s at %s, who has typed %s', async (username, email, account) => {
        const names = { firstname: 'Wren', lastname: 'Abara' };
        const ws = TestBed.inject(CoreWSProvider);
        await ws.callAjax(
            'auth_email_signup_user',
            { username, email, password: 'quenlark-demo', ...names },
            { siteUrl: school.url },
        );
        const before = school.control.mails().length;
        const page = create(CoreLoginForgottenPasswordPage, { siteUrl: school.url, username: account }).componentInstance;
        await page.resetPassword();
        expect(school.control.mails()[before]).toMatchObject({ to: email });
        expect(page['notice']()).toContain('an email should have been sent');
    });

    it('sends no password to a site that wants the login in a browser', async () => {
        school.control.setPublicConfig('typeoflogin', CoreConstants.LOGIN_SSO_CODE);
        const { siteurl } = CoreConfigConstants;
        CoreConfigConstants.siteurl = school.url;
        const events = TestBed.inject(CoreEventsProvider);
        const told: string[] = [];
        events.on(CoreEventsProvider.LOGIN_SITE_CHECKED, () => told.push('checked'));
        events.on(CoreEventsProvider.LOGIN_SITE_UNCHECKED, () => told.push('unchecked'));
        const fixture = create(CoreLoginCredentialsPage, { siteUrl: school.url });
        const page = fixture.componentInstance as unknown as Members<
            CoreLoginCredentialsPage,
            { isBrowserSSO(): boolean; credForm: { setValue(values: object): void } }
        >;
        await vi.waitUntil(page.isBrowserSSO);
        // Who listens to that comes after the first screen.
        expect(told).toEqual([]);
        await TestBed.inject(CoreFeatures).load();

        const getToken = vi.spyOn(sites, 'getUserToken');
        page.credForm.setValue({ username: 'student', password: 'quenlark-demo' });
        await page.login();
        expect(getToken).not.toHaveBeenCalled();
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('core.login.logininsiterequired');

        fixture.destroy();
        expect(told).toEqual(['checked', 'unchecked']);
        CoreConfigConstants.siteurl = siteurl;
    });

    describe('signing up', () => {
        interface Seen {
            settingsLoaded(): boolean;
            isMinor(): boolean;
            allRequiredSupported(): boolean;
            ageDigitalConsentVerification(): boolean | undefined;
            loadError(): string;
            fetchData(): Promise<void>;
            signupForm: { patchValue(values: object): void; controls: object };
            ageVerificationForm: { setValue(values: object): void };
        }

        const urlToOpen = 'https://school.example/course/view.php?id=7';

        async function open(): Promise<Members<CoreLoginEmailSignupPage, Seen>> {
            vi.spyOn(TestBed.inject(CoreUtilsProvider), 'getCountryListSorted').mockResolvedValue([]);
            await stack.controller.setPages([{ name: 'CoreLoginCredentialsPage' }, { name: 'CoreLoginEmailSignupPage' }]);
            const fixture = create(CoreLoginEmailSignupPage, { siteUrl: school.url, urlToOpen });
            const page = fixture.componentInstance as unknown as Members<CoreLoginEmailSignupPage, Seen>;
            await vi.waitUntil(page.settingsLoaded);

            return page;
        }

        it('is refused once where the site has none', async () => {
            school.control.setPublicConfig('registerauth', '');
            await open();
            expect(TestBed.inject(TestOverlays).alerts).toHaveLength(1);
            expect(stack.names).toEqual(['CoreLoginCredentialsPage']);
        });

        it('says nothing to those who did not wait for the site, and leaves them where they are', async () => {
            const config = Promise.withResolvers<CoreSitePublicConfig>();
            vi.spyOn(sites, 'getSitePublicConfig').mockReturnValue(config.promise);
            await stack.controller.setPages([{ name: 'CoreLoginSitePage' }, { name: 'CoreLoginCredentialsPage' }]);
            await stack.controller.push('CoreLoginEmailSignupPage');
            const fixture = create(CoreLoginEmailSignupPage, { siteUrl: school.url });
            await stack.controller.pop();
            fixture.destroy();
            config.resolve({} as CoreSitePublicConfig);
            await new Promise((resolve) => setTimeout(resolve));
            expect(TestBed.inject(TestOverlays).alerts).toHaveLength(0);
            expect(stack.names).toEqual(['CoreLoginSitePage', 'CoreLoginCredentialsPage']);
        });

        it('asks for the age first where the site must know it', async () => {
            school.control.setPublicConfig('agedigitalconsentverification', true);
            const page = await open();
            const callAjax = vi.spyOn(TestBed.inject(CoreWSProvider), 'callAjax');
            page.ageVerificationForm.setValue({ age: '17.9', country: 'GB' });
            await page.verifyAge();
            expect(callAjax.mock.lastCall?.slice(0, 2)).toEqual(['core_auth_is_minor', { age: 17, country: 'GB' }]);
            expect([page.isMinor(), page.ageDigitalConsentVerification()]).toEqual([false, false]);

            page.ageVerificationForm.setValue({ age: '9', country: 'GB' });
            await page.verifyAge();
            expect(page.isMinor()).toBe(true);
        });

        it('sends what was typed in the form that sites expect, and keeps it when they refuse', async () => {
            const page = await open();
            page.signupForm.patchValue({
                username: ' Student ',
                password: ' As typed ',
                email: 'Wren@example.org',
                email2: 'Wren@example.org',
                firstname: 'Wren <b>A.</b>',
                lastname: 'Abara',
                policyagreed: true,
            });
            const callAjax = vi.spyOn(TestBed.inject(CoreWSProvider), 'callAjax');
            await page.create();
            expect(callAjax.mock.lastCall?.slice(0, 2)).toMatchObject([
                'auth_email_signup_user',
                {
                    username: 'student',
                    password: ' As typed ',
                    email: 'Wren@example.org',
                    firstname: 'Wren A.',
                    country: 'GB',
                    redirect: expect.stringContaining('/launch.php?service='),
                },
            ]);
            // What the new user was invited to opens when the e-mail leads back.
            const launch = await TestBed.inject(CoreConfigProvider).get<string>(CoreConstants.LOGIN_LAUNCH_DATA);
            expect(JSON.parse(launch)).toMatchObject({ pageParams: { url: urlToOpen } });
            expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('This username already exists');
            expect(stack.top?.name).toBe('CoreLoginEmailSignupPage');
        });

        it('is offered anew where the site could not be reached', async () => {
            school.control.fail('error500', 'auth_email_get_signup_settings', 1);
            const page = await open();
            expect(page.loadError()).not.toBe('');
            await page.fetchData();
            expect(page.loadError()).toBe('');
            expect(Object.keys(page.signupForm.controls)).toContain('firstname');
        });

        it('leads to a browser when the site wants to know what the app cannot ask', async () => {
            vi.spyOn(TestBed.inject(CoreWSProvider), 'callAjax').mockImplementation(async (method) =>
                method === 'auth_email_get_signup_settings'
                    ? { namefields: [], profilefields: [{ required: 1, datatype: 'hologram' }] }
                    : { registerauth: 'email', agedigitalconsentverification: false },
            );
            const page = await open();
            expect(page.allRequiredSupported()).toBe(false);
            expect(Object.keys(page.signupForm.controls)).toEqual(['username', 'password', 'email', 'email2']);
            expect(TestBed.inject(TestOverlays).alerts).toHaveLength(0);
        });
    });
});
