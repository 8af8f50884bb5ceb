import type { Call } from '../../call.ts';
import { notFound } from '../../errors.ts';
import { gradeActivity } from '../../gradebook.ts';
import { bank } from '../../quiz/bank.ts';
import { finish, newSlot, shareOf, type Slot } from '../../quiz/behaviours.ts';
import type { Question } from '../../quiz/questions.ts';
import { now, type Module, type SiteState, type User } from '../../state.ts';

export interface QuizSettings {
    /** Page by page, in place of those that the bank has for the quiz. */
    questions?: Question[][];
    grade: number;
    password: string;
    /** Whether people give their word first: the rule of a plug-in. */
    oath: boolean;
    /** Seconds; those of dates since 1970. 0 if there is none. */
    timelimit: number;
    timeopen: number;
    timeclose: number;
    /** What becomes of an attempt when its time is over. */
    overduehandling: 'autosubmit' | 'graceperiod' | 'autoabandon';
    graceperiod: number;
    /** For how many seconds after the end answers are still taken: they were on their way. */
    latest: number;
    /** How many attempts there are; 0 if any number. */
    attempts: number;
    /** Seconds between two attempts. */
    delay: number;
    navmethod: 'free' | 'sequential';
    preferredbehaviour: string;
    allowofflineattempts: boolean;
    autosaveperiod: number;
    /** 1 highest, 2 average, 3 first, 4 last. */
    grademethod: number;
    /** What is said of a grade, from this share of the best one on; the highest share comes first. */
    feedback: [from: number, text: string][];
    /** Whether people may look at what they did. */
    hasReview: boolean;
    /** Whether they see their marks. */
    showsMarks: boolean;
}

const defaults: QuizSettings = {
    grade: 10,
    password: '',
    oath: false,
    timelimit: 0,
    timeopen: 0,
    timeclose: 0,
    overduehandling: 'autosubmit',
    graceperiod: 0,
    latest: 60,
    attempts: 0,
    delay: 0,
    navmethod: 'free',
    preferredbehaviour: 'deferredfeedback',
    allowofflineattempts: false,
    autosaveperiod: 60,
    grademethod: 1,
    feedback: [],
    hasReview: true,
    showsMarks: true,
};

export interface Attempt {
    id: number;
    module: number;
    user: number;
    number: number;
    isPreview: boolean;
    state: 'inprogress' | 'overdue' | 'finished' | 'abandoned';
    started: number;
    finished: number;
    /** When something was last handed in. */
    modified: number;
    page: number;
    slots: Slot[];
}

export const settingsOf = (module: Module): QuizSettings => ({ ...defaults, ...module.settings });
export const questionsOf = (module: Module) => settingsOf(module).questions ?? bank[module.name] ?? [];
export const attemptsOf = (site: SiteState) => site.store('mod_quiz', (): Attempt[] => []);
export const isOver = ({ state }: Attempt): boolean => state === 'finished' || state === 'abandoned';

/** What asks nothing gives no marks. */
export const asked = ({ slots }: Attempt): Slot[] => slots.filter(({ question }) => question.type !== 'description');
export const maximumOf = (module: Module): number =>
    questionsOf(module)
        .flat()
        .filter(({ type }) => type !== 'description').length;

export function sumOf(module: Module, attempt: Attempt): number {
    const { preferredbehaviour } = settingsOf(module);

    return asked(attempt).reduce((sum, slot) => sum + (shareOf(slot, preferredbehaviour) ?? 0), 0);
}

/** The user's attempts, as they stand now. */
export function attemptsAt(call: Call, module: Module, userId = call.user.id): Attempt[] {
    const own = attemptsOf(call.site).filter(({ module: id, user }) => id === module.id && user === userId);
    own.forEach((attempt) => letTimePass(call.site, module, attempt));

    return own;
}

/** @param toRead Whether nobody answers in it: those of learners are open to their teachers then. */
export function findAttempt(call: Call, id: number, toRead = false): { attempt: Attempt; module: Module } {
    const attempt = attemptsOf(call.site).find((entry) => entry.id === id);
    const isMeant =
        attempt &&
        (attempt.user === call.user.id ||
            (toRead && call.site.teaches(call.user, call.site.modules.get(attempt.module)!.course)));
    if (!isMeant) {
        throw notFound('quiz_attempts');
    }

    return { attempt, module: call.module(attempt.module) };
}

export function startAttempt(site: SiteState, user: User, module: Module, started = now()): Attempt {
    const attempt: Attempt = {
        id: site.newId(),
        module: module.id,
        user: user.id,
        number: attemptsOf(site).filter((entry) => entry.module === module.id && entry.user === user.id).length + 1,
        isPreview: site.teaches(user, module.course),
        state: 'inprogress',
        started,
        finished: 0,
        modified: started,
        page: 0,
        slots: questionsOf(module).flatMap((questions, page) => questions.map((question) => newSlot(question, page))),
    };
    attemptsOf(site).push(attempt);

    return attempt;
}

/** When the time for an attempt is over; 0 if there is no end. */
export function endOf(module: Module, { started }: Attempt): number {
    const { timeclose, timelimit } = settingsOf(module);
    const ends = [timeclose, timelimit && started + timelimit].filter(Boolean);

    return ends.length ? Math.min(...ends) : 0;
}

/** @param spared Seconds that are given on top. */
export function letTimePass(site: SiteState, module: Module, attempt: Attempt, spared = 0): void {
    const { overduehandling, graceperiod } = settingsOf(module);
    const end = endOf(module, attempt);
    if (!end || isOver(attempt) || now() <= end + spared) {
        return;
    }
    if (overduehandling === 'autosubmit') {
        endAttempt(site, module, attempt);
    } else if (overduehandling === 'graceperiod' && now() <= end + graceperiod) {
        attempt.state = 'overdue';
    } else {
        attempt.state = 'abandoned';
        site.noteUpdate(attempt.user, module.id, 'attempts');
    }
}

export function endAttempt(site: SiteState, module: Module, attempt: Attempt): void {
    attempt.slots.forEach(finish);
    Object.assign(attempt, { state: 'finished', finished: now(), modified: now() });
    const grade = gradeOf(module, attemptsOf(site), attempt.user);
    if (grade !== undefined) {
        gradeActivity(site, attempt.user, module, { grade });
    }
    site.noteUpdate(attempt.user, module.id, 'attempts');
}

/** What the user's finished attempts come to. */
export function gradeOf(module: Module, attempts: Attempt[], user: number): number | undefined {
    const { grade, grademethod } = settingsOf(module);
    const grades = attempts
        .filter((attempt) => attempt.module === module.id && attempt.user === user)
        .filter(({ state, isPreview }) => state === 'finished' && !isPreview)
        .map((attempt) => (sumOf(module, attempt) / maximumOf(module)) * grade);
    if (!grades.length) {
        return undefined;
    }

    return [Math.max(...grades), grades.reduce((sum, one) => sum + one) / grades.length, grades[0], grades.at(-1)][
        grademethod - 1
    ];
}
