/*
 * Lists the caller's courses with a total grade for each, and sets the address of the grades page
 * when the school is built.
 */
import { fn, int, optional } from '../functions.ts';
import { categoriesOf, totalOf } from '../gradebook.ts';
import type { Part } from '../parts.ts';

export const part: Part = {
    school({ site }) {
        site.config.set('mygradesurl', '@@SITE@@/grade/report/overview/index.php');
    },
};

export const gradereport_overview_get_course_grades = fn({ userid: optional(int, 0) }, (call) => ({
    grades: call.site.coursesOf(call.user.id).map((course) => {
        const items = categoriesOf(call, course).flatMap((category) => category.items);
        // Teachers get no total of their own in a course they teach, which shows as a dash and a
        // null raw grade. Otherwise 85 becomes 85.00 and 85.00000.
        const total = call.site.teaches(call.user, course.id) ? undefined : totalOf(call, course, call.user.id, items);

        return {
            courseid: course.id,
            grade: total === undefined ? '-' : total.toFixed(2),
            rawgrade: total === undefined ? null : total.toFixed(5),
        };
    }),
    warnings: [],
}));

export const gradereport_overview_view_grade_report = fn({ courseid: int, userid: optional(int, 0) }, () => ({
    status: true,
    warnings: [],
}));
