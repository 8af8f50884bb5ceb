import { TestBed } from '@angular/core/testing';

import { GroupMode } from '@core/course/providers/groups-constants';
import { useActivities } from '@testing/activities';
import { countAtOnce } from '@testing/count-at-once';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { TestStackModule } from '@testing/stack';
import { useTexts } from '@testing/texts';

import { AddonModLessonReportsComponent } from './components/reports/reports';
import { AddonModLessonModule } from './lesson.module';
import { AddonModLessonUserRetakePage } from './pages/user-retake/user-retake';
import { AddonModLessonProvider } from './providers/lesson';
import { AddonModLessonPrefetchHandler } from './providers/lesson-download';
import type { AddonModLessonUserRetakeResult } from './providers/records';

const LESSON = 'Completing the square, step by step';
const [MORNING, AFTERNOON] = [31, 32];

describe('Reports of lessons', () => {
    const tests = useActivities(AddonModLessonModule, TestStackModule);
    const lessons = () => TestBed.inject(AddonModLessonProvider);

    const describeMany = (count: number, tries: number) => ({
        numofattempts: count * tries,
        students: Array.from({ length: count }, (_, index) => ({
            id: 5000 + index,
            fullname: `Learner ${index}`,
            bestgrade: 50,
            attempts: Array.from({ length: tries }, (_value, number) => ({
                try: number,
                grade: 50,
                timestart: 1,
                timeend: 2,
                end: 2,
            })),
        })),
    });

    const openReports = async (inputs: object = {}, scrollIntoView = vi.fn()) => {
        const { course, id } = await tests.getModule(LESSON);
        const lesson = await lessons().getLesson(course!, id);
        const fixture = TestBed.createComponent(AddonModLessonReportsComponent);
        (fixture.nativeElement as HTMLElement).scrollIntoView = scrollIntoView;
        Object.entries({ lesson, courseId: course, ...inputs }).forEach(([name, value]) =>
            fixture.componentRef.setInput(name, value),
        );
        fixture.autoDetectChanges();

        return {
            component: fixture.componentInstance,
            readAnew: () => fixture.componentRef.setInput('lesson', { ...lesson }),
            findRows: () => [...(fixture.nativeElement as HTMLElement).querySelectorAll('ion-item')],
        };
    };

    it('list hundreds of learners without waiting for their pictures, which few requests bring', async () => {
        await logIn(tests.site.url, 'teacher');
        vi.spyOn(lessons(), 'getRetakesOverview').mockResolvedValue(describeMany(120, 1));
        tests.site.control.fail('stall', 'core_user_get_course_user_profiles');
        tests.site.control.forgetRequests();
        const { findRows } = await openReports();
        await vi.waitFor(() => expect(findRows()).toHaveLength(120));
        await vi.waitFor(() => expect(tests.site.control.calls()).toContain('core_user_get_course_user_profiles'));
        expect(tests.site.control.calls().filter((name) => name.startsWith('core_user_get')).length).toBeLessThan(4);
    });

    it('leave teachers where they have scrolled to when the lesson is read anew', async () => {
        await logIn(tests.site.url, 'teacher');
        const read = vi.spyOn(lessons(), 'getRetakesOverview').mockResolvedValue(describeMany(3, 1));
        const scroll = vi.fn();
        const { findRows, readAnew } = await openReports({ isWanted: true }, scroll);
        await vi.waitFor(() => expect(scroll).toHaveBeenCalledTimes(1));
        read.mockResolvedValue(describeMany(4, 1));
        readAnew();
        await vi.waitFor(() => expect(findRows()).toHaveLength(4));
        expect(scroll).toHaveBeenCalledTimes(1);
    });

    it('show the group that was chosen last, whichever answer comes first', async () => {
        await logIn(tests.site.url, 'teacher');
        const answers = new Map([MORNING, AFTERNOON].map((groupId) => [groupId, Promise.withResolvers<void>()]));
        vi.spyOn(lessons(), 'getRetakesOverview').mockImplementation(async (_id, { groupId = 0 } = {}) => {
            await answers.get(groupId)?.promise;

            return describeMany(groupId, 1);
        });
        const { component } = await openReports();
        await vi.waitUntil(() => component['loaded']());
        const choices = [component['setGroup'](MORNING), component['setGroup'](AFTERNOON)];
        answers.get(AFTERNOON)!.resolve();
        await choices[1];
        answers.get(MORNING)!.resolve();
        await choices[0];
        expect([component['groupId'](), component['students']().length]).toEqual([AFTERNOON, AFTERNOON]);
    });

    it('are there for those who may see them, though a lesson with a password is closed to them', async () => {
        await logIn(tests.site.url, 'teacher');
        const read = lessons().getAccessInformation.bind(lessons());
        vi.spyOn(lessons(), 'getAccessInformation').mockImplementation(async (...args) => ({
            ...(await read(...args)),
            canmanage: false,
            preventaccessreasons: ['lessonclosed', 'passwordprotectedlesson'].map((reason) => ({
                reason,
                data: '',
                message: reason,
            })),
        }));
        vi.spyOn(lessons(), 'getRetakesOverview').mockResolvedValue(describeMany(3, 1));
        const { element } = await tests.open(LESSON);
        await vi.waitFor(() => expect(element.querySelectorAll('addon-mod-lesson-reports ion-item')).toHaveLength(3));
        expect(element.textContent).toContain('lessonclosed');
    });

    it('write numbers as people of the language do', async () => {
        await logIn(tests.site.url, 'teacher');
        useTexts({ 'core.decsep': ',' });
        const overview = describeMany(1, 1);
        overview.students[0].bestgrade = 66.667;
        vi.spyOn(lessons(), 'getRetakesOverview').mockResolvedValue(overview);
        const { findRows } = await openReports();
        await vi.waitFor(() => expect(findRows()[0]?.textContent).toContain('66,67%'));
    });

    it('give a score only to those who have one, and show below it what belongs to it', async () => {
        const { control, url } = tests.site;
        const { course: courseId, instance } = await tests.getModule(LESSON);
        const lessonId = Number(instance);
        const play = (name: string, params = {}, who = 'student') =>
            control.act(who, `mod_lesson_${name}`, { lessonid: lessonId, ...params });
        await play('launch_attempt');
        await logIn(url, 'teacher');
        const open = async () => {
            const { findRows } = await openReports();
            const fixture = TestBed.createComponent(AddonModLessonUserRetakePage);
            Object.entries({ lessonId, courseId, userId: 2 }).forEach(([name, value]) =>
                fixture.componentRef.setInput(name, value),
            );
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance['loaded']() && findRows().length);

            return { findRows, retake: fixture.nativeElement as HTMLElement };
        };
        const { findRows, retake } = await open();
        expect(findRows()[0].textContent).not.toContain('%');
        expect(retake.textContent).not.toContain('Best grade');

        const { pages } = (await play('get_pages', {}, 'teacher')) as { pages: { page: { id: number; title: string } }[] };
        const pageid = pages.find(({ page }) => page.title === 'One question')!.page.id;
        const { answers } = (await play('get_page_data', { pageid }, 'teacher')) as { answers: { id: number }[] };
        await play('process_page', { pageid, data: [{ name: 'answerid', value: String(answers[0].id) }] });
        await play('finish_attempt');
        const finished = await open();
        await vi.waitFor(() => expect(finished.findRows()[0].textContent).toContain('100%'));
        expect(finished.retake.textContent).toContain('Points earned: 1');

        control.changeModule(control.findModule(LESSON), { settings: { grade: 0 } });
        const unscored = await open();
        await vi.waitFor(() => expect(unscored.findRows()[0].textContent).not.toContain('%'));
    });

    it('are downloaded a few retakes at a time', async () => {
        await logIn(tests.site.url, 'teacher');
        const module = await tests.getModule(LESSON);
        vi.spyOn(lessons(), 'getRetakesOverview').mockResolvedValue(describeMany(100, 2));
        const answer = countAtOnce(() => ({ answerpages: [], userstats: {} }) as unknown as AddonModLessonUserRetakeResult);
        const read = vi.spyOn(lessons(), 'getUserRetake').mockImplementation(answer);
        await TestBed.inject(AddonModLessonPrefetchHandler).prefetch(module, module.course!);
        expect(read).toHaveBeenCalledTimes(200);
        expect(answer.most).toBeLessThan(30);
    });

    it('show the retake that was chosen last, though the one before is still read anew', async () => {
        await logIn(tests.site.url, 'teacher');
        const { course: courseId, instance: lessonId } = await tests.getModule(LESSON);
        vi.spyOn(lessons(), 'getRetakesOverview').mockResolvedValue(describeMany(1, 2));
        const answer = (retake: number) =>
            ({
                answerpages: [{ title: `Try ${retake}`, answerdata: { response: `<p>Said to try ${retake}</p>` } }],
                userstats: {},
            }) as unknown as AddonModLessonUserRetakeResult;
        const read = vi.spyOn(lessons(), 'getUserRetake').mockImplementation(async (_id, retake) => answer(retake));
        const fixture = TestBed.createComponent(AddonModLessonUserRetakePage);
        Object.entries({ lessonId, courseId, userId: 5000 }).forEach(([name, value]) =>
            fixture.componentRef.setInput(name, value),
        );
        fixture.autoDetectChanges();
        const page = fixture.componentInstance;
        await vi.waitUntil(() => page['loaded']());
        expect(page['pages']()[0].title).toBe('Try 1');
        await vi.waitFor(() => expect((fixture.nativeElement as HTMLElement).textContent).toContain('Said to try 1'));

        const waiting = Promise.withResolvers<AddonModLessonUserRetakeResult>();
        read.mockReturnValueOnce(waiting.promise);
        const refreshing = page['refreshData']();
        await vi.waitUntil(() => read.mock.calls.length > 1);
        const select = document.createElement('select');
        select.add(new Option('1', '0'));
        await page['changeRetake'](select);
        waiting.resolve(answer(1));
        await refreshing;
        expect([page['selectedRetake'](), page['pages']()[0].title]).toEqual([0, 'Try 0']);
    });

    it('open for a teacher who sees only their own groups, also without a connection', async () => {
        const { control, url } = tests.site;
        const module = await tests.getModule(LESSON);
        control.changeModule(module.id, { groupmode: GroupMode.separate });
        control.limitToGroups('teacher', [MORNING, AFTERNOON]);
        const lessonId = Number(module.instance);
        await control.act('student', 'mod_lesson_launch_attempt', { lessonid: lessonId });
        await control.act('member2', 'mod_lesson_launch_attempt', { lessonid: lessonId });
        await logIn(url, 'teacher');

        const findShown = async (userId: number, group?: number) => {
            const fixture = TestBed.createComponent(AddonModLessonUserRetakePage);
            Object.entries({ lessonId, courseId: module.course, userId, group }).forEach(([name, value]) =>
                fixture.componentRef.setInput(name, value),
            );
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance['loaded']());

            return fixture.componentInstance['student']()?.id;
        };
        expect(await findShown(12, AFTERNOON)).toBe(12);
        // Links name no group.
        expect(await findShown(12)).toBe(12);

        await TestBed.inject(AddonModLessonPrefetchHandler).prefetch(module, module.course!);
        setOnline(false);
        expect(await findShown(2, MORNING)).toBe(2);
        expect(await findShown(12, AFTERNOON)).toBe(12);
    });
});
