import { TestBed } from '@angular/core/testing';

import { CoreSite } from '@providers/site';
import { CoreAppProvider } from '@providers/app';
import { CoreLangProvider } from '@providers/lang';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreMainMenuProvider } from './mainmenu';

describe('CoreMainMenuProvider', () => {
    let menu: CoreMainMenuProvider;

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        menu = TestBed.inject(CoreMainMenuProvider);
    });

    afterEach(() => vi.unstubAllGlobals());

    it.each([
        [360, 640, false, 'bottom', 4],
        [320, 640, false, 'bottom', 3],
        [800, 500, false, 'bottom', 4],
        [100, 640, false, 'bottom', 1],
        [1024, 768, false, 'side', 9],
        [1024, 400, true, 'side', 4],
        [1024, 150, true, 'bottom', 4],
    ])('has room in a window of %i by %i (keyboard: %s) at the %s for %i tabs', (width, height, keyboard, placement, tabs) => {
        vi.stubGlobal('innerWidth', width);
        vi.stubGlobal('innerHeight', height);
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isKeyboardVisible').mockReturnValue(keyboard);
        expect([menu.getTabPlacement(), menu.getNumItems()]).toEqual([placement, tabs]);

        const site = {
            isFeatureDisabled: (name: string) => name === 'NoDelegate_ResponsiveMainMenuItems',
        } as unknown as CoreSite;
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site);
        expect(menu.getNumItems()).toBe(4);
    });

    it.each([
        ['en', ['Menu utensils', 'Help link', 'Map qr-scanner', 'Nur so link']],
        ['es', ['Carta link', 'Help link', 'Map qr-scanner', 'Nur so link']],
        ['fr', ['Menu utensils', 'Aide link', 'Map qr-scanner', 'Nur so link']],
    ])('shows the entries of the site to a user of the language %s', async (language, shown) => {
        const setting = [
            'Menu | https://a.example/menu | app | en | utensils',
            'too|short',
            'Help|https://a.example/help|browser',
            'Carta|https://a.example/menu|app|ES',
            'Aide|https://a.example/help|browser|fr_only',
            'Map|https://a.example/map|embedded||',
            '|https://a.example/unnamed|app',
            'Karte|https://a.example/de|app|de_only',
            'Nur so|https://a.example/only-de|app|de',
        ];
        const site = { getStoredConfig: () => setting.join('\r\n') } as unknown as CoreSite;
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getSite').mockResolvedValue(site);
        vi.spyOn(TestBed.inject(CoreLangProvider), 'getCurrentLanguage').mockResolvedValue(language);
        expect((await menu.getCustomMenuItems()).map(({ label, icon }) => `${label} ${icon}`)).toEqual(shown);
    });
});
