/*
 * Answers the calls with which a learner takes a lesson and a teacher looks at it. The state is in
 * the retakes: launching begins one, showing a page notes where the learner is, an answer or a
 * button adds to it, and finishing closes and grades it. All four pass through enter first, which
 * throws if the lesson is shut to the user. Who teaches the course, or looks back in review, moves
 * through the same pages without a trace in a retake. Jumps are worked out by lead, and settle
 * skips pages that have nothing to show.
 */
import { LessonJump, LessonPageKind } from '../../../src/addon/mod/lesson/constants.ts';
import { activitiesOf, activityRecord, completeActivity, viewActivity } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import { bool, fn, int, list, optional, record, text } from '../../functions.ts';
import { gradeActivity } from '../../gradebook.ts';
import type { Part } from '../../parts.ts';
import { context, now, type Module } from '../../state.ts';
import { enter, knowsPassword, reasonsAgainst } from './access.ts';
import { type Form, follow, judge, type Verdict } from './judge.ts';
import { isQuestion, type Page, pagesOf, settingsOf, typeOf } from './pages.ts';
import { drawFeedback, drawPage } from './render.ts';
import {
    beginRetake,
    finishedBy,
    givenUpStarts,
    openRetake,
    type Retake,
    retakesAt,
    scoreOf,
    seenIn,
    standingOf,
} from './retakes.ts';
import { fillSchool } from './school.ts';
import { say } from './texts.ts';

export { mod_lesson_get_attempts_overview, mod_lesson_get_user_attempt } from './reports.ts';

export const part: Part = { school: fillSchool };

const password = optional(text, '');
const mediaArea = (module: Module): string => `${context.module(module.id)}/mod_lesson/mediafile/0`;

/** What everybody learns of a lesson, and the rest for those who may enter. */
function lessonRecord(call: Call, module: Module, isOpen: boolean): Record<string, unknown> {
    // What is left in settings goes out as it is, so a new setting that must not be told has to be
    // taken out here too. Of the password, the record says only whether there is one. Spreading
    // false adds nothing, so who does not know the word gets just the activity record and
    // allowofflineattempts.
    const { pages: _pages, password: word, next: _next, allowofflineattempts, ...settings } = settingsOf(module);
    const media = call.site.filesIn(mediaArea(module)).map((file) => call.file(file));

    return {
        ...activityRecord(call, module),
        allowofflineattempts,
        ...(isOpen && {
            ...settings,
            usepassword: !!word,
            mediafile: media.length ? media[0].filename : '',
            mediafiles: media,
            mediawidth: 640,
            mediaheight: 480,
        }),
    };
}

export const mod_lesson_get_lessons_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    lessons: activitiesOf(call, 'lesson', courseids).map((module) => lessonRecord(call, module, knowsPassword(call, module, ''))),
    warnings: [],
}));

/**
 * Does not go through enter, so a wrong word or a passed deadline gives a record and no error.
 */
export const mod_lesson_get_lesson = fn({ lessonid: int, password }, (call, values) => {
    const module = call.instance('lesson', values.lessonid);

    return { lesson: lessonRecord(call, module, knowsPassword(call, module, values.password)), warnings: [] };
});

export const mod_lesson_view_lesson = fn({ lessonid: int, password }, (call, values) => {
    // Passing true for review lets in those who have used up their only retake. The line comes
    // first, as it throws when the user may not enter.
    enter(call, values.lessonid, values.password, true);

    return viewActivity(call, 'lesson', values.lessonid);
});

const teaches = (call: Call, module: Module): boolean => call.site.teaches(call.user, module.course);

export const mod_lesson_get_lesson_access_information = fn({ lessonid: int }, (call, { lessonid }) => {
    const module = call.instance('lesson', lessonid);
    const open = openRetake(call.site, module, call.user.id);
    // mod_lesson_get_page_data sets lastPage, so a retake that was launched without seeing a page
    // does not count as left.
    const hasBegun = !!open?.lastPage;

    return {
        canmanage: teaches(call, module),
        cangrade: teaches(call, module),
        canviewreports: teaches(call, module),
        reviewmode: false,
        attemptscount: finishedBy(call.site, module, call.user.id).length,
        lastpageseen: open?.lastPage ?? 0,
        leftduringtimedsession: hasBegun,
        firstpageid: pagesOf(call.site, module)[0]?.id ?? 0,
        preventaccessreasons: reasonsAgainst(call, module),
        warnings: [],
    };
});

/**
 * A page names only the one after it; the one before is found as the page whose next is this one,
 * or 0 if there is none. With hasContents false, title and contents are missing, not empty.
 */
const pageRecord = (call: Call, module: Module, page: Page, hasContents: boolean) => ({
    id: page.id,
    lessonid: module.instance,
    nextpageid: page.next,
    prevpageid: pagesOf(call.site, module).find(({ next }) => next === page.id)?.id ?? 0,
    qtype: LessonPageKind[page.kind],
    qoption: page.option,
    type: typeOf(page),
    typeid: LessonPageKind[page.kind],
    typestring: page.kind,
    layout: true,
    display: true,
    displayinmenublock: page.inMenu,
    ...(hasContents && { title: call.name(page.title), contents: call.text(page.contents), contentsformat: 1 }),
});

/**
 * Learners get titles and contents only of the pages in the menu. The lists answerids and jumps
 * run side by side: the first jump belongs to the first answer.
 */
export const mod_lesson_get_pages = fn({ lessonid: int, password }, (call, values) => {
    const module = enter(call, values.lessonid, values.password, true);

    return {
        pages: pagesOf(call.site, module).map((page) => ({
            page: pageRecord(call, module, page, page.inMenu || teaches(call, module)),
            answerids: page.answers.map(({ id }) => id),
            jumps: page.answers.map(({ jumpto }) => jumpto),
            filescount: 0,
            filessizetotal: 0,
        })),
        warnings: [],
    };
});

/** Where a jump leads to. To find what is unseen works for learners only. */
function lead(call: Call, module: Module, page: Page, jump: number, seen: ReadonlySet<number>): Page | undefined {
    const isForLearners = jump === LessonJump.clusterJump || jump === LessonJump.unseenBranchPage;
    const way = isForLearners && teaches(call, module) ? LessonJump.nextPage : jump;
    const pages = pagesOf(call.site, module);

    // The page is looked up again so that follow gets it out of the same array. No result means
    // the end of the lesson, and callers turn it into endOfLesson.
    return follow(
        pages,
        pages.find(({ id }) => id === page.id)!,
        way,
        seen,
    );
}

/** The page itself, or where those lead that have nothing to show. */
function settle(call: Call, module: Module, page: Page | undefined, seen: ReadonlySet<number>): Page | undefined {
    // Pages that are neither questions nor branch tables only pass on, by the jump of their first
    // answer, so they need one. A way with more steps than the lesson has pages must have come
    // back to a page: with 4 pages, the sixth round throws instead of going on for ever.
    for (let steps = 0; page && !isQuestion(page) && page.kind !== 'branchTable'; steps++) {
        if (steps > pagesOf(call.site, module).length) {
            throw new SiteError('jumptonowhere', 'The pages of this lesson lead in a circle.');
        }
        page = lead(call, module, page, page.answers[0].jumpto, seen);
    }

    return page;
}

export const mod_lesson_get_pages_possible_jumps = fn({ lessonid: int }, (call, { lessonid }) => {
    const module = call.instance('lesson', lessonid);
    const pages = pagesOf(call.site, module);
    const seen = seenIn(openRetake(call.site, module, call.user.id));

    // Every jump is worked out as things stand now, with what the open retake has seen. The target
    // is not settled, so it may be a page with nothing to show; mod_lesson_get_page_data then
    // names the one to go to.
    return {
        jumps: pages.flatMap((page) =>
            page.answers.map(({ id, jumpto }) => ({
                pageid: page.id,
                answerid: id,
                jumpto,
                calculatedjump: lead(call, module, page, jumpto, seen)?.id ?? LessonJump.endOfLesson,
            })),
        ),
        warnings: [],
    };
});

function findPage(call: Call, module: Module, pageid: number): Page {
    const page = pagesOf(call.site, module).find(({ id }) => id === pageid);
    if (!page) {
        throw new SiteError('cannotfindpages', 'This page is not in the lesson any more.');
    }

    return page;
}

export const mod_lesson_launch_attempt = fn(
    { lessonid: int, password, pageid: optional(int, 0), review: optional(bool, false) },
    (call, values) => {
        const module = enter(call, values.lessonid, values.password, values.review);
        // Teachers and those who look back get the same empty reply, but no retake is begun for
        // them.
        if (!teaches(call, module) && !values.review) {
            beginRetake(call.site, module, call.user.id);
            call.noteUpdate(module, 'timers');
        }

        return { messages: [], warnings: [] };
    },
);

const teacherMessages = (call: Call, module: Module): { timer: { message: string }[]; jumps: { message: string }[] } => {
    const isTeacher = teaches(call, module);
    const jumps = pagesOf(call.site, module).flatMap(({ answers }) => answers.map(({ jumpto }) => jumpto));
    const isUnseen = jumps.some((jump) => jump === LessonJump.clusterJump || jump === LessonJump.unseenBranchPage);

    return {
        timer: isTeacher && settingsOf(module).timelimit ? [{ message: say('teachertimer') }] : [],
        jumps: isTeacher && isUnseen ? [{ message: say('teacherjumps') }] : [],
    };
};

function pageMessages(call: Call, module: Module, page: Page): { message: string; type: string }[] {
    const { grade: max, minquestions, retake } = settingsOf(module);
    const { timer, jumps } = teacherMessages(call, module);
    const messages = [...timer, ...jumps];
    const score = scoreOf(call.site, module, openRetake(call.site, module, call.user.id));
    // Only on a branch table, and only once something is answered. If 2 questions are answered and
    // 3 are needed, the learner is told so; the score so far is added if the lesson can be taken
    // only once.
    if (!teaches(call, module) && page.kind === 'branchTable' && minquestions && score.answers) {
        if (score.questions < minquestions) {
            messages.push({ message: say('toofew', score.questions, minquestions) });
        }
        if (!retake) {
            messages.push({ message: say('right', score.earned) });
            // The grade is a percentage here: 66.67 with a maximum of 10 is told as 6.7. Without a
            // maximum there is no grade to tell.
            if (max) {
                messages.push({ message: say('gradenow', Number(((score.grade * max) / 100).toFixed(1)), max) });
            }
        }
    }

    return messages.map((message) => ({ ...message, type: '' }));
}

export const mod_lesson_get_page_data = fn(
    { lessonid: int, pageid: int, password, review: optional(bool, false), returncontents: optional(bool, false) },
    (call, values) => {
        const module = enter(call, values.lessonid, values.password, values.review);
        const common = { displaymenu: settingsOf(module).displayleft, reviewmode: values.review, warnings: [] };
        const wanted = values.pageid === LessonJump.endOfLesson ? undefined : findPage(call, module, values.pageid);
        const open = openRetake(call.site, module, call.user.id);
        const page = settle(call, module, wanted, seenIn(open));
        // If the page asked for only passes on, the reply has no page but the id where to go, and
        // the client has to ask again for that one.
        if (!page || page.id !== wanted?.id) {
            return {
                ...common,
                newpageid: page?.id ?? LessonJump.endOfLesson,
                ongoingscore: '',
                progress: null,
                answers: [],
                messages: [],
            };
        }
        // Comes after the check above, so a page that was skipped is not noted. Looking back must
        // not move the place either.
        if (open && !values.review && !teaches(call, module)) {
            open.lastPage = page.id;
        }

        // A secretive site keeps the jumps and scores of the answers from learners, unless the
        // lesson may be taken offline.
        const isTold = !call.site.habits.has('secretive') || teaches(call, module) || settingsOf(module).allowofflineattempts;

        return {
            ...common,
            page: pageRecord(call, module, page, true),
            newpageid: null,
            ...(values.returncontents && { pagecontent: drawPage(call, module, page) }),
            ...standingOf(call, module, values.review),
            answers: page.answers.map((answer) => ({
                id: answer.id,
                answerfiles: [],
                responsefiles: [],
                ...(isTold && { jumpto: answer.jumpto, grade: 0, score: answer.score, flags: 0 }),
                ...(values.returncontents && {
                    answer: call.text(answer.text),
                    answerformat: 1,
                    response: call.text(answer.response),
                    responseformat: 1,
                }),
            })),
            messages: pageMessages(call, module, page),
        };
    },
);

/** The retake in which answers count, as long as there is time. */
function currentRetake(call: Call, module: Module): Retake {
    const retake = beginRetake(call.site, module, call.user.id);
    // With a limit of 600 seconds an answer is taken until 660 seconds after the start; a limit of
    // 0 is none.
    const { timelimit } = settingsOf(module);
    // What was on its way when the time was up still counts.
    if (timelimit && now() > retake.started + timelimit + 60) {
        throw new SiteError('eolstudentoutoftime', say('outoftime'));
    }
    // Moves on with each answer or button, so until the retake is finished it is the time of the
    // last action.
    retake.ended = now();

    return retake;
}

export const mod_lesson_process_page = fn(
    {
        lessonid: int,
        pageid: int,
        data: list(record({ name: text, value: text })),
        password,
        review: optional(bool, false),
    },
    (call, values) => {
        const module = enter(call, values.lessonid, values.password, values.review);
        const page = findPage(call, module, values.pageid);
        const form: Form = new Map(values.data.map(({ name, value }) => [name, value]));
        const isCounted = !teaches(call, module) && !values.review;
        // Without a retake nothing below is kept, but the answer is judged all the same, so
        // teachers and those who look back still get feedback.
        const retake = isCounted ? currentRetake(call, module) : undefined;
        // Must come before standingOf is called, so that the standing in the reply already has
        // this step in it.
        const outcome = isQuestion(page)
            ? processAnswer(call, module, page, form, retake, values.review)
            : pressButton(call, module, page, Number(form.get('jumpto') ?? LessonJump.nextPage), retake);
        if (retake) {
            call.noteUpdate(module, isQuestion(page) ? 'questionattempts' : 'pagesviewed');
        }
        const { jumps, timer } = teacherMessages(call, module);

        return {
            reviewmode: values.review,
            displaymenu: settingsOf(module).displayleft,
            ...standingOf(call, module, values.review),
            ...outcome,
            messages: [...jumps, ...timer, ...outcome.messages].map((message) => ({ ...message, type: '' })),
            warnings: [],
        };
    },
);

/**
 * The fields that both kinds of page must send, with the values for nothing to report. A spread
 * copies only the top level, so results share this messages array: replace it, do not push to it.
 */
const noVerdict = {
    nodefaultresponse: false,
    feedback: '',
    attemptsremaining: null as number | null,
    correctanswer: false,
    noanswer: false,
    isessayquestion: false,
    maxattemptsreached: false,
    response: '',
    studentanswer: '',
    userresponse: '',
    messages: [] as { message: string }[],
};

function pressButton(call: Call, module: Module, page: Page, jump: number, retake?: Retake) {
    const target = lead(call, module, page, jump, seenIn(retake));
    const newpageid = target?.id ?? LessonJump.endOfLesson;
    // Keeps where the button really led, not the jump it carried; without a retake the line does
    // nothing. It comes after lead, so this view plays no part in choosing the target.
    retake?.views.push({ page: page.id, to: newpageid, time: now() });

    return { ...noVerdict, newpageid, inmediatejump: true };
}

/**
 * Judges the answer, keeps it, then decides where to go. The order matters: the limit is first
 * checked against the tries before this one, and once the answer is kept the same count includes
 * it.
 */
function processAnswer(call: Call, module: Module, page: Page, form: Form, retake: Retake | undefined, isReview: boolean) {
    const { custom, feedback, maxattempts, retake: mayRetake, review } = settingsOf(module);
    const pages = pagesOf(call.site, module);
    const isEssay = page.kind === 'essay';
    const verdict = judge(pages, page, form, custom);
    const result = { ...noVerdict, inmediatejump: false, newpageid: page.id, isessayquestion: isEssay };
    // A missing answer costs no try: nothing is kept and the learner stays on the page.
    if (verdict.isMissing) {
        return { ...result, noanswer: true, feedback: say('noanswer') };
    }
    const seen = seenIn(retake);
    const leadTo = (jump: number): number => lead(call, module, page, jump, seen)?.id ?? LessonJump.endOfLesson;
    // In review the tries are counted in the last finished retake. Without any retake the count is
    // 0.
    const last = isReview ? finishedBy(call.site, module, call.user.id).at(-1) : retake;
    const countTries = (): number => (last?.given ?? []).filter((given) => given.page === page.id).length;
    if (retake && maxattempts && countTries() >= maxattempts) {
        const newpageid = leadTo(LessonJump.nextPage);

        return { ...result, maxattemptsreached: true, feedback: say('maximum'), newpageid };
    }
    // If the lesson may be taken only once, only the retake with number 0 takes answers.
    if (retake && (mayRetake || !retake.number)) {
        retake.given.push(toGiven(page, verdict));
        // leadTo reads the same set. Without this line a jump to something unseen could lead back
        // to the page just answered.
        seen.add(page.id);
    }

    let to = verdict.to;
    let [isOver, left] = [false, 0];
    // A wrong answer that would stay on the page uses up a try. With maxattempts 3, the first
    // leaves 2, and the third goes on to the next page with isOver. With 1, the first wrong answer
    // already goes on, but without isOver; with 0 there is no limit and left stays 0. A wrong
    // answer with another jump keeps its own target.
    if (retake && !verdict.isRight && to === LessonJump.thisPage) {
        if (maxattempts && countTries() >= maxattempts) {
            to = LessonJump.nextPage;
            isOver = maxattempts > 1;
        } else if (maxattempts > 1) {
            left = maxattempts - countTries();
        }
    }
    const mayTryAgain = review && !verdict.isRight && !isEssay;
    // Silent means that the verdict brings no response, the lesson gives no usual feedback and
    // there is no second try to offer. Then response and feedback stay empty, and
    // nodefaultresponse says so.
    const isSilent = !verdict.response && !feedback && !mayTryAgain;
    const usual = isEssay ? 'essay' : verdict.isRight ? 'correct' : 'wrong';
    const response = verdict.response || (isSilent ? '' : say(usual));
    const again = mayTryAgain ? say(countTries() === 1 ? 'firstwrong' : 'secondpluswrong') : '';

    return {
        ...result,
        newpageid: leadTo(to),
        nodefaultresponse: isSilent,
        feedback: response && drawFeedback(call, page, verdict, response, again),
        correctanswer: verdict.isRight,
        attemptsremaining: left,
        maxattemptsreached: isOver,
        response,
        studentanswer: verdict.shown,
        userresponse: verdict.kept,
        messages:
            left && review && !isReview ? [{ message: say(left === 1 ? 'attemptremaining' : 'attemptsremaining', left) }] : [],
    };
}

/** Essays are kept with what a teacher will say to them. */
const toGiven = (page: Page, { answer, isRight, kept }: Verdict): Retake['given'][number] => ({
    page: page.id,
    answer: answer?.id ?? 0,
    isRight,
    text: kept,
    isEssay: page.kind === 'essay',
    score: 0,
    time: now(),
});

export const mod_lesson_finish_attempt = fn(
    { lessonid: int, password, outoftime: optional(bool, false), review: optional(bool, false) },
    (call, values) => {
        const module = enter(call, values.lessonid, values.password, values.review);
        const { grade: max, modattempts, next } = settingsOf(module);
        const retake = values.review ? undefined : openRetake(call.site, module, call.user.id);
        // If no retake is open, the last finished one is reported, but not graded again.
        const shown = retake ?? finishedBy(call.site, module, call.user.id).at(-1);
        const score = scoreOf(call.site, module, shown);
        const entries: { name: string; value: unknown; message: string }[] = [];
        const tell = (name: string, value: unknown, message = ''): void => void entries.push({ name, value, message });

        if (teaches(call, module)) {
            tell('displayofgrade', true, say('teacheronly'));
        } else {
            // isFinished and grade are set first because gradeBest reads the finished retakes.
            // Without answers or a maximum the grade is null, which gradeBest passes over.
            if (retake) {
                retake.isFinished = true;
                retake.ended = now();
                retake.grade = score.answers && max ? score.grade : null;
                completeActivity(call, module);
                gradeBest(call, module);
                call.noteUpdate(module, 'grades');
            }
            if (values.outoftime) {
                tell('eolstudentoutoftime', true, say('outoftime'));
            }
            if (score.answers) {
                const { custom } = settingsOf(module);
                tell('numberofpagesviewed', score.questions, say('counted', score.questions));
                tell(
                    'numberofcorrectanswers',
                    score.earned,
                    custom ? say('points', score.earned, score.total) : say('right', score.earned),
                );
                if (max) {
                    const grade = Number(((score.grade * max) / 100).toFixed(1));
                    tell('yourcurrentgradeisoutof', { grade, total: max }, say('gradenow', grade, max));
                }
            } else {
                // Without answers, a graded lesson that has questions reports that nothing was
                // recorded; one without a grade or without questions just says well done.
                const asks = max > 0 && pagesOf(call.site, module).some(isQuestion);
                tell(asks ? 'noattemptrecordsfound' : 'welldone', true, say(asks ? 'nothing' : 'welldone'));
            }
            if (modattempts) {
                // Looking back starts at the first page that was answered. Without one the address
                // has no page id.
                const first = shown?.given[0]?.page;
                tell('reviewlesson', `${call.url}/mod/lesson/view.php?id=${module.id}${first ? `&pageid=${first}` : ''}`);
            }
        }
        // The setting holds the name of an activity, and the first of that name on the whole site
        // is taken. Teachers get this link too; if no activity has the name, there is none.
        const target = next && [...call.site.modules.values()].find(({ name }) => name === next);
        if (target) {
            const address = `${call.url}/mod/${target.modname}/view.php?id=${target.id}`;
            tell('activitylink', `<a class="centerpadded lessonbutton" href="${address}">Go on to ${call.name(next)}</a>`);
        }

        return {
            // A flag is 1, everything else is written as JSON.
            data: entries.map((entry) => ({ ...entry, value: entry.value === true ? '1' : JSON.stringify(entry.value) })),
            messages: [],
            warnings: [],
        };
    },
);

/** The gradebook has the best of all retakes. */
function gradeBest(call: Call, module: Module): void {
    // The empty list removes a grade of null, while a 0 stays in. Grades are percentages: a best
    // of 80 with a maximum of 10 goes to the gradebook as 8.
    const grades = finishedBy(call.site, module, call.user.id).flatMap(({ grade }) => grade ?? []);
    const { grade: max } = settingsOf(module);
    if (grades.length && max) {
        gradeActivity(call.site, call.user.id, module, { grade: (Math.max(...grades) * max) / 100 });
    }
}

/** The retake with this number, of a learner whom the user may look at. */
function findRetake(call: Call, lessonid: number, number: number, userid = 0): Retake | undefined {
    // A userid of 0 means the user who asks. A number that no retake has gives undefined, which
    // the two functions below turn into an empty list.
    const module = call.instance('lesson', lessonid);
    const user = userid || call.user.id;
    if (user !== call.user.id && !teaches(call, module)) {
        throw new SiteError('nopermissions', 'You may not see the answers of others.');
    }

    return retakesAt(call.site, module, user).find((retake) => retake.number === number);
}

/**
 * A pageid of 0 and correct false switch their filters off. The id is made of the page and the
 * place in this reply, counted after filtering: the third row, if on page 12, is 1202.
 */
export const mod_lesson_get_questions_attempts = fn(
    {
        lessonid: int,
        attempt: int,
        correct: optional(bool, false),
        pageid: optional(int, 0),
        userid: optional(int, 0),
    },
    (call, { lessonid, attempt, correct, pageid, userid }) => ({
        attempts: (findRetake(call, lessonid, attempt, userid)?.given ?? [])
            .filter((given) => (!correct || given.isRight) && (!pageid || given.page === pageid))
            .map((given, index) => ({
                id: given.page * 100 + index,
                lessonid,
                pageid: given.page,
                userid: userid || call.user.id,
                answerid: given.answer,
                retry: attempt,
                correct: Number(given.isRight),
                useranswer: given.text,
                timeseen: given.time,
            })),
        warnings: [],
    }),
);

export const mod_lesson_get_content_pages_viewed = fn(
    { lessonid: int, lessonattempt: int, userid: optional(int, 0) },
    (call, { lessonid, lessonattempt, userid }) => ({
        pages: (findRetake(call, lessonid, lessonattempt, userid)?.views ?? []).map(({ page, time, to }, index) => ({
            id: page * 100 + index,
            lessonid,
            userid: userid || call.user.id,
            pageid: page,
            retry: lessonattempt,
            flag: 0,
            timeseen: time,
            nextpageid: to,
        })),
        warnings: [],
    }),
);

export const mod_lesson_get_user_timers = fn({ lessonid: int, userid: optional(int, 0) }, (call, { lessonid, userid }) => {
    const user = userid || call.user.id;
    const module = call.instance('lesson', lessonid);

    const retakes = retakesAt(call.site, module, user);

    // Starts that were given up count as timers as well. Sorted by start, they get ids by their
    // place, so the second timer of instance 5 is 501. The lessontime is a moment, the end, and
    // not a length.
    return {
        timers: [...givenUpStarts(call.site, module, user), ...retakes]
            .toSorted((a, b) => a.started - b.started)
            .map(({ ended, isFinished, started }, index) => ({
                id: module.instance * 100 + index,
                lessonid,
                userid: user,
                starttime: started,
                lessontime: ended,
                completed: Number(isFinished),
            })),
        warnings: [],
    };
});
