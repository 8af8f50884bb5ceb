import { TestBed } from '@angular/core/testing';

import { NavController } from '@navigation/nav-controller';
import { CoreRouter } from '@core/mainmenu/providers/router';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreContentLinksDelegate } from '../../providers/delegate';
import { CoreContentLinksChooseSitePage } from './choose-site';

describe('CoreContentLinksChooseSitePage', () => {
    const goTo = vi.fn().mockResolvedValue(undefined);
    const setRoot = vi.fn().mockResolvedValue(true);
    const run = vi.fn();
    const nav = { setRoot, pages: () => [], canGoBack: () => false };
    let logout: ReturnType<typeof vi.spyOn>;

    beforeEach(() => {
        vi.clearAllMocks();
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: NavController, useValue: nav }, { provide: CoreRouter, useValue: { goTo } }],
        });
        useTexts();
        const sites = TestBed.inject(CoreSitesProvider);
        logout = vi.spyOn(sites, 'logout').mockResolvedValue(undefined);
        vi.spyOn(sites, 'getSite').mockResolvedValue({ isLoggedOut: () => false } as CoreSite);
        vi.spyOn(sites, 'getSites').mockImplementation(async (ids = []) =>
            ids.map((id) => ({ id, siteUrl: 'https://a.example', fullName: `User ${id}`, siteHomeId: 1, isLoggedOut: false })),
        );
    });

    async function show(siteIds: string[], isRoot: boolean, actionSites?: string[]) {
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'isStoredRootURL').mockResolvedValue({ siteIds, site: isRoot ? ({} as never) : undefined });
        vi.spyOn(TestBed.inject(CoreContentLinksDelegate), 'getActionsFor').mockResolvedValue(
            actionSites ? [{ message: '', icon: '', sites: actionSites, action: run }] : [],
        );
        const fixture = TestBed.createComponent(CoreContentLinksChooseSitePage);
        fixture.componentRef.setInput('url', 'https://a.example/course/view.php?id=2');
        fixture.autoDetectChanges();
        await vi.waitUntil(() => fixture.componentInstance['loaded']());
        await fixture.whenStable();

        return [...(fixture.nativeElement as HTMLElement).querySelectorAll<HTMLElement>('ion-item[button]')];
    }

    it('lists the accounts that can open the link, and opens it in the one chosen', async () => {
        const items = await show(['1', '2', '3'], false, ['1', '3']);
        expect(items.map((item) => item.querySelector('h2')!.textContent)).toEqual(['User 1', 'User 3']);
        items[1].click();
        await vi.waitUntil(() => run.mock.calls.length);
        expect(run).toHaveBeenCalledWith('3', nav);
    });

    it('opens the site itself for its own address', async () => {
        const items = await show(['1', '2'], true);
        items[0].click();
        expect(goTo).toHaveBeenCalledWith({ siteId: '1' });
    });

    it('says why when there is nothing to choose, and goes to the accounts', async () => {
        await expect(show(['1'], false)).resolves.toEqual([]);
        expect((await TestBed.inject(TestOverlays).nextAlert()).isOpen).toBe(true);
        // Leaving the account leads there, once.
        expect(logout).toHaveBeenCalledOnce();
        expect(setRoot).not.toHaveBeenCalled();
    });
});
