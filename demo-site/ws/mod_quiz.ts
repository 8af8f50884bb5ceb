/*
 * Runs quizzes from start to review, with questions read from the bank by the quiz's name. An
 * attempt is started with one slot per question, filled by takeAnswers as pages are saved or
 * processed, then finished and reviewed. Attempts live in one list in the site's store and are
 * changed in place, so each call sees what the last one left. Marks are worked out from the
 * answers whenever they are asked for, not stored. Each slot counts its changes, and answers sent
 * for an earlier count are refused.
 */
import { CompletionState, CompletionTracking } from '../../src/core/course/constants.ts';
import { activityRecord, activitiesOf, viewActivity } from '../activities.ts';
import type { Call } from '../call.ts';
import { notFound, SiteError } from '../errors.ts';
import { bool, fn, int, list, optional, record, text } from '../functions.ts';
import type { Part } from '../parts.ts';
import { bank } from '../quiz/bank.ts';
import { type Answers, judge, judgeAtEnd, keepFiles, mark, type Place, type Question, show } from '../quiz/questions.ts';
import { now, type Module, type SiteState } from '../state.ts';

export const part: Part = {
    // The name is also the key into the bank. A quiz whose name is not found there has no
    // questions.
    school: (school) =>
        void school
            .course('SHORE')
            .in('Looking after it')
            .add('quiz', 'Every kind of question', { settings: { grade: 10 } }),
};

interface Slot {
    question: Question;
    /**
     * Counted from 0, as the index of the page within the bank's entry.
     */
    page: number;
    /**
     * Values by field name, without the prefix that names attempt and slot.
     */
    answers: Answers;
    /** How often it was answered; answers to an earlier state are refused. */
    sequence: number;
}

interface Attempt {
    id: number;
    module: number;
    user: number;
    number: number;
    state: 'inprogress' | 'finished';
    started: number;
    /**
     * 0 while the attempt is in progress; attemptRecord relies on that to fall back to the start
     * time.
     */
    finished: number;
    page: number;
    /**
     * The position here, plus one, is the slot number that the app sends back, so the order must
     * not change once an attempt has begun.
     */
    slots: Slot[];
}

const attemptsOf = (site: SiteState) => site.store('mod_quiz', (): Attempt[] => []);
const ownAttempts = (call: Call, module: Module, user = call.user.id) =>
    attemptsOf(call.site).filter((attempt) => attempt.module === module.id && attempt.user === user);

/**
 * An attempt of somebody else gives the same error as one that does not exist, and this holds for
 * teachers too.
 */
function findAttempt(call: Call, id: number): { attempt: Attempt; module: Module } {
    const attempt = attemptsOf(call.site).find((entry) => entry.id === id);
    if (!attempt || attempt.user !== call.user.id) {
        throw notFound('quiz_attempts');
    }

    return { attempt, module: call.module(attempt.module) };
}

/**
 * Descriptions ask nothing, so they are kept out of the sum, the maximum and the numbering alike.
 * Leaving them in one of these alone would skew the grades or the numbers.
 */
const asked = ({ slots }: Attempt) => slots.filter(({ question }) => question.type !== 'description');
/**
 * A question whose mark is null adds 0.
 */
const sumOf = (attempt: Attempt) =>
    asked(attempt).reduce((sum, { question, answers }) => sum + (mark(question, answers) ?? 0), 0);
/**
 * Each question is worth 1, matching the maxmark in questionRecord, so the maximum is simply their
 * number.
 */
const maximumOf = (module: Module) => (bank[module.name] ?? []).flat().filter(({ type }) => type !== 'description').length;
const gradeOf = (module: Module) => Number(module.settings['grade'] ?? 10);

/** The best of all finished attempts. */
function bestGrade(call: Call, module: Module): number | undefined {
    // Scales each sum to the quiz's grade: 6 of 8 with a grade of 10 comes to 7.5. Without a
    // finished attempt the result is undefined, so that it can be told from a grade of 0.
    const grades = ownAttempts(call, module)
        .filter(({ state }) => state === 'finished')
        .map((attempt) => (sumOf(attempt) / maximumOf(module)) * gradeOf(module));

    return grades.length ? Math.max(...grades) : undefined;
}

export const mod_quiz_get_quizzes_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    quizzes: activitiesOf(call, 'quiz', courseids).map((module) => ({
        ...activityRecord(call, module),
        timeopen: 0,
        timeclose: 0,
        timelimit: 0,
        overduehandling: 'autosubmit',
        graceperiod: 0,
        preferredbehaviour: 'deferredfeedback',
        attempts: 0,
        grademethod: 1,
        decimalpoints: 2,
        questiondecimalpoints: -1,
        navmethod: 'free',
        sumgrades: maximumOf(module),
        grade: gradeOf(module),
        hasfeedback: 0,
        hasquestions: Number((bank[module.name] ?? []).length > 0),
        autosaveperiod: 60,
        allowofflineattempts: 0,
    })),
    warnings: [],
}));

export const mod_quiz_view_quiz = fn({ quizid: int }, (call, { quizid }) => viewActivity(call, 'quiz', quizid));

export const mod_quiz_get_quiz_access_information = fn({ quizid: int }, (call, { quizid }) => {
    const module = call.instance('quiz', quizid);
    const teaches = call.site.teaches(call.user, module.course);

    return {
        canattempt: !teaches,
        canmanage: teaches,
        canpreview: teaches,
        canreviewmyattempts: true,
        canviewreports: teaches,
        accessrules: [],
        activerulenames: [],
        preventaccessreasons: [],
        warnings: [],
    };
});

export const mod_quiz_get_attempt_access_information = fn({ quizid: int, attemptid: optional(int, 0) }, (call, { quizid }) => {
    call.instance('quiz', quizid);

    return { endtime: 0, isfinished: false, ispreflightcheckrequired: false, preventnewattemptreasons: [], warnings: [] };
});

function attemptRecord(attempt: Attempt, module: Module): Record<string, unknown> {
    const pages = Map.groupBy(attempt.slots, ({ page }) => page);
    // Slot numbers from 1, page by page, with a 0 to close each page. Two questions on the first
    // page and one on the second give 1,2,0,3,0.
    const layout = [...pages.values()].flatMap((slots) => [...slots.map((slot) => attempt.slots.indexOf(slot) + 1), 0]);

    return {
        id: attempt.id,
        quiz: module.instance,
        userid: attempt.user,
        attempt: attempt.number,
        uniqueid: attempt.id,
        layout: layout.join(),
        currentpage: attempt.page,
        preview: 0,
        state: attempt.state,
        timestart: attempt.started,
        timefinish: attempt.finished,
        timemodified: attempt.finished || attempt.started,
        timecheckstate: null,
        sumgrades: attempt.state === 'finished' ? sumOf(attempt) : null,
    };
}

export const mod_quiz_get_user_attempts = fn(
    { quizid: int, userid: optional(int, 0), status: optional(text, 'finished'), includepreviews: optional(bool, false) },
    (call, { quizid, status }) => {
        const module = call.instance('quiz', quizid);
        // Besides all and finished, any other status selects the attempts in progress, because
        // both comparisons are then false for them.
        const wanted = ownAttempts(call, module).filter(
            ({ state }) => status === 'all' || (status === 'finished') === (state === 'finished'),
        );

        return { attempts: wanted.map((attempt) => attemptRecord(attempt, module)), warnings: [] };
    },
);

export const mod_quiz_get_user_best_grade = fn({ quizid: int, userid: optional(int, 0) }, (call, { quizid }) => {
    const grade = bestGrade(call, call.instance('quiz', quizid));

    // The grade is left out, not sent as null, where there is none.
    return { hasgrade: grade !== undefined, ...(grade === undefined ? {} : { grade }), warnings: [] };
});

export const mod_quiz_get_quiz_feedback_for_grade = fn({ quizid: int, grade: text }, () => ({
    feedbacktext: '',
    feedbackinlinefiles: [],
    warnings: [],
}));

export const mod_quiz_get_combined_review_options = fn({ quizid: int, userid: optional(int, 0) }, () => {
    const options = ['attempt', 'correctness', 'specificfeedback', 'generalfeedback', 'rightanswer', 'overallfeedback'].map(
        (name) => ({ name, value: 1 }),
    );
    const all = [{ name: 'marks', value: 2 }, ...options];

    return { someoptions: all, alloptions: all, warnings: [] };
});

/**
 * Lists each type once. Descriptions are included here, as they have to be drawn even though they
 * bring no marks.
 */
export const mod_quiz_get_quiz_required_qtypes = fn({ quizid: int }, (call, { quizid }) => ({
    questiontypes: [...new Set((bank[call.instance('quiz', quizid).name] ?? []).flat().map(({ type }) => type))],
    warnings: [],
}));

const values = optional(list(record({ name: text, value: text })), []);

export const mod_quiz_start_attempt = fn(
    { quizid: int, preflightdata: values, forcenew: optional(bool, false) },
    (call, { quizid }) => {
        const module = call.instance('quiz', quizid);
        const own = ownAttempts(call, module);
        // One open attempt at a time. So the attempts counted for the new number below are all
        // finished, and the second one gets number 2.
        if (own.some(({ state }) => state === 'inprogress')) {
            throw new SiteError('attemptstillinprogress', 'There is an attempt in progress already.');
        }
        // The bank holds a list of pages, each a list of questions; flatMap lays them in one row
        // and keeps the page's index. Each slot gets its own answers object, while the question
        // itself is shared with the bank.
        const attempt: Attempt = {
            id: call.site.newId(),
            module: module.id,
            user: call.user.id,
            number: own.length + 1,
            state: 'inprogress',
            started: now(),
            finished: 0,
            page: 0,
            slots: (bank[module.name] ?? []).flatMap((questions, page) =>
                questions.map((question) => ({ question, page, answers: {}, sequence: 1 })),
            ),
        };
        attemptsOf(call.site).push(attempt);

        return { attempt: attemptRecord(attempt, module), warnings: [] };
    },
);

/**
 * Slots are numbered from 1 here, and takeAnswers subtracts that 1 again; the two have to stay in
 * step.
 */
const placeOf = (call: Call, attempt: Attempt, slot: Slot): Place => ({
    call,
    module: attempt.module,
    usage: attempt.id,
    slot: attempt.slots.indexOf(slot) + 1,
});

function questionRecord(call: Call, attempt: Attempt, slot: Slot): Record<string, unknown> {
    // The number shown differs from the slot: after a description in slot 1, the question in slot
    // 2 has number 1. For the description, indexOf gives -1, which becomes 0 and then null.
    const place = placeOf(call, attempt, slot);
    // What asks nothing has no number.
    const number = asked(attempt).indexOf(slot) + 1 || null;
    const isOver = attempt.state === 'finished';
    // Marks stay hidden until the attempt is finished: the share is null before that, and the mark
    // goes out as an empty string.
    const share = isOver ? mark(slot.question, slot.answers) : null;
    // The same answers are judged differently once the attempt is over, so the state can change
    // without a new answer.
    const state = (isOver ? judgeAtEnd : judge)(slot.question, slot.answers);
    const { answers, sequence } = slot;

    return {
        slot: place.slot,
        type: slot.question.type,
        page: slot.page,
        ...show(slot.question, { ...place, sequence, answers, isOver, share }),
        sequencecheck: sequence,
        lastactiontime: now(),
        hasautosavedstep: false,
        flagged: false,
        number,
        state,
        status: statuses[state],
        blockedbyprevious: false,
        mark: share === null ? '' : share.toFixed(2),
        maxmark: slot.question.type === 'description' ? 0 : 1,
    };
}

/**
 * Has to hold each state that judge and judgeAtEnd can give; one that is missing would go out
 * without a status.
 */
const statuses: Record<string, string> = {
    todo: 'Not yet answered',
    invalid: 'Incomplete answer',
    complete: 'Answer saved',
    finished: 'Complete',
    needsgrading: 'Requires grading',
    gaveup: 'Not answered',
    gradedright: 'Correct',
    gradedpartial: 'Partially correct',
    gradedwrong: 'Incorrect',
};

export const mod_quiz_get_attempt_data = fn({ attemptid: int, page: int, preflightdata: values }, (call, { attemptid, page }) => {
    const { attempt, module } = findAttempt(call, attemptid);
    if (attempt.state === 'finished') {
        throw new SiteError('attemptalreadyclosed', 'This attempt has already been finished.');
    }
    // Fetching a page also moves the attempt to it. This comes before attemptRecord, so that
    // currentpage already names the new page.
    attempt.page = page;

    return {
        attempt: attemptRecord(attempt, module),
        messages: [],
        nextpage: attempt.slots.some((slot) => slot.page > page) ? page + 1 : -1,
        questions: attempt.slots.filter((slot) => slot.page === page).map((slot) => questionRecord(call, attempt, slot)),
        warnings: [],
    };
});

export const mod_quiz_get_attempt_summary = fn({ attemptid: int, preflightdata: values }, (call, { attemptid }) => {
    const { attempt } = findAttempt(call, attemptid);

    return { questions: attempt.slots.map((slot) => questionRecord(call, attempt, slot)), warnings: [] };
});

/**
 * The counterpart of mod_quiz_get_attempt_data, which refuses finished attempts where this one
 * demands them. The default page of -1 gives the questions of all pages. The grade is rounded to
 * text here: 2 of 3 with a grade of 10 reads 6.67.
 */
export const mod_quiz_get_attempt_review = fn({ attemptid: int, page: optional(int, -1) }, (call, { attemptid, page }) => {
    const { attempt, module } = findAttempt(call, attemptid);
    if (attempt.state !== 'finished') {
        throw new SiteError('noreview', 'You are not allowed to review this attempt yet.');
    }

    return {
        grade: ((sumOf(attempt) / maximumOf(module)) * gradeOf(module)).toFixed(2),
        attempt: attemptRecord(attempt, module),
        additionaldata: [],
        questions: attempt.slots
            .filter((slot) => page < 0 || slot.page === page)
            .map((slot) => questionRecord(call, attempt, slot)),
        warnings: [],
    };
});

/** Takes the answers of one page, as long as they belong to its last state. */
function takeAnswers(call: Call, attempt: Attempt, data: { name: string; value: string }[]): void {
    // Turns q12:3_answer into the third slot and the field answer. Names of another form do not
    // match and are dropped.
    const given = data.flatMap(({ name, value }) => {
        const [, slot, field] = /^q\d+:(\d+)_(.+)$/.exec(name) ?? [];

        return slot ? [{ slot: attempt.slots[Number(slot) - 1], field, value }] : [];
    });
    // Looks at all the slots before any is changed, so one outdated slot refuses the whole lot and
    // nothing is half saved.
    if (given.some(({ slot, field, value }) => field === ':sequencecheck' && Number(value) !== slot.sequence)) {
        throw new SiteError('submissionoutofsequencefriendlymessage', 'You have clicked on something that is out of date.');
    }
    for (const [slot, fields] of Map.groupBy(given, (entry) => entry.slot)) {
        const answers = Object.fromEntries(
            fields.filter(({ field }) => field !== ':sequencecheck').map(({ field, value }) => [field, value]),
        );
        // Sending the same values again changes nothing and keeps the sequence, so a repeated save
        // does not make the app's page out of date.
        if (Object.entries(answers).some(([field, value]) => slot.answers[field] !== value)) {
            // Replaces the answers as a whole: once one field differs, earlier fields that were
            // not sent again are gone.
            slot.answers = answers;
            // From 1 to 2 on the first answer, for instance. A page still carrying 1 is refused
            // from then on.
            slot.sequence++;
            keepFiles(slot.question, answers, placeOf(call, attempt, slot));
        }
    }
}

export const mod_quiz_save_attempt = fn({ attemptid: int, data: values, preflightdata: values }, (call, { attemptid, data }) => {
    takeAnswers(call, findAttempt(call, attemptid).attempt, data);

    return { status: true, warnings: [] };
});

export const mod_quiz_process_attempt = fn(
    {
        attemptid: int,
        data: values,
        finishattempt: optional(bool, false),
        timeup: optional(bool, false),
        preflightdata: values,
    },
    (call, { attemptid, data, finishattempt, timeup }) => {
        const { attempt, module } = findAttempt(call, attemptid);
        if (attempt.state === 'finished') {
            throw new SiteError('attemptalreadyclosed', 'This attempt has already been finished.');
        }
        // Taken before the attempt is closed, so that the last page counts. If the answers are out
        // of date, the error leaves the attempt in progress.
        takeAnswers(call, attempt, data);
        // Running out of time closes an attempt just as handing it in does. Without either, the
        // answers are kept and the attempt goes on, with no completion and no update noted.
        if (finishattempt || timeup) {
            Object.assign(attempt, { state: 'finished', finished: now() });
            if (module.completion === CompletionTracking.automatic) {
                call.site.setCompletion(call.user.id, module.id, CompletionState.complete);
            }
            call.noteUpdate(module, 'attempts');
        }

        return { state: attempt.state, warnings: [] };
    },
);

/**
 * Shared by the three calls below: they are accepted, but leave no trace in the attempt.
 */
const seen = () => ({ status: true, warnings: [] });

export const mod_quiz_view_attempt = fn({ attemptid: int, page: int, preflightdata: values }, seen);
export const mod_quiz_view_attempt_summary = fn({ attemptid: int, preflightdata: values }, seen);
export const mod_quiz_view_attempt_review = fn({ attemptid: int }, seen);
