/*
 * Answers which groups an activity or a course has for a person. Each function picks groups from
 * the course's own list and gives them the same shape, together with the course they came from.
 */
import { GroupMode } from '../../src/core/course/providers/groups-constants.ts';
import { fn, int, optional } from '../functions.ts';
import type { Group } from '../state.ts';

const record = (group: Group, courseid: number) => ({
    id: group.id,
    name: group.name,
    description: group.description,
    descriptionformat: 1,
    idnumber: '',
    courseid,
});

export const core_group_get_activity_groupmode = fn({ cmid: int }, (call, { cmid }) => ({
    groupmode: call.module(cmid).groupmode,
    warnings: [],
}));

/**
 * A userid of 0 means the caller. Access to the module is settled for the caller, while the groups
 * are chosen for the person asked about.
 */
export const core_group_get_activity_allowed_groups = fn({ cmid: int, userid: optional(int, 0) }, (call, { cmid, userid }) => {
    const module = call.module(cmid);
    const course = call.site.courses.get(module.course)!;
    const user = call.site.users.get(userid || call.user.id)!;
    // Teachers see all groups unless they are set to see just their own, in which case they are
    // treated like learners.
    const all = call.site.teaches(user, course.id) && !user.seesOwnGroups;
    // In visible mode everybody gets the full list. Otherwise a learner gets only the groups they
    // belong to, possibly none.
    const groups = course.groups.filter((group) => all || module.groupmode === GroupMode.visible || group.members.has(user.id));

    return { groups: groups.map((group) => record(group, course.id)), canaccessallgroups: all, warnings: [] };
});

export const core_group_get_course_user_groups = fn(
    { courseid: optional(int, 0), userid: optional(int, 0), groupingid: optional(int, 0) },
    (call, { courseid, userid }) => {
        const user = userid || call.user.id;
        // Without a course, all the courses of that person are searched, and the list joins their
        // groups in course order.
        const courses = courseid ? [call.openCourse(courseid)] : call.site.coursesOf(user);

        return {
            groups: courses.flatMap((course) =>
                course.groups.filter((group) => group.members.has(user)).map((group) => record(group, course.id)),
            ),
            warnings: [],
        };
    },
);
