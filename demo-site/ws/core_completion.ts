/*
 * Reports and changes how far a person has come, per activity and for a whole course. Activity
 * states live in the site's own completion records, while the mark on a whole course lives in a
 * separate map that one function here writes and another reads. The reports on a person open the
 * course first and then check the reader, because the check needs the course to know who teaches
 * it. The functions that change something act on the caller alone.
 */
import { CompletionState, CompletionTracking } from '../../src/core/course/constants.ts';
import type { Call } from '../call.ts';
import { isTracked, modulesOf, progressOf } from '../courses.ts';
import { notAllowed, SiteError } from '../errors.ts';
import { bool, fn, int } from '../functions.ts';
import { type Course, now } from '../state.ts';

/**
 * People may read their own progress, and a teacher of this very course may read that of others.
 * Teaching some other course does not help.
 */
function checkReader(call: Call, userId: number, course: Course): void {
    if (userId !== call.user.id && !call.site.teaches(call.user, course.id)) {
        throw notAllowed('View the progress of others');
    }
}

export const core_completion_get_activities_completion_status = fn(
    { courseid: int, userid: int },
    (call, { courseid, userid }) => {
        const course = call.openCourse(courseid);
        checkReader(call, userid, course);

        // The second filter ignores the module and asks about the person in the course, so its
        // answer is the same for the whole list: a person who is not tracked gets an empty list,
        // not an error.
        return {
            statuses: modulesOf(course)
                .filter((module) => module.completion !== CompletionTracking.none && call.canOpen(module))
                .filter(() => isTracked(call, course, userid))
                .map((module) => {
                    const { state, time, overrideby } = call.site.completionOf(userid, module.id);

                    return {
                        cmid: module.id,
                        modname: module.modname,
                        instance: module.instance,
                        state,
                        timecompleted: time,
                        tracking: module.completion,
                        overrideby: overrideby || null,
                        valueused: call.opensOthers(module.id),
                    };
                }),
            warnings: [],
        };
    },
);

export const core_completion_update_activity_completion_status_manually = fn(
    { cmid: int, completed: bool },
    (call, { cmid, completed }) => {
        const module = call.module(cmid);
        // Without this test a person could overwrite a state that the activity's own rules are
        // meant to set.
        if (module.completion !== CompletionTracking.manual) {
            throw new SiteError('cannotmanualctrack', 'The activity cannot be marked by hand');
        }
        call.site.setCompletion(call.user.id, cmid, completed ? CompletionState.complete : CompletionState.incomplete);

        return { status: true, warnings: [] };
    },
);

const selfCompletion = 1;
const activityCompletion = 4;

/** Courses that somebody called complete: `user:course`, with the time. */
const selfCompleted = (call: Call) => call.site.store('core_completion', () => new Map<string, number>());

export const core_completion_get_course_completion_status = fn({ courseid: int, userid: int }, (call, { courseid, userid }) => {
    const course = call.openCourse(courseid);
    checkReader(call, userid, course);
    // The role tested is that of the person asked about, not of the reader. A teacher can
    // therefore ask about a student, but gets this error when asking about a teacher.
    if (call.site.enrolment(userid, courseid)?.role !== 'student') {
        throw new SiteError('notenroled', 'You are not enrolled as a student in this course');
    }
    // A time of 0 stands for "not marked", and the code below relies on that for its flags and
    // texts.
    const marked = selfCompleted(call).get(`${userid}:${courseid}`) ?? 0;
    // Both kinds of entry share this shape. The time decides the rest: 0 gives complete false and
    // timecompleted null, and a positive time gives true and the time itself.
    const criterion = (type: number, title: string, timecompleted: number, status: string, what: string, required: string) => ({
        type,
        title,
        status,
        complete: timecompleted > 0,
        timecompleted: timecompleted || null,
        details: { type: title, criteria: what, requirement: required, status },
    });
    const activities = modulesOf(course)
        .filter((module) => module.completion !== CompletionTracking.none && call.canOpen(module))
        .map((module) => {
            const { state, time } = call.site.completionOf(userid, module.id);
            // A pass counts as done too. In any other state the stored time is replaced by 0,
            // since criterion would take a positive time as a sign of completion.
            const done = state === CompletionState.complete || state === CompletionState.completePass;

            return criterion(
                activityCompletion,
                'Activity completion',
                done ? time : 0,
                done ? 'Yes' : 'No',
                `<a href="${call.url}/mod/${module.modname}/view.php?id=${module.id}">${call.name(module.name)}</a>`,
                'Marking yourself complete',
            );
        });

    // The course is complete only with both the person's mark and full progress. Someone who
    // marked it at 80 percent gets completed false, although the self completion entry already
    // says Yes.
    return {
        completionstatus: {
            completed: marked > 0 && progressOf(call, course, userid) === 100,
            aggregation: 1,
            completions: [
                criterion(
                    selfCompletion,
                    'Self completion',
                    marked,
                    marked ? 'Yes' : 'No',
                    'Self completion',
                    'Marking yourself complete',
                ),
                ...activities,
            ],
        },
        warnings: [],
    };
});

/**
 * Marking the course again replaces the earlier time. The mark alone does not finish the course:
 * the status function also asks for a progress of 100.
 */
export const core_completion_mark_course_self_completed = fn({ courseid: int }, (call, { courseid }) => {
    call.openCourse(courseid);
    selfCompleted(call).set(`${call.user.id}:${courseid}`, now());

    return { status: true, warnings: [] };
});
