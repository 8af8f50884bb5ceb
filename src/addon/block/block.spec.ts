import { Injector } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { AddonCalendarProvider } from '@addon/calendar/providers/calendar';
import { CoreBlockBaseHandler } from '@core/block/classes/base-block-handler';
import type { CoreCourseBlock } from '@core/block/providers/records';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import texts from '../../../.cache/lang/en.json';
import { createRenderedHandlers } from './handlers/rendered';
import { createComponentHandlers } from './handlers/shown-by-app';
import { createTitleLinkHandlers } from './handlers/title-links';

describe('The types of blocks', () => {
    let handlers: CoreBlockBaseHandler[];
    const show = (name: string, title = '', contextLevel = 'course', instanceId = 7) => {
        const block = { name, contents: { title, content: '', footer: '' } } as CoreCourseBlock;
        const handler = handlers.find(({ blockName }) => blockName === name)!;

        return Promise.resolve(handler.getDisplayData(TestBed.inject(Injector), block, contextLevel, instanceId));
    };

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        handlers = TestBed.runInInjectionContext(() => [
            ...createComponentHandlers(),
            ...createRenderedHandlers(),
            ...createTitleLinkHandlers(),
        ]);
    });

    it('each have a name, a style class, and a title that there is a text for', async () => {
        const shown = await Promise.all(handlers.map(({ blockName }) => show(blockName)));
        const titles = shown.map((data) => data?.title).filter(Boolean);
        expect(titles.filter((title) => !Object.hasOwn(texts, title!))).toEqual([]);
        expect(titles).toHaveLength(handlers.length - 1);

        const blogMenu = handlers.findIndex(({ name }) => name === 'AddonBlockBlogMenu');
        expect(shown[blogMenu]).toMatchObject({ title: 'addon.block_blogmenu.pluginname', class: 'addon-block-blog-menu' });
        expect(await show('activity_modules')).toMatchObject({ class: 'addon-block-activitymodules' });
    });

    it.each([
        ['html', 'Mine', 'Mine'],
        ['html', '', ''],
        ['rss_client', 'Mine', 'Mine'],
        ['rss_client', '', 'addon.block_rssclient.pluginname'],
        ['news_items', 'Mine', 'addon.block_newsitems.pluginname'],
    ])('take the title of the block itself where it says more: %s with "%s"', async (name, own, title) => {
        expect((await show(name, own))?.title).toBe(title);
    });

    it.each([
        ['CoreMainMenuDelegate_AddonFiles,CoreMainMenuDelegate_AddonCompetency', []],
        ['AddonFilesPrivateFiles', ['private_files']],
        ['AddonFilesSiteFiles,CoreCourseOptionsDelegate_AddonCompetency,CoreUserDelegate_AddonCompetency', []],
        [
            'CoreMainMenuDelegate_AddonCompetency,CoreCourseOptionsDelegate_AddonCompetency,CoreUserDelegate_AddonCompetency',
            ['lp'],
        ],
        ['CoreMainMenuDelegate_AddonCalendar,NoDelegate_CoreComments', ['calendar_month', 'calendar_upcoming', 'comments']],
    ])('go with what they open, not with its entry in the menu: without %s', async (disabled, gone) => {
        const site = { isFeatureDisabled: (name: string) => disabled.split(',').includes(name), wsAvailable: () => true };
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site as unknown as CoreSite);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site as unknown as CoreSite);
        const areEnabled = await Promise.all(handlers.map((handler) => handler.isEnabled()));
        expect(handlers.filter((_, index) => !areEnabled[index]).map(({ blockName }) => blockName)).toEqual(gone);
    });

    it('lead to the calendar that the site has', async () => {
        const canViewMonth = vi.spyOn(TestBed.inject(AddonCalendarProvider), 'canViewMonthInSite').mockReturnValue(true);
        expect(await show('calendar_month')).toMatchObject({ link: 'AddonCalendarIndexPage', linkParams: { courseId: 7 } });
        expect((await show('calendar_upcoming', '', 'user'))?.linkParams).toEqual({ upcoming: true });
        canViewMonth.mockReturnValue(false);
        expect(await show('calendar_upcoming')).toMatchObject({ link: 'AddonCalendarListPage', linkParams: { courseId: 7 } });
        expect((await show('calendar_upcoming', '', 'user'))?.linkParams).toEqual({});
        expect(await show('selfcompletion')).toMatchObject({ linkParams: { courseId: 7 } });
        // The dashboard is no course.
        expect((await show('completionstatus', '', 'user'))?.link).toBeUndefined();
    });
});
