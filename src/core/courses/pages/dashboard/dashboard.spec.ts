import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { NavController } from '@navigation/nav-controller';
import { CoreSite } from '@providers/site';
import { CoreBlockComponent } from '@core/block/components/block/block';
import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { CoreSiteHomeProvider } from '@core/sitehome/providers/sitehome';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSError } from '@providers/ws';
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
    const noCourses = 'CoreMainMenuDelegate_CoreCourses';

    afterEach(() => void vi.restoreAllMocks());

    async function open(options: {
        functions?: string[];
        disabled?: string[];
        supported?: string[];
        siteHome?: boolean;
        userhomepage?: number;
        blocks?: string[];
        hidden?: string;
        template?: string;
        isRefused?: boolean;
    }) {
        const disabled = new Set(options.disabled);
        const blocks = (options.blocks ?? ['timeline']).map((name, instanceid) => ({
            instanceid,
            name,
            visible: name !== options.hidden,
        }));
        const read = vi.fn(async () => {
            if (options.isRefused) {
                throw CoreWSError.refused('Invalid parameter value detected');
            }

            return { blocks };
        });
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
        TestBed.overrideComponent(CoreCoursesDashboardPage, {
            set: { template: options.template ?? '', imports: [CoreBlockComponent] },
        });
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site);
        vi.spyOn(sites, 'getCurrentSiteId').mockReturnValue('s');
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getUserCourses').mockResolvedValue([]);
        vi.spyOn(TestBed.inject(CoreBlockDelegate), 'isBlockSupported').mockImplementation((name) =>
            (options.supported ?? ['timeline', 'myoverview']).includes(name),
        );
        const fixture = TestBed.createComponent(CoreCoursesDashboardPage);
        const page = fixture.componentInstance;
        await page.ngOnInit();

        return { page, fixture, shown: page as unknown as Shown, read, disabled };
    }

    it.each([
        ['what the site says', { blocks: ['timeline', 'myoverview'] }, ['timeline', 'myoverview'], true, 1],
        ['the courses where the site has them elsewhere', {}, ['myoverview', 'timeline'], true, 1],
        ['no courses where the site has switched them off', { disabled: [noCourses] }, ['timeline'], true, 1],
        ['the usual blocks where the site cannot say', { functions: [] }, ['myoverview', 'timeline'], true, 0],
        ['no blocks where the site has no dashboard', { disabled: [noDashboard] }, [], false, 0],
        ['the list of courses where no block can be shown', { supported: [] }, ['timeline'], false, 1],
        [
            'the same where those that can be are hidden',
            { blocks: ['timeline', 'tides'], hidden: 'timeline' },
            ['tides'],
            false,
            1,
        ],
    ])('shows %s', async (_, options, blocks, enabled, calls) => {
        const { shown, read } = await open(options);
        expect(shown.blocks().map(({ name }) => name)).toEqual(blocks);
        expect(shown.dashboardEnabled()).toBe(enabled);
        expect(read).toHaveBeenCalledTimes(calls);
    });

    it('shows the usual blocks without a word where the site refuses its own', async () => {
        const showError = vi.spyOn(CoreDomUtilsProvider.prototype, 'showErrorModal');
        const { shown } = await open({ isRefused: true });
        expect(shown.blocks().map(({ name }) => name)).toEqual(['myoverview', 'timeline']);
        expect(showError).not.toHaveBeenCalled();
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

    it.each([
        ['once they are there', true],
        ['soon, though they do not come', false],
    ])('shows what stands below the courses %s', async (_, doCoursesCome) => {
        const areCoursesLoaded = signal(false);
        @Component({ template: 'Courses' })
        class Courses {
            readonly loaded = areCoursesLoaded;
        }
        @Component({ template: 'Timeline' })
        class Timeline {}
        vi.spyOn(CoreBlockDelegate.prototype, 'getBlockDisplayData').mockImplementation(async (_injector, { name }) => ({
            title: '',
            component: name === 'myoverview' ? Courses : Timeline,
        }));
        let endPatience = (): void => undefined;
        const later = window.setTimeout;
        vi.spyOn(window, 'setTimeout').mockImplementation(((action: () => void, time?: number) =>
            time === 1000 ? (endPatience = action) && 0 : later(action, time)) as typeof setTimeout);
        const { fixture } = await open({
            blocks: ['myoverview', 'timeline'],
            template: '@for (block of shownBlocks(); track block.instanceid) { <core-block [block]="block" /> }',
        });
        const waitForText = (text: string): Promise<void> =>
            vi.waitFor(() => {
                fixture.detectChanges();
                expect((fixture.nativeElement as HTMLElement).textContent).toBe(text);
            });
        await waitForText('Courses');
        if (doCoursesCome) {
            areCoursesLoaded.set(true);
        } else {
            endPatience();
        }
        await waitForText('CoursesTimeline');
    });
});
