import { TestBed } from '@angular/core/testing';

import { NavController } from '@navigation/nav-controller';
import { CoreSite } from '@providers/site';
import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { CoreSiteHomeProvider } from '@core/sitehome/providers/sitehome';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesDashboardPage } from './dashboard';

/** What the template is handed. */
interface Shown {
    blocks(): { name: string }[];
    dashboardEnabled(): boolean;
    firstSelectedTab(): number;
    downloadEnabled(): boolean;
}

describe('CoreCoursesDashboardPage', () => {
    const offered = 'core_block_get_dashboard_blocks';
    const noDashboard = 'CoreMainMenuDelegate_CoreCoursesDashboard';

    async function open(options: {
        functions?: string[];
        disabled?: string[];
        supported?: string[];
        siteHome?: boolean;
        userhomepage?: number;
    }) {
        const disabled = new Set(options.disabled);
        const read = vi.fn().mockResolvedValue({ blocks: [{ instanceid: 1, name: 'timeline', visible: true }] });
        const site = {
            getId: () => 's',
            getUserId: () => 2,
            getSiteName: () => 'School',
            getInfo: () => ({ userhomepage: options.userhomepage }),
            isFeatureDisabled: (name: string) => disabled.has(name),
            wsAvailable: (name: string) => (options.functions ?? [offered]).includes(name),
            read,
        } as unknown as CoreSite;
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: NavController, useValue: {} },
                { provide: CoreSiteHomeProvider, useValue: { isAvailable: async () => !!options.siteHome } },
            ],
        });
        // What the page works out is looked at, not how its parts look.
        TestBed.overrideComponent(CoreCoursesDashboardPage, { set: { template: '', imports: [] } });
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site);
        vi.spyOn(sites, 'getCurrentSiteId').mockReturnValue('s');
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getUserCourses').mockResolvedValue([]);
        vi.spyOn(TestBed.inject(CoreBlockDelegate), 'isBlockSupported').mockImplementation((name) =>
            (options.supported ?? ['timeline', 'myoverview']).includes(name),
        );
        const page = TestBed.createComponent(CoreCoursesDashboardPage).componentInstance;
        await page.ngOnInit();

        return { page, shown: page as unknown as Shown, read, disabled };
    }

    it.each([
        ['what the site says', {}, ['timeline'], true],
        ['the usual blocks where the site cannot say', { functions: [] }, ['myoverview', 'timeline'], true],
        ['no blocks where the site has no dashboard', { disabled: [noDashboard] }, [], false],
        ['the list of courses where no block can be shown', { supported: [] }, ['timeline'], false],
    ])('shows %s', async (_, options, blocks, enabled) => {
        const { shown, read } = await open(options);
        expect(shown.blocks().map(({ name }) => name)).toEqual(blocks);
        expect(shown.dashboardEnabled()).toBe(enabled);
        expect(read).toHaveBeenCalledTimes(blocks.length === 1 ? 1 : 0);
    });

    it.each([
        [{ siteHome: true, userhomepage: 0 }, 0],
        [{ siteHome: true, userhomepage: 1 }, 1],
        [{ siteHome: true }, 1],
        [{ siteHome: true, supported: [] }, 0],
        [{}, 0],
    ])('starts with the side that the user chose: %o', async (options, expected) => {
        expect((await open(options)).shown.firstSelectedTab()).toBe(expected);
    });

    it('offers downloads only as long as the site does', async () => {
        const { page, shown, disabled } = await open({});
        const told = vi.fn();
        const events = TestBed.inject(CoreEventsProvider);
        events.on(CoreCoursesProvider.EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED, told);
        page.switchDownload(true);
        expect(shown.downloadEnabled()).toBe(true);
        disabled.add('NoDelegate_CoreCourseDownload').add('NoDelegate_CoreCoursesDownload');
        events.trigger(CoreEventsProvider.SITE_UPDATED, {}, 's');
        expect(shown.downloadEnabled()).toBe(false);
        expect(told.mock.calls).toEqual([[{ enabled: true }], [{ enabled: false }]]);
    });
});
