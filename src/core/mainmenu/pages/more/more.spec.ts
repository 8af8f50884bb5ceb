import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { NavController } from '@navigation/nav-controller';
import { CoreModals } from '@navigation/modals';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { CoreCustomURLSchemesProvider } from '@core/login/providers/urlschemes';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWindow } from '@providers/window';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';

import { CoreMainMenuDelegate, CoreMainMenuHandlerToDisplay } from '../../providers/delegate';
import { CoreMainMenuCustomMenuItem, CoreMainMenuProvider } from '../../providers/mainmenu';
import { CoreMainMenuMorePage } from './more';

/** What the template is handed. */
interface Shown {
    handlers(): CoreMainMenuHandlerToDisplay[];
    rows(): { name: string; handler?: unknown }[];
    openItem(item: CoreMainMenuCustomMenuItem): Promise<void>;
    scanQR(): Promise<void>;
}

describe('CoreMainMenuMorePage', () => {
    const site = { getInfo: () => undefined, isFeatureDisabled: () => false };

    beforeEach(() => {
        vi.clearAllMocks();
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: NavController, useValue: new TestStack().controller }],
        });
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site as unknown as CoreSite);
    });

    const create = () => TestBed.createComponent(CoreMainMenuMorePage).componentInstance as unknown as Shown;

    it('lists what has no tab', () => {
        vi.spyOn(TestBed.inject(CoreMainMenuProvider), 'getNumItems').mockReturnValue(3);
        const entries = [1100, 900, 800, 700, 600, 500].map((priority) => ({ priority, onlyInMore: priority === 800 }));
        vi.spyOn(TestBed.inject(CoreMainMenuDelegate), 'getHandlers').mockReturnValue(entries as CoreMainMenuHandlerToDisplay[]);
        expect(
            create()
                .handlers()
                .map(({ priority }) => priority),
        ).toEqual([800, 600, 500]);
    });

    it('holds the places that plug-ins had last time until they are there', async () => {
        const place = (name: string, priority: number) => ({ name, priority, icon: 'boat', title: name, onlyInMore: true });
        const handlers = signal([place('Settings', 10)]);
        const delegate = TestBed.inject(CoreMainMenuDelegate);
        vi.spyOn(delegate, 'getHandlers').mockImplementation(() => handlers() as CoreMainMenuHandlerToDisplay[]);
        vi.spyOn(delegate, 'updateHandlers').mockResolvedValue();
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'isCurrentSite').mockReturnValue(true);
        const getLocalSiteConfig = async () => JSON.stringify([place('Tides', 20), place('Settings', 10), place('Gone', 5)]);
        const setLocalSiteConfig = vi.fn();
        Object.assign(site, { getId: () => 'id', getLocalSiteConfig, setLocalSiteConfig });
        const page = create();
        const shown = () => page.rows().map((row) => `${row.handler ? '' : 'no '}${row.name}`);
        await vi.waitFor(() => expect(shown()).toEqual(['no Tides', 'Settings', 'no Gone']));

        handlers.set([place('Tides', 20), place('Settings', 10)]);
        expect(shown()).toEqual(['Tides', 'Settings', 'no Gone']);
        TestBed.inject(CoreSitePluginsLoading).setPluginsFetched();
        await vi.waitFor(() => expect(setLocalSiteConfig).toHaveBeenCalled());
        expect(shown()).toEqual(['Tides', 'Settings']);
        expect(JSON.parse(setLocalSiteConfig.mock.lastCall![1])).toMatchObject([{ name: 'Tides' }, { name: 'Settings' }]);
    });

    it.each([
        ['quenlarkapp://https://a.example', 'app'],
        ['https://a.example/x', 'link'],
        ['ab://c', 'program'],
        ['a://c', 'text'],
        ['https://a.example/two words', 'text'],
        ['<img src=x onerror="alert(1)">', 'text'],
    ])('takes the scanned "%s" for what it is', async (code, kind) => {
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'scanQR').mockResolvedValue(code);
        const app = vi.spyOn(TestBed.inject(CoreCustomURLSchemesProvider), 'handleCustomURL').mockResolvedValue(undefined);
        const link = vi.spyOn(CoreWindow, 'open').mockResolvedValue();
        const program = vi.spyOn(TestBed.inject(CoreUtilsProvider), 'openInBrowser').mockReturnValue();
        const text = vi.spyOn(TestBed.inject(CoreModals), 'viewText').mockResolvedValue(undefined);
        await create().scanQR();

        expect([app, link, program, text].map(({ mock }) => mock.calls.length)).toEqual(
            ['app', 'link', 'program', 'text'].map((name) => (name === kind ? 1 : 0)),
        );
        // The viewer shows HTML.
        expect(text.mock.calls[0]?.[1] ?? '').not.toContain('<');
    });

    it.each([
        ['/my/', 'https://school.example/learn/my/'],
        ['course/view.php?id=2', 'https://school.example/learn/course/view.php?id=2'],
        ['https://bus.example/times', 'https://bus.example/times'],
        ['//bus.example/times', '//bus.example/times'],
        ['tel:+15550100', 'tel:+15550100'],
    ])('opens the entry for "%s" at %s', async (url, address) => {
        const school = TestBed.runInInjectionContext(() => new CoreSite('id', 'https://school.example/learn'));
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(school);
        const open = vi.spyOn(TestBed.inject(CoreUtilsProvider), 'openInBrowser').mockReturnValue();
        await create().openItem({ url, type: 'browser', label: 'Entry', icon: 'link' });
        expect(open.mock.lastCall).toEqual([address]);
    });
});
