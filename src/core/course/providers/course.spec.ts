import { TestBed } from '@angular/core/testing';

import { CoreSite } from '@providers/site';
import { CoreConstants } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CompletionState, CompletionTracking } from '../constants';
import { CoreCourseProvider } from './course';
import { CoreCourseModuleCompletionData } from './records';
import { CoreCourseProviderForScripts } from './course-for-scripts';

const COURSE = 2;
const getContents = 'core_course_get_contents';
const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED } = CoreConstants;

describe('CoreCourseProvider', () => {
    let demo: RunningDemoSite;
    let courses: CoreCourseProvider;
    let site: CoreSite;

    const received = () => demo.control.calls();
    const askedOptions = () =>
        demo.control
            .requests()
            .flatMap(({ params }) => (params as { options?: { name: string }[] }[]).map(({ options }) => options));

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        courses = TestBed.inject(CoreCourseProvider);
        site = await TestBed.inject(CoreSitesProvider).getSite(await logIn(demo.url));
        demo.control.forgetRequests();
    });

    afterEach(() => vi.restoreAllMocks());

    it('asks old sites for nothing that they do not know, and takes any stored sections over none', async () => {
        const sections = await courses.getSections(COURSE);
        expect(JSON.stringify(askedOptions())).toContain('includestealthmodules');
        await courses.invalidateSections(COURSE);
        demo.control.fail('error500', getContents);
        await expect(courses.getSections(COURSE)).resolves.toEqual(sections);

        demo.control.behave();
        demo.control.forgetRequests();
        vi.spyOn(site, 'isVersionGreaterEqualThan').mockReturnValue(false);
        await courses.getSections(COURSE);
        expect(JSON.stringify(askedOptions())).not.toContain('includestealthmodules');
    });

    it("leaves out the front page's own section when the site does not show it", async () => {
        const home = site.getSiteHomeId();
        const all = await courses.getSections(home);
        // Sites send settings as texts.
        for (const [numsections, count] of [
            ['0', all.length - 1],
            ['', all.length - 1],
            ['1', all.length],
        ] as const) {
            site.setConfig({ ...site.getStoredConfig(), numsections });
            await expect(courses.getSections(home)).resolves.toHaveLength(count);
        }
    });

    it('finds a module with no more than its id, and offline whatever was asked for before', async () => {
        const id = demo.control.findModule('Why there are tides');
        const module = await courses.getModule(id);
        expect(module).toMatchObject({ id, course: COURSE, modname: 'page' });
        expect(module.contents?.length).toBeGreaterThan(0);

        await site.invalidateWsCache();
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        demo.control.forgetRequests();
        // Nobody asked for all pages of the course, but for this one.
        await expect(courses.getModule(id, COURSE, undefined, false, false, undefined, 'page')).resolves.toMatchObject({ id });
        await expect(courses.getModule(id, COURSE, 999999)).rejects.toThrow();
        expect(received()).toEqual([]);
    });

    it('finds what was only read in its course, by either id, unless the site refuses to tell', async () => {
        // What the page of a course asks for.
        const sections = await courses.getSections(COURSE, false, true);
        const section = sections.at(-1)!;
        const { id, instance, modname } = section.modules.at(-1)!;
        const expected = { id, instance, modname, course: COURSE, section: section.id };
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        await expect(courses.getModuleBasicInfo(id)).resolves.toMatchObject(expected);
        await expect(courses.getModuleBasicInfoByInstance(instance, modname)).resolves.toMatchObject(expected);
        await expect(courses.getModuleToOpen(id, COURSE, site.getId())).resolves.toMatchObject({ id, instance });
        await expect(courses.getModule(id, COURSE)).rejects.toThrow();
        await expect(courses.getModuleBasicInfoByInstance(instance, 'glossary')).rejects.toThrow();
        // How it is graded no course tells.
        await expect(courses.getModuleBasicGradeInfo(id)).rejects.toThrow();

        vi.mocked(TestBed.inject(CoreAppProvider).isOnline).mockReturnValue(true);
        demo.control.changeModule(id, { visible: false });
        await expect(courses.getModuleBasicInfo(id)).rejects.toMatchObject({ errorcode: expect.any(String) });
    });

    it('knows without a look at the device whether a module was open when it was last read by itself', async () => {
        const id = demo.control.findModule('Why there are tides');
        const find = vi.spyOn(site, 'findStored');
        for (const restriction of ['Not yet', undefined, 'Not any more']) {
            demo.control.changeModule(id, { restriction });
            await courses.getModule(id, COURSE, undefined, false, true);
            find.mockClear();
            expect(courses.wasModuleOpen(id)).toBe(!restriction);
            expect(find).not.toHaveBeenCalled();
        }
    });

    it('has the contents of a module from those of its whole course only if these are on the device', async () => {
        const id = demo.control.findModule('Why there are tides');
        demo.control.fail('error500', getContents);
        await expect(courses.getModule(id, COURSE)).rejects.toThrow();
        expect(JSON.stringify(askedOptions())).not.toContain('excludecontents');

        demo.control.behave();
        await courses.getSections(COURSE);
        demo.control.fail('error500', getContents);
        expect((await courses.getModule(id, COURSE)).contents?.length).toBeGreaterThan(0);
        // Most activities have none, but scripts of sites ask for them too.
        const vote = demo.control.findModule('Which beach shall we clean?');
        await expect(courses.getModule(vote, COURSE)).resolves.toMatchObject({ id: vote });
    });

    it('finds a module that is newer than what is stored of its type', async () => {
        const [id, other] = ['Why there are tides', 'Who lives where'].map((name) => demo.control.findModule(name));
        const getPage = (pageId: number) => courses.getModule(pageId, COURSE, undefined, false, false, undefined, 'page');
        const module = await courses.getModule(id, COURSE);
        for (const getContents of [
            async () => (await getPage(id)).contents,
            () => courses.getModuleContentsInList({ ...module, contents: [] }, COURSE),
        ]) {
            await courses.invalidateModuleTypes();
            demo.control.changeModule(id, { visible: false });
            await getPage(other);
            demo.control.changeModule(id, { visible: true });
            expect((await getContents())?.length).toBeGreaterThan(0);
        }
    });

    it('keeps the contents that a module had when new ones cannot be loaded', async () => {
        const module = await courses.getModule(demo.control.findModule('Why there are tides'), COURSE);
        const { contents } = module;
        demo.control.fail('error500', '*');
        await expect(courses.loadModuleContents(module, COURSE, undefined, false, true)).rejects.toThrow();
        expect(module.contents).toBe(contents);
    });

    it('tells screens that a view may have completed an activity, and only then', async () => {
        const viewed = vi.fn();
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.COMPLETION_MODULE_VIEWED, viewed);
        const completion = (tracking: number, state: number) =>
            ({ cmid: 1, timecompleted: 0, tracking, state }) as CoreCourseModuleCompletionData;
        courses.checkModuleCompletion(COURSE);
        courses.checkModuleCompletion(COURSE, completion(CompletionTracking.manual, CompletionState.incomplete));
        courses.checkModuleCompletion(COURSE, completion(CompletionTracking.automatic, CompletionState.complete));
        courses.checkModuleCompletion(3, completion(CompletionTracking.automatic, CompletionState.incomplete));
        await vi.waitUntil(() => viewed.mock.calls.length);

        expect(viewed.mock.calls).toEqual([[{ courseId: 3 }]]);

        // One that was opened by a link was read alone.
        const id = demo.control.findModule('Why there are tides');
        demo.control.changeModule(id, { completion: CompletionTracking.automatic });
        demo.control.setCompletion('student', id, CompletionState.incomplete);
        const { completiondata } = await courses.getModuleToOpen(id, COURSE, site.getId());
        courses.checkModuleCompletion(COURSE, completiondata);
        await vi.waitUntil(() => viewed.mock.calls.length > 1);
    });

    it.each([
        ['quiz', 'https://x/quiz.png', 'assets/img/mod/quiz.svg'],
        ['unknown', 'https://x/unknown.png', 'https://x/unknown.png'],
        ['unknown', undefined, 'assets/img/mod/external-tool.svg'],
    ])('shows a %s with the site icon %s as %s', (modname, modicon, icon) => {
        expect(courses.getModuleIconSrc(modname, modicon)).toBe(icon);
    });

    it('puts back what was there when the download of a course fails, with its time', async () => {
        const changes: unknown[][] = [];
        TestBed.inject(CoreEventsProvider).on(
            CoreEventsProvider.COURSE_STATUS_CHANGED,
            ({ courseId, status }) => changes.push([courseId, status]),
            site.getId(),
        );
        const time = (seconds: number) => vi.spyOn(Date, 'now').mockReturnValue(seconds * 1000);
        await expect(courses.getCourseStatus(COURSE)).resolves.toBe(NOT_DOWNLOADED);
        await expect(courses.setCoursePreviousStatus(COURSE)).rejects.toBeDefined();

        time(100);
        await courses.setCourseStatus(COURSE, DOWNLOADING);
        await expect(courses.setCoursePreviousStatus(COURSE)).resolves.toBe(NOT_DOWNLOADED);
        await expect(TestBed.inject(CoreCourseProviderForScripts).getCourseStatusData(COURSE)).resolves.toMatchObject({
            downloadTime: null,
        });

        time(200);
        await courses.setCourseStatus(COURSE, DOWNLOADING);
        await courses.setCourseStatus(COURSE, DOWNLOADED);
        await courses.setCourseStatus(COURSE, DOWNLOADED);
        time(300);
        await courses.setCourseStatus(COURSE, DOWNLOADING);
        await expect(TestBed.inject(CoreCourseProviderForScripts).getCourseStatusData(COURSE)).resolves.toMatchObject({
            downloadTime: 300,
        });
        await expect(courses.setCoursePreviousStatus(COURSE)).resolves.toBe(DOWNLOADED);
        await expect(TestBed.inject(CoreCourseProviderForScripts).getCourseStatusData(COURSE)).resolves.toMatchObject({
            downloadTime: 200,
        });
        await expect(courses.getDownloadedCourseIds()).resolves.toEqual([COURSE]);

        await courses.clearAllCoursesStatus();
        await expect(courses.getDownloadedCourseIds()).resolves.toEqual([]);
        expect(changes).toEqual([
            [COURSE, DOWNLOADING],
            [COURSE, NOT_DOWNLOADED],
            [COURSE, DOWNLOADING],
            [COURSE, DOWNLOADED],
            [COURSE, DOWNLOADED],
            [COURSE, DOWNLOADING],
            [COURSE, DOWNLOADED],
            [CoreCourseProvider.ALL_COURSES_CLEARED, NOT_DOWNLOADED],
        ]);
    });
});
