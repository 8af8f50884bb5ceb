import { TestBed } from '@angular/core/testing';

import { CoreCourseModuleHandlerData } from '@core/course/providers/module-handler';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModuleContent, CoreCourseModuleContentsInfo, CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';

import { AddonModFolderIndexComponent } from '../folder/components/index/index';
import { AddonModFolderModule } from '../folder/folder.module';
import { AddonModResourceIndexComponent } from './components/index/index';
import { AddonModResourcePrefetchHandler } from './providers/resource-download';
import { AddonModResourceHelperProvider } from './providers/resource-helper';
import { AddonModResourceModule } from './resource.module';

const file = (filename: string, more: Partial<CoreCourseModuleContent> = {}): CoreCourseModuleContent => ({
    type: 'file',
    filename,
    filepath: '/',
    fileurl: `https://school.example/${filename}`,
    ...more,
});

const module = (contents: CoreCourseModuleContent[], contentsinfo?: CoreCourseModuleContentsInfo): CoreCourseModuleData => ({
    id: 7,
    name: 'A file',
    modname: 'resource',
    instance: 3,
    contents,
    contentsinfo,
});

const nextcloud = { repositorytype: 'nextcloud' };

describe('Resources', () => {
    const tests = useActivities(AddonModResourceModule, AddonModFolderModule);

    it.each([
        ['a page', module([file('start.html')]), 0, 'frame'],
        ['a page, as the site says', module([file('start.png')], { mimetypes: ['text/html'] }), 0, 'frame'],
        ['a picture', module([file('a.png')]), 1, 'here'],
        ['a film, with a code that came as text', module([], { mimetypes: ['video/mp4'] }), '0', 'here'],
        ['a picture for a window of its own', module([file('a.png')]), 6, 'elsewhere'],
        ['a picture of which nothing is known', module([file('a.png')]), undefined, 'elsewhere'],
        ['a document', module([file('a.pdf')]), 0, 'elsewhere'],
        ['nothing', module([]), 0, 'elsewhere'],
    ])('show %s where it belongs', (_, given, display, expected) => {
        const helper = TestBed.inject(AddonModResourceHelperProvider);
        const isShownHere = helper.isDisplayedEmbedded(given, display) ? 'here' : 'elsewhere';
        expect(helper.isDisplayedInIframe(given) ? 'frame' : isShownHere).toBe(expected);
    });

    it('are shown with their description if the site wants it, and opened if they cannot be shown', async () => {
        const picture = await tests.open<AddonModResourceIndexComponent>('A picture');
        await vi.waitFor(() => expect(picture.element.querySelector('img')).toBeTruthy());
        await vi.waitFor(() => expect(picture.element.textContent).toContain('Four zones'));
        const film = await tests.open<AddonModResourceIndexComponent>('A film');
        await vi.waitFor(() => expect(film.element.querySelector('video')).toBeTruthy());
        expect(film.element.textContent).not.toContain('harbour wall');
        const document = await tests.open<AddonModResourceIndexComponent>('A file');
        await vi.waitFor(() =>
            expect(document.element.querySelector('core-course-opener')?.textContent).toContain('tide-calendar.pdf'),
        );

        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        const offline = await tests.open<AddonModResourceIndexComponent>('A picture');
        await vi.waitFor(() => expect(offline.element.querySelector('img')).toBeTruthy());
    });

    it('show what a folder has got meanwhile as soon as somebody refreshes it', async () => {
        const { module: opened, screen } = await tests.open<AddonModFolderIndexComponent>('A folder');
        const { course } = opened;
        tests.site.control.addFile('A folder', 'mod_folder/content/0/newest.png');
        await screen.doRefresh();
        expect(JSON.stringify(screen['contents']())).toContain('newest.png');

        // So does whoever refreshes the course.
        const courses = TestBed.inject(CoreCourseProvider);
        tests.site.control.addFile('A folder', 'mod_folder/content/0/last.png');
        await courses.invalidateSections(course!);
        const sections = await courses.getSections(course!, false, true);
        const folder = courses.getSectionsModules(sections).find(({ name }) => name === 'A folder')!;
        await courses.loadModuleContents(folder, course);
        expect(folder.contents!.map(({ filename }) => filename)).toContain('last.png');
    });

    it('say why there is nothing to see', async () => {
        await tests.getModule('A little website');
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        const { element } = await tests.open<AddonModResourceIndexComponent>('A little website');
        await vi.waitUntil(() => /network|connection|online/i.test(element.querySelector('core-load-error')?.textContent ?? ''));
    });

    it('never count as current when they lie elsewhere, and are left out if an old site cannot send them', async () => {
        const downloads = TestBed.inject(AddonModResourcePrefetchHandler);
        const external = module([file('a.pdf', { isexternalfile: true })]);
        expect(downloads.determineStatus(external, 'downloaded')).toBe('outdated');
        expect(downloads.determineStatus(external, 'not_downloaded')).toBe('not_downloaded');
        expect(downloads.determineStatus({ ...external, contentsinfo: { repositorytype: '' } }, 'downloaded')).toBe('downloaded');
        expect(downloads.determineStatus(module([], nextcloud), 'downloaded')).toBe('outdated');

        const isVersion = vi.spyOn(TestBed.inject(CoreSitesProvider).getCurrentSite()!, 'isVersionGreaterEqualThan');
        expect(await downloads.isDownloadable(module([], nextcloud), 2)).toBe(true);
        isVersion.mockReturnValue(false);
        expect(await downloads.isDownloadable(module([file('a.pdf', nextcloud)]), 2)).toBe(false);
        expect(await downloads.isDownloadable(module([file('a.pdf')]), 2)).toBe(true);
    });

    describe('in their course', () => {
        const getRow = (given: CoreCourseModuleData): CoreCourseModuleHandlerData =>
            TestBed.inject(CoreCourseModuleDelegate).getModuleDataFor('resource', given, 2, undefined, true);

        const flag = (name: string) => `s:${name.length}:"${name}";i:1;`;
        const files = [1000, 2000, 3000].map((filesize) =>
            file('a.pdf', { filesize, timecreated: 1_600_000_000, timemodified: 1_600_000_300 }),
        );

        it.each([
            [flag('showsize'), /^5[.,]9 KB$/],
            [flag('showtype'), /^PDF document$/],
            [flag('showdate'), /^Uploaded 13\/09\/20/],
            ['s:8:"showdate";i:1;s:11:"filedetails";a:1:{s:12:"modifieddate";i:1700000000;}', /^Changed 14\/11\/23/],
            ['s:8:"showsize";s:1:"0";', /^$/],
            ['', /^$/],
        ])('tell of them what the site wants: %s', async (values, expected) => {
            const customdata = values && JSON.stringify(`a:${values.includes('filedetails') ? 2 : 1}:{${values}}`);
            const row = getRow({ ...module(files), customdata });
            await vi.waitUntil(() => row.icon.endsWith('pdf.svg'));
            expect(row.extraBadge).toMatch(expected);
        });

        it('show the icon of their type at once, and open when they are on the device', async () => {
            vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'getModuleStatus').mockResolvedValue('downloaded');
            const row = getRow({
                ...module([], { mimetypes: ['application/pdf'] }),
                afterlink: '<span class="details">12 KB PDF</span>',
            });
            expect(row).toMatchObject({ extraBadge: '12 KB PDF', icon: expect.stringContaining('pdf') });
            await vi.waitUntil(() => !row.buttons![0].hidden);
            row.updateStatus!('outdated');
            expect(row.buttons![0].hidden).toBe(true);

            const page = getRow(module([], { mimetypes: ['text/html'] }));
            page.updateStatus!('downloaded');
            expect(page.buttons![0].hidden).toBe(true);
        });

        it.each(['outdated', 'downloading'] as const)('open where tapped, while its copy is %s', async (status) => {
            const getStatus = vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'getModuleStatus');
            getStatus.mockResolvedValue('downloaded');
            const given = module([], { mimetypes: ['application/pdf'] });
            const row = getRow(given);
            const [button] = row.buttons!;
            await vi.waitUntil(() => !button.hidden);
            getStatus.mockResolvedValue(status);
            const open = vi.spyOn(TestBed.inject(AddonModResourceHelperProvider), 'openModuleFile');
            const opened = Promise.withResolvers<void>();
            open.mockReturnValue(opened.promise);
            const tapped = button.action(new Event('click'), undefined as never, given, 2);
            // People may pull the course down while they wait.
            const anew = getRow(given);
            for (const { buttons, updateStatus } of [row, anew]) {
                expect(buttons![0].hidden).toBe(false);
                updateStatus!(status);
                expect(buttons![0].hidden).toBe(false);
            }
            opened.resolve();
            await tapped;
            expect(open).toHaveBeenCalledOnce();
        });
    });
});
