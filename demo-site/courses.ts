/*
 * Turns a course of the site's state into the records that callers receive: one for a user's own
 * list and one for the catalogue. Both start from the same shared fields and spread them first, so
 * a key repeated further down would win. What depends on the person, such as progress, favourite
 * and last access, is looked up by user id while the record is built, and nothing here changes the
 * state.
 */
import { CompletionState, CompletionTracking } from '../src/core/course/constants.ts';
import type { Call, ExternalFile } from './call.ts';
import { context, type Course, type Module } from './state.ts';

/** The records in which courses are listed. */

const hiddenPreference = (course: Course): string => `block_myoverview_hidden_course_${course.id}`;

/**
 * Keeps the order of the sections, and of the activities within them. Hidden activities are
 * included, so callers filter for themselves.
 */
export const modulesOf = (course: Course): Module[] => course.sections.flatMap((section) => section.modules);

const pictures = (call: Call, course: Course): ExternalFile[] =>
    call.site.filesIn(`${context.course(course.id)}/course/overviewfiles`).map((file) => call.file(file));

/** Teachers have nothing to complete. */
export const isTracked = ({ site }: Call, { id, enableCompletion }: Course, userId: number): boolean =>
    enableCompletion && site.enrolment(userId, id)?.role === 'student';

/** How much of the course a user has done, in per cent; nothing for a course that does not track it. */
export function progressOf(call: Call, course: Course, userId: number): number | null {
    // Null means "not tracked" and differs from 0, which is a tracked course with nothing done
    // yet.
    if (!isTracked(call, course, userId)) {
        return null;
    }
    // Hidden activities are left out so that they cannot keep a learner below 100. Restricted ones
    // still count, as `restriction` is not looked at.
    const tracked = modulesOf(course).filter((module) => module.completion !== CompletionTracking.none && module.visible);
    // Without tracked activities the division below would be 0 / 0 and give NaN.
    if (!course.enableCompletion || !tracked.length) {
        return null;
    }
    // States other than these two leave an activity undone, even if the learner has worked on it.
    const done = tracked.filter((module) => {
        const { state } = call.site.completionOf(userId, module.id);

        return state === CompletionState.complete || state === CompletionState.completePass;
    });

    // Not rounded: 1 of 3 gives 33.33…, 3 of 4 gives 75. With everything done the quotient is
    // exactly 1, so `userCourse` can compare with 100.
    return (done.length / tracked.length) * 100;
}

const common = (call: Call, course: Course) => ({
    id: course.id,
    shortname: call.name(course.shortname),
    fullname: call.name(course.fullname),
    displayname: call.name(course.fullname),
    idnumber: '',
    summary: call.text(course.summary, `${context.course(course.id)}/course/summary`),
    summaryformat: 1,
    format: course.format,
    showgrades: true,
    lang: '',
    startdate: course.startdate,
    enddate: course.enddate,
    marker: course.marker,
    visible: course.visible ? 1 : 0,
    overviewfiles: pictures(call, course),
});

/** A course as its members' own lists show it. */
export function userCourse(call: Call, course: Course, userId: number): Record<string, unknown> {
    const { site } = call;
    // The user must exist, as the preferences are read below without a check.
    const user = site.users.get(userId)!;
    const progress = progressOf(call, course, userId);

    // Null progress gives `completed: false`. Favourites are kept under user and course together,
    // such as `2:7` for user 2 and course 7. A course is hidden only if the stored preference is
    // the text `1`.
    return {
        ...common(call, course),
        enablecompletion: course.enableCompletion,
        completionhascriteria: course.enableCompletion,
        completionusertracked: isTracked(call, course, userId),
        category: course.category,
        progress,
        completed: progress === 100,
        lastaccess: site.enrolment(userId, course.id)?.lastaccess ?? 0,
        isfavourite: site.favourites.has(`${userId}:${course.id}`),
        hidden: user.preferences.get(hiddenPreference(course)) === '1',
        timemodified: course.timemodified,
    };
}

/** A course as the catalogue shows it. */
export function catalogueCourse(call: Call, course: Course): Record<string, unknown> {
    const { site } = call;
    const teachers = site
        .membersOf(course.id)
        .filter((entry) => entry.role === 'teacher')
        .map((entry) => site.users.get(entry.user)!)
        .map((user) => ({ id: user.id, fullname: `${user.firstname} ${user.lastname}` }));

    // Flags such as `enablecompletion` are numbers here but booleans in `userCourse`. `sortorder`
    // follows the id: course 7 gets 10007.
    return {
        ...common(call, course),
        categoryid: course.category,
        categoryname: call.name(site.categories.get(course.category)?.name ?? ''),
        sortorder: 10_000 + course.id,
        summaryfiles: [],
        contacts: teachers,
        enrollmentmethods: course.enrolment.filter((method) => method.enabled).map((method) => method.type),
        customfields: course.customFields.map((field) => ({ ...field, valueraw: field.value })),
        newsitems: 5,
        groupmode: 0,
        groupmodeforce: 0,
        defaultgroupingid: 0,
        enablecompletion: course.enableCompletion ? 1 : 0,
        completionnotify: 0,
        theme: '',
        maxbytes: 0,
        showreports: 0,
        timecreated: course.startdate,
        timemodified: course.timemodified,
        requested: 0,
        cacherev: course.timemodified,
        filters: [],
        courseformatoptions: Object.entries(course.formatOptions).map(([name, value]) => ({ name, value })),
    };
}
