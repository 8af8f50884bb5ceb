import { TestBed } from '@angular/core/testing';

import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import type { NavController } from '@navigation/nav-controller';
import { CoreWindow } from '@providers/window';
import { useActivities } from '@testing/activities';

import { AddonModUrlIndexComponent } from './components/index/index';
import { AddonModUrlProvider } from './providers/url';
import { AddonModUrlHelperProvider } from './providers/url-helper';
import { AddonModUrlModule } from './url.module';

const [AUTOMATIC, EMBED, FRAME, DOWNLOAD, OPEN, POPUP] = [0, 1, 2, 4, 5, 6];

describe('Links', () => {
    const tests = useActivities(AddonModUrlModule);

    it.each([
        [EMBED, 'https://a.example/plan.pdf', DOWNLOAD],
        [EMBED, 'https://a.example/plan.pdf#page=3.1', DOWNLOAD],
        ['2', 'https://a.example/plan.pdf', FRAME],
        [AUTOMATIC, 'SITE/mod/forum/view.php?id=4', OPEN],
        [AUTOMATIC, 'SITE/pluginfile.php/3/a.png', DOWNLOAD],
        [AUTOMATIC, 'https://a.example/view.php', DOWNLOAD],
        [AUTOMATIC, 'https://a.example', DOWNLOAD],
        [AUTOMATIC, 'https://a.example/film.mp4/', DOWNLOAD],
        [AUTOMATIC, 'https://a.example/film.mp4?x=1', EMBED],
        [AUTOMATIC, 'https://a.example/data.unknown', OPEN],
        [AUTOMATIC, 'https://a.example/letter.odt', OPEN],
    ])('are shown as the site wants, and as they can be: %s, %s', (display, address, expected) => {
        const externalurl = address.replace('SITE', tests.site.url);
        expect(TestBed.inject(AddonModUrlProvider).getFinalDisplayType({ display, externalurl })).toBe(expected);
    });

    it.each([
        [undefined, ''],
        ['https://a.example', ''],
        ['https://a.example/folder/', ''],
        ['https://a.example/x.php?file=a.pdf', ''],
        ['https://a.example/index.html', ''],
        ['https://a.example/what', ''],
        ['https://a.example/plan.pdf', 'assets/img/files/pdf.svg'],
    ])('carry the icon of what they lead to: %s', (address, icon) =>
        expect(TestBed.inject(AddonModUrlProvider).guessIcon(address)).toBe(icon),
    );

    it.each([
        ['https://a.example/a.png', EMBED, 'img core-course-opener'],
        ['https://a.example/a', FRAME, 'core-iframe'],
        ['SITE/my/', FRAME, 'core-course-opener'],
        ['mailto:jonas@school.example', FRAME, 'core-course-opener'],
        ['javascript:alert(1)', FRAME, 'core-empty-box'],
    ])('show what they lead to, in the app if that is safe: %s', async (address, display, expected) => {
        const content = address.replace('SITE', tests.site.url);
        // No page of the web answers here.
        vi.spyOn(CoreIframeComponent, 'IFRAME_TIMEOUT', 'get').mockReturnValue(0 as never);
        tests.site.control.changeModule(tests.site.control.findModule('A link'), { content, settings: { display } });
        const { element } = await tests.open<AddonModUrlIndexComponent>('A link');
        const parts = ['core-iframe', 'img', 'core-course-opener', 'core-empty-box'];
        expect(parts.filter((name) => element.querySelector(name)).join(' ')).toBe(expected);
    });

    it('lead to where a teacher corrected them to, once the list with them was pulled', async () => {
        const module = await tests.getModule('A link');
        const getAddress = () =>
            TestBed.inject(AddonModUrlHelperProvider).getAddress({ ...module, contents: [] }, 11, tests.siteId);
        await getAddress();
        tests.site.control.changeModule(module.id, { content: 'https://example.org/corrected' });
        await TestBed.inject(CoreCourseModulePrefetchDelegate).invalidateModules([module], 11);
        await expect(getAddress()).resolves.toBe('https://example.org/corrected');
    });

    it('lead there at once if the app has a screen for it or the site wants that, but never in circles', async () => {
        const module = await tests.getModule('A link');
        const opensDirectly = (address: string, display: number) => {
            vi.spyOn(TestBed.inject(AddonModUrlProvider).records, 'get').mockResolvedValue({ display } as never);

            return TestBed.inject(AddonModUrlHelperProvider).opensDirectly(module, address, 11, tests.siteId);
        };
        const page = `${tests.site.url}/mod/url/view.php?id=${module.id}`;
        expect(await opensDirectly(tests.site.url, FRAME)).toBe(true);
        expect(await opensDirectly(`${tests.site.url}/pix/shore.svg`, FRAME)).toBe(false);
        expect(await opensDirectly('https://a.example/a', POPUP)).toBe(true);
        expect(await opensDirectly('https://a.example/a', FRAME)).toBe(false);
        expect(await opensDirectly(page, OPEN)).toBe(false);
        expect(await opensDirectly('javascript:alert(1)', OPEN)).toBe(false);
    });

    it('open their screen when their address cannot be had, which says why', async () => {
        const module = await tests.getModule('A link');
        const row = TestBed.inject(CoreCourseModuleDelegate).getModuleDataFor('url', module, 11);
        const navCtrl = { push: vi.fn() } as unknown as NavController;
        vi.spyOn(TestBed.inject(AddonModUrlHelperProvider), 'getAddress').mockRejectedValue(new Error());
        await row.action!(new Event('click'), navCtrl, module, 11, undefined, { more: 1 });
        expect(navCtrl.push).toHaveBeenCalledWith('AddonModUrlIndexPage', { module, courseId: 11, more: 1 }, undefined);
    });

    it('tell what was tapped, so that a file opens only for who still waits there', async () => {
        const open = vi.spyOn(CoreWindow, 'open').mockResolvedValue();
        const settings = { display: OPEN };
        const content = `${tests.site.url}/pluginfile.php/1/a.pdf`;
        tests.site.control.changeModule(tests.site.control.findModule('A link'), { content, settings });
        const module = await tests.getModule('A link');
        const row = TestBed.inject(CoreCourseModuleDelegate).getModuleDataFor('url', module, 11);
        const tapped = document.createElement('button');
        for (const act of [row.action!, row.buttons![0].action]) {
            const done = Promise.withResolvers<unknown>();
            tapped.addEventListener('click', (event) => done.resolve(act(event, {} as NavController, module, 11)), {
                once: true,
            });
            tapped.click();
            await done.promise;
        }
        const { element } = await tests.open<AddonModUrlIndexComponent>('A link');
        const button = element.querySelector<HTMLElement>('core-course-opener ion-button')!;
        button.click();
        await vi.waitUntil(() => open.mock.calls.length === 3);
        expect(open.mock.calls.map(([, , options]) => options?.tapped)).toEqual([tapped, tapped, button]);
    });
});
