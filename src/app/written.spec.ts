import { TestBed } from '@angular/core/testing';

import { AddonBlockTimelineModule } from '@addon/block/timeline/timeline.module';
import { AddonBlockTimelineProvider } from '@addon/block/timeline/providers/timeline';
import { AddonCourseCompletionModule } from '@addon/coursecompletion/coursecompletion.module';
import { AddonCourseCompletionProvider } from '@addon/coursecompletion/providers/coursecompletion';
import { AddonModChoiceModule } from '@addon/mod/choice/choice.module';
import { AddonModChoiceProvider } from '@addon/mod/choice/providers/choice';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreGradesModule } from '@core/grades/grades.module';
import { CoreGradesProvider } from '@core/grades/providers/grades';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';

describe('What somebody does in an activity', () => {
    const tests = useActivities(AddonModChoiceModule, AddonBlockTimelineModule, AddonCourseCompletionModule, CoreGradesModule);

    it('makes old what other screens show of the course, which is there without a network all the same', async () => {
        const { course, instance, name } = await tests.getModule('Which beach shall we clean?');
        const courseId = course!;
        const readers = {
            core_course_get_contents: () => TestBed.inject(CoreCourseProvider).getSections(courseId),
            core_completion_get_activities_completion_status: () =>
                TestBed.inject(CoreCourseProvider).getActivitiesCompletionStatus(courseId),
            core_completion_get_course_completion_status: () =>
                TestBed.inject(AddonCourseCompletionProvider).getCompletion(courseId),
            core_enrol_get_users_courses: () => TestBed.inject(CoreCoursesProvider).getUserCourses(),
            gradereport_overview_get_course_grades: () => TestBed.inject(CoreGradesProvider).getCoursesGrades(),
            core_calendar_get_action_events_by_timesort: () =>
                TestBed.inject(AddonBlockTimelineProvider).getActionEventsByTimesort(),
        };
        const read = async () => {
            tests.site.control.forgetRequests();
            await Promise.all(Object.values(readers).map((reader) => reader()));

            return tests.site.control.calls().toSorted();
        };
        await read();
        expect(await read()).toEqual([]);

        const choices = TestBed.inject(AddonModChoiceProvider);
        const [option] = (await choices.getOptions(instance!)) as { id: number }[];
        await choices.submitResponse(instance!, name, courseId, [option.id], tests.siteId);
        setOnline(false);
        await expect(read()).resolves.toEqual([]);
        setOnline(true);
        expect(await read()).toEqual(Object.keys(readers).toSorted());
    });
});
