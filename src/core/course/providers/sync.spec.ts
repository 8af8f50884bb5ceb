import { TestBed } from '@angular/core/testing';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CompletionState, CompletionTracking } from '../constants';
import { CoreCourseProvider } from './course';
import { CoreCourseAutoSyncData, CoreCourseSyncProvider } from './sync';
import { CoreCourseOfflineProviderForScripts } from './offline-for-scripts';
import { CoreCourseSyncProviderForScripts } from './sync-for-scripts';

const { complete, incomplete } = CompletionState;
const COURSE = 2;
const MARK = 'core_completion_update_activity_completion_status_manually';

describe('Marking activities as done', () => {
    let demo: RunningDemoSite;
    let courses: CoreCourseProvider;
    let sync: CoreCourseSyncProvider;
    let siteId: string;
    let module: number;
    let isOnline: { mockReturnValue(value: boolean): unknown };
    let synced: CoreCourseAutoSyncData[];

    const mark = (completed: number) => courses.markCompletedManually(module, completed, COURSE, 'Life on the shore');
    const sent = () => demo.control.calls().filter((name) => name === MARK);
    const waiting = () => TestBed.inject(CoreCourseOfflineProviderForScripts).getAllManualCompletions(siteId);
    const onSite = () => demo.control.completion('student', module);

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        courses = TestBed.inject(CoreCourseProvider);
        sync = TestBed.inject(CoreCourseSyncProvider);
        siteId = await logIn(demo.url);
        module = demo.control.findModule('Reading a tide table');
        demo.control.setCompletion('student', module, incomplete);
        isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline');
        synced = [];
        TestBed.inject(CoreEventsProvider).on(CoreCourseSyncProvider.AUTO_SYNCED, (data) => synced.push(data));
        demo.control.forgetRequests();
    });

    afterEach(() => vi.restoreAllMocks());

    it('counts at once offline, and is sent once when there is a connection', async () => {
        await courses.getActivitiesCompletionStatus(COURSE);
        isOnline.mockReturnValue(false);
        await expect(mark(incomplete)).resolves.toMatchObject({ offline: true });
        await expect(mark(complete)).resolves.toMatchObject({ offline: true });
        const statuses = await courses.getActivitiesCompletionStatus(COURSE);
        expect(statuses[module]).toMatchObject({ state: complete, offline: true });
        await expect(TestBed.inject(CoreCourseSyncProviderForScripts).syncAllCourses()).rejects.toBeUndefined();

        isOnline.mockReturnValue(true);
        await Promise.all([
            TestBed.inject(CoreCourseSyncProviderForScripts).syncAllCourses(),
            TestBed.inject(CoreCourseSyncProviderForScripts).syncAllCourses(),
        ]);
        expect(onSite()).toBe(complete);
        expect(sent()).toHaveLength(1);
        await expect(waiting()).resolves.toEqual([]);
        expect((await courses.getActivitiesCompletionStatus(COURSE))[module].offline).toBeUndefined();
        expect(synced[0]).toMatchObject({ courseId: COURSE, siteId, updated: true, warnings: [] });
    });

    it('still counts once it was sent, when the network is gone right afterwards', async () => {
        const progress = async () => (await courses.getSections(COURSE)).flatMap(({ modules }) => modules);
        const getCourse = () => TestBed.inject(CoreCoursesProvider).getUserCourse(COURSE, true);
        await progress();
        await courses.getActivitiesCompletionStatus(COURSE);
        const before = (await getCourse()).progress!;
        isOnline.mockReturnValue(false);
        await mark(complete);
        isOnline.mockReturnValue(true);
        demo.control.fail('cut', 'core_course_get_contents');
        await sync.syncCourse(COURSE);

        isOnline.mockReturnValue(false);
        await expect(waiting()).resolves.toEqual([]);
        expect((await progress()).find(({ id }) => id === module)?.completiondata?.state).toBe(complete);
        expect((await courses.getActivitiesCompletionStatus(COURSE))[module].state).toBe(complete);
        expect((await getCourse()).progress).toBeGreaterThan(before);
    });

    it('gives way to what was changed on the site later, and says so if that differs', async () => {
        for (const [state, warnings] of [
            [complete, 0],
            [incomplete, 1],
        ]) {
            isOnline.mockReturnValue(false);
            const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 5000);
            await mark(complete);
            now.mockRestore();
            isOnline.mockReturnValue(true);
            demo.control.setCompletion('student', module, state);

            const result = await sync.syncCourse(COURSE);
            expect(result.warnings).toHaveLength(warnings);
            expect(onSite()).toBe(state);
            await expect(waiting()).resolves.toEqual([]);
        }
        expect(sent()).toEqual([]);
    });

    it.each([3600, -3600])(
        'counts if it is newer by the clock of the site, which is %i seconds from that of the device',
        async (lead) => {
            demo.control.setClock(lead);
            await courses.getSections(COURSE, false, true);
            // Done on the site a minute before the user undoes it here, or a minute after.
            for (const [difference, state] of [
                [60_000, incomplete],
                [-60_000, complete],
            ]) {
                isOnline.mockReturnValue(false);
                const now = Date.now();
                vi.spyOn(Date, 'now').mockReturnValue(now + difference);
                await mark(incomplete);
                vi.mocked(Date.now).mockRestore();
                isOnline.mockReturnValue(true);
                demo.control.setCompletion('student', module, complete);
                await sync.syncCourse(COURSE);
                expect(onSite()).toBe(state);
            }
        },
    );

    it.each([
        [false, 'core_completion_get_activities_completion_status', 'core_course_get_contents'],
        [true, 'core_course_get_contents', 'core_completion_get_activities_completion_status'],
    ])('is read anew as its own site is able to (new: %s), whichever site is current', async (isNew, read, unread) => {
        isOnline.mockReturnValue(false);
        await mark(complete);
        isOnline.mockReturnValue(true);
        const sites = TestBed.inject(CoreSitesProvider);
        const current = await sites.getSite(await logIn(demo.url, 'teacher'));
        vi.spyOn(await sites.getSite(siteId), 'isVersionGreaterEqualThan').mockReturnValue(isNew);
        vi.spyOn(current, 'isVersionGreaterEqualThan').mockReturnValue(!isNew);
        demo.control.forgetRequests();

        await sync.syncCourse(COURSE, siteId);
        const functions = demo.control.requests().flatMap((request) => request.functions);
        const afterwards = functions.slice(functions.indexOf(MARK) + 1);
        expect(afterwards).toContain(read);
        expect(afterwards).not.toContain(unread);
    });

    it('tells the user when the site refuses it, at once or later', async () => {
        useTexts({ 'core.course.warningofflinemanualcompletiondeleted': '{{name}}: {{error}}' });
        demo.control.changeModule(module, { completion: CompletionTracking.automatic });
        const reason = 'The activity cannot be marked by hand';
        await expect(mark(complete)).rejects.toMatchObject({ message: reason });
        await expect(waiting()).resolves.toEqual([]);

        isOnline.mockReturnValue(false);
        await mark(complete);
        isOnline.mockReturnValue(true);
        await TestBed.inject(CoreCourseSyncProviderForScripts).syncAllCourses(siteId);
        const warning = `Life on the shore: ${reason}`;
        expect(synced).toMatchObject([{ courseId: COURSE, warnings: [warning] }]);
        await expect(waiting()).resolves.toEqual([]);
        // It stays on the course's page until the user has seen it.
        const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(CoreCourseProvider.COMPONENT, { itemId: COURSE });
        expect(refused).toMatchObject([{ warning }]);
    });

    it('waits for a user whose account is suspended, of which the site is asked once and not for each mark', async () => {
        const others = ['A page', 'A choice', 'A survey'].map((name) => demo.control.findModule(name));
        isOnline.mockReturnValue(false);
        await mark(complete);
        for (const id of others) {
            demo.control.changeModule(id, { completion: CompletionTracking.manual });
            await courses.markCompletedManually(id, complete, COURSE, 'Life on the shore');
        }
        isOnline.mockReturnValue(true);
        demo.control.suspend('student');
        await TestBed.inject(CoreCourseSyncProviderForScripts)
            .syncAllCourses(siteId)
            .catch(() => undefined);
        expect(await waiting()).toHaveLength(4);
        expect(demo.control.calls().filter((name) => name === 'core_webservice_get_site_info')).toHaveLength(1);
        demo.control.suspend('student', false);
        await TestBed.inject(CoreCourseSyncProviderForScripts).syncAllCourses(siteId);
        expect([await waiting(), onSite()]).toEqual([[], complete]);
    });

    it('sends what the user changed while it was on its way, and loses nothing when the answer gets lost', async () => {
        demo.control.slow(50, MARK);
        const first = mark(complete);
        await vi.waitUntil(() => sent().length);
        const second = mark(incomplete);
        await Promise.all([first, second]);
        expect(onSite()).toBe(incomplete);

        // The site takes this one, but nobody hears of it.
        demo.control.behave();
        vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() - 5000);
        demo.control.fail('cut', MARK, 1);
        await expect(mark(complete)).resolves.toMatchObject({ offline: true });
        demo.control.setCompletion('student', module, complete);
        await sync.syncCourse(COURSE);
        await expect(waiting()).resolves.toEqual([]);
        expect(onSite()).toBe(complete);
    });

    it('counts when it was made this moment, even if by the clocks the site has something newer', async () => {
        demo.control.setCompletion('student', module, incomplete);
        vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() - 5000);
        await expect(mark(complete)).resolves.toMatchObject({ status: true });
        expect(onSite()).toBe(complete);
    });

    it('takes an answer that the mark was not saved for a refusal', async () => {
        const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        vi.spyOn(site, 'write').mockResolvedValue({ status: false, warnings: [] });
        await expect(mark(complete)).rejects.toMatchObject({ message: 'core.errorchangecompletion' });
        await expect(waiting()).resolves.toEqual([]);
    });

    it('needs the course to keep a mark for later', async () => {
        demo.control.fail('cut', MARK, 1);
        await expect(courses.markCompletedManually(module, complete)).rejects.toThrow();
        await expect(waiting()).resolves.toEqual([]);
    });

    it('shows the marks of the own user only, on activities that are marked by hand', async () => {
        isOnline.mockReturnValue(false);
        const automatic = demo.control.findModule('How this course works');
        isOnline.mockReturnValue(true);
        const before = (await courses.getActivitiesCompletionStatus(COURSE))[automatic].state;
        isOnline.mockReturnValue(false);
        await courses.markCompletedManually(automatic, before ? incomplete : complete, COURSE);
        expect((await courses.getActivitiesCompletionStatus(COURSE))[automatic].state).toBe(before);

        isOnline.mockReturnValue(true);
        const teacherSite = await logIn(demo.url, 'teacher');
        const students = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        isOnline.mockReturnValue(false);
        await courses.markCompletedManually(module, complete, COURSE, '', teacherSite);
        isOnline.mockReturnValue(true);
        const seen = await courses.getActivitiesCompletionStatus(COURSE, teacherSite, students.getUserId());
        expect(seen[module]).toMatchObject({ state: incomplete });
    });
});
