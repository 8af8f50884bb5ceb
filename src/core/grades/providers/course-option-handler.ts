import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOptionsHandler, CoreCourseOptionsHandlerData } from '@core/course/providers/options-delegate';
import { CoreCourseAccess } from '@core/course/providers/records';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesAnyCourse, CoreCoursesOptions } from '@core/courses/providers/records';

import { CoreGradesProvider } from './grades';

/** The tab of a course that shows the user's grades in it. */
@Service()
export class CoreGradesCourseOptionHandler implements CoreCourseOptionsHandler {
    readonly name = 'CoreGrades';
    readonly priority = 400;

    private readonly courses = inject(CoreCoursesProvider);
    private readonly grades = inject(CoreGradesProvider);

    isEnabled(): boolean {
        return true;
    }

    isEnabledForCourse(
        courseId: number,
        accessData: CoreCourseAccess,
        navOptions?: CoreCoursesOptions,
    ): boolean | Promise<boolean> {
        if (accessData?.type === CoreCourseProvider.ACCESS_GUEST) {
            return false;
        }

        return navOptions?.grades ?? this.grades.isPluginEnabledForCourse(courseId);
    }

    async invalidateEnabledForCourse(_courseId: number, navOptions?: CoreCoursesOptions): Promise<void> {
        if (navOptions?.grades === undefined) {
            await this.courses.invalidateUserCourses();
        }
    }

    async getDisplayData(): Promise<CoreCourseOptionsHandlerData> {
        const { CoreGradesCourseComponent } = await import('../components/course/course');

        return { title: 'core.grades.grades', class: 'core-grades-course-handler', component: CoreGradesCourseComponent };
    }

    async prefetch({ id }: CoreCoursesAnyCourse, siteId?: string): Promise<void> {
        await this.grades.getCourseGradesTable(id, undefined, siteId, true);
    }
}
