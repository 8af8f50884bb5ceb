import { TestBed } from '@angular/core/testing';
import type { MockInstance } from 'vitest';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreH5PPluginFileHandler } from '@core/h5p/providers/pluginfile-handler';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolIdentity } from '@providers/filepool/identity';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreFilepoolUnasked } from '@providers/filepool/unasked';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSProvider } from '@providers/ws';
import { sum } from '@singletons/array';
import { whenSettled } from '@singletons/idle';
import { useActivities } from '@testing/activities';

import { AddonModPageIndexComponent } from './components/index/index';
import { AddonModPageModule } from './page.module';
import { AddonModPageHelperProvider } from './providers/page-helper';
import { AddonModPagePage, AddonModPageProvider } from './providers/page';

const NAME = 'Why there are tides';

describe('Pages', () => {
    const tests = useActivities(AddonModPageModule);
    const open = () => tests.open<AddonModPageIndexComponent>(NAME);
    let getText: MockInstance<CoreWSProvider['getText']>;

    const getCalls = (name: string) => tests.site.control.requests().filter(({ functions }) => functions.includes(name)).length;

    beforeEach(() => {
        // There is no worker here that answers for stored files.
        const files = TestBed.inject(CoreFileProvider);
        getText = vi.spyOn(TestBed.inject(CoreWSProvider), 'getText');
        getText.mockImplementation((url) => files.readFile(url) as Promise<string>);
    });

    it('are read, told to the site once, and read again without a network', async () => {
        const first = await open();
        await vi.waitFor(() => expect(first.element.textContent).toContain('The moon pulls at the earth'));
        await vi.waitUntil(() => getCalls('mod_page_view_page'));
        await vi.waitFor(() =>
            expect(first.element.querySelector('.addon-mod-page-modified')?.textContent).toContain('Last changed'),
        );
        await vi.waitUntil(() => first.screen.prefetchStatus() === 'downloaded');
        // Neither the screen, nor the download behind it, nor the status of other activities asks again for what one of them has asked.
        const asked = tests.site.control.calls().filter((name) => /contents|by_courses|course_module$/.test(name));
        expect(asked.toSorted()).toEqual([
            'core_course_get_contents',
            'core_course_get_course_module',
            'mod_page_get_pages_by_courses',
        ]);
        await first.screen.doRefresh();
        expect(getCalls('mod_page_view_page')).toBe(1);
        first.fixture.destroy();

        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        tests.site.control.forgetRequests();
        const { element } = await open();
        await vi.waitFor(() => expect(element.textContent).toContain('The moon pulls at the earth'));
        expect(tests.site.control.requests()).toEqual([]);
    });

    it('take over what the site tells of them when that comes only after their text', async () => {
        tests.site.control.fail('cut', 'mod_page_get_pages_by_courses');
        const { element } = await open();
        await vi.waitFor(() => expect(element.textContent).toContain('The moon pulls at the earth'));
        expect(element.textContent).not.toContain('Last changed');

        tests.site.control.behave();
        await vi.waitFor(() => expect(element.textContent).toContain('Last changed'), { timeout: 20_000 });
    });

    it('leave a film to those who download it on mobile data, and keep it when a word is corrected', async () => {
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isDataFree').mockReturnValue(false);
        const film = 'tides.webm';
        const { control } = tests.site;
        const getFetched = () =>
            control
                .requests()
                .filter(({ method, path }) => method === 'GET' && path.includes('pluginfile.php'))
                .map(({ path }) => path.split('/').at(-1))
                .sort();
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        control.changeFile(NAME, `content/0/${film}`, Buffer.alloc(2_000_000));
        const { module, screen } = await open();
        const isWhole = async () => (await downloads.getModuleStatus(module, module.course!)) === 'downloaded';
        await downloads.getPrefetchHandlerFor(module)!.download(module, module.course!, undefined, tests.siteId, true);
        expect(getFetched()).toContain('moon-and-tides.svg');
        expect(getFetched()).not.toContain(film);
        expect(await isWhole()).toBe(false);

        // Somebody may ask for all of it while it is being opened.
        const opening = downloads.downloadModule(module, module.course!, undefined, tests.siteId, true);
        await Promise.all([opening, downloads.prefetchModule(module, module.course!)]);
        expect(getFetched().filter((name) => name === film)).toHaveLength(1);
        expect(await isWhole()).toBe(true);

        control.changeModule(module.id, { content: '<p>The sun pulls too.</p>' });
        // A change counts from the next second on, and what was downloaded before that is old again.
        const changed = Math.ceil((Date.now() + 1) / 1000) * 1000;
        await vi.waitUntil(() => Date.now() >= changed);
        control.forgetRequests();
        await screen.doRefresh();
        await vi.waitUntil(isWhole);
        expect(new Set(getFetched())).toEqual(new Set(['index.html']));
    });

    it('never count as downloading because somebody has opened them, and as downloaded as they were when that began', async () => {
        const module = await tests.getModule(NAME);
        const packages = TestBed.inject(CoreFilepoolPackages);
        const { COMPONENT } = AddonModPageProvider;
        await packages.storePackageStatus(tests.siteId, 'outdated', COMPONENT, module.id);
        const ws = TestBed.inject(CoreWSProvider);
        const transfer = ws.downloadFile.bind(ws);
        const line = Promise.withResolvers<void>();
        const isPicture = (url: string) => url.includes('moon-and-tides.svg');
        const fetched = vi.spyOn(ws, 'downloadFile').mockImplementation(async (url, ...args) => {
            await (isPicture(url) ? line.promise : undefined);

            return transfer(url, ...args);
        });
        tests.site.control.fail('error403', 'ships-bell.wav');
        const { screen } = await open();
        await vi.waitUntil(() => fetched.mock.calls.some(([url]) => isPicture(url)));
        const begin = Math.floor(Date.now() / 1000);
        expect(await packages.getPackageStatus(tests.siteId, COMPONENT, module.id)).toBe('outdated');

        // What a teacher changes now may be missing in it.
        await vi.waitUntil(() => Date.now() / 1000 > begin + 2);
        line.resolve();
        await vi.waitUntil(() => screen.prefetchStatus() === 'downloaded');
        const { downloadTime } = await packages.getPackageData(tests.siteId, COMPONENT, module.id);
        expect(downloadTime).toBeLessThanOrEqual(begin);
        // What the site keeps for itself is asked for once.
        expect(fetched.mock.calls.filter(([url]) => url.includes('ships-bell.wav'))).toHaveLength(1);
    });

    it('have their films on Wi-Fi after all else, lack nothing from then on, and count as downloaded when they are opened again', async () => {
        const app = TestBed.inject(CoreAppProvider);
        vi.spyOn(app, 'isDataFree').mockReturnValue(true);
        vi.spyOn(TestBed.inject(CoreFileProvider), 'calculateFreeSpace').mockResolvedValue(1e9);
        tests.site.control.changeFile(NAME, 'content/0/tides.webm', Buffer.alloc(2_000_000));
        const first = await open();
        const pool = TestBed.inject(CoreFilepoolFiles);
        const getState = async () => {
            const film = first.module.contents?.find(({ filename }) => filename === 'tides.webm');

            return film && pool.getFileStateByUrl({ siteId: tests.siteId, url: film.fileurl! });
        };
        await vi.waitUntil(async () => (await getState()) === 'downloaded');
        expect(first.screen.prefetchStatus()).toBe('not_downloaded');
        first.fixture.destroy();

        const isOnline = vi.spyOn(app, 'isOnline').mockReturnValue(false);
        const { fixture, screen } = await open();
        expect(await screen['downloadResourceIfNeeded']()).toEqual({ failed: false });
        fixture.destroy();

        isOnline.mockRestore();
        const again = await open();
        await vi.waitUntil(() => again.screen.prefetchStatus() === 'downloaded');
    });

    it('have their films also if something else is removed meanwhile, but not if people delete the page', async () => {
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isDataFree').mockReturnValue(true);
        vi.spyOn(TestBed.inject(CoreFileProvider), 'calculateFreeSpace').mockResolvedValue(1e9);
        tests.site.control.changeFile(NAME, 'content/0/tides.webm', Buffer.alloc(2_000_000));
        const pool = TestBed.inject(CoreFilepoolFiles);
        const downloadLater = vi.spyOn(pool, 'downloadLater');
        const { module } = await open();
        await vi.waitUntil(() => downloadLater.mock.calls.length);
        const [[film]] = downloadLater.mock.calls;
        // As whenever a site tells that it has no styles of its own.
        await pool.removeFilesByComponent(tests.siteId, 'styles', 1);
        await vi.waitUntil(async () => (await pool.getFileStateByUrl(film)) === 'downloaded');

        const remove = () => TestBed.inject(CoreCourseModulePrefetchDelegate).removeModuleFiles(module, module.course!);
        await remove();
        pool.downloadLater(film);
        await remove();
        await whenSettled();
        await whenSettled();
        expect(await pool.getFileStateByUrl(film)).toBe('not_downloaded');
    });

    it('bring along what their text shows from elsewhere, whatever of it the site refuses, or do not count as downloaded', async () => {
        const { control, url } = tests.site;
        const pluginFiles = TestBed.inject(CorePluginFileDelegate);
        pluginFiles.registerHandler(TestBed.inject(CoreH5PPluginFileHandler));
        await pluginFiles.updateHandlers();
        const refused = `${url}/h5p/embed.php?url=${url}/pluginfile.php/1/gone.h5p`;
        const drawn = `${url}/pix/shore.svg`;
        control.changeModule(control.findModule(NAME), {
            content: `<iframe class="h5p-iframe" src="${refused}"></iframe><img src="${drawn}">`,
        });
        const module = await tests.getModule(NAME);
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const download = () => downloads.prefetchModule(module, module.course!, false, tests.siteId);
        const getStatus = () => downloads.getModuleStatus(module, module.course!, false, true, undefined, tests.siteId);
        control.fail('error500', '/pix/shore.svg');
        await expect(download()).rejects.toMatchObject({ http_status: 500 });
        expect(await getStatus()).toBe('not_downloaded');

        control.behave();
        // Somebody else may use the app by now.
        TestBed.inject(CoreSitesProvider).unsetCurrentSite();
        await download();
        expect(await getStatus()).toBe('downloaded');
        const files = TestBed.inject(CoreFilepoolFiles);
        expect(await files.getFileStateByUrl({ siteId: tests.siteId, url: drawn })).toBe('downloaded');
    });

    it.each([
        ['a film', 'A film', (url: string) => `<video src="${url}"></video>`],
        [
            'large interactive content',
            'What pulls the water?',
            (url: string) => `<iframe class="h5p-iframe" src="${tests.site.url}/h5p/embed.php?url=${url}"></iframe>`,
        ],
    ])('count as downloaded only with %s that they show from elsewhere, and ask about that too', async (_what, owner, show) => {
        const { control, url } = tests.site;
        const pluginFiles = TestBed.inject(CorePluginFileDelegate);
        const handler = TestBed.inject(CoreH5PPluginFileHandler);
        vi.spyOn(handler, 'treatDownloadedFile').mockResolvedValue();
        pluginFiles.registerHandler(handler);
        await pluginFiles.updateHandlers();
        const context = 4_000_000 + control.findModule(owner);
        const path = owner === 'A film' ? 'mod_resource/content/0/tides.webm' : 'mod_h5pactivity/package/0/exercise.h5p';
        const fileurl = `${url}/pluginfile.php/${context}/${path}`;
        control.changeModule(control.findModule(NAME), { content: show(fileurl) });
        const module = await tests.getModule(NAME);
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const ownSize = sum(module.contents!.map(({ filesize = 0 }) => filesize));
        const size = await pluginFiles.getFileSize({ fileurl }, tests.siteId);
        expect(await downloads.getModuleDownloadSize(module, module.course!)).toEqual({
            size: ownSize + (size ?? 0),
            total: size !== undefined,
        });

        const packages = TestBed.inject(CoreFilepoolPackages);
        const getStatus = () => packages.getPackageStatus(tests.siteId, AddonModPageProvider.COMPONENT, module.id);
        vi.spyOn(TestBed.inject(CoreFilepoolUnasked), 'shouldDownload').mockImplementation(
            (bytes) => bytes !== (size ?? Infinity),
        );
        await downloads.downloadModule(module, module.course!, undefined, tests.siteId, true);
        expect(await getStatus()).toBe('not_downloaded');
        await downloads.prefetchModule(module, module.course!);
        expect(await getStatus()).toBe('downloaded');
        const files = TestBed.inject(CoreFilepoolFiles);
        expect(await files.getFileStateByUrl({ siteId: tests.siteId, url: fileurl })).toBe('downloaded');
    });

    it('show what a teacher has changed when they are refreshed', async () => {
        const module = await tests.getModule(NAME);
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, module.course!);
        const { element, screen } = await open();
        tests.site.control.changeModule(tests.site.control.findModule(NAME), { content: '<p>The sun pulls too.</p>' });
        await screen.doRefresh();
        await vi.waitUntil(() => element.textContent.includes('The sun pulls too'));
    });

    it('show what a teacher has changed when a slow site tells of it at last', async () => {
        const module = await tests.getModule(NAME);
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        await downloads.prefetchModule(module, module.course!);
        downloads.invalidateModuleStatusCache(module);
        tests.site.control.changeModule(module.id, { content: '<p>The sun pulls too.</p>' });
        const site = await TestBed.inject(CoreSitesProvider).getSite(tests.siteId);
        vi.spyOn(site, 'outlasts').mockResolvedValue(true);
        const { element } = await open();
        await vi.waitUntil(() => element.textContent.includes('The sun pulls too'));
    });

    it('say so when there is nothing to read', async () => {
        await tests.getModule(NAME);
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        const { element } = await open();
        await vi.waitUntil(() => element.querySelector('core-load-error ion-button'));
    });

    it.each([
        ['', true, true],
        ['a:2:{s:10:"printintro";s:1:"0";s:17:"printlastmodified";i:1;}', false, true],
        ['a:1:{s:17:"printlastmodified";s:1:"0";}', true, false],
    ])('show of their description and date what the site wants: %s', async (displayoptions, hasDescription, hasDate) => {
        const page = { intro: '<p>In short</p>', timemodified: 1, displayoptions } as AddonModPagePage;
        vi.spyOn(TestBed.inject(AddonModPageProvider).records, 'get').mockResolvedValue(page);
        const { element } = await open();
        expect(!!element.querySelector('core-course-module-description')).toBe(hasDescription);
        expect(!!element.querySelector('.addon-mod-page-modified')).toBe(hasDate);
    });

    it('find the files that their text names', async () => {
        const base = `${tests.site.url}/webservice/pluginfile.php/9/mod_page/content`;
        const entry = (filepath: string, filename: string, fileurl = `${base}/3${filepath}${encodeURIComponent(filename)}`) => ({
            filepath,
            filename,
            fileurl,
        });
        const contents = [
            entry('/img/', 'a b.png'),
            entry('/sub/', 'index.html'),
            entry('/', 'notes%20.pdf'),
            entry('/', 'index.html', `${base}/index.html?forcedownload=1`),
        ];
        const helper = TestBed.inject(AddonModPageHelperProvider);
        expect(contents.map((file) => helper.isMainPage(file))).toEqual([false, false, false, true]);

        getText.mockResolvedValue('<img src="img/a%20b.png"><img src="./img/a%20b.png"><a href="notes%2520.pdf">x</a>');
        const html = await helper.getPageHtml(contents, 9);
        const urls = [...html.matchAll(/(?:src|href)="([^"]*)"/g)].map(([, url]) => url);
        expect(urls).toEqual([contents[0].fileurl, './img/a%20b.png', contents[2].fileurl]);
        await expect(helper.getPageHtml(contents.slice(0, 3), 9)).rejects.toMatchObject({ message: '' });

        getText.mockRejectedValue(new Error('Http failure response for https://...'));
        await expect(helper.getPageHtml(contents, 9)).rejects.toThrow('the requested file could not be found');
    });

    it('keep one copy of a file, whatever its revision', () => {
        const pool = TestBed.inject(CoreFilepoolIdentity);
        const getUrl = (rest: string) => `${tests.site.url}/webservice/pluginfile.php/9/mod_page/${rest}`;
        const urls = ['content/12/img/a.png', 'content/13/img/a.png'].map(getUrl);
        expect(urls.map((url) => pool.getRevisionFromUrl(url))).toEqual([12, 13]);
        expect(pool.getFileIdByUrl(urls[0])).toBe(pool.getFileIdByUrl(urls[1]));
        expect(pool.getRevisionFromUrl(getUrl('intro/12/a.png'))).toBe(0);
    });
});
