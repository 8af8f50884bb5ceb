import { TestBed } from '@angular/core/testing';

import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSProvider } from '@providers/ws';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { AddonRemoteThemesProvider } from './providers/remotethemes';
import { AddonRemoteThemesModule } from './remotethemes.module';

describe('the style sheet of a site', () => {
    let demo: RunningDemoSite;
    let sites: CoreSitesProvider;
    let themes: AddonRemoteThemesProvider;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(() => {
        demo.control.reset();
        demo.control.setStyleSheet('body { color: teal }');
        TestBed.configureTestingModule({ imports: [AddonRemoteThemesModule], providers: provideTesting() });
        TestBed.inject(AddonRemoteThemesModule);
        sites = TestBed.inject(CoreSitesProvider);
        themes = TestBed.inject(AddonRemoteThemesProvider);
    });

    afterEach(() => {
        vi.restoreAllMocks();
        document.head.querySelectorAll('style').forEach((element) => element.remove());
    });

    const element = (key: string) => document.querySelector<HTMLStyleElement>(`#mobilecssurl-${key}`);
    const stylesInForce = () =>
        [...document.head.querySelectorAll('style')].filter((style) => !style.disabled).map(({ textContent }) => textContent);

    it('counts for its own account alone, and no longer than the user is there', async () => {
        const siteId = await logIn(demo.url);
        await vi.waitUntil(() => stylesInForce().includes('body { color: teal }'));

        await sites.logout();
        expect(stylesInForce()).toEqual([]);

        // An update that began while the user was there.
        demo.control.setStyleSheet('body { color: navy }');
        vi.spyOn(themes, 'get').mockResolvedValue({ styles: 'body { color: navy }' });
        await themes.load(siteId);
        expect(element(siteId)!.textContent).toContain('navy');
        expect(stylesInForce()).toEqual([]);

        await sites.deleteSite(siteId);
        expect(element(siteId)).toBeNull();
    });

    it('goes when the site withdraws it', async () => {
        const siteId = await logIn(demo.url);
        await vi.waitUntil(() => stylesInForce().includes('body { color: teal }'));

        demo.control.setStyleSheet(undefined);
        await sites.updateSiteInfo(siteId);
        await vi.waitUntil(() => element(siteId)!.textContent === '');
    });

    it('comes anew when the site has mended it, also under its old address', async () => {
        const siteId = await logIn(demo.url);
        await vi.waitUntil(() => stylesInForce().includes('body { color: teal }'));

        demo.control.setStyleSheet('body { color: navy; margin: 0 }');
        const now = Date.now();
        vi.spyOn(Date, 'now').mockImplementation(() => now + 86400000);
        await themes.load(siteId);
        await vi.waitUntil(() => stylesInForce().includes('body { color: navy; margin: 0 }'));
    });

    it('shows on the login of its site, but not when the user has left that before it came', async () => {
        const config = { mobilecssurl: `${demo.url}/theme/mobile.css` } as never;
        await themes.loadTmpStylesForSiteConfig(config);
        expect(stylesInForce()).toEqual(['body { color: teal }']);
        themes.unloadTmpStyles();
        expect(stylesInForce()).toEqual([]);

        const answer = Promise.withResolvers<string>();
        vi.spyOn(TestBed.inject(CoreWSProvider), 'getText').mockReturnValue(answer.promise);
        const load = themes.loadTmpStylesForSiteConfig(config);
        themes.unloadTmpStyles();
        answer.resolve('body { color: red }');
        await load;
        expect(stylesInForce()).toEqual([]);
    });

    it('of a login goes with a user who leaves before the account has its own', async () => {
        const events = TestBed.inject(CoreEventsProvider);
        const config = { mobilecssurl: `${demo.url}/theme/mobile.css` } as never;
        events.trigger(CoreEventsProvider.LOGIN_SITE_CHECKED, { config });
        await vi.waitUntil(() => stylesInForce().includes('body { color: teal }'));

        const own = Promise.withResolvers<{ styles: string }>();
        vi.spyOn(themes, 'get').mockReturnValue(own.promise);
        const siteId = await logIn(demo.url);
        events.trigger(CoreEventsProvider.LOGIN_SITE_UNCHECKED, { siteId });
        expect(stylesInForce()).toContain('body { color: teal }');
        await sites.logout();
        expect(stylesInForce()).toEqual([]);
        own.resolve({ styles: 'body { color: navy }' });
        await vi.waitUntil(() => element(siteId)!.textContent);
        expect(stylesInForce()).toEqual([]);
    });

    it('has texts of the size that its author meant', async () => {
        const sheet = [
            'a { margin: 1rem -.5rem; width: calc(100% - 2rem); background: url(a-2rem.png) }',
            '/* 3rem */ @media (min-width: 48rem) { b { --gap-2rem: 1.4REM } }',
        ].join('\n');
        vi.spyOn(TestBed.inject(CoreWSProvider), 'getText').mockResolvedValue(sheet);
        await themes.loadTmpStylesForSiteConfig({ mobilecssurl: `${demo.url}/theme/mobile.css` } as never);

        const [styles] = stylesInForce();
        expect(styles).toContain('a { margin: 0.625rem -0.3125rem; width: calc(100% - 1.25rem); background: url(');
        expect(styles).toContain('a-2rem.png');
        expect(styles).toContain('/* 3rem */ @media (min-width: 48rem) { b { --gap-2rem: 0.875rem } }');
        themes.unloadTmpStyles();
    });

    it.each([
        ['a { color: red }', 'a { color: red }'],
        ['old {} /* 3.5 styles */ new {}', ' new {}'],
        ['old {} /** 3.5.0 STYLE **/ new {}', 'old {} /** 3.5.0 STYLE **/ new {}'],
        ['old {} /**3.5.0Style*/ new {}', ' new {}'],
    ])('of %j takes %j, and all of that again', (sheet, styles) => {
        expect(themes.get35Styles(sheet)).toBe(styles);
        expect(themes.get35Styles(styles)).toBe(styles);
    });
});
