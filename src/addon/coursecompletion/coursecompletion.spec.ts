import { TestBed } from '@angular/core/testing';

import { CoreError } from '@classes/error';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { AddonCourseCompletionProvider, AddonCourseCompletionStatus } from './providers/coursecompletion';
import { AddonCourseCompletionUserHandler } from './providers/user-handler';

const SHORE = 2;

describe('Completion of a course', () => {
    let demo: RunningDemoSite;
    let completion: AddonCourseCompletionProvider;
    let course: Partial<CoreCoursesUserCourse>;

    const logInAs = async (name: 'student' | 'teacher') => {
        await logIn(demo.url, name);

        return TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
    };
    const countReads = () =>
        demo.control.calls().filter((name) => name === 'core_completion_get_course_completion_status').length;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(() => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        completion = TestBed.inject(AddonCourseCompletionProvider);
        // What the record of a course says depends on the age of the site.
        course = {};
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getUserCourse').mockImplementation(async (id) => ({
            id,
            fullname: '',
            ...course,
        }));
    });

    afterEach(() => vi.restoreAllMocks());

    it('is called complete by the learner, once', async () => {
        const student = await logInAs('student');
        const before = await completion.getCompletion(SHORE);
        expect(completion.canMarkSelfCompleted(student, before)).toBe(true);
        expect(completion.canMarkSelfCompleted(student + 1, before)).toBe(false);
        expect(completion.canMarkSelfCompleted(undefined, before)).toBe(false);

        await completion.markCourseAsSelfCompleted(SHORE);
        await completion.invalidateCourseCompletion(SHORE);
        expect(completion.canMarkSelfCompleted(student, await completion.getCompletion(SHORE))).toBe(false);

        vi.spyOn(TestBed.inject(CoreSitesProvider).getCurrentSite()!, 'write').mockResolvedValue({ status: false });
        await expect(completion.markCourseAsSelfCompleted(SHORE)).rejects.toBeDefined();
    });

    it('is told in a word', () => {
        const getText = (completed: boolean, ...completions: Partial<AddonCourseCompletionStatus['completions'][0]>[]) =>
            completion.getCompletedStatusText({
                completed,
                completions: completions.map((criterion) => ({ type: 4, complete: false, timecompleted: 0, ...criterion })),
            });
        expect([getText(false, {}), getText(false, {}, { timecompleted: 5 }), getText(false, { complete: true })]).toEqual([
            'addon.coursecompletion.notyetstarted',
            'addon.coursecompletion.inprogress',
            'addon.coursecompletion.inprogress',
        ]);
        expect(getText(true, {})).toBe('addon.coursecompletion.completed');
    });

    it('shows where the site follows it', async () => {
        const teacher = await logInAs('teacher');
        for (const [record, isEnabled] of [
            [{}, true],
            [{ enablecompletion: 1, completionhascriteria: false }, false],
            [{ enablecompletion: 0 }, false],
        ] as const) {
            course = record;
            await expect(completion.isPluginViewEnabledForCourse(SHORE)).resolves.toBe(isEnabled);
        }

        course = {};
        await expect(completion.isPluginViewEnabledForUser(SHORE)).resolves.toBe(false);
        await expect(completion.isPluginViewEnabledForUser(SHORE, teacher)).resolves.toBe(false);
        expect(countReads()).toBe(1);
        course = { completionhascriteria: true };
        await expect(completion.isPluginViewEnabledForUser(SHORE)).resolves.toBe(true);
        expect(countReads()).toBe(1);
    });

    it('of a learner is offered to the teacher, and a lost connection is no answer', async () => {
        const student = await logInAs('student');
        await logInAs('teacher');
        const handler = TestBed.inject(AddonCourseCompletionUserHandler);
        const isEnabled = () => handler.isEnabledForUser({ id: student, fullname: '' }, SHORE);
        demo.control.fail('cut', 'core_completion_get_course_completion_status');
        await expect(isEnabled()).resolves.toBe(false);
        demo.control.behave();
        // Longer than people wait for what is stored.
        demo.control.slow(3000);
        await expect(isEnabled()).resolves.toBe(true);
        demo.control.behave();

        // Managers are enrolled nowhere.
        vi.mocked(TestBed.inject(CoreCoursesProvider).getUserCourse).mockRejectedValue(new CoreError());
        await expect(isEnabled()).resolves.toBe(true);

        // What the site said before will do while it is out of reach.
        await completion.invalidateCourseCompletion(SHORE, student);
        for (const failure of ['cut', 'silence'] as const) {
            demo.control.fail(failure, 'core_completion_get_course_completion_status');
            await expect(completion.isPluginViewEnabledForUser(SHORE, student)).resolves.toBe(true);
            demo.control.behave();
        }
    });
});
