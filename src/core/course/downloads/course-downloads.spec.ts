import { Injectable, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreConstants } from '@singletons/constants';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/activity/downloads/activity-prefetch-handler-base';
import { CoreCourseResourcePrefetchHandlerBase } from '@core/activity/downloads/resource-prefetch-handler-base';
import { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { DeviceDatabases } from '@device/databases';
import { DeviceFileTransferError } from '@device/file-transfer';
import { DeviceFiles } from '@device/files';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreFilepoolPackageEntry } from '@providers/filepool/records';
import { CoreInitDelegate } from '@providers/init';
import { CorePackagePlayer } from '@providers/package-player/package-player';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSError, CoreWSProvider } from '@providers/ws';
import { MemoryDatabases } from '@testing/databases';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import courseTexts from '../lang/en.json';
import { CoreCourseFormatComponent } from '../components/format/format';
import { CoreCourseModuleComponent } from '../components/module/module';
import { CoreCourseProvider } from '../providers/course';
import { CoreCourseHelperProvider } from '../providers/course-helper-for-scripts';
import { CoreCourseSectionDownloads } from './section-downloads';
import { CoreCourseStoredData } from './stored-data';
import { CoreCourseLastingDownload } from './lasting-download';
import { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseOptionsDelegate } from '../providers/options-delegate';
import { CoreCourseModuleData, CoreCourseSection } from '../providers/records';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED } = CoreConstants;

@Injectable()
class ResourceHandler extends CoreCourseResourcePrefetchHandlerBase {}

@Injectable()
class ForumHandler extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'forum';
    override modName = 'forum';
    override component = 'test-forum';

    prefetch(module: CoreCourseModuleData, courseId?: number, single?: boolean, _dirPath?: string, siteId?: string) {
        return this.prefetchPackage(module, courseId, single, (_module, ...args) => this.readForums(...args), siteId);
    }

    private async readForums(courseId: number, _single: boolean, siteId: string): Promise<void> {
        const site = await this.sitesProvider.getSite(siteId);
        await site.read('mod_forum_get_forums_by_courses', { courseids: [courseId] }, { cacheKey: `forums:${courseId}` });
    }
}

/** It has 300 activities of eight kinds, five of which can be downloaded here. */
const course = { id: 1001 } as CoreCoursesUserCourse;

describe('Downloading a course', () => {
    let demo: RunningDemoSite;
    let siteId: string;
    let helper: CoreCourseHelperProvider;
    let courses: CoreCourseProvider;
    let delegate: CoreCourseModulePrefetchDelegate;
    let handlers: (ResourceHandler | ForumHandler)[];

    /** Starts the app; with what an earlier run left, if given. */
    function startApp(earlier?: { databases: DeviceDatabases; stored: DeviceFiles }): void {
        TestBed.resetTestingModule();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                ForumHandler,
                earlier
                    ? [
                          { provide: DeviceDatabases, useValue: earlier.databases },
                          { provide: DeviceFiles, useValue: earlier.stored },
                      ]
                    : [],
            ],
        });
        for (const screen of [CoreCourseFormatComponent, CoreCourseModuleComponent]) {
            TestBed.overrideComponent(screen as Type<unknown>, { set: { template: '', imports: [] } });
        }
        useTexts(Object.fromEntries(Object.entries(courseTexts).map(([key, text]) => [`core.course.${key}`, text])));
        delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const resources = ['page', 'resource', 'folder', 'label'].map((modName) => {
            const handler = TestBed.runInInjectionContext(() => new ResourceHandler());

            return Object.assign(handler, { name: modName, modName, component: `test-${modName}` });
        });
        handlers = [...resources, TestBed.inject(ForumHandler)];
        handlers.forEach((handler) => delegate.registerHandler(handler));
        helper = TestBed.inject(CoreCourseHelperProvider);
        courses = TestBed.inject(CoreCourseProvider);
    }

    const readSections = () => courses.getSections(course.id, false, true, undefined, siteId);
    const download = (sections: CoreCourseSection[]) => helper.prefetchCourse(course, sections, [], [], siteId);
    const getFiles = () => demo.control.requests().filter(({ method, path }) => method === 'GET' && path.includes('pluginfile'));

    async function getPackages(account = siteId): Promise<CoreFilepoolPackageEntry[]> {
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(account);

        return db.getAllRecords('filepool_packages');
    }

    /** How many packages have each status. */
    async function countPackages(account = siteId): Promise<Record<string, number>> {
        const counts: Record<string, number> = {};
        for (const { status } of await getPackages(account)) {
            counts[status] = (counts[status] ?? 0) + 1;
        }

        return counts;
    }

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        startApp();
        siteId = await logIn(demo.url, 'collector');
        await delegate.handlersInitPromise;
    });

    afterEach(() => vi.restoreAllMocks());

    it('is done with an activity when its pages can be played without a network', async () => {
        const ready = Promise.withResolvers<void>();
        const prepare = vi.spyOn(TestBed.inject(CorePackagePlayer), 'prepareAll').mockReturnValue(ready.promise);
        const modules = (await readSections()).flatMap((section) => section.modules);
        const forum = modules.find(({ modname }) => modname === 'forum')!;
        const download = TestBed.inject(ForumHandler).prefetch(forum, course.id, true, undefined, siteId);
        await vi.waitUntil(() => prepare.mock.calls.length);
        expect(await countPackages()).toEqual({ [DOWNLOADING]: 1 });
        ready.resolve();
        await download;
        expect(await countPackages()).toEqual({ [DOWNLOADED]: 1 });
    });

    it('says beforehand how large it is, and stops there if the user wants that', async () => {
        const data = { downloadSucceeded: false, prefetchCourseIcon: 'cloud-download', title: 'core.course.downloadcourse' };
        const before = { ...data };
        const overlays = TestBed.inject(TestOverlays);
        // One activity that the site cannot measure prevents nothing.
        vi.spyOn(handlers[0], 'getDownloadSize').mockRejectedValueOnce(CoreWSError.notReached('Busy'));
        const unmeasured = helper.confirmAndPrefetchCourse(data, course);
        const doubt = await overlays.nextAlert();
        expect(doubt.options.message).toContain('at least');
        await doubt.press('Cancel');
        await expect(unmeasured).rejects.toMatchObject({ coreCanceled: true });

        demo.control.forgetRequests();
        const declined = helper.confirmAndPrefetchCourse(data, course);
        expect(data.prefetchCourseIcon).toBe('spinner');
        const question = await overlays.nextAlert();
        // Each activity is not asked for its own files.
        expect(demo.control.requests().length).toBeLessThan(12);
        await question.press('Cancel');
        await expect(declined).rejects.toMatchObject({ coreCanceled: true });
        expect(data).toEqual(before);
        expect(await courses.getCourseStatus(course.id)).toBe(NOT_DOWNLOADED);
        expect(getFiles()).toEqual([]);

        const options = vi.spyOn(TestBed.inject(CoreCourseOptionsDelegate), 'getHandlersToDisplay');
        options.mockRejectedValueOnce(new Error('Broken'));
        const broken = helper.confirmAndPrefetchCourse(data, course);
        await (await overlays.nextAlert()).press('OK');
        await expect(broken).rejects.toMatchObject({ message: 'Broken' });
        expect(data).toEqual(before);

        vi.spyOn(courses, 'setCourseStatus').mockRejectedValueOnce(new Error('Full'));
        const full = helper.confirmAndPrefetchCourse(data, course);
        await (await overlays.nextAlert()).press('OK');
        await expect(full).rejects.toMatchObject({ message: 'Full' });
        expect(data).toEqual(before);

        const accepted = helper.confirmAndPrefetchCourse(data, course);
        await (await overlays.nextAlert()).press('OK');
        expect(await accepted).toBe(true);
        expect(data.downloadSucceeded).toBe(true);

        const pool = TestBed.inject(CoreFilepoolStore);
        const stored = await Promise.all(
            (await getPackages()).map(({ component, componentId }) => pool.getFilesByComponent(siteId, component, componentId)),
        );
        // Sites do not tell the size of the texts of pages.
        const paths = stored.flatMap((files) => files.map(({ path }) => path)).filter((path) => !path.includes('/index_'));
        const sizes = await Promise.all(paths.map((path) => TestBed.inject(CoreFileProvider).getFileSize(path)));
        const sum = sizes.reduce((total, size) => total + size, 0);
        expect(question.options.message).toContain(`download ${(sum / 1024).toFixed(2)} KB`);
    });

    it('shows how far it is, and is not spoilt by what fails', async () => {
        const sections = await readSections();
        const statuses: string[] = [];
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.COURSE_STATUS_CHANGED, ({ status }) => statuses.push(status));
        const running = new Map<number, boolean>();
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.SECTION_STATUS_CHANGED, ({ sectionId }) =>
            running.set(sectionId, delegate.isBeingDownloaded(`Section-${sectionId}`, siteId)),
        );
        demo.control.fail('error500', 'picture-55.svg', 1);

        const run = download(sections);
        expect(download([])).toBe(run);
        expect(helper.getCourseDownloadPromise(course.id)).toBe(run);
        const isHalfWay = ({ count = 0, total = 0 }) => count > 5 && count < total;
        await vi.waitUntil(() => sections.some(isHalfWay));
        expect(sections.find(isHalfWay)!.isDownloading).toBe(true);
        await expect(run).rejects.toMatchObject({ http_status: 500 });

        expect(statuses).toEqual([DOWNLOADING, NOT_DOWNLOADED]);
        expect(await countPackages()).toEqual({ [DOWNLOADED]: 224, [NOT_DOWNLOADED]: 1 });
        expect(sections.map(({ downloadStatus }) => downloadStatus).filter((status) => status !== DOWNLOADED)).toEqual([
            NOT_DOWNLOADED,
        ]);
        expect(sections.some(({ isDownloading, total }) => isDownloading || total)).toBe(false);
        // So does a screen that has loaded them anew meanwhile.
        expect(new Set(running.values())).toEqual(new Set([false]));

        demo.control.forgetRequests();
        await download(sections);
        expect(getFiles()).toHaveLength(1);
        expect(await courses.getCourseStatus(course.id)).toBe(DOWNLOADED);
    });

    it('waits for a connection that was lost in the middle, and says so', async () => {
        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline');
        const toast = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast').mockReturnValue(undefined as never);
        const read = vi.fn().mockImplementationOnce(() => {
            isOnline.mockReturnValue(false);
            window.dispatchEvent(new Event('offline'));

            return Promise.reject(new Error('Lost'));
        });
        const lasting = TestBed.inject(CoreCourseLastingDownload);
        const download = lasting.run(siteId, read.mockResolvedValue('whole'));
        let failSlowly!: (error: Error) => void;
        const slow = vi.fn().mockReturnValueOnce(new Promise((_resolve, reject) => (failSlowly = reject)));
        const slowDownload = lasting.run(siteId, slow.mockResolvedValue('slow'));
        await vi.waitUntil(() => toast.mock.calls.length);
        expect(toast).toHaveBeenCalledWith('core.course.waitingforconnection', true);
        // Its turn comes while the others wait.
        const late = vi.fn().mockRejectedValueOnce(new Error('Offline')).mockResolvedValue('late');
        const lateDownload = lasting.run(siteId, late);
        await vi.waitUntil(() => late.mock.calls.length);

        isOnline.mockReturnValue(true);
        window.dispatchEvent(new Event('online'));
        failSlowly(new Error('Lost'));
        await expect(Promise.all([download, slowDownload, lateDownload])).resolves.toEqual(['whole', 'slow', 'late']);
        // What fails with a connection fails, and so does what is begun without one.
        const fail = () => lasting.run(siteId, () => Promise.reject(new Error('No')));
        await expect(fail()).rejects.toThrow('No');
        isOnline.mockReturnValue(false);
        await expect(fail()).rejects.toThrow('No');
    });

    it('waits for a site that cannot be reached although the device has a connection, but no other account does', async () => {
        const toast = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast').mockReturnValue(undefined as never);
        const run = download(await readSections());
        await vi.waitUntil(() => getFiles().length > 20);
        demo.control.fail('cut');
        await vi.waitUntil(() => toast.mock.calls.length);
        expect(toast.mock.calls).toEqual([['core.course.waitingforconnection', true]]);

        const school = await startDemoSite({ port: 0, quiet: true });
        const other = await logIn(school.url, 'collector');
        const modules = courses.getSectionsModules(await courses.getSections(course.id, false, true, undefined, other));
        await delegate.prefetchModules('some', modules.slice(0, 10), course.id, undefined, other);
        expect((await countPackages(other))[DOWNLOADED]).toBeGreaterThan(0);
        await school.close();

        demo.control.behave();
        window.dispatchEvent(new Event('online'));
        await run;
        expect(await countPackages()).toEqual({ [DOWNLOADED]: 225 });
    });

    it('asks a site that it waits for where that is by now, and ends with its account', async () => {
        vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast').mockReturnValue(undefined as never);
        const isAnswering = vi.spyOn(TestBed.inject(CoreWSProvider), 'isAnswering').mockResolvedValue(false);
        const ended = vi.fn();
        const lost = new CoreWSError({ message: 'Lost' });
        void TestBed.inject(CoreCourseLastingDownload)
            .run(siteId, () => Promise.reject(lost))
            .catch(ended);
        const askUntil = (isDone: () => boolean) =>
            vi.waitUntil(() => {
                window.dispatchEvent(new Event('online'));

                return isDone();
            });
        await askUntil(() => isAnswering.mock.lastCall?.[0] === demo.url);

        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(await sites.getSite(siteId), 'getURL').mockReturnValue('https://moved.example');
        await askUntil(() => isAnswering.mock.lastCall?.[0] === 'https://moved.example');
        await sites.deleteSite(siteId);
        await askUntil(() => ended.mock.calls.length > 0);
    });

    it.each([
        ['breaks off', -1, 0],
        ['stands still', DeviceFileTransferError.CONNECTION_ERR, undefined],
    ])('tries a file three times whose transfer %s although the site answers', async (_what, code, status) => {
        const transfer = vi.spyOn(TestBed.inject(CoreWSProvider), 'downloadFile');
        transfer.mockRejectedValue(new DeviceFileTransferError(code, '', '', status));
        const modules = courses.getSectionsModules(await readSections());
        const module = modules.find(({ modname }) => modname === 'resource')!;
        await expect(delegate.prefetchModules('one', [module], course.id, undefined, siteId)).rejects.toMatchObject({ code });
        expect(transfer).toHaveBeenCalledTimes(3);
    });

    it('goes on after a restart with what is missing', async () => {
        demo.control.fail('silence', 'picture-150.svg', 1);
        void download(await readSections()).catch(() => undefined);
        await vi.waitUntil(() => getFiles().some(({ path }) => path.includes('picture-150.svg')));
        // As many as are on their way at once now wait for that file.
        await vi.waitUntil(async () => (await countPackages())[DOWNLOADING] === 40);
        const files = getFiles().length - 1;

        const databases = (TestBed.inject(DeviceDatabases) as MemoryDatabases).kill();
        startApp({ databases, stored: TestBed.inject(DeviceFiles) });
        demo.control.forgetRequests();
        await TestBed.inject(CoreSitesProvider).loadSite(siteId);
        await delegate.handlersInitPromise;
        expect(await courses.getCourseStatus(course.id)).toBe(DOWNLOADING);
        expect(helper.getCourseDownloadPromise(course.id)).toBeUndefined();

        // Whoever shows the sections has what was broken off continued.
        TestBed.inject(CoreInitDelegate).executeInitProcesses();
        const sections = await readSections();
        await helper.calculateSectionsStatus(sections, course.id);
        await vi.waitUntil(async () => !(await countPackages())[DOWNLOADING]);

        await download(sections);
        expect(await countPackages()).toEqual({ [DOWNLOADED]: 225 });
        expect(files + getFiles().length).toBe(399);
    });

    it.each([
        ['what there is to download is found out', 'core_course_check_updates'],
        ['its activities are read', 'mod_forum_get_forums_by_courses'],
        ['a file comes', 'picture-150.svg'],
    ])('ends when it is deleted while %s, and is whole when it is asked for anew', async (_moment, held) => {
        const queue = () => TestBed.inject(CoreAppProvider).getDB().countRecords('filepool_files_queue');
        const sections = await readSections();
        // What has changed is asked of what is there.
        await delegate.prefetchModule(
            sections[1].modules.find(({ modname }) => modname === 'page')!,
            course.id,
        );
        demo.control.slow(500, held);
        const deleted = download(sections).catch((error) => error);
        await vi.waitUntil(() => demo.control.requests().some(({ path, functions }) => `${path} ${functions}`.includes(held)));
        await TestBed.inject(CoreCourseStoredData).removeOfCourse(course.id, siteId);

        expect(await deleted).toBeInstanceOf(CoreCanceledError);
        expect(await courses.getCourseStatus(course.id, siteId)).toBe(NOT_DOWNLOADED);
        const { [NOT_DOWNLOADED]: _none, ...others } = await countPackages();
        expect(others).toEqual({});
        expect(await TestBed.inject(CoreFilepoolStore).getTotalSize(siteId)).toBe(0);
        // Nor does any of it come after a restart.
        expect(await queue()).toBe(0);

        await download(await readSections());
        expect(await countPackages()).toEqual({ [DOWNLOADED]: 225 });
        expect(await courses.getCourseStatus(course.id, siteId)).toBe(DOWNLOADED);
    });

    it('does not bring a section again that was deleted while it came', async () => {
        const sections = await readSections();
        const section = sections.find(({ modules }) => modules.length > 1)!;
        demo.control.slow(300, 'pluginfile');
        const deleted = TestBed.inject(CoreCourseSectionDownloads).prefetch(section, course.id, sections, siteId);
        await vi.waitUntil(() => getFiles().length > 1);
        await TestBed.inject(CoreCourseStoredData).removeOfModules(section.modules, course.id, siteId);

        await expect(deleted).rejects.toBeInstanceOf(CoreCanceledError);
        const downloads = section.modules.flatMap(({ id }) => handlers.map((handler) => handler.getOngoingDownload(id, siteId)));
        await Promise.allSettled(downloads);
        const { [NOT_DOWNLOADED]: _none, ...others } = await countPackages();
        expect(others).toEqual({});
    });

    it('brings nothing of an activity that was opened, asked for as a whole, and deleted before it was there', async () => {
        const module = (await readSections())[1].modules.find(({ modname }) => modname === 'page')!;
        demo.control.forgetRequests();
        demo.control.slow(500, 'core_course_get_contents');
        const opened = delegate.downloadModule(module, course.id, undefined, siteId, true).catch((error) => error);
        const asked = delegate.prefetchModule(module, course.id, true, siteId).catch((error) => error);
        await vi.waitUntil(() => demo.control.requests().some(({ functions }) => functions.includes('core_course_get_contents')));
        await TestBed.inject(CoreCourseStoredData).removeOfModule(module, course.id, siteId);

        expect([await opened, await asked]).toEqual([expect.any(CoreCanceledError), expect.any(CoreCanceledError)]);
    });

    it('stays with its account when another one becomes current', async () => {
        const sections = await readSections();
        demo.control.slow(30, 'core_course_get_contents');
        const run = download(sections);
        await vi.waitUntil(() => getFiles().length > 20);
        // The other account's site allows none of these activities.
        handlers.forEach((handler) => vi.spyOn(handler, 'isEnabled').mockReturnValue(false));
        const other = await logIn(demo.url, 'student');
        await delegate.updateHandlers();
        await run;

        expect(await countPackages(siteId)).toEqual({ [DOWNLOADED]: 225 });
        expect(await countPackages(other)).toEqual({});
        expect(await courses.getCourseStatus(course.id, siteId)).toBe(DOWNLOADED);
        expect(await courses.getCourseStatus(course.id, other)).toBe(NOT_DOWNLOADED);
    });

    describe('for somebody who leaves their account while it is measured', () => {
        let other: string;

        /** Another user takes the device before the size is known. */
        const leave = async () => {
            other = await logIn(demo.url, 'student');

            return { size: 10, total: true };
        };

        const show = <T>(screen: Type<T>, inputs: Record<string, unknown>): T => {
            const fixture = TestBed.createComponent(screen);
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));

            return fixture.componentInstance;
        };

        it('brings a section to them', async () => {
            const sections = await readSections();
            vi.spyOn(delegate, 'getDownloadSize').mockImplementationOnce(leave);
            await show(CoreCourseFormatComponent, { course, sections }).prefetch(sections[2]);
            await vi.waitFor(async () => expect((await countPackages())[DOWNLOADED]).toBeGreaterThan(10));
            expect(await countPackages(other)).toEqual({});
        });

        it('brings an activity to them', async () => {
            const modules = courses.getSectionsModules(await readSections());
            const module = modules.find(({ modname }) => modname === 'resource')!;
            vi.spyOn(handlers[1], 'getDownloadSize').mockImplementationOnce(leave);
            await show(CoreCourseModuleComponent, { module, courseId: course.id }).download(false);
            expect(await countPackages()).toEqual({ [DOWNLOADED]: 1 });
            expect(await countPackages(other)).toEqual({});
        });

        it('asks nobody else about it', async () => {
            vi.spyOn(delegate, 'getDownloadSize').mockImplementationOnce(leave);
            const data = { downloadSucceeded: false, prefetchCourseIcon: '', title: '' };
            const asked = TestBed.inject(TestOverlays)
                .nextAlert()
                .then((alert) => alert.options.message);
            const outcome = helper.confirmAndPrefetchCourse(data, course).catch((error) => error.coreCanceled);
            expect(await Promise.race([outcome, asked])).toBe(true);
        });
    });
});
