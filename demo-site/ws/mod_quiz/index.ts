/*
 * Answers the calls with which a client lists quizzes, starts an attempt, fills it in, hands it in
 * and looks back at it. Calls about a quiz find its module by instance id, while calls about an
 * attempt find the attempt by id and take the module from there. Attempts live in the site's store
 * and are changed in place, so what one call does is what the next one sees. Time is applied on
 * demand: before an attempt is used, letTimePass moves it on to overdue, finished or abandoned if
 * its end has passed. Calls that work on an open attempt go through openAttempt, and a review
 * needs one that is over.
 */
import { CompletionState, CompletionTracking } from '../../../src/core/course/constants.ts';
import { activityRecord, activitiesOf, viewActivity } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import { bool, fn, int, list, optional, record, text } from '../../functions.ts';
import type { Part } from '../../parts.ts';
import { answer, questionRecord, save, type Slot } from '../../quiz/behaviours.ts';
import { type Answers, keepFiles, type Place } from '../../quiz/questions.ts';
import { now, type Module } from '../../state.ts';
import {
    type Attempt,
    asked,
    attemptsAt,
    attemptsOf,
    endAttempt,
    endOf,
    findAttempt,
    gradeOf,
    isOver,
    letTimePass,
    maximumOf,
    questionsOf,
    settingsOf,
    startAttempt,
    sumOf,
} from './attempts.ts';
import { checkPreflight, checkStart, findObstacles, findReasonsToWait, rulesOf, type Values } from './rules.ts';
import { fillSchool } from './school.ts';

export const part: Part = { school: fillSchool };

/**
 * Name and value pairs, used both for preflight data and for answers; leaving them out counts as
 * an empty list.
 */
const values = optional(list(record({ name: text, value: text })), []);

export const mod_quiz_get_quizzes_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    quizzes: activitiesOf(call, 'quiz', courseids).map((module) => {
        // The names pulled out here are kept out of the spread below. The delay and the feedback
        // return in another form, as delay1 and delay2 and as the flag hasfeedback.
        const {
            password: _,
            delay,
            feedback,
            hasReview: _hasReview,
            latest: _latest,
            showsMarks: _showsMarks,
            ...settings
        } = settingsOf(module);

        // Later entries win: settings replace fields of the same name in the activity record, and
        // the lines after them replace both. The sum of grades is the number of questions that
        // give marks, as each counts for at most a share of 1 before scaling to the grade.
        return {
            ...activityRecord(call, module),
            ...settings,
            allowofflineattempts: Number(settings.allowofflineattempts),
            delay1: delay,
            delay2: delay,
            decimalpoints: 2,
            questiondecimalpoints: -1,
            sumgrades: maximumOf(module),
            hasfeedback: Number(feedback.length > 0),
            hasquestions: Number(questionsOf(module).length > 0),
        };
    }),
    warnings: [],
}));

export const mod_quiz_view_quiz = fn({ quizid: int }, (call, { quizid }) => viewActivity(call, 'quiz', quizid));

export const mod_quiz_get_quiz_access_information = fn({ quizid: int }, (call, { quizid }) => {
    const module = call.instance('quiz', quizid);
    const teaches = call.site.teaches(call.user, module.course);
    const { names, texts } = rulesOf(module);

    // Teachers get previews instead of attempts, so no obstacles are reported to them even while
    // the quiz is shut to learners.
    return {
        canattempt: !teaches,
        canmanage: teaches,
        canpreview: teaches,
        canreviewmyattempts: true,
        canviewreports: teaches,
        accessrules: texts,
        activerulenames: names,
        preventaccessreasons: teaches ? [] : findObstacles(module),
        warnings: [],
    };
});

export const mod_quiz_get_attempt_access_information = fn(
    { quizid: int, attemptid: optional(int, 0) },
    (call, { quizid, attemptid }) => {
        const module = call.instance('quiz', quizid);
        const own = attemptsAt(call, module);
        // An id of 0, or one that is not among the caller's attempts at this quiz, falls back to
        // the latest attempt, since attempts are stored in the order they were started. Without
        // any attempt, the end time below is 0.
        const attempt = own.find(({ id }) => id === attemptid) ?? own.at(-1);
        const { reasons, isForGood } = findReasonsToWait(module, own);
        const isClosed = findObstacles(module).length > 0 && settingsOf(module).timeclose > 0;

        return {
            endtime: attempt ? endOf(module, attempt) : 0,
            isfinished: isForGood || isClosed,
            ispreflightcheckrequired: !!settingsOf(module).password,
            preventnewattemptreasons: reasons,
            warnings: [],
        };
    },
);

function attemptRecord(attempt: Attempt, module: Module): Record<string, unknown> {
    const pages = Map.groupBy(attempt.slots, ({ page }) => page);
    // Slot numbers count from 1, and a 0 closes each page: two questions on the first page and one
    // on the second give "1,2,0,3,0". Slots were created page by page, so the groups come out in
    // page order.
    const layout = [...pages.values()].flatMap((slots) => [...slots.map((slot) => attempt.slots.indexOf(slot) + 1), 0]);

    return {
        id: attempt.id,
        quiz: module.instance,
        userid: attempt.user,
        attempt: attempt.number,
        uniqueid: attempt.id,
        layout: layout.join(),
        currentpage: attempt.page,
        preview: Number(attempt.isPreview),
        state: attempt.state,
        timestart: attempt.started,
        timefinish: attempt.finished,
        timemodified: attempt.modified,
        timecheckstate: endOf(module, attempt) || null,
        sumgrades: attempt.state === 'finished' ? sumOf(module, attempt) : null,
    };
}

/** Only teachers hear of the attempts of others. */
function checkReader(call: Call, module: Module, userid: number): void {
    // A userid of 0 means the caller and passes.
    if (userid && userid !== call.user.id && !call.site.teaches(call.user, module.course)) {
        throw new SiteError('nopermissions', 'Sorry, but you do not currently have permissions to do that (View quiz reports).');
    }
}

export const mod_quiz_get_user_attempts = fn(
    { quizid: int, userid: optional(int, 0), status: optional(text, 'finished'), includepreviews: optional(bool, false) },
    (call, { quizid, userid, status, includepreviews }) => {
        const module = call.instance('quiz', quizid);
        checkReader(call, module, userid);
        // Abandoned attempts count as finished here, because isOver covers both. Any status other
        // than "all" or "finished" selects those still in progress or overdue. A userid of 0
        // becomes undefined so that attemptsAt falls back to the caller.
        const wanted = attemptsAt(call, module, userid || undefined)
            .filter((attempt) => status === 'all' || (status === 'finished') === isOver(attempt))
            .filter(({ isPreview }) => includepreviews || !isPreview);

        return { attempts: wanted.map((attempt) => attemptRecord(attempt, module)), warnings: [] };
    },
);

export const mod_quiz_get_user_best_grade = fn({ quizid: int, userid: optional(int, 0) }, (call, { quizid }) => {
    const grade = gradeOf(call.instance('quiz', quizid), attemptsOf(call.site), call.user.id);

    // A grade of 0 is still a grade, hence the comparison with undefined. Without a finished
    // attempt that is no preview, the grade field is left out altogether.
    return { hasgrade: grade !== undefined, ...(grade === undefined ? {} : { grade }), warnings: [] };
});

const feedbackFor = (module: Module, grade: number): string => {
    const settings = settingsOf(module);

    // Relies on the highest share coming first, as the first match wins. With a best grade of 10
    // and shares 0.8 and 0.5, a grade of 6 fails 8 and takes the text of 0.5. A grade below every
    // share gets an empty text.
    return settings.feedback.find(([from]) => grade >= from * settings.grade)?.[1] ?? '';
};

export const mod_quiz_get_quiz_feedback_for_grade = fn({ quizid: int, grade: text }, (call, { quizid, grade }) => ({
    feedbacktext: feedbackFor(call.instance('quiz', quizid), Number(grade)),
    feedbackinlinefiles: [],
    warnings: [],
}));

export const mod_quiz_get_combined_review_options = fn({ quizid: int, userid: optional(int, 0) }, (call, { quizid, userid }) => {
    const module = call.instance('quiz', quizid);
    checkReader(call, module, userid);
    const { hasReview, showsMarks } = settingsOf(module);
    const options = ['attempt', 'correctness', 'specificfeedback', 'generalfeedback', 'rightanswer', 'overallfeedback'].map(
        (name) => ({ name, value: Number(hasReview) }),
    );
    // Marks depend on showsMarks alone; the six other options all follow hasReview.
    const all = [{ name: 'marks', value: showsMarks ? 2 : 0 }, ...options];
    // Nothing may be shown of attempts that nobody made.
    const hasAttempts = attemptsAt(call, module, userid || undefined).length > 0;
    const some = hasAttempts ? all : all.map(({ name }) => ({ name, value: 0 }));

    return { someoptions: some, alloptions: all, warnings: [] };
});

/**
 * Names each question type once, in order of first appearance, including descriptions, which ask
 * nothing but still have to be shown.
 */
export const mod_quiz_get_quiz_required_qtypes = fn({ quizid: int }, (call, { quizid }) => ({
    questiontypes: [
        ...new Set(
            questionsOf(call.instance('quiz', quizid))
                .flat()
                .map(({ type }) => type),
        ),
    ],
    warnings: [],
}));

export const mod_quiz_start_attempt = fn(
    { quizid: int, preflightdata: values, forcenew: optional(bool, false) },
    (call, { quizid, preflightdata }) => {
        const module = call.instance('quiz', quizid);
        // Fetching the attempts also lets their time pass, so one that has run out is no longer in
        // progress when checkStart looks at it.
        const own = attemptsAt(call, module);
        checkStart(call, module, own);
        checkPreflight(call, module, preflightdata);
        // Must stay behind both checks: startAttempt stores the attempt at once, and nothing here
        // would take it out again.
        const attempt = startAttempt(call.site, call.user, module);
        call.noteUpdate(module, 'attempts');

        return { attempt: attemptRecord(attempt, module), warnings: [] };
    },
);

/** The attempt, if its questions may still be answered. */
function openAttempt(call: Call, id: number, preflight: Values, spared = 0): { attempt: Attempt; module: Module } {
    const found = findAttempt(call, id);
    // Has to run before the isOver test, or an attempt whose time ran out since the last call
    // would still be open. An overdue attempt gets past that test, so callers that must not accept
    // one have to look at the state themselves.
    letTimePass(call.site, found.module, found.attempt, spared);
    if (isOver(found.attempt)) {
        throw new SiteError('attemptalreadyclosed', 'This attempt has already been finished.');
    }
    checkPreflight(call, found.module, preflight);

    return found;
}

/**
 * The slot has to be the very object held in attempt.slots, since indexOf compares identity; a
 * copy would get the number 0.
 */
const placeOf = (call: Call, attempt: Attempt, slot: Slot): Place => ({
    call,
    module: attempt.module,
    usage: attempt.id,
    slot: attempt.slots.indexOf(slot) + 1,
});

/**
 * A negative page means all pages. The number shown differs from the slot number: a description
 * followed by two questions has slots 1, 2 and 3, but numbers null, 1 and 2.
 */
function showQuestions(call: Call, attempt: Attempt, module: Module, page = -1): Record<string, unknown>[] {
    const { preferredbehaviour } = settingsOf(module);

    return attempt.slots
        .filter((slot) => page < 0 || slot.page === page)
        .map((slot) => {
            // What asks nothing has no number.
            const number = asked(attempt).indexOf(slot) + 1 || null;

            return questionRecord(slot, { ...placeOf(call, attempt, slot), number }, preferredbehaviour);
        });
}

/** Some quizzes know no way back. */
function checkPage(attempt: Attempt, module: Module, page: number): void {
    // The page last viewed may be opened again, only earlier ones are refused: after page 2, page
    // 1 fails and page 2 works.
    if (settingsOf(module).navmethod === 'sequential' && page < attempt.page) {
        throw new SiteError('outofsequenceaccess', 'You cannot go back to this page.');
    }
}

export const mod_quiz_get_attempt_data = fn(
    { attemptid: int, page: int, preflightdata: values },
    (call, { attemptid, page, preflightdata }) => {
        const { attempt, module } = openAttempt(call, attemptid, preflightdata);
        // An overdue attempt is not over, so openAttempt lets it through and it is turned away
        // here. The summary has no such test and still shows its questions.
        if (attempt.state === 'overdue') {
            throw new SiteError('stateattemptoverdue', 'The time is over. The attempt can only be submitted.');
        }
        checkPage(attempt, module, page);

        return {
            attempt: attemptRecord(attempt, module),
            messages: [],
            nextpage: attempt.slots.some((slot) => slot.page > page) ? page + 1 : -1,
            questions: showQuestions(call, attempt, module, page),
            warnings: [],
        };
    },
);

export const mod_quiz_get_attempt_summary = fn(
    { attemptid: int, preflightdata: values },
    (call, { attemptid, preflightdata }) => {
        const { attempt, module } = openAttempt(call, attemptid, preflightdata);

        return { questions: showQuestions(call, attempt, module), warnings: [] };
    },
);

export const mod_quiz_get_attempt_review = fn({ attemptid: int, page: optional(int, -1) }, (call, { attemptid, page }) => {
    const { attempt, module } = findAttempt(call, attemptid, true);
    // Ends an attempt whose time ran out without a further call from its owner, so that it can be
    // reviewed right away.
    letTimePass(call.site, module, attempt);
    if (!isOver(attempt) || !settingsOf(module).hasReview) {
        throw new SiteError('noreview', 'You are not allowed to review this attempt.');
    }
    // Scales the marks to the quiz's grade: 3 of 4 marks with a best grade of 10 make 7.5, sent as
    // "7.50". The feedback is chosen by the unrounded value.
    const grade = (sumOf(module, attempt) / maximumOf(module)) * settingsOf(module).grade;
    const feedback = feedbackFor(module, grade);

    return {
        grade: grade.toFixed(2),
        attempt: attemptRecord(attempt, module),
        additionaldata: feedback ? [{ id: 'feedback', title: 'Feedback', content: feedback }] : [],
        questions: showQuestions(call, attempt, module, page),
        warnings: [],
    };
});

/** Takes the answers of one page, as long as they belong to its last state. */
function takeAnswers(call: Call, attempt: Attempt, data: Values, take: (slot: Slot, answers: Answers) => void): void {
    const given = data.flatMap(({ name, value }) => {
        // A name such as "q12:3_answer" yields slot 3 and field "answer", and
        // "q12:3_:sequencecheck" yields the field ":sequencecheck". Names of any other form are
        // dropped without an error.
        const [, slot, field] = /^q\d+:(\d+)_(.+)$/.exec(name) ?? [];

        return slot ? [{ slot: attempt.slots[Number(slot) - 1], field, value }] : [];
    });
    // All slots are checked before the first is taken, so one outdated question rejects the whole
    // page and leaves nothing half stored.
    if (given.some(({ slot, field, value }) => field === ':sequencecheck' && Number(value) !== slot.sequence)) {
        throw new SiteError('submissionoutofsequencefriendlymessage', 'You have clicked on something that is out of date.');
    }
    for (const [slot, fields] of Map.groupBy(given, (entry) => entry.slot)) {
        const given = fields.filter(({ field }) => field !== ':sequencecheck');
        const answers = Object.fromEntries(given.map(({ field, value }) => [field, value]));
        // Files are dealt with before the answers are passed on, and only for slots that are not
        // over yet. The slot goes to take in either case.
        if (!slot.isOver) {
            keepFiles(slot.question, answers, placeOf(call, attempt, slot));
        }
        take(slot, answers);
    }
}

export const mod_quiz_save_attempt = fn(
    { attemptid: int, data: values, preflightdata: values },
    (call, { attemptid, data, preflightdata }) => {
        const { attempt } = openAttempt(call, attemptid, preflightdata);
        // Goes through save, not answer, and leaves the attempt's modified time alone; that moves
        // only when answers are handed in.
        takeAnswers(call, attempt, data, save);

        return { status: true, warnings: [] };
    },
);

export const mod_quiz_process_attempt = fn(
    {
        attemptid: int,
        data: values,
        finishattempt: optional(bool, false),
        timeup: optional(bool, false),
        preflightdata: values,
    },
    (call, { attemptid, data, finishattempt, timeup, preflightdata }) => {
        const found = findAttempt(call, attemptid);
        const { latest, overduehandling, preferredbehaviour } = settingsOf(found.module);
        // An attempt that was over before this call skips this block and gets the error from
        // openAttempt; one that runs out right now gets a normal reply. With an end at 1000 and
        // latest at 60, answers arriving at 1030 are still taken, while at 1061 autosubmit
        // finishes the attempt without them.
        if (!isOver(found.attempt)) {
            letTimePass(call.site, found.module, found.attempt, latest);
            if (isOver(found.attempt)) {
                // What comes too late is not taken, and that is no error.
                return { state: found.attempt.state, warnings: [] };
            }
        }
        // Needs the same allowance as above; without it, letTimePass would close an attempt that
        // is within its last seconds.
        const { attempt, module } = openAttempt(call, attemptid, preflightdata, latest);
        attempt.modified = now();
        const end = endOf(module, attempt);
        // The client may report that time is up before the site's own clock says so; either is
        // enough.
        const isTimeUp = timeup || (end > 0 && now() > end);
        // An overdue attempt can still be finished below, but its new answers are ignored.
        if (attempt.state === 'inprogress') {
            takeAnswers(call, attempt, data, (slot, answers) => answer(slot, answers, preferredbehaviour));
        }
        if (finishattempt || (isTimeUp && overduehandling === 'autosubmit')) {
            endAttempt(call.site, module, attempt);
            // With automatic tracking, handing in is enough for completion, whatever the grade.
            // The caller is the attempt's owner, as findAttempt was not asked to open those of
            // others.
            if (module.completion === CompletionTracking.automatic) {
                call.site.setCompletion(call.user.id, module.id, CompletionState.complete);
            }
        } else if (isTimeUp) {
            // Reached only when nobody asked to finish and the quiz does not submit by itself.
            // Answers that came within the allowance have been taken by then.
            attempt.state = overduehandling === 'graceperiod' ? 'overdue' : 'abandoned';
        }

        return { state: attempt.state, warnings: [] };
    },
);

const seen = () => ({ status: true, warnings: [] });

export const mod_quiz_view_attempt = fn(
    { attemptid: int, page: int, preflightdata: values },
    (call, { attemptid, page, preflightdata }) => {
        const { attempt, module } = openAttempt(call, attemptid, preflightdata);
        // Must come before the page is stored, or the comparison would be with the new page itself
        // and never refuse anything.
        checkPage(attempt, module, page);
        attempt.page = page;

        return seen();
    },
);
export const mod_quiz_view_attempt_summary = fn({ attemptid: int, preflightdata: values }, seen);
export const mod_quiz_view_attempt_review = fn({ attemptid: int }, seen);
