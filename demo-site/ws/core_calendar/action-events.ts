/*
 * Works out which activities a user still has to do and hands them out as calendar events, by
 * time, for one course or for several. Nothing is stored: `actionEvents` walks the modules of the
 * given courses anew on each call, so an activity drops out as soon as it is done. `page` then
 * cuts the sorted list. The id of an event is that of its module, and clients send it back to ask
 * for what follows.
 */
import type { Call } from '../../call.ts';
import { catalogueCourse } from '../../courses.ts';
import { fn, int, list, optional } from '../../functions.ts';
import type { Course, Module } from '../../state.ts';
import { isHandedIn } from '../mod_assign/work.ts';

/** What a user has to do until when: the due dates of activities that are not done yet. */
function actionEvents(call: Call, courses: Course[], from: number, to: number | undefined): Record<string, unknown>[] {
    // Labels for the button of an event; activities of other kinds fall back to "View".
    const verbs: Record<string, string> = { assign: 'Add submission', quiz: 'Attempt quiz now' };
    // A module without a due date counts as 0, which the first filter below takes for "none".
    const due = (module: Module) => Number(module.settings['duedate'] ?? 0);

    // Both ends of the time range are included, and a missing or zero `to` leaves it open: from
    // 100 to 200 keeps what is due at 100 and at 200. Any completion state other than zero counts
    // as done. An assignment also drops out once it is handed in, even if it is not marked
    // complete.
    return courses
        .flatMap((course) => course.sections.flatMap((section) => section.modules).map((module) => ({ course, module })))
        .filter(({ module }) => due(module) && due(module) >= from && (!to || due(module) <= to))
        .filter(({ module }) => call.canOpen(module) && !call.site.completionOf(call.user.id, module.id).state)
        .filter(({ module }) => module.modname !== 'assign' || !isHandedIn(call.site, module, call.user.id))
        .sort((one, other) => due(one.module) - due(other.module))
        .map(({ course, module }) => {
            const url = `${call.url}/mod/${module.modname}/view.php?id=${module.id}`;
            const name = call.name(module.name);

            return {
                id: module.id,
                name: `${name} is due`,
                activityname: name,
                description: call.text(module.intro, call.introArea(module)),
                descriptionformat: 1,
                location: '',
                component: `mod_${module.modname}`,
                modulename: module.modname,
                instance: module.id,
                eventtype: 'due',
                timestart: due(module),
                timeduration: 0,
                timesort: due(module),
                visible: 1,
                timemodified: module.timemodified,
                icon: { key: 'icon', component: module.modname, alttext: name },
                course: catalogueCourse(call, course),
                canedit: false,
                candelete: false,
                url,
                action: { name: verbs[module.modname] ?? 'View', url, itemcount: 1, actionable: true, showitemcount: false },
            };
        });
}

function page(events: Record<string, unknown>[], after: number, limit: number): Record<string, unknown> {
    // Starts behind the event with the id `after`: for ids 5, 8, 9 and `after` 8 the index is 1,
    // so the start is 2 and only 9 is left. An id that is not in the list gives -1 + 1 = 0, the
    // beginning.
    const start = after ? events.findIndex((event) => event['id'] === after) + 1 : 0;
    const shown = events.slice(start, start + limit);

    // An empty page reports 0 for both ids, and 0 sent back as `aftereventid` means the beginning.
    return { events: shown, firstid: shown[0]?.['id'] ?? 0, lastid: shown.at(-1)?.['id'] ?? 0 };
}

/**
 * `timesortto` has no default on purpose of the range check: left undefined, it means no upper
 * end.
 */
const span = { timesortfrom: optional(int, 0), timesortto: optional(int) };

export const core_calendar_get_action_events_by_timesort = fn(
    { ...span, aftereventid: optional(int, 0), limitnum: optional(int, 20), userid: optional(int) },
    (call, { timesortfrom, timesortto, aftereventid, limitnum }) =>
        page(actionEvents(call, call.site.coursesOf(call.user.id), timesortfrom, timesortto), aftereventid, limitnum),
);

export const core_calendar_get_action_events_by_course = fn(
    { courseid: int, ...span, aftereventid: optional(int, 0), limitnum: optional(int, 20) },
    (call, { courseid, timesortfrom, timesortto, aftereventid, limitnum }) =>
        page(actionEvents(call, [call.openCourse(courseid)], timesortfrom, timesortto), aftereventid, limitnum),
);

/**
 * The limit holds for each course by itself, so three courses with a limit of 10 can bring 30
 * events. Each id asked for gets its group, in the order asked, even if that group is empty.
 */
export const core_calendar_get_action_events_by_courses = fn(
    { courseids: list(int), ...span, limitnum: optional(int, 10) },
    (call, { courseids, timesortfrom, timesortto, limitnum }) => ({
        groupedbycourse: courseids.map((courseid) => ({
            courseid,
            ...page(actionEvents(call, [call.openCourse(courseid)], timesortfrom, timesortto), 0, limitnum),
        })),
    }),
);
