import { TestBed } from '@angular/core/testing';

import { AddonModLabelModule } from '@addon/mod/label/label.module';
import { AddonModPageModule } from '@addon/mod/page/page.module';
import { AddonModPageProvider } from '@addon/mod/page/providers/page';
import { AddonModPagePrefetchHandler } from '@addon/mod/page/providers/page-download';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreWSError } from '@providers/ws';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseHelperProvider } from '../providers/course-helper-for-scripts';
import { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseModuleData, CoreCourseSection } from '../providers/records';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, NOT_DOWNLOADABLE, OUTDATED } = CoreConstants;
const COURSE = 2;
const { COMPONENT } = AddonModPageProvider;

describe('How far modules are downloaded', () => {
    let demo: RunningDemoSite;
    let delegate: CoreCourseModulePrefetchDelegate;
    let packages: CoreFilepoolPackages;
    let pages: AddonModPagePrefetchHandler;
    let siteId: string;
    let sections: CoreCourseSection[];
    let tides: CoreCourseModuleData;

    const getStatus = (module = tides, courseId = COURSE) => delegate.getModuleStatus(module, courseId, undefined, true);
    /** As a download does it, which notes when it started. */
    const store = async (status: CorePackageStatus, module = tides, account = siteId) => {
        await packages.storePackageStatus(account, DOWNLOADING, COMPONENT, module.id);
        await packages.storePackageStatus(account, status, COMPONENT, module.id);
    };
    const getSections = (courseId = COURSE) => TestBed.inject(CoreCourseProvider).getSections(courseId);
    const getChecks = () =>
        demo.control
            .requests()
            .flatMap(({ functions, params }) => (functions.includes('core_course_check_updates') ? params : []))
            .map((params) => Object.keys((params as { tocheck: object }).tocheck).length);

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ imports: [AddonModLabelModule, AddonModPageModule], providers: [provideTesting()] });
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        packages = TestBed.inject(CoreFilepoolPackages);
        pages = TestBed.inject(AddonModPagePrefetchHandler);
        siteId = await logIn(demo.url);
        await delegate.handlersInitPromise;
        sections = await getSections();
        tides = sections.flatMap(({ modules }) => modules).find(({ name }) => name === 'Why there are tides')!;
    });

    afterEach(() => vi.restoreAllMocks());

    it('is known from the download to the next change on the site', async () => {
        expect(await getStatus()).toBe(NOT_DOWNLOADED);
        const { size, total } = await delegate.getModuleDownloadSize(tides, COURSE);
        expect(total).toBe(true);

        await delegate.prefetchModule(tides, COURSE, true);
        expect(await getStatus()).toBe(DOWNLOADED);
        expect(await delegate.getModuleDownloadedSize(tides, COURSE)).toBeGreaterThan(size);
        expect(await delegate.getModuleDownloadSize(tides, COURSE)).toEqual({ size: 0, total: true });

        // Each change counts from the next second on, and the download may have begun in that.
        demo.control.changeModule(tides.id, { content: '<p>New</p>' });
        demo.control.changeModule(tides.id, { content: '<p>Newer</p>' });
        await delegate.invalidateCourseUpdates(COURSE);
        expect(await getStatus()).toBe(OUTDATED);
        expect(await packages.getPackageStatus(siteId, COMPONENT, tides.id)).toBe(OUTDATED);
    });

    it('of a section is that of what still needs most, without the texts between', async () => {
        const section = sections.find(({ modules }) => modules.includes(tides))!;
        const getList = (onlyToDisplay: boolean) =>
            delegate.getModulesStatus(section.modules, COURSE, section.id, true, onlyToDisplay);
        const label = section.modules.find(({ modname }) => modname === 'label')!;

        for (const module of section.modules.filter(({ modname }) => modname === 'page')) {
            await store(DOWNLOADED, module);
        }
        expect(await getList(true)).toMatchObject({ status: DOWNLOADED, not_downloaded: [] });
        expect(await getList(false)).toMatchObject({ status: NOT_DOWNLOADED, not_downloaded: [label] });
        expect(await delegate.getModulesStatus([], COURSE)).toMatchObject({ status: NOT_DOWNLOADABLE, total: 0 });
    });

    it('is asked of the site once for a whole course, in small parts, and found out offline from the last answer', async () => {
        siteId = await logIn(demo.url, 'collector');
        const modules = (await getSections(1001)).flatMap((section) => section.modules);
        const [first, ...others] = modules.filter(({ modname }) => modname === 'page').slice(0, 23);
        await Promise.all([first, ...others].map((module) => store(DOWNLOADED, module)));
        demo.control.forgetRequests();

        await Promise.all([modules.slice(0, 50), modules.slice(50)].map((list) => delegate.getModulesStatus(list, 1001)));
        // They are sent together, so any may come first.
        expect(getChecks().toSorted((a, b) => b - a)).toEqual([10, 10, 3]);

        const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        const read = vi.spyOn(site, 'read');
        const changed = (id: number) => ({ id, updates: [{ name: 'contentfiles' }] });
        read.mockImplementation(async (_method, _data, preSets) => {
            if (!preSets?.getCacheUsingCacheKey) {
                throw new Error('Offline');
            }

            return {
                instances: [first.id, others[0].id].map(changed),
                warnings: [{ warningcode: 'missingcallback', itemid: others[1].id }],
            } as never;
        });
        const db = site.getDb();
        await db.updateRecords('check_updates_times', { time: 1000 }, { courseId: 1001 });
        for (const { id } of [first, others[1]]) {
            await db.updateRecords('filepool_packages', { downloadTime: 999 }, { componentId: id });
        }
        await db.updateRecords('filepool_packages', { downloadTime: 1001 }, { componentId: others[0].id });
        expect(await delegate.getCourseUpdates([first, ...others], 1001)).toEqual({
            [first.id]: changed(first.id),
            [others[1].id]: false,
        });
    });

    it('is asked of a slow site until it answers when a section is downloaded, which fails if it cannot be asked', async () => {
        const helper = TestBed.inject(CoreCourseHelperProvider);
        const section = sections.find(({ modules }) => modules.includes(tides))!;
        const download = () => helper.prefetchSection(section, COURSE);
        await download();
        demo.control.changeModule(tides.id, { content: '<p>New</p>' });
        demo.control.changeModule(tides.id, { content: '<p>Newer</p>' });
        await delegate.invalidateCourseUpdates(COURSE);
        const outlasts = vi.spyOn(TestBed.inject(CoreSiteSilence), 'outlasts').mockResolvedValue(true);
        // Who only looks at the course does not wait.
        await helper.calculateSectionStatus(section, COURSE, true);
        expect(section.downloadStatus).toBe(DOWNLOADED);
        outlasts.mockRestore();

        demo.control.fail('error500', 'core_course_check_updates');
        expect(await delegate.getDownloadSize(section.modules, COURSE)).toEqual({ size: 0, total: false });
        await expect(download()).rejects.toMatchObject({ message: 'core.serverconnection' });
        demo.control.behave();

        vi.spyOn(TestBed.inject(CoreSiteSilence), 'outlasts').mockResolvedValue(true);
        demo.control.forgetRequests();
        await download();
        expect(demo.control.requests().some(({ path }) => /pluginfile.*index\.html/.test(path))).toBe(true);
    });

    it('is asked again where the site could not tell whether a module can be downloaded', async () => {
        const answer = vi.fn().mockRejectedValueOnce(new Error()).mockResolvedValueOnce(true);
        Object.assign(pages, { isDownloadable: answer });
        const ask = () => delegate.getModuleStatus(tides, COURSE);
        expect([await ask(), await ask(), await ask()]).toEqual([NOT_DOWNLOADABLE, NOT_DOWNLOADED, NOT_DOWNLOADED]);
        expect(answer).toHaveBeenCalledTimes(2);
    });

    it('is no reason to leave a module out of a download when the site could not tell whether it can be downloaded', async () => {
        const lost = CoreWSError.notReached('Lost');
        const answer = vi.fn().mockRejectedValueOnce(lost).mockRejectedValueOnce(lost).mockResolvedValue(true);
        Object.assign(pages, { isDownloadable: answer });
        const section = { id: -1, name: '', modules: [tides] } as CoreCourseSection;
        const download = () => TestBed.inject(CoreCourseHelperProvider).prefetchSection(section, COURSE);
        await download();
        expect(await packages.getPackageStatus(siteId, COMPONENT, tides.id)).toBe(DOWNLOADED);

        delegate.invalidateModuleStatusCache(tides);
        answer.mockRejectedValue(lost);
        await expect(download()).rejects.toBe(lost);
    });

    it('is another matter for each account, though their modules have the same ids', async () => {
        await store(DOWNLOADED);
        expect(await getStatus()).toBe(DOWNLOADED);
        const teacher = await logIn(demo.url, 'teacher');
        await delegate.updateHandlers();
        expect(await delegate.getModuleStatus(tides, COURSE)).toBe(NOT_DOWNLOADED);

        const changed = vi.fn();
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.SECTION_STATUS_CHANGED, changed, teacher);
        await delegate.getModuleStatus(tides, COURSE, undefined, false, 7);
        await store(OUTDATED, tides, siteId);
        expect(await delegate.getModuleStatus(tides, COURSE)).toBe(NOT_DOWNLOADED);
        expect(changed).not.toHaveBeenCalled();
        await packages.storePackageStatus(teacher, DOWNLOADED, COMPONENT, tides.id);
        await packages.storePackageStatus(teacher, DOWNLOADED, COMPONENT, tides.id);
        expect(changed.mock.calls).toEqual([[{ sectionId: 7, courseId: COURSE, siteId: teacher }]]);
    });

    it('is compared with the site for the account that is asked about, not for the current one', async () => {
        await store(DOWNLOADED);
        const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        await site.getDb().updateRecords('filepool_packages', { downloadTime: 1001 }, { componentId: tides.id });
        const teacher = await logIn(demo.url, 'teacher');
        await delegate.updateHandlers();
        const answer = { id: tides.id, updates: [{ name: 'configuration' }] };
        const read = vi.spyOn(site, 'read').mockResolvedValue({ instances: [answer] });

        await expect(delegate.getModuleUpdates(tides, COURSE, true, siteId)).resolves.toEqual(answer);
        expect(read.mock.lastCall?.[1]).toMatchObject({ tocheck: [{ id: tides.id, since: 1001 }] });
        await expect(delegate.getModuleUpdates(tides, COURSE, true, teacher)).resolves.toEqual({});
    });

    it('counts what is stored of a module that was closed since, until it is removed', async () => {
        await delegate.prefetchModule(tides, COURSE, true);
        const size = await delegate.getModuleDownloadedSize(tides, COURSE);
        tides.uservisible = false;
        delegate.invalidateModuleStatusCache(tides);
        expect(await getStatus()).toBe(NOT_DOWNLOADABLE);
        expect(await delegate.getModuleDownloadedSize(tides, COURSE)).toBe(size);

        const courses = TestBed.inject(CoreCourseProvider);
        await courses.setCourseStatus(COURSE, DOWNLOADED);
        await TestBed.inject(CoreCourseHelperProvider).removeModuleStoredData(tides, COURSE);
        expect(await courses.getCourseStatus(COURSE)).toBe(OUTDATED);
        delegate.invalidateModuleStatusCache(tides);
        expect(await delegate.getModuleDownloadedSize(tides, COURSE)).toBe(0);
        expect(await packages.getPackageStatus(siteId, COMPONENT, tides.id)).toBe(NOT_DOWNLOADED);
        expect(await TestBed.inject(CoreFilepoolStore).getFilesByComponent(siteId, COMPONENT, tides.id)).toEqual([]);
    });

    it('changes for a long list with one look at what the site tells of all pages, and a new one the next time', async () => {
        siteId = await logIn(demo.url, 'collector');
        const modules = (await getSections(1001)).flatMap((section) => section.modules);
        const list = modules.filter(({ modname }) => modname === 'page').slice(2, 60);
        const last = list.at(-1)!;
        const download = async (intro: string): Promise<void> => {
            demo.control.changeModule(last.id, { intro });
            demo.control.forgetRequests();
            await delegate.prefetchModules('list', list, 1001);
            expect(demo.control.calls().filter((name) => name === 'mod_page_get_pages_by_courses')).toHaveLength(1);
            const readingStrategy = CoreSitesReadingStrategy.OnlyCache;
            const page = await TestBed.inject(AddonModPageProvider).records.get(1001, last.id, { readingStrategy });
            expect(page.intro).toContain(intro);
        };
        await download('First');
        await download('Second');
    });

    it('is that of each course where two of them have a section of the same id on its way', async () => {
        const gate = Promise.withResolvers<void>();
        const prefetch = vi.spyOn(pages, 'prefetch').mockReturnValue(gate.promise);
        const downloads = [COURSE, 3, 3].map((courseId, index) =>
            delegate.prefetchModules('Section--1', [{ ...tides, id: tides.id + Math.min(index, 1) }], courseId),
        );
        expect(delegate.isBeingDownloaded('Section--1')).toBe(true);
        const isShown = async (courseId: number) => {
            const section = { id: -1, name: '', modules: [tides] } as CoreCourseSection;
            await TestBed.inject(CoreCourseHelperProvider).calculateSectionStatus(section, courseId);

            return section.isDownloading;
        };
        expect(await Promise.all([COURSE, 3, 33].map(isShown))).toEqual([true, true, false]);
        gate.resolve();
        await Promise.all(downloads);
        expect(prefetch.mock.calls.map(([{ id }, courseId]) => [id, courseId])).toEqual([
            [tides.id, COURSE],
            [tides.id + 1, 3],
        ]);
        expect(delegate.isBeingDownloaded('Section--1')).toBe(false);
    });

    it('goes on with a download that was broken off, and shows none that cannot go on', async () => {
        await store(DOWNLOADING);
        const prefetch = vi.spyOn(pages, 'prefetch');
        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        expect(await getStatus()).toBe(DOWNLOADING);
        await vi.waitUntil(async () => (await packages.getPackageStatus(siteId, COMPONENT, tides.id)) === NOT_DOWNLOADED);

        isOnline.mockReturnValue(true);
        await store(DOWNLOADING);
        expect(await getStatus()).toBe(DOWNLOADING);
        expect(prefetch).toHaveBeenLastCalledWith(tides, COURSE, undefined, undefined, siteId);
        await vi.waitUntil(async () => (await getStatus()) === DOWNLOADED);
    });

    it.each([
        ['somebody last opened it', false],
        ['it was shown', true],
    ])('counts for a whole course with what the site has added since %s', async (_when, isShown) => {
        const { id } = tides;
        demo.control.changeModule(id, { visible: false });
        const courses = TestBed.inject(CoreCourseProvider);
        await courses.invalidateSections(COURSE);
        const stored = await courses.getSections(COURSE, false, true);
        expect(courses.getSectionsModules(stored).some((module) => module.id === id)).toBe(false);
        demo.control.changeModule(id, { visible: true });

        const data = { downloadSucceeded: false, prefetchCourseIcon: '', title: '' };
        const helper = TestBed.inject(CoreCourseHelperProvider);
        const download = helper.confirmAndPrefetchCourse(data, { id: COURSE } as never, isShown ? stored : undefined);
        await (await TestBed.inject(TestOverlays).nextAlert()).press('core.ok');
        await download;
        expect(await packages.getPackageStatus(siteId, COMPONENT, id)).toBe(DOWNLOADED);
    });

    it('of a section depends on the pictures that its summary shows, unless they are gone', async () => {
        const section = { id: -1, name: '', modules: [tides] } as CoreCourseSection;
        const download = () => TestBed.inject(CoreCourseHelperProvider).prefetchSection(section, COURSE);
        section.summary = `<img src="${demo.url}/pix/gone.svg">`;
        await download();
        section.summary = `<img src="${demo.url}/pix/shore.svg">`;
        demo.control.fail('error500', '/pix/shore.svg');
        await expect(download()).rejects.toMatchObject({ http_status: 500 });
    });

    it('of a course depends on a section that was on its way before', async () => {
        const helper = TestBed.inject(CoreCourseHelperProvider);
        const section = sections.find(({ modules }) => modules.includes(tides))!;
        demo.control.fail('error500', 'tides.webm', 1);
        const first = helper.prefetchSection(section, COURSE);
        await vi.waitUntil(() => section.total);
        const whole = helper.prefetchCourse({ id: COURSE } as never, sections, [], []);

        await expect(first).rejects.toBeDefined();
        await expect(whole).rejects.toMatchObject({ http_status: 500 });
        expect(await TestBed.inject(CoreCourseProvider).getCourseStatus(COURSE)).toBe(NOT_DOWNLOADED);
        expect(section).toMatchObject({ downloadStatus: NOT_DOWNLOADED, isDownloading: false, total: 0 });
    });
});
