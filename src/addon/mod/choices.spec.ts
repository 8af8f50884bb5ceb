import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreChoices } from '@components/choices/choices';
import type { CoreCourseModuleScreen } from '@core/activity/classes/module-screen';
import { GroupMode } from '@core/course/providers/groups-constants';
import { CoreSite } from '@providers/site';
import { CoreSiteReader } from '@providers/site/reader';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { TestStackModule } from '@testing/stack';

import { AddonModAssignModule } from './assign/assign.module';
import { AddonModDataModule } from './data/data.module';
import { AddonModFeedbackModule } from './feedback/feedback.module';
import { AddonModFeedbackNonRespondentsPage } from './feedback/pages/non-respondents/non-respondents';
import type { AddonModGlossaryIndexComponent } from './glossary/components/index/index';
import { AddonModGlossaryModule } from './glossary/glossary.module';
import { AddonModLessonModule } from './lesson/lesson.module';
import { AddonModLessonUserRetakePage } from './lesson/pages/user-retake/user-retake';
import { AddonModWorkshopModule } from './workshop/workshop.module';

const LESSON = 'Completing the square, step by step';
const COURSE = 'How is this course for you?';

describe('What people choose in an activity', () => {
    const tests = useActivities(
        AddonModAssignModule,
        AddonModDataModule,
        AddonModFeedbackModule,
        AddonModGlossaryModule,
        AddonModLessonModule,
        AddonModWorkshopModule,
        TestStackModule,
    );

    /** Gives what chooses the last one of a screen's groups, or of whatever it offers. */
    const findChoice = async (element: HTMLElement) => {
        const select = await vi.waitUntil(() => element.querySelector('select')!);

        return () => {
            select.selectedIndex = select.options.length - 1;
            select.dispatchEvent(new Event('change'));
        };
    };

    const haveGroups = (name: string) =>
        tests.site.control.changeModule(tests.site.control.findModule(name), { groupmode: GroupMode.visible });

    const chooseOnMain = async (name: string) => {
        haveGroups(name);
        const { element } = await tests.open<CoreCourseModuleScreen>(name);
        [...element.querySelectorAll<HTMLElement>('[role=tab]')].at(-1)?.click();

        return findChoice(element);
    };

    const chooseOnPage = async (page: Type<{ ngOnInit(): unknown }>, inputs: object) => {
        const fixture = TestBed.createComponent(page);
        Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
        fixture.autoDetectChanges();

        return findChoice(fixture.nativeElement as HTMLElement);
    };

    it.each<[string, string, () => Promise<() => unknown>]>([
        ['an assignment', 'mod_assign_get_submission_status', () => chooseOnMain('A bridge, built together')],
        ['a database', 'mod_data_get_entries', () => chooseOnMain('A database')],
        ['a questionnaire', 'mod_feedback_get_analysis', () => chooseOnMain(COURSE)],
        ['a lesson', 'mod_lesson_get_attempts_overview', () => chooseOnMain(LESSON)],
        ['a workshop', 'mod_workshop_get_grades_report', () => chooseOnMain('Numbers in nature')],
        [
            'a glossary',
            'mod_glossary_get_entries_by_',
            async () => {
                const { screen } = await tests.open<AddonModGlossaryIndexComponent>('A glossary');
                vi.spyOn(TestBed.inject(CoreChoices), 'choose').mockImplementation(
                    async (_event, choices) => choices.find(({ isCurrent }) => !isCurrent)!.value,
                );

                return () => screen['chooseMode'](new Event('click'));
            },
        ],
        [
            'who has not answered',
            'mod_feedback_get_non_respondents',
            async () => {
                haveGroups('A feedback form');
                const module = await tests.getModule('A feedback form');

                return chooseOnPage(AddonModFeedbackNonRespondentsPage, { module, courseId: module.course });
            },
        ],
        [
            'an attempt',
            'mod_lesson_get_user_attempt',
            async () => {
                const { course: courseId, instance: lessonId } = await tests.getModule(LESSON);
                await tests.site.control.act('student', 'mod_lesson_launch_attempt', { lessonid: Number(lessonId) });

                return chooseOnPage(AddonModLessonUserRetakePage, { lessonId, courseId, userId: 2 });
            },
        ],
    ])('is read by their screen, which so hears of an answer that comes late: %s', async (_name, call, open) => {
        await logIn(tests.site.url, 'teacher');
        const choose = await open();
        const readers: unknown[] = [];
        const { read } = CoreSite.prototype;
        vi.spyOn(CoreSite.prototype, 'read').mockImplementation(function (this: CoreSite, ...args) {
            if (args[0].startsWith(call)) {
                readers.push(CoreSiteReader.getReading()?.reader);
            }

            return read.apply(this, args);
        });
        await choose();
        await vi.waitUntil(() => readers.length);
        expect(readers[0]).toBeInstanceOf(CoreSiteReader);
    });
});
