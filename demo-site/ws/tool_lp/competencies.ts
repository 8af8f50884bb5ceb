/*
 * Holds the competencies, learning plans and evidence of the demonstration site, and decides who
 * may read them. The three lists refer to each other by id: a plan names its competencies, and a
 * piece of evidence names a person and a competency, but no plan. learning turns the lists into
 * the data of one site, with real times in place of offsets, so readers should go through it and
 * not through the lists. checkReader stands apart from the data and has to be called before
 * anything about a person is given out.
 */
import { notAllowed } from '../../errors.ts';
import type { Call } from '../../call.ts';
import { day, now, type Course, type SiteState, type User } from '../../state.ts';

/** What people are to be able to do, and how far they are. */

export const framework = { id: 1, name: 'Tidewater: what we can do', idnumber: 'TW' };

/** The ratings, from the first on; who has the last is proficient. */
export const scale = ['Not yet', 'On the way', 'Can do it'];

/**
 * The numbers go out to the client unchanged in the plan records. Only complete makes a difference
 * to the code that builds them: it changes the name of the field that carries the rating.
 */
export const PlanStatus = { draft: 0, active: 1, complete: 2, waitingForReview: 3, inReview: 4 } as const;

export interface Competency {
    id: number;
    /**
     * Id of the competency above, or 0 at the top. It must exist and must not lead back to this
     * one, since pathOf climbs from parent to parent until it meets 0.
     */
    parent: number;
    shortname: string;
    idnumber: string;
    description: string;
    /** Short names of the courses that teach it, each with the activities that do. */
    courses: Record<string, string[]>;
}

export interface Plan {
    id: number;
    user: number;
    name: string;
    description: string;
    status: number;
    /**
     * An offset from now in the list below, a point in time once it comes from learning; 0 means
     * no date in both.
     */
    duedate: number;
    /**
     * Ids of competencies. The list may be empty, but an id that does not exist makes the whole
     * plan page fail as not found.
     */
    competencies: number[];
}

/**
 * Ratings are not stored anywhere else: the current one is read from the latest evidence that has
 * a grade. Adding a newer graded entry therefore changes the rating in all plans of that person
 * that contain the competency.
 */
export interface Evidence {
    id: number;
    user: number;
    competency: number;
    /** Who noted it; 0 for the site itself. */
    by: number;
    time: number;
    /** How the site says it, by a name and what belongs into the text. */
    what: string;
    /**
     * Name of the activity, course or plan that the text speaks of.
     */
    about: string;
    /** The rating that came with it, counted from 1. */
    grade?: number;
    note?: string;
    /** The course in which it was noted. */
    course?: string;
}

/**
 * Competencies 2 and 3 lie below 1; the others are at the top. An empty list of activities still
 * ties a competency to the course, as with SHORE in 3 and 5, while a missing key does not. The
 * activities are looked up by these names, so they have to match those of the modules.
 */
const competencies: Competency[] = [
    {
        id: 1,
        parent: 0,
        shortname: 'Reading the sea',
        idnumber: 'SEA',
        description: '<p>The sea tells what it is about to do. These are the signs.</p>',
        courses: {},
    },
    {
        id: 2,
        parent: 1,
        shortname: 'Tells when the tide turns',
        idnumber: 'SEA-1',
        description:
            '<p>Reads a tide table, and knows <strong>without one</strong> whether the water is on its way in.</p><ul><li>Names what makes the tides.</li><li>Plans a walk on the shore so that everybody comes back dry.</li></ul>',
        courses: { SHORE: ['Why there are tides', 'Do you know the tides?'] },
    },
    {
        id: 3,
        parent: 1,
        shortname: 'Names twenty living things between the high-water line and the low-water line, and what each of them eats',
        idnumber: 'SEA-2',
        description: '',
        courses: { SHORE: [] },
    },
    {
        id: 4,
        parent: 0,
        shortname: 'Finds the way without a phone',
        idnumber: 'WAY',
        description: '<p>By the stars, by a compass, by asking.</p>',
        courses: { NAV: ['Star paths of the Pacific'] },
    },
    {
        id: 5,
        parent: 0,
        shortname: 'Works safely with fire and glass',
        idnumber: 'SAFE',
        description: '<p>Knows where the shower is before it is needed.</p>',
        courses: { SHORE: [], LAB: [] },
    },
];

/**
 * Person 2 has a plan in each of three states, one of them without competencies. Person 11 has a
 * plan of the same name as the first, which is why plans are told apart by id.
 */
const plans: Plan[] = [
    {
        id: 1,
        user: 2,
        name: 'Out on the shore',
        description: '<p>What we agreed in September. We look at it again before the summer.</p>',
        status: PlanStatus.active,
        duedate: 40 * day,
        competencies: [2, 3, 4],
    },
    {
        id: 2,
        user: 2,
        name: 'Ready for the laboratory',
        description: '',
        status: PlanStatus.complete,
        duedate: -60 * day,
        competencies: [5],
    },
    { id: 3, user: 2, name: 'Ideas for next year', description: '', status: PlanStatus.draft, duedate: 0, competencies: [] },
    { id: 4, user: 11, name: 'Out on the shore', description: '', status: PlanStatus.active, duedate: 0, competencies: [2, 3] },
];

/**
 * Entry 1 has no grade and so does not count as a rating: for person 2, competency 2 is rated 3 by
 * entry 2. Competency 4 has no evidence and stays unrated. Entry 4 names no course, so its rating
 * counts in general but not within SHORE.
 */
const evidence: Evidence[] = [
    {
        id: 1,
        user: 2,
        competency: 2,
        by: 0,
        time: -20 * day,
        what: 'evidence_coursemodulecompleted',
        about: 'Why there are tides',
        course: 'SHORE',
    },
    {
        id: 2,
        user: 2,
        competency: 2,
        by: 3,
        time: -6 * day,
        what: 'evidence_manualoverrideincourse',
        about: 'Life on the shore',
        grade: 3,
        note: 'You had us all off the sandbank in time. Well done!',
        course: 'SHORE',
    },
    {
        id: 3,
        user: 2,
        competency: 3,
        by: 3,
        time: -6 * day,
        what: 'evidence_manualoverrideincourse',
        about: 'Life on the shore',
        grade: 2,
        note: 'Eleven so far.',
        course: 'SHORE',
    },
    {
        id: 4,
        user: 2,
        competency: 5,
        by: 3,
        time: -70 * day,
        what: 'evidence_manualoverrideinplan',
        about: 'Ready for the laboratory',
        grade: 3,
    },
    {
        id: 5,
        user: 11,
        competency: 2,
        by: 3,
        time: -3 * day,
        what: 'evidence_manualoverrideincourse',
        about: 'Life on the shore',
        grade: 1,
        course: 'SHORE',
    },
];

/**
 * Leaves 0 alone, so that "no date" does not turn into the present moment. An offset of 40 days
 * becomes a date ahead, one of -60 days a date in the past.
 */
const fromNow = (time: number): number => (time ? now() + time : 0);

/** This component's memory. Times in the lists above are seconds from the start of the site. */
export const learning = (site: SiteState) =>
    site.store('tool_lp', () => ({
        competencies,
        plans: plans.map((plan) => ({ ...plan, duedate: fromNow(plan.duedate) })),
        evidence: evidence.map((entry) => ({ ...entry, time: fromNow(entry.time) })),
    }));

/**
 * Asks for the key and not for its content, so SHORE yields 2, 3 and 5 although two of them list
 * no activities there. Object.hasOwn keeps inherited names such as "constructor" from matching.
 */
export const competenciesOf = (site: SiteState, { shortname }: Course): Competency[] =>
    learning(site).competencies.filter(({ courses }) => Object.hasOwn(courses, shortname));

/** Refuses those who are neither the person nor a teacher of theirs. */
export function checkReader(call: Call, userId: number): User {
    // May be undefined for an unknown id, which is refused further down.
    const user = call.site.users.get(userId);
    // One shared course is enough: whoever teaches any course of the person may read everything
    // about their learning.
    const isTeacher = call.site.coursesOf(userId).some(({ id }) => call.site.teaches(call.user, id));
    // An unknown person gets the same refusal as one the caller may not read, so the answer does
    // not tell whether the id exists.
    if (!user || (userId !== call.user.id && !isTeacher)) {
        throw notAllowed('View the learning plans of others');
    }

    return user;
}
