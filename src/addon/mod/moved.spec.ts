import { TestBed } from '@angular/core/testing';

import type { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { useActivities } from '@testing/activities';
import { TestStackModule } from '@testing/stack';

import { AddonModAssignModule } from './assign/assign.module';
import { AddonModChoiceModule } from './choice/choice.module';
import { AddonModDataModule } from './data/data.module';
import { AddonModFeedbackModule } from './feedback/feedback.module';
import { AddonModForumModule } from './forum/forum.module';
import { AddonModLessonModule } from './lesson/lesson.module';
import { AddonModQuizProvider } from './quiz/providers/quiz';
import { AddonModQuizModule } from './quiz/quiz.module';
import { AddonModScormModule } from './scorm/scorm.module';

describe('Who opens an activity again', () => {
    const tests = useActivities(
        AddonModAssignModule,
        AddonModChoiceModule,
        AddonModDataModule,
        AddonModFeedbackModule,
        AddonModForumModule,
        AddonModLessonModule,
        AddonModQuizModule,
        AddonModScormModule,
        TestStackModule,
    );

    const open = (name: string) => tests.open<CoreCourseModuleMainActivityComponent>(name);

    const passHour = async () => {
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(tests.siteId);
        await db.updateRecords(CoreSite.WS_CACHE_TABLE, { expirationTime: Date.now() - 3_600_000 });
    };

    it.each([
        ['An assignment', 'duedate', 'mod_assign_get_assignments'],
        ['A forum', 'duedate', 'mod_forum_get_forums_by_courses'],
        ['A quiz', 'timeclose', 'mod_quiz_get_quizzes_by_courses'],
    ])('is told of a deadline that was moved: %s', async (name, setting, method) => {
        const { control } = tests.site;
        const count = () => control.calls().filter((call) => call === method).length;
        const moveTo = (time: number) => control.changeModule(control.findModule(name), { settings: { [setting]: time } });
        const getShown = ({ screen }: Awaited<ReturnType<typeof open>>) => screen.activity()![setting as 'id'];

        const [noon, evening] = [12, 20].map((hours) => Math.floor(Date.now() / 1000) + hours * 3600);
        moveTo(noon);
        const first = await open(name);
        await first.fixture.whenStable();
        expect([getShown(first), count()]).toEqual([noon, 1]);
        first.fixture.destroy();

        moveTo(evening);
        await passHour();
        const again = await open(name);
        await vi.waitFor(() => expect(getShown(again)).toBe(evening));
        expect(count()).toBe(2);
    });

    it.each([
        ['A quiz', 'mod_quiz_get_quizzes_by_courses', { timeclose: 1 }, 'This quiz closed'],
        ['A lesson', 'mod_lesson_get_lessons_by_courses', { deadline: 1 }, 'This lesson closed'],
        ['Safe on the shore', 'mod_scorm_get_scorms_by_courses', { closed: 'Too late.' }, 'Too late.'],
        ['A database', 'mod_data_get_databases_by_courses', { timeavailableto: 1 }, 'Closed since'],
        ['A choice', 'mod_choice_get_choices_by_courses', { timeclose: 1 }, 'Closed since'],
        ['A feedback form', 'mod_feedback_get_feedbacks_by_courses', { timeclose: 1 }, 'This questionnaire is not open.'],
        ['A forum', 'mod_forum_get_forums_by_courses', { cutoffdate: 1 }, 'The time for posting in this forum is over.'],
    ])('learns at once that its teacher has just closed it: %s', async (name, method, settings, message) => {
        const { control } = tests.site;
        const { fixture, module } = await open(name);
        await fixture.whenStable();
        fixture.destroy();

        control.changeModule(module.id, { settings });
        const { element } = await open(name);
        await vi.waitFor(() => expect(element.textContent).toContain(message));
        expect(control.calls().filter((call) => call === method)).toHaveLength(2);
    });

    it('is offered no form for work that an assignment has just ceased to take', async () => {
        const name = 'An assignment';
        const { element: before, fixture, module } = await open(name);
        await vi.waitFor(() => expect(before.textContent).toContain('Add your work'));
        fixture.destroy();

        tests.site.control.changeModule(module.id, { settings: { cutoffdate: 1 } });
        const { element } = await open(name);
        await vi.waitFor(() => expect(element.textContent).toContain('Last moment'));
        expect(element.textContent).not.toContain('Add your work');
    });

    it('does not wait for what is asked anew when they go on at once', async () => {
        const { control } = tests.site;
        const method = 'mod_quiz_get_quiz_access_information';
        const { fixture, module } = await open('A quiz');
        await fixture.whenStable();
        fixture.destroy();

        control.forgetRequests();
        control.fail('silence', method);
        await open('A quiz');
        await vi.waitUntil(() => control.calls().includes(method));
        const quizzes = TestBed.inject(AddonModQuizProvider);
        for (const readingStrategy of [undefined, CoreSitesReadingStrategy.PreferCache]) {
            await quizzes.getQuizAccessInformation(Number(module.instance), { readingStrategy });
        }
        // Whoever waits in vain finds that it is.
        expect(TestBed.inject(CoreSitesProvider).getCurrentSite()!.isSilent()).toBe(false);
    });

    it('can choose what a teacher has added to a choice, and sees what they have chosen elsewhere', async () => {
        const name = 'Which beach shall we clean?';
        const { fixture, module } = await open(name);
        fixture.destroy();

        const settings = { options: ['South beach', 'The new island'] };
        tests.site.control.changeModule(module.id, { settings });
        const choiceid = Number(module.instance);
        const responses = [choiceid * 100 + 2];
        await tests.site.control.act('student', 'mod_choice_submit_choice_response', { choiceid, responses });
        await passHour();
        const { element } = await open(name);
        await vi.waitUntil(() => element.querySelector('label:has(:checked)')?.textContent.includes('The new island'));
    });

    it('finds the discussion in a forum of which its course has just told', async () => {
        const { fixture, module } = await open('A forum');
        await fixture.whenStable();
        fixture.destroy();

        const discussion = { forumid: Number(module.instance), subject: 'Found at low tide', message: 'An old ring.' };
        await tests.site.control.act('teacher', 'mod_forum_add_discussion', discussion);
        const { element } = await open('A forum');
        await vi.waitFor(() => expect(element.textContent).toContain('Found at low tide'));
    });

    it('sees the fields and the entries that a database has by now', async () => {
        const { control } = tests.site;
        control.emptyActivity('A database');
        const { element: before, fixture, module } = await open('A database');
        expect(before.textContent).toContain('There are no entries yet.');
        fixture.destroy();

        const settings = { fields: [{ type: 'text', name: 'Source' }], listtemplate: '<p>From [[Source]]</p>' };
        control.changeModule(module.id, { settings });
        await control.act('teacher', 'mod_data_add_entry', {
            databaseid: module.instance,
            groupid: 0,
            data: [{ fieldid: Number(module.instance) * 100 + 1, subfield: '', value: '"an old map"' }],
        });
        await passHour();
        const { element } = await open('A database');
        await vi.waitFor(() => expect(element.textContent).toContain('From an old map'));
    });
});
