import { canSee, userCourse } from '../courses.ts';
import { notFound } from '../errors.ts';
import { bool, fn, int, optional } from '../functions.ts';

export const core_enrol_get_users_courses = fn({ userid: int, returnusercount: optional(bool, true) }, (call, values) => {
    const { site } = call;
    if (!site.users.has(values.userid)) {
        throw notFound('user');
    }
    const counts = new Map<number, number>();
    if (values.returnusercount) {
        site.enrolments.forEach((entry) => counts.set(entry.course, (counts.get(entry.course) ?? 0) + 1));
    }

    return site
        .coursesOf(values.userid)
        .filter((course) => canSee(call, course))
        .map((course) => ({
            ...userCourse(call, course, values.userid),
            ...(values.returnusercount ? { enrolledusercount: counts.get(course.id) ?? 0 } : {}),
        }));
});
