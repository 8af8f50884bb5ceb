import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import type { Outcome } from '../../gradebook.ts';
import { context, now, type Group, type Module, type SiteState, type User } from '../../state.ts';

/** How an assignment is set up. Times are seconds. */
export interface AssignSettings {
    /** The most points; negative for a scale. */
    grade: number;
    /** The grades of the scale, worst first. */
    scale?: string[];
    allowsubmissionsfromdate: number;
    duedate: number;
    cutoffdate: number;
    /** Extensions, by the ids of students. */
    extensions: Record<number, number>;
    /** Whether students submit for grading in a step of its own. */
    drafts: boolean;
    /** What students must accept; HTML. */
    statement?: string;
    team: boolean;
    /** Whether each member of a group must submit. */
    teamAll: boolean;
    /** Whether graders must not learn whose work it is. */
    blind: boolean;
    /** Whether the names were revealed to them after all. */
    revealed: boolean;
    workflow: boolean;
    /** `none`, `manual` or `untilpass`. */
    reopen: string;
    /** With fewer points a student tries again where that goes on until they pass. */
    pass: number;
    maxattempts: number;
    /** What can be handed in. */
    plugins: string[];
    wordlimit: number;
    maxfiles: number;
    /** Of each file. */
    maxbytes: number;
    filetypes: string;
    /** Ids of students who cannot change their work any more. */
    locked: number[];
    outcomes: Outcome[];
    /** Whether graders fill in a rubric. */
    rubric: boolean;
}

const defaults: AssignSettings = {
    grade: 100,
    allowsubmissionsfromdate: 0,
    duedate: 0,
    cutoffdate: 0,
    extensions: {},
    drafts: false,
    team: false,
    teamAll: false,
    blind: false,
    revealed: false,
    workflow: false,
    reopen: 'none',
    pass: 0,
    maxattempts: -1,
    plugins: ['onlinetext', 'file', 'comments'],
    wordlimit: 0,
    maxfiles: 5,
    maxbytes: 10 * 1024 * 1024,
    filetypes: '',
    locked: [],
    outcomes: [],
    rubric: false,
};

export function settingsOf(module: Module): AssignSettings {
    const settings: AssignSettings = { ...defaults, ...module.settings };

    return { ...settings, blind: settings.blind && !settings.revealed };
}

/** One attempt of a student or a group. */
export interface Attempt {
    id: number;
    number: number;
    status: 'new' | 'draft' | 'submitted' | 'reopened';
    created: number;
    modified: number;
    text: string;
    /** What a plug-in adds. */
    sounding?: string;
    /** Ids of the members of the group who have submitted. */
    submittedBy: Set<number>;
}

export interface Grade {
    id: number;
    user: number;
    attempt: number;
    /** Undefined while there is only a comment. */
    grade?: number;
    grader: number;
    modified: number;
    comment: string;
    /** What a plug-in adds. */
    stamp?: string;
}

/** What belongs to one assignment. */
interface Memory {
    /** By `user5` or `group31`, oldest attempt first. */
    attempts: Map<string, Attempt[]>;
    /** By student, the one of each attempt. */
    grades: Map<number, Grade[]>;
    /** Where the marking of students is, by their ids. */
    workflow: Map<number, string>;
    /** By student. They stay when others come or go. */
    blindIds: Map<number, number>;
}

export const memoryOf = (site: SiteState, module: Module): Memory =>
    site.store(`mod_assign:${module.id}`, () => ({
        attempts: new Map(),
        grades: new Map(),
        workflow: new Map(),
        blindIds: new Map(),
    }));

export const studentsOf = (site: SiteState, module: Module): User[] =>
    site
        .membersOf(module.course)
        .filter(({ role }) => role === 'student')
        .map(({ user }) => site.users.get(user)!);

/** The group for which a student hands in: only who is in exactly one has it. */
export function groupOf(site: SiteState, module: Module, userId: number): Group | undefined {
    const groups = site.courses.get(module.course)!.groups.filter(({ members }) => members.has(userId));

    return groups.length === 1 ? groups[0] : undefined;
}

/**
 * Stands for a student where graders must not learn who it is. It is the id of somebody else, as it may be on any site; only who joins
 * alone later keeps their own.
 */
export function blindIdOf(site: SiteState, module: Module, userId: number): number {
    const { blindIds } = memoryOf(site, module);
    const others = studentsOf(site, module).filter(({ id }) => !blindIds.has(id));
    others.forEach(({ id }, index) => blindIds.set(id, others[(index + 1) % others.length].id));

    return blindIds.get(userId) ?? userId;
}

/** The student whom a caller means. */
export function findStudent(call: Call, module: Module, id: number): User {
    const isOwn = !id || id === call.user.id;
    if (!isOwn && !call.site.teaches(call.user, module.course)) {
        throw new SiteError('nopermission', 'You are not allowed to see this submission.');
    }
    const students = studentsOf(call.site, module);
    const isHidden = settingsOf(module).blind && !isOwn;
    const user = isHidden
        ? students.find((student) => blindIdOf(call.site, module, student.id) === id)
        : call.site.users.get(id || call.user.id);
    if (!user || (!isOwn && !students.includes(user))) {
        throw new SiteError('nopermission', 'There is no such participant.');
    }

    return user;
}

/** Under which name the attempts of a student are kept or, where groups hand in, those of the student's group. */
const getOwner = (site: SiteState, module: Module, userId: number): string =>
    settingsOf(module).team ? `group${groupOf(site, module, userId)?.id ?? 0}` : `user${userId}`;

/** Whether anybody has looked at a student's work yet. */
export const isBegun = (site: SiteState, module: Module, userId: number): boolean =>
    memoryOf(site, module).attempts.has(getOwner(site, module, userId));

/** The attempts of a student or, where groups hand in, of the student's group. The first is begun when somebody looks. */
export function attemptsOf(site: SiteState, module: Module, userId: number, isOwn = false): Attempt[] {
    const { attempts } = memoryOf(site, module);
    const key = isOwn ? `user${userId}` : getOwner(site, module, userId);
    const known = attempts.get(key) ?? [];
    if (!known.length) {
        attempts.set(key, known);
        known.push(newAttempt(site, 0));
    }

    return known;
}

export const isHandedIn = (site: SiteState, module: Module, userId: number): boolean =>
    isBegun(site, module, userId) && attemptsOf(site, module, userId).at(-1)!.status === 'submitted';

/** Whether a student has begun something. Who leaves the work of a group to others may never. */
export const hasOwnRecord = (site: SiteState, module: Module, userId: number): boolean =>
    memoryOf(site, module).attempts.has(`user${userId}`);

export function newAttempt(site: SiteState, number: number, status: Attempt['status'] = 'new'): Attempt {
    const time = now();

    return { id: site.newId(), number, status, created: time, modified: time, text: '', submittedBy: new Set() };
}

/** Later changes have later times, however quickly they follow. */
export const touch = (attempt: Attempt): void => void (attempt.modified = Math.max(now(), attempt.modified + 1));

/** Where the files are that a grader gave back with a grade. */
export const feedbackArea = (module: Module, gradeId: number, plugin: string, area: string): string =>
    `${context.module(module.id)}/assignfeedback_${plugin}/${area}/${gradeId}`;

export const filesArea = (module: Module, attempt: Attempt): string =>
    `${context.module(module.id)}/assignsubmission_file/submission_files/${attempt.id}`;

export const textArea = (module: Module, attempt: Attempt): string =>
    `${context.module(module.id)}/assignsubmission_onlinetext/submissions_onlinetext/${attempt.id}`;

/** Why nothing is taken from a student now; empty if it is. */
export function findObstacle(module: Module, userId: number, attempt: Attempt): string {
    const { allowsubmissionsfromdate, cutoffdate, drafts, extensions, locked } = settingsOf(module);
    const end = cutoffdate && Math.max(cutoffdate, extensions[userId] ?? 0);
    if (allowsubmissionsfromdate > now()) {
        return 'This assignment is not open yet.';
    }
    if (end && end < now()) {
        return 'This assignment takes no more submissions.';
    }
    if (locked.includes(userId)) {
        return 'Your submission is locked.';
    }

    return drafts && attempt.status === 'submitted' ? 'You have submitted your work already.' : '';
}

export const gradeOf = (site: SiteState, module: Module, userId: number, attempt: number): Grade | undefined =>
    memoryOf(site, module)
        .grades.get(userId)
        ?.find((grade) => grade.attempt === attempt);

/** The grade of the latest attempt that has one. */
export const findLastGrade = (site: SiteState, module: Module, userId: number): Grade | undefined =>
    memoryOf(site, module)
        .grades.get(userId)
        ?.filter(({ grade }) => grade !== undefined)
        .sort((one, other) => one.attempt - other.attempt)
        .at(-1);

/** Where the marking of a student's last attempt is. */
export function gradingStatusOf(site: SiteState, module: Module, userId: number): string {
    if (settingsOf(module).workflow) {
        return memoryOf(site, module).workflow.get(userId) ?? 'notmarked';
    }
    const last = attemptsOf(site, module, userId).at(-1)!;

    return gradeOf(site, module, userId, last.number)?.grade === undefined ? 'notgraded' : 'graded';
}

export function needsGrading(site: SiteState, module: Module, userId: number): boolean {
    const last = attemptsOf(site, module, userId).at(-1)!;
    const grade = gradeOf(site, module, userId, last.number);

    return last.status === 'submitted' && (grade?.grade === undefined || grade.modified < last.modified);
}
