import { TestBed } from '@angular/core/testing';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCoursePackagePages } from '@core/activity/providers/package-pages';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolIdentity } from '@providers/filepool/identity';
import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';

import { AddonModImscpIndexComponent } from './components/index/index';
import { AddonModImscpModule } from './imscp.module';
import { AddonModImscpProvider } from './providers/imscp';

describe('Content packages', () => {
    const tests = useActivities(AddonModImscpModule);

    it('lead from page to page, past headings without one', async () => {
        const { element, fixture } = await tests.open<AddonModImscpIndexComponent>('A content package');
        const arrows = () => element.querySelectorAll<HTMLElement>('.core-navigation-bar-arrow');
        const getAddress = () => fixture.debugElement.query(({ name }) => name === 'core-iframe').componentInstance.src();
        expect(arrows()).toHaveLength(1);
        expect(getAddress()).toMatch(/\/tides\.html$/);
        for (const [page, count] of [
            ['waves.html', 2],
            ['currents%20at%2050%25.html', 1],
        ] as const) {
            [...arrows()].at(-1)!.click();
            await vi.waitUntil(() => getAddress().endsWith(page));
            await fixture.whenStable();
            expect(arrows()).toHaveLength(count);
        }
    });

    it('show the page that was tapped last, also when they are loaded anew meanwhile', async () => {
        const { element, fixture, module } = await tests.open<AddonModImscpIndexComponent>('A content package');
        const getAddress = () => fixture.debugElement.query(({ name }) => name === 'core-iframe').componentInstance.src();
        const pages = TestBed.inject(CoreCoursePackagePages);
        const find = pages.getAddress.bind(pages);
        const isFound = Promise.withResolvers<void>();
        const search = vi.spyOn(pages, 'getAddress').mockImplementation(async (...given) => {
            await isFound.promise;

            return find(...given);
        });
        element.querySelector<HTMLElement>('.core-navigation-bar-arrow')!.click();
        await vi.waitUntil(() => search.mock.calls.length === 1);
        TestBed.inject(CoreEventsProvider).trigger(
            CoreEventsProvider.LATE_ANSWER,
            { component: AddonModImscpProvider.COMPONENT, componentId: module.id },
            TestBed.inject(CoreSitesProvider).getCurrentSiteId(),
        );
        await vi.waitUntil(() => search.mock.calls.length === 2);
        isFound.resolve();
        await vi.waitUntil(() => getAddress().endsWith('waves.html'));
        expect(search.mock.calls.map(([, path]) => path)).toEqual([
            expect.stringMatching('waves'),
            expect.stringMatching('waves'),
        ]);
    });

    it('begin anew once the teacher has removed the page on screen', async () => {
        const { element, fixture, screen } = await tests.open<AddonModImscpIndexComponent>('A content package');
        const getAddress = () => fixture.debugElement.query(({ name }) => name === 'core-iframe').componentInstance.src();
        element.querySelector<HTMLElement>('.core-navigation-bar-arrow')!.click();
        await vi.waitUntil(() => getAddress().endsWith('waves.html'));
        const packages = TestBed.inject(AddonModImscpProvider);
        const getItems = packages.getItems.bind(packages);
        vi.spyOn(packages, 'getItems').mockImplementation((contents) =>
            getItems(contents).filter(({ id }) => !id.endsWith('waves.html')),
        );
        await screen.doRefresh();
        await vi.waitUntil(() => getAddress().endsWith('tides.html'));
    });

    it('are downloaded anew on a refresh if they have changed', async () => {
        const { screen, module } = await tests.open<AddonModImscpIndexComponent>('A content package');
        await vi.waitUntil(() => screen.prefetchStatus() === 'downloaded');
        const download = vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'downloadModule');
        await screen.doRefresh();
        expect(download).not.toHaveBeenCalled();
        tests.site.control.changeModule(module.id, {});
        await screen.doRefresh();
        expect(download).toHaveBeenCalledOnce();
    });

    it('keep one copy of a file, whatever its revision', () => {
        const pool = TestBed.inject(CoreFilepoolIdentity);
        const getUrl = (rest: string) => `${tests.site.url}/webservice/pluginfile.php/9/mod_imscp/${rest}`;
        for (const area of ['content', 'backup']) {
            const urls = [`${area}/12/a.html`, `${area}/13/a.html`].map(getUrl);
            expect(urls.map((url) => pool.getRevisionFromUrl(url))).toEqual([12, 13]);
            expect(pool.getFileIdByUrl(urls[0])).toBe(pool.getFileIdByUrl(urls[1]));
        }
        expect(pool.getRevisionFromUrl(getUrl('intro/12/a.png'))).toBe(0);
    });
});
