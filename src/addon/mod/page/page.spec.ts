import { TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';
import type { MockInstance } from 'vitest';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreWSProvider } from '@providers/ws';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { AddonModPageIndexComponent } from './components/index/index';
import { AddonModPageModule } from './page.module';
import { AddonModPageHelperProvider } from './providers/page-helper';
import { AddonModPagePage, AddonModPageProvider } from './providers/page';

const COURSE = 2;

describe('Pages', () => {
    let demo: RunningDemoSite;
    let tides: CoreCourseModuleData;
    let getText: MockInstance<CoreWSProvider['getText']>;

    const getCalls = (name: string) => demo.control.requests().filter(({ functions }) => functions.includes(name)).length;

    function open() {
        const fixture = TestBed.createComponent(AddonModPageIndexComponent);
        fixture.componentRef.setInput('module', tides);
        fixture.componentRef.setInput('courseId', COURSE);
        fixture.autoDetectChanges();

        return { fixture, element: fixture.nativeElement as HTMLElement, screen: fixture.componentInstance };
    }

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({
            imports: [AddonModPageModule],
            providers: [provideTesting(), { provide: PopoverController, useValue: {} }],
        });
        // There is no worker here that answers for stored files.
        const files = TestBed.inject(CoreFileProvider);
        getText = vi.spyOn(TestBed.inject(CoreWSProvider), 'getText');
        getText.mockImplementation((url) => files.readFile(url) as Promise<string>);
        useTexts({ 'addon.mod_page.errorwhileloadingthepage': 'It could not be loaded.' });
        await logIn(demo.url);
        await Promise.all([
            TestBed.inject(CoreCourseModuleDelegate).handlersInitPromise,
            TestBed.inject(CoreCourseModulePrefetchDelegate).handlersInitPromise,
        ]);
        const sections = await TestBed.inject(CoreCourseProvider).getSections(COURSE);
        tides = sections.flatMap(({ modules }) => modules).find(({ name }) => name === 'Why there are tides')!;
        demo.control.forgetRequests();
    });

    afterEach(() => vi.restoreAllMocks());

    it('are read, told to the site once, and read again without a network', async () => {
        const first = open();
        await vi.waitUntil(() => first.element.textContent.includes('The moon pulls at the earth'), { timeout: 5000 });
        await vi.waitUntil(() => getCalls('mod_page_view_page'));
        expect(first.element.querySelector('.addon-mod-page-modified')?.textContent).toContain('Last changed');
        await vi.waitUntil(() => first.screen.prefetchStatus() === 'downloaded', { timeout: 5000 });
        await first.screen.doRefresh();
        expect(getCalls('mod_page_view_page')).toBe(1);
        first.fixture.destroy();

        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        demo.control.forgetRequests();
        const { element } = open();
        await vi.waitUntil(() => element.textContent.includes('The moon pulls at the earth'), { timeout: 5000 });
        expect(demo.control.requests()).toEqual([]);
    });

    it('say so when there is nothing to read', async () => {
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        const { element } = open();
        await TestBed.inject(TestOverlays).nextAlert();
        await vi.waitUntil(() => element.querySelector('core-empty-box ion-button'));
    });

    it.each([
        ['', true, true],
        ['a:2:{s:10:"printintro";s:1:"0";s:17:"printlastmodified";i:1;}', false, true],
        ['a:1:{s:17:"printlastmodified";s:1:"0";}', true, false],
    ])('show of their description and date what the site wants: %s', async (displayoptions, hasDescription, hasDate) => {
        const page = { intro: '<p>In short</p>', timemodified: 1, displayoptions } as AddonModPagePage;
        vi.spyOn(TestBed.inject(AddonModPageProvider), 'getPageData').mockResolvedValue(page);
        const { element, screen } = open();
        await vi.waitUntil(() => screen.loaded() && screen.description());
        await vi.waitUntil(() => element.querySelector('article'));
        expect(!!element.querySelector('core-course-module-description')).toBe(hasDescription);
        expect(!!element.querySelector('.addon-mod-page-modified')).toBe(hasDate);
    });

    it('find the files that their text names', async () => {
        const base = `${demo.url}/webservice/pluginfile.php/9/mod_page/content`;
        const entry = (filepath: string, filename: string, fileurl = `${base}/3${filepath}${encodeURIComponent(filename)}`) => ({
            filepath,
            filename,
            fileurl,
        });
        const contents = [
            entry('/img/', 'a b.png'),
            entry('/sub/', 'index.html'),
            entry('/', 'notes.pdf'),
            entry('/', 'index.html', `${base}/index.html?forcedownload=1`),
        ];
        const helper = TestBed.inject(AddonModPageHelperProvider);
        expect(contents.map((file) => helper.isMainPage(file))).toEqual([false, false, false, true]);

        vi.spyOn(TestBed.inject(CoreFilepoolProvider), 'downloadUrl').mockResolvedValue('');
        getText.mockResolvedValue('<img src="img/a%20b.png"><img src="./img/a%20b.png"><a href="notes.pdf">x</a>');
        const html = await helper.getPageHtml(contents, 9);
        const urls = [...html.matchAll(/(?:src|href)="([^"]*)"/g)].map(([, url]) => url);
        expect(urls).toEqual([contents[0].fileurl, './img/a%20b.png', contents[2].fileurl]);
        await expect(helper.getPageHtml(contents.slice(0, 3), 9)).rejects.toMatchObject({ message: '' });
    });

    it('keep one copy of a file, whatever its revision', () => {
        const pool = TestBed.inject(CoreFilepoolProvider);
        const getUrl = (rest: string) => `${demo.url}/webservice/pluginfile.php/9/mod_page/${rest}`;
        const urls = ['content/12/img/a.png', 'content/13/img/a.png'].map(getUrl);
        expect(urls.map((url) => pool.getRevisionFromUrl(url))).toEqual([12, 13]);
        expect(pool.getFileIdByUrl(urls[0])).toBe(pool.getFileIdByUrl(urls[1]));
        expect(pool.getRevisionFromUrl(getUrl('intro/12/a.png'))).toBe(0);
    });
});
