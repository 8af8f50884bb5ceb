import { TestBed } from '@angular/core/testing';

import { CoreSite } from '@providers/site';
import { CoreDestination, CoreRouter } from '@core/mainmenu/providers/router';
import { CoreMainMenuProvider } from '@core/mainmenu/providers/mainmenu';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';
import { useTexts } from '@testing/texts';

import { CoreContentLinksAction, CoreContentLinksDelegate } from './delegate';
import { CoreContentLinksHelperProvider } from './contentlinks-helper';

const URL = 'https://a.example/course/view.php?id=2';

describe('CoreContentLinksHelperProvider', () => {
    const action = vi.fn();
    const router = {
        goTo: vi.fn(),
        show: vi.fn(),
        openLink: ({ siteId }: CoreDestination, { action: open }: CoreContentLinksAction) => open(siteId),
    };
    let helper: CoreContentLinksHelperProvider;
    let sites: CoreSitesProvider;
    let root: TestStack;

    beforeEach(() => {
        vi.clearAllMocks();
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: CoreRouter, useValue: router }],
        });
        useTexts({ 'core.contentlinks.confirmurlothersite': 'Open the other site?' });
        root = new TestStack();
        vi.spyOn(TestBed.inject(CoreAppProvider), 'getRootNavController').mockReturnValue(root.controller);
        helper = TestBed.inject(CoreContentLinksHelperProvider);
        sites = TestBed.inject(CoreSitesProvider);
    });

    function openIn(currentSiteId: string, actionSites: string[]): void {
        vi.spyOn(sites, 'isLoggedIn').mockReturnValue(!!currentSiteId);
        vi.spyOn(sites, 'getCurrentSiteId').mockReturnValue(currentSiteId);
        vi.spyOn(sites, 'getSite').mockResolvedValue({ isLoggedOut: () => false } as CoreSite);
        vi.spyOn(TestBed.inject(CoreContentLinksDelegate), 'getActionsFor').mockResolvedValue(
            actionSites.length ? [{ message: '', icon: '', sites: actionSites, action }] : [],
        );
    }

    it.each([
        { who: 'nobody', current: '', links: ['1'], asks: false, opens: '1' },
        { who: 'nobody', current: '', links: ['1', '2'], asks: false, opens: undefined },
        { who: 'the account itself', current: '1', links: ['1'], asks: false, opens: '1' },
        { who: 'another account', current: '1', links: ['2'], asks: true, opens: '2' },
        { who: 'another account', current: '1', links: ['2', '3'], asks: true, opens: undefined },
    ])('opens a link for accounts $links while $who is logged in', async ({ current, links, asks, opens }) => {
        openIn(current, links);
        expect(await helper.handleLink(URL)).toBe(true);
        if (asks) {
            expect(action).not.toHaveBeenCalled();
            expect(root.names).toEqual([]);
            await (await TestBed.inject(TestOverlays).nextAlert()).press('OK');
        }
        await vi.waitUntil(() => action.mock.calls.length || root.names.length);
        expect(action.mock.calls.map(([siteId]) => siteId)).toEqual(opens ? [opens] : []);
        expect(root.names).toEqual(opens ? [] : ['CoreContentLinksChooseSitePage']);
    });

    it('stays where it is when the user declines, and leaves to the browser what no screen shows', async () => {
        openIn('1', ['2']);
        await helper.handleLink(URL);
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Cancel');
        expect(action).not.toHaveBeenCalled();

        openIn('1', []);
        expect(await helper.handleLink(URL)).toBe(false);
        expect(await helper.canHandleLink(URL)).toBe(false);
    });

    it('keeps a link to itself when the user gives up waiting for a silent site', async () => {
        openIn('1', []);
        vi.spyOn(TestBed.inject(CoreContentLinksDelegate), 'getActionsFor').mockReturnValue(new Promise(() => undefined));
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue({ isSilent: () => true } as CoreSite);
        const handled = helper.handleLink(URL);
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Cancel');
        expect(await handled).toBe(true);
    });

    it('opens a page on the stack given, in its tab, or through the main menu of its account', async () => {
        openIn('1', []);
        const menu = vi.spyOn(TestBed.inject(CoreMainMenuProvider), 'isCurrentMainMenuHandler').mockResolvedValue(true);
        const params = { id: 4 };
        await helper.goInSite(root.controller, 'TestAPage', params);
        expect(root.top).toMatchObject({ name: 'TestAPage', params });
        await helper.goInSite(root.controller, 'TestATab', params, '1', true);
        expect(router.show).toHaveBeenCalledWith({ page: 'TestATab', params });
        menu.mockResolvedValue(false);
        await helper.goInSite(root.controller, 'TestBPage', params, '1', true);
        expect(root.names).toEqual(['TestAPage', 'TestBPage']);

        await helper.goInSite(undefined, 'TestCPage', params);
        await helper.goInSite(root.controller, 'TestDPage', params, '2');
        expect(router.goTo.mock.calls).toEqual([
            [{ siteId: '1', page: 'TestCPage', params }],
            [{ siteId: '2', page: 'TestDPage', params }],
        ]);
    });

    it('takes the address of a site for the site itself', async () => {
        const siteOf = (id: string, token: string) =>
            ({
                getId: () => id,
                getURL: () => 'https://a.example',
                getToken: () => token,
                openInBrowserWithAutoLogin: vi.fn(),
            }) as unknown as CoreSite;
        const site = siteOf('1', 'x');
        openIn('1', []);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site);
        vi.spyOn(sites, 'isStoredRootURL').mockResolvedValue({ siteIds: ['1'], site });

        expect(await helper.handleLink('https://a.example', undefined, undefined, true, true)).toBe(true);
        expect(site.openInBrowserWithAutoLogin).toHaveBeenCalledWith('https://a.example');
        await helper.handleRootURL(siteOf('2', 'y'));
        expect(router.goTo).not.toHaveBeenCalled();
        await helper.handleRootURL(siteOf('2', 'y'), false, true);
        expect(router.goTo).toHaveBeenCalledWith({ siteId: '2' });

        // Two pupils share the device: none of them gets into the account of the other unasked.
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(undefined);
        vi.spyOn(sites, 'isStoredRootURL').mockResolvedValue({ siteIds: ['1', '2'], site });
        expect(await helper.handleLink('https://a.example', undefined, undefined, true)).toBe(true);
        await vi.waitUntil(() => root.top?.name === 'CoreContentLinksChooseSitePage');
        expect(router.goTo).toHaveBeenCalledOnce();
    });
});
