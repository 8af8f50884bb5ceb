/*
 * Answers the web service calls about learning plans and competencies. Each call first settles
 * access, through checkReader, readPlan or openCourse, then looks up its entries with find and
 * puts the answer together from small record builders. Ratings are worked out from the evidence
 * each time and not stored, so ratingRecord is the one place that decides what somebody has
 * reached, and countRecord only counts its results. Nothing here changes the data that learning
 * returns.
 */
import type { Call } from '../../call.ts';
import { notFound } from '../../errors.ts';
import { fn, int } from '../../functions.ts';
import { userRecord } from '../../people.ts';
import type { Course, User } from '../../state.ts';
import {
    checkReader,
    type Competency,
    competenciesOf,
    type Evidence,
    framework,
    learning,
    type Plan,
    PlanStatus,
    scale,
} from './competencies.ts';

/**
 * Throws instead of returning undefined, so callers can use the result at once. Passing a narrowed
 * list makes entries outside it count as not found.
 */
function find<T extends { id: number }>(entries: T[], id: number, what: string): T {
    const entry = entries.find((candidate) => candidate.id === id);
    if (!entry) {
        throw notFound(what);
    }

    return entry;
}

const competencyRecord = (call: Call, { id, parent, shortname, idnumber, description }: Competency) => ({
    id,
    shortname: call.name(shortname),
    idnumber,
    description: call.text(description),
    descriptionformat: 1,
    parentid: parent,
    competencyframeworkid: framework.id,
});

/**
 * The due date needs no conversion here, as learning has already made it a point in time.
 */
const planRecord = (call: Call, { id, user, name, description, status, duedate }: Plan) => ({
    id,
    name: call.name(name),
    description: call.text(description),
    descriptionformat: 1,
    userid: user,
    status,
    duedate,
});

/** The last rating, which a person has in general, or in one course. */
function ratingRecord(call: Call, user: User, competency: Competency, course?: Course) {
    // evidenceOf puts the latest first, so the first entry with a grade is the current rating;
    // entries without one are passed over. With a course, only evidence noted there counts. Person
    // 2 has a 3 for competency 5 from a plan, with no course: that gives 3 in general, but no
    // rating within SHORE.
    const { grade = 0 } =
        evidenceOf(call, user, competency).find((entry) => entry.grade && (!course || entry.course === course.shortname)) ?? {};

    // Grades count from 1 and the scale from 0. Grade 3 becomes 'Can do it' and proficient, grade
    // 2 'On the way' and not proficient. Without a rating, scale[-1] is undefined and gives '-',
    // while grade and proficiency become null, which is different from a "No".
    return {
        userid: user.id,
        competencyid: competency.id,
        grade: grade || null,
        gradename: scale[grade - 1] ?? '-',
        proficiency: grade ? grade === scale.length : null,
        proficiencyname: grade ? (grade === scale.length ? 'Yes' : 'No') : '-',
        status: 0,
        statusname: 'Idle',
        ...(course ? { courseid: course.id } : {}),
    };
}

/** A plan that is completed keeps the ratings of then, in a field of their own. */
const ratingInPlan = (call: Call, user: User, competency: Competency, { status }: Plan) => ({
    [status === PlanStatus.complete ? 'usercompetencyplan' : 'usercompetency']: ratingRecord(call, user, competency),
});

/** What speaks for a person, the latest first. */
const evidenceOf = (call: Call, user: User, competency: Competency): Evidence[] =>
    learning(call.site)
        .evidence.filter((entry) => entry.user === user.id && entry.competency === competency.id)
        .sort((one, other) => other.time - one.time);

/**
 * Where by is 0, the site itself noted the entry: actionuserid is then null and actionuser is left
 * out altogether. Any other value has to be the id of an existing user, because the lookup is not
 * checked.
 */
const evidenceRecord = (call: Call, entry: Evidence) => ({
    id: entry.id,
    userid: entry.user,
    descidentifier: entry.what,
    desccomponent: 'core_competency',
    desca: call.name(entry.about),
    description: '',
    grade: entry.grade ?? null,
    gradename: entry.grade ? scale[entry.grade - 1] : '-',
    note: entry.note ?? null,
    timecreated: entry.time,
    actionuserid: entry.by || null,
    ...(entry.by ? { actionuser: userRecord(call, call.site.users.get(entry.by)!) } : {}),
});

/**
 * Climbs from the parent to the top and puts each find in front, so the topmost comes first and
 * ancestors[0] is the one whose parent is next. The competency itself is not in the list. For
 * competency 2 it holds just 1, which is both first and last; for a competency at the top it is
 * empty.
 */
function pathOf(call: Call, competency: Competency) {
    const ancestors: Competency[] = [];
    for (let parent = competency.parent; parent; parent = ancestors[0].parent) {
        ancestors.unshift(find(learning(call.site).competencies, parent, 'competency'));
    }

    return {
        framework,
        pluginbaseurl: `${call.url}/admin/tool/lp`,
        ancestors: ancestors.map(({ id, shortname }, index) => ({
            id,
            name: call.name(shortname),
            first: !index,
            last: index === ancestors.length - 1,
        })),
    };
}

/**
 * Lists only linked courses that the caller can see, so two people may get different lists for the
 * same competency.
 */
const summaryRecord = (call: Call, competency: Competency) => ({
    competency: competencyRecord(call, competency),
    framework,
    comppath: pathOf(call, competency),
    linkedcourses: [...call.site.courses.values()]
        .filter((course) => Object.hasOwn(competency.courses, course.shortname) && call.canSee(course))
        .map(({ id, fullname, shortname }) => ({ id, fullname: call.name(fullname), shortname })),
    relatedcompetencies: [],
});

/**
 * The common part of the three summary calls, each of which adds the rating in a field of its own.
 * The evidence comes from everywhere, even when the rating beside it is limited to one course.
 */
const userSummary = (call: Call, user: User, competency: Competency) => ({
    showrelatedcompetencies: true,
    cangrade: false,
    competency: summaryRecord(call, competency),
    user: userRecord(call, user),
    evidence: evidenceOf(call, user, competency).map((entry) => evidenceRecord(call, entry)),
});

/**
 * Turns the names of activities into modules and drops those that the caller cannot open. A course
 * that the competency does not mention gives an empty list.
 */
const modulesOf = (call: Call, competency: Competency, course: Course) =>
    (competency.courses[course.shortname] ?? [])
        .map((name) => call.site.moduleCalled(name))
        .filter((module) => call.canOpen(module))
        .map(({ id, name, modname }) => ({
            id,
            name: call.name(name),
            url: `${call.url}/mod/${modname}/view.php?id=${id}`,
            iconurl: `${call.url}/theme/image.php/icon/${modname}.svg`,
        }));

/**
 * Unrated competencies count towards the total but not as proficient. The plan 'Out on the shore'
 * of person 2 has ratings of 3, 2 and none, so 1 of 3: 33.33… as a number and "33" as text. An
 * empty list gives 0, where the division would give NaN.
 */
const countRecord = (ratings: { proficiency: boolean | null }[]) => {
    const proficient = ratings.filter(({ proficiency }) => proficiency).length;

    return {
        competencycount: ratings.length,
        proficientcompetencycount: proficient,
        proficientcompetencypercentage: ratings.length ? (100 * proficient) / ratings.length : 0,
        proficientcompetencypercentageformatted: `${Math.round(ratings.length ? (100 * proficient) / ratings.length : 0)}`,
    };
};

/**
 * The plan has to be found first, because only it tells whose it is. An unknown plan is therefore
 * "not found", and one that belongs to somebody the caller may not read is refused.
 */
function readPlan(call: Call, id: number): { plan: Plan; user: User } {
    const plan = find(learning(call.site).plans, id, 'competency_plan');

    return { plan, user: checkReader(call, plan.user) };
}

export const tool_lp_data_for_plans_page = fn({ userid: int }, (call, { userid }) => {
    // Called for its refusal alone; the user it returns is not needed here.
    checkReader(call, userid);

    return {
        userid,
        pluginbaseurl: `${call.url}/admin/tool/lp`,
        plans: learning(call.site)
            .plans.filter(({ user }) => user === userid)
            .map((plan) => planRecord(call, plan)),
        navigation: [],
        canreaduserevidence: true,
        canmanageuserplans: false,
    };
});

export const tool_lp_data_for_plan_page = fn({ planid: int }, (call, { planid }) => {
    const { plan, user } = readPlan(call, planid);
    // Keeps the order in which the plan names them.
    const competencies = plan.competencies.map((id) => find(learning(call.site).competencies, id, 'competency'));

    return {
        userid: user.id,
        pluginbaseurl: `${call.url}/admin/tool/lp`,
        plan: planRecord(call, plan),
        competencies: competencies.map((competency) => ({
            competency: competencyRecord(call, competency),
            comppath: pathOf(call, competency),
            ...ratingInPlan(call, user, competency, plan),
        })),
        ...countRecord(competencies.map((competency) => ratingRecord(call, user, competency))),
    };
});

export const tool_lp_data_for_user_competency_summary_in_plan = fn(
    { competencyid: int, planid: int },
    (call, { competencyid, planid }) => {
        // The call takes no user id: the person is the owner of the plan, and the right to read
        // follows from that.
        const { plan, user } = readPlan(call, planid);
        const competency = find(learning(call.site).competencies, competencyid, 'competency');

        return {
            usercompetencysummary: {
                ...userSummary(call, user, competency),
                ...ratingInPlan(call, user, competency, plan),
            },
            plan: planRecord(call, plan),
        };
    },
);

export const tool_lp_data_for_user_competency_summary_in_course = fn(
    { userid: int, competencyid: int, courseid: int },
    (call, { userid, competencyid, courseid }) => {
        const course = call.openCourse(courseid);
        const user = checkReader(call, userid);
        // Searches only the competencies of this course. Competency 4 exists, but asking for it in
        // SHORE ends as not found.
        const competency = find(competenciesOf(call.site, course), competencyid, 'competency_coursecomp');

        // The rating is limited to this course, whereas the plans are all those of the person that
        // contain the competency, whatever their state.
        return {
            usercompetencysummary: {
                ...userSummary(call, user, competency),
                usercompetencycourse: ratingRecord(call, user, competency, course),
            },
            course: { id: course.id, fullname: call.name(course.fullname), shortname: course.shortname },
            coursemodules: modulesOf(call, competency, course),
            plans: plansWith(call, user, competency),
        };
    },
);

/**
 * The rating and the summary lie side by side at the top level here, not inside
 * usercompetencysummary as in the two calls above.
 */
export const tool_lp_data_for_user_competency_summary = fn(
    { userid: int, competencyid: int },
    (call, { userid, competencyid }) => {
        const user = checkReader(call, userid);
        const competency = find(learning(call.site).competencies, competencyid, 'competency');

        return { ...userSummary(call, user, competency), usercompetency: ratingRecord(call, user, competency) };
    },
);

/**
 * Only plans that name the competency itself count, not those with one below it: for person 2,
 * competency 2 gives plan 1, and its parent 1 gives none.
 */
const plansWith = (call: Call, user: User, { id }: Competency) =>
    learning(call.site)
        .plans.filter((plan) => plan.user === user.id && plan.competencies.includes(id))
        .map((plan) => planRecord(call, plan));

export const tool_lp_data_for_course_competencies_page = fn({ courseid: int }, (call, { courseid }) => {
    const course = call.openCourse(courseid);
    // There is no user id to check, as ratings and plans are those of the caller, even if the
    // caller teaches the course.
    const competencies = competenciesOf(call.site, course).map((competency) => ({
        competency: competencyRecord(call, competency),
        comppath: pathOf(call, competency),
        coursecompetency: { courseid, competencyid: competency.id, ruleoutcome: 1 },
        coursemodules: modulesOf(call, competency, course),
        usercompetencycourse: ratingRecord(call, call.user, competency, course),
        plans: plansWith(call, call.user, competency),
    }));

    // The statistics count the course ratings gathered above, so they agree with the list. For
    // person 2, SHORE has competencies 2, 3 and 5 with ratings of 3, 2 and none, which makes 1 of
    // 3 proficient.
    return {
        courseid,
        pagecontextid: 0,
        gradableuserid: call.user.id,
        canmanagecompetencyframeworks: false,
        canmanagecoursecompetencies: call.site.teaches(call.user, courseid),
        canconfigurecoursecompetencies: false,
        cangradecompetencies: call.site.teaches(call.user, courseid),
        settings: { id: 0, courseid, pushratingstouserplans: true },
        statistics: {
            ...countRecord(competencies.map(({ usercompetencycourse }) => usercompetencycourse)),
            leastproficientcount: 0,
            leastproficient: [],
        },
        competencies,
        manageurl: `${call.url}/admin/tool/lp/competencyframeworks.php`,
        pluginbaseurl: `${call.url}/admin/tool/lp`,
    };
});
