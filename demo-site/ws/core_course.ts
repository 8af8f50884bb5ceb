/*
 * Serves what an app asks about courses: their contents, single activities, changes since a given
 * time, the catalogue with its categories, and the caller's own courses. Requests about one course
 * pass through openCourse before anything is read or written, while lists drop the courses that
 * the caller may not see. Catalogue answers are shaped by catalogueCourse and personal ones by
 * userCourse, which adds the person's view of the course. Viewing a course stamps the access time
 * in the enrolment, and the list of recent courses is built from that stamp.
 */
import { activityKinds } from '../activities.ts';
import type { Call } from '../call.ts';
import { catalogueCourse, userCourse } from '../courses.ts';
import { SiteError } from '../errors.ts';
import { plainText } from '../filters.ts';
import type { Outcome } from '../gradebook.ts';
import { bool, fn, int, list, oneOf, optional, record, text } from '../functions.ts';
import { parts } from '../parts.ts';
import { readOptions, sectionsOf } from '../sections.ts';
import { now, siteHomeId, type Category, type Course, type Module } from '../state.ts';
import { warn, type Warning } from '../warnings.ts';
import { competenciesOf } from './tool_lp/competencies.ts';

export const core_course_get_contents = fn(
    { courseid: int, options: optional(list(record({ name: text, value: text })), []) },
    (call, { courseid, options }) => sectionsOf(call, call.openCourse(courseid), readOptions(options)),
);

/** How an activity is graded. */
const gradingOf = ({ modname, settings: { grade, outcomes = [], rubric, scale } }: Module) => ({
    grade: grade ?? (modname === 'assign' ? 100 : undefined),
    gradepass: '0.00',
    gradecat: 1,
    advancedgrading: rubric ? [{ area: 'submissions', method: 'rubric' }] : [],
    outcomes: (outcomes as Outcome[]).map(({ id, name, scale: words }) => ({ id: String(id), name, scale: words.join(',') })),
    ...(Array.isArray(scale) ? { scale: scale.join(',') } : {}),
});

/**
 * Expects a module that the caller has already looked up through the call, as both users of this
 * function do, because it makes no access check of its own.
 */
function basicInfo(call: Call, module: Module): Record<string, unknown> {
    // The module number is the place of the kind in activityKinds, counted from 1, so reordering
    // that table changes the numbers that apps receive. The grading fields are added only for a
    // module with a grade setting or for an assignment, which has a default grade of 100.
    return {
        cm: {
            id: module.id,
            course: module.course,
            module: Object.keys(activityKinds).indexOf(module.modname) + 1,
            name: call.name(module.name),
            modname: module.modname,
            instance: module.instance,
            section: module.section.id,
            sectionnum: call.site.courses.get(module.course)!.sections.indexOf(module.section),
            groupmode: module.groupmode,
            groupingid: 0,
            completion: module.completion,
            idnumber: '',
            added: module.timemodified,
            score: 0,
            indent: module.indent,
            visible: module.visible ? 1 : 0,
            visibleoncoursepage: module.stealth ? 0 : 1,
            visibleold: 1,
            completiongradeitemnumber: null,
            completionview: 0,
            completionexpected: 0,
            showdescription: module.showIntro ? 1 : 0,
            availability: null,
            ...(module.settings['grade'] === undefined && module.modname !== 'assign' ? {} : gradingOf(module)),
        },
        warnings: [],
    };
}

export const core_course_get_course_module = fn({ cmid: int }, (call, { cmid }) => basicInfo(call, call.module(cmid)));

export const core_course_get_course_module_by_instance = fn({ module: text, instance: int }, (call, { module, instance }) =>
    basicInfo(call, call.instance(module, instance)),
);

/**
 * The course is opened first, so a refusal leaves no access time behind. A visitor without an
 * enrolment still gets status true, but nothing is stored, and the course does not turn up among
 * the recent ones.
 */
export const core_course_view_course = fn({ courseid: int, sectionnumber: optional(int, 0) }, (call, { courseid }) => {
    call.openCourse(courseid);
    const enrolment = call.site.enrolment(call.user.id, courseid);
    if (enrolment) {
        enrolment.lastaccess = now();
    }

    return { status: true, warnings: [] };
});

/**
 * Compares each module with the time at which the app last looked. A module without news is left
 * out of the instances, and one that cannot be checked gives a warning without stopping the
 * others.
 */
export const core_course_check_updates = fn(
    {
        courseid: int,
        tocheck: list(record({ contextlevel: oneOf('module'), id: int, since: int })),
        filter: optional(list(text), []),
    },
    (call, { courseid, tocheck, filter }) => {
        call.openCourse(courseid);
        const warnings: Warning[] = [];
        const instances = tocheck.flatMap(({ contextlevel, id, since }) => {
            const module = call.site.modules.get(id);
            // An unknown id gives undefined here, which never equals the course id, so canOpen is
            // asked only about a module that exists.
            if (module?.course !== courseid || !call.canOpen(module)) {
                warnings.push(warn('cmidnotincourse', 'This module does not belong to the course, or is hidden', 'module', id));
                return [];
            }
            // These names have no time of their own and take the module's modification time below.
            // Contents are reported only for kinds whose part provides them.
            const names = parts[`mod_${module.modname}`]?.contents ? ['configuration', 'contentfiles'] : ['configuration'];
            // News that concerns this user in particular. The item ids are narrowed to those
            // changed after since: items changed at 90 and 120 with a since of 100 leave just the
            // second. The itemids field is missing, not empty, when none remain.
            const own = call.site.updatesOf(call.user.id, id).map(([name, { time, items }]) => {
                const itemids = [...items].filter(([, changed]) => changed > since).map(([item]) => item);

                return { name, timeupdated: time, ...(itemids.length ? { itemids } : {}) };
            });
            // The comparison is strict, so a change at exactly the since time counts as known. An
            // empty filter lets every name through.
            const updates = [...names.map((name) => ({ name, timeupdated: module.timemodified })), ...own].filter(
                ({ name, timeupdated }) => timeupdated > since && (!filter.length || filter.includes(name)),
            );

            return updates.length ? [{ contextlevel, id, updates }] : [];
        });

        return { instances, warnings };
    },
);

/**
 * Covers the whole site, not just the caller's enrolments. Visibility is settled here, so the
 * functions that use this list need no check of their own.
 */
const catalogue = (call: Call): Course[] => [...call.site.courses.values()].filter((course) => call.canSee(course));

/**
 * Without ids the answer holds the caller's own courses. Each id goes through openCourse, so an
 * error for one course ends the whole request, unlike in the catalogue functions, which leave
 * courses out.
 */
export const core_course_get_courses = fn(
    { options: optional(record({ ids: optional(list(int)) }), { ids: undefined }) },
    (call, { options }) =>
        (options.ids ?? call.site.coursesOf(call.user.id).map((course) => course.id)).map((id) =>
            catalogueCourse(call, call.openCourse(id)),
        ),
);

export const core_course_get_courses_by_field = fn(
    { field: optional(text, ''), value: optional(text, '') },
    (call, { field, value }) => {
        // One test per field that may be asked for. The empty name is the default and matches all
        // courses. Values arrive as text, so the numeric fields convert them before comparing.
        const tests: Record<string, (course: Course) => boolean> = {
            '': () => true,
            id: (course) => course.id === Number(value),
            // A value of "3,5,8" becomes the numbers 3, 5 and 8, and a course matches when its id
            // is one of them.
            ids: (course) => value.split(',').map(Number).includes(course.id),
            shortname: (course) => course.shortname === value,
            category: (course) => course.category === Number(value),
            // No course matches by idnumber, but the entry must stay: without it the field would
            // be refused as invalid instead of giving an empty list.
            idnumber: () => false,
        };
        // Looks at the table's own keys only. A plain lookup would also find inherited names such
        // as "constructor" and use them as a test.
        if (!Object.hasOwn(tests, field)) {
            throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
                exception: 'invalid_parameter_exception',
            });
        }

        return {
            courses: catalogue(call)
                .filter(tests[field])
                .map((course) => catalogueCourse(call, course)),
            warnings: [],
        };
    },
);

export const core_course_search_courses = fn(
    {
        criterianame: oneOf('search', 'modulelist', 'blocklist', 'tagid'),
        criteriavalue: text,
        page: optional(int, 0),
        perpage: optional(int, 0),
        requiredcapabilities: optional(list(text), []),
        limittoenrolled: optional(bool, false),
    },
    (call, { criterianame, criteriavalue, page, perpage, limittoenrolled }) => {
        // Splitting on white space can leave empty strings at the ends, and the filter removes
        // them. A blank search has no words at all, and then every visible course but the site
        // home matches.
        const words = criteriavalue.toLowerCase().split(/\s+/).filter(Boolean);
        // All words must occur, in any order and also inside longer words, in the names or the
        // summary. Criteria other than "search" are accepted but find nothing.
        const found = catalogue(call).filter((course) => {
            const said = `${course.fullname} ${course.shortname} ${plainText(course.summary)}`.toLowerCase();

            return (
                criterianame === 'search' &&
                course.id !== siteHomeId &&
                words.every((word) => said.includes(word)) &&
                (!limittoenrolled || call.site.enrolment(call.user.id, course.id))
            );
        });
        // Pages count from 0: page 2 with 10 per page shows the entries 20 to 29. A perpage of 0
        // means no paging. The total below counts all the matches, not just this page.
        const shown = perpage ? found.slice(page * perpage, (page + 1) * perpage) : found;

        return { total: found.length, courses: shown.map((course) => catalogueCourse(call, course)), warnings: [] };
    },
);

export const core_course_get_categories = fn(
    { criteria: optional(list(record({ key: text, value: text })), []), addsubcategories: optional(bool, true) },
    (call, { criteria, addsubcategories }) => {
        const all = [...call.site.categories.values()];
        // Lists the ids from the top category down to this one, ending with its own. Category 5
        // under top category 2 gives [2, 5], hence depth 2 and path "/2/5". The recursion stops at
        // a parent that is not in the map, so parents must not form a circle.
        const path = (category: Category): number[] => {
            const parent = call.site.categories.get(category.parent);

            return [...(parent ? path(parent) : []), category.id];
        };
        // A criterion names a field of the category, and both sides are compared as text. All
        // criteria must hold, so an empty list selects every category.
        const asked = all.filter((category) =>
            criteria.every(({ key, value }) => String((category as unknown as Record<string, unknown>)[key]) === value),
        );
        // A subcategory belongs here when an asked category lies anywhere on its path, not just
        // directly above it. Filtering the full list again keeps the site's order and shows each
        // category once, even when it was asked for and also lies below another.
        const shown = all.filter(
            (category) =>
                asked.includes(category) || (addsubcategories && asked.some((entry) => path(category).includes(entry.id))),
        );

        return shown.map((category) => ({
            id: category.id,
            name: call.name(category.name),
            description: call.text(category.description),
            descriptionformat: 1,
            parent: category.parent,
            sortorder: category.id * 10_000,
            coursecount: catalogue(call).filter((course) => course.category === category.id).length,
            depth: path(category).length,
            path: `/${path(category).join('/')}`,
        }));
    },
);

/** Whether a course is past, under way or to come. */
function stage(course: Course): 'past' | 'inprogress' | 'future' {
    // An end date of 0 means that the course has no end, so it can never be past. The end is
    // tested before the start and wins if both would apply.
    if (course.enddate && course.enddate < now()) {
        return 'past';
    }

    return course.startdate > now() ? 'future' : 'inprogress';
}

export const core_course_get_enrolled_courses_by_timeline_classification = fn(
    {
        classification: oneOf('all', 'allincludinghidden', 'inprogress', 'future', 'past', 'favourites', 'hidden', 'customfield'),
        limit: optional(int, 0),
        offset: optional(int, 0),
        sort: optional(text),
        customfieldname: optional(text),
        customfieldvalue: optional(text),
    },
    (call, values) => {
        // The user's record is built before filtering, because the hidden and favourite flags are
        // read from it. It then goes into the answer as it is.
        const { site, user } = call;
        const mine = site
            .coursesOf(user.id)
            .filter((course) => call.canSee(course))
            .map((course) => ({ course, record: userCourse(call, course, user.id) }))
            .filter(({ course, record }) => {
                switch (values.classification) {
                    case 'allincludinghidden':
                        return true;
                    case 'hidden':
                        return record['hidden'];
                    // Favourites are shown even when they are hidden, whereas "all" and the three
                    // stages leave hidden courses out.
                    case 'favourites':
                        return record['isfavourite'];
                    case 'customfield':
                        return course.customFields.some(
                            (field) => field.shortname === values.customfieldname && field.value === values.customfieldvalue,
                        );
                    case 'all':
                        return !record['hidden'];
                    default:
                        // What remains is inprogress, future or past, the very words that stage
                        // returns, so the names in both places must stay the same.
                        return !record['hidden'] && stage(course) === values.classification;
                }
            });
        // Without a limit there is no end, and nextoffset becomes the number of matches. With
        // offset 10 and limit 5 the answer holds the entries 10 to 14, and nextoffset is 15.
        const end = values.limit ? values.offset + values.limit : undefined;

        return { courses: mine.slice(values.offset, end).map(({ record }) => record), nextoffset: end ?? mine.length };
    },
);

export const core_course_get_recent_courses = fn(
    { userid: optional(int, 0), limit: optional(int, 0), offset: optional(int, 0), sort: optional(text) },
    (call, { limit, offset }) => {
        const { site, user } = call;
        // The assertion holds only for courses in which the user is enrolled, so this must be
        // asked only about those from coursesOf.
        const lastAccess = (course: Course) => site.enrolment(user.id, course.id)!.lastaccess;
        // Courses that were never opened have no access time and drop out. The newest access comes
        // first, and since filter makes a new array, the sort does not disturb the list it came
        // from.
        const seen = site
            .coursesOf(user.id)
            .filter((course) => lastAccess(course) && call.canSee(course))
            .sort((one, other) => lastAccess(other) - lastAccess(one));

        return seen
            .slice(offset, limit ? offset + limit : undefined)
            .map((course) => ({ ...userCourse(call, course, user.id), timeaccess: lastAccess(course) }));
    },
);

export const core_course_set_favourite_courses = fn(
    { courses: list(record({ id: int, favourite: bool })) },
    ({ site, user }, { courses }) => {
        // Each course is handled by itself: one without an enrolment adds a warning, and the
        // others are still changed.
        const warnings = courses.flatMap(({ id, favourite }) => {
            if (!site.enrolment(user.id, id)) {
                return [
                    warn('coursedoesntexistornotenroled', 'Course does not exist, or you are not enrolled in it', 'course', id),
                ];
            }
            // The key joins user and course, so people's favourites do not mix in the one shared
            // collection.
            site.favourites[favourite ? 'add' : 'delete'](`${user.id}:${id}`);

            return [];
        });

        return { warnings };
    },
);

/**
 * Takes the option names and the rule first and returns the handler, so both functions below
 * answer in the same shape. Courses that are unknown or not visible are left out without a
 * warning.
 */
const optionsFor =
    (names: string[], available: (call: Call, course: Course, name: string) => boolean) =>
    (call: Call, { courseids }: { courseids: number[] }): unknown => ({
        courses: courseids.flatMap((id) => {
            const course = call.site.courses.get(id);

            return course && call.canSee(course)
                ? [{ id, options: names.map((name) => ({ name, available: available(call, course, name) })) }]
                : [];
        }),
        warnings: [],
    });

export const core_course_get_user_navigation_options = fn(
    { courseids: list(int) },
    optionsFor(
        ['blogs', 'notes', 'participants', 'badges', 'tags', 'search', 'competencies', 'grades', 'calendar'],
        (call, course, name) => {
            // Everyone counts as a member of the site home, enrolled or not. Elsewhere a person
            // without an enrolment gets every option as unavailable.
            const member = course.id === siteHomeId || !!call.site.enrolment(call.user.id, course.id);
            const forTeachers = name === 'notes' && !call.site.teaches(call.user, course.id);

            const isEmpty = name === 'competencies' && !competenciesOf(call.site, course).length;

            return member && !forTeachers && !isEmpty;
        },
    ),
);

/**
 * The rule ignores the option's name: a teacher of the course gets all of these, and anyone else
 * none.
 */
export const core_course_get_user_administration_options = fn(
    { courseids: list(int) },
    optionsFor(
        ['update', 'filters', 'reports', 'backup', 'restore', 'files', 'tags', 'import', 'reset', 'roles'],
        (call, course) => call.site.teaches(call.user, course.id),
    ),
);
