// What teachers see of everybody's retakes, and learners of their own.
import { GroupMode } from '../../../src/core/course/providers/groups-constants.ts';
import type { Call } from '../../call.ts';
import { fullName } from '../../people.ts';
import { notAllowed, SiteError } from '../../errors.ts';
import { fn, int, optional } from '../../functions.ts';
import type { Module } from '../../state.ts';
import { escapeHtml } from './judge.ts';
import { isQuestion, type Page, type PageKind, pagesOf, settingsOf } from './pages.ts';
import { asksAnything, type Given, type Retake, retakesAt, scoreOf } from './retakes.ts';

/**
 * Typed by PageKind, so a new kind of page fails the type check until it has a label here. The
 * label goes out as qtype in mod_lesson_get_user_attempt.
 */
const kinds: Record<PageKind, string> = {
    shortAnswer: 'Short answer',
    trueFalse: 'True/false',
    multichoice: 'Multichoice',
    matching: 'Matching',
    numerical: 'Numerical',
    essay: 'Essay',
    branchTable: 'Content',
    endOfBranch: 'End of branch',
    cluster: 'Cluster',
    endOfCluster: 'End of cluster',
};

/** Those of a group, or of everybody. A teacher who sees only their own groups gets the first of them in place of all. */
function retakesOfGroup(call: Call, module: Module, groupId: number): Retake[] {
    const { groups } = call.site.courses.get(module.course)!;
    // Both have to hold: a teacher bound to their own groups still sees everybody where the lesson
    // does not keep its groups separate.
    const isLimited = call.user.seesOwnGroups && module.groupmode === GroupMode.separate;
    const offered = isLimited ? groups.filter(({ members }) => members.has(call.user.id)) : groups;
    // With groupId 0 and no limit this stays undefined, which means everybody. With groupId 0 and
    // a limit, the first of the teacher's own groups is taken. With groupId 7, that group is taken
    // if it is among those offered.
    const group = groupId || isLimited ? offered.find(({ id }) => !groupId || id === groupId) : undefined;
    // A group that does not exist, one outside the teacher's reach and a limited teacher without
    // groups all end here. Otherwise an undefined group would let the retakes of everybody through
    // below.
    if ((groupId || isLimited) && !group) {
        throw new SiteError('notingroup', 'Sorry, but you need to be part of a group to see this page.');
    }

    return retakesAt(call.site, module).filter(({ user }) => !group || group.members.has(user));
}

/**
 * The figures at the top come from finished retakes, while the list of students also holds retakes
 * still under way. So numofattempts can be smaller than the number of attempts listed under the
 * students.
 */
export const mod_lesson_get_attempts_overview = fn(
    { lessonid: int, groupid: optional(int, 0) },
    (call, { lessonid, groupid }) => {
        const module = call.instance('lesson', lessonid);
        if (!call.site.teaches(call.user, module.course)) {
            throw notAllowed('View lesson reports');
        }
        const retakes = retakesOfGroup(call, module, groupid);
        // Without retakes the data is left out altogether, so a caller has to expect an answer
        // that holds nothing but warnings.
        if (!retakes.length) {
            return { warnings: [] };
        }
        const finished = retakes.filter(({ isFinished }) => isFinished);
        const times = finished.map(({ ended, started }) => ended - started);
        // Drops a grade of null but keeps a grade of 0, which has to count in the average: 0, 50
        // and 100 give 50. An empty list is turned into null further down, since Math.max of
        // nothing is -Infinity.
        const grades = finished.flatMap(({ grade }) => grade ?? []);
        const students = Map.groupBy(retakes, ({ user }) => user);

        return {
            data: {
                lessonscored: asksAnything(pagesOf(call.site, module)) && settingsOf(module).grade > 0,
                numofattempts: finished.length,
                avescore: grades.length ? grades.reduce((sum, grade) => sum + grade, 0) / grades.length : null,
                highscore: grades.length ? Math.max(...grades) : null,
                lowscore: grades.length ? Math.min(...grades) : null,
                avetime: times.length ? times.reduce((sum, time) => sum + time, 0) : null,
                hightime: times.length ? Math.max(...times) : null,
                lowtime: times.length ? Math.min(...times) : null,
                students: [...students].map(([id, own]) => ({
                    id,
                    fullname: fullName(call.site.users.get(id)!),
                    bestgrade: Math.max(0, ...own.map(({ grade }) => grade ?? 0)),
                    attempts: own.map(({ ended, grade, isFinished, number, started }) => ({
                        try: number,
                        grade,
                        timestart: started,
                        timeend: isFinished ? ended : 0,
                        end: Number(isFinished),
                    })),
                })),
            },
            warnings: [],
        };
    },
);

/**
 * Lays the pages of a lesson beside what one retake holds for them. A retake that is not found is
 * no error: the pages still come, greyed out, with a grade of 0 and completed set to -1.
 */
export const mod_lesson_get_user_attempt = fn(
    { lessonid: int, userid: int, lessonattempt: int },
    (call, { lessonid, userid, lessonattempt }) => {
        const module = call.instance('lesson', lessonid);
        if (userid !== call.user.id && !call.site.teaches(call.user, module.course)) {
            throw new SiteError('nopermissions', 'You may not see the answers of others.');
        }
        // beginRetake numbers retakes from 0, so lessonattempt 0 is a learner's first.
        const retake = retakesAt(call.site, module, userid).find(({ number }) => number === lessonattempt);
        // Only the kind is handed to isQuestion, so it has to decide from that alone.
        const pages = pagesOf(call.site, module).filter(({ kind }) => isQuestion({ kind } as Page) || kind === 'branchTable');
        const { earned, total } = scoreOf(call.site, module, retake);

        return {
            answerpages: pages.map((page) => {
                // A question can have several tries in one retake. The latest is shown, though
                // scoreOf may count the earlier ones too.
                const given = retake?.given.findLast((entry) => entry.page === page.id);

                return {
                    title: call.name(page.title),
                    contents: call.text(page.contents),
                    qtype: kinds[page.kind],
                    grayout: Number(isQuestion(page) ? !given : !retake?.views.some((view) => view.page === page.id)),
                    answerdata: isQuestion(page) ? drawAnswers(call, page, given) : drawButtons(call, page),
                };
            }),
            userstats: {
                grade: retake?.grade ?? 0,
                completed: retake?.isFinished ? retake.ended : 0,
                timetotake: retake ? retake.ended - retake.started : 0,
                gradeinfo: { earned, total },
            },
            ...(retake?.isFinished ? {} : { completed: -1 }),
            warnings: [],
        };
    },
);

const drawButtons = (call: Call, page: Page) => ({
    score: '',
    response: '',
    responseformat: 1,
    answers: page.answers.map(({ text }) => [`<input type="button" class="btn" value="${escapeHtml(text)}"> ${call.text('')}`]),
});

/**
 * Draws each answer as a row of HTML and a statistic. Kinds without an entry in rows, such as
 * trueFalse and multichoice, fall back to choices.
 */
function drawAnswers(call: Call, page: Page, given?: Given) {
    const statistic = given ? '100% chose this' : 'No one has answered this';
    // For matching, the parts stand in the order of the rows; for a choice of several, they are
    // the ids of the answers. An empty text gives one empty part, which matches no id.
    const chosen = given?.text.split(',') ?? [];
    const input = (value: string): string => `<input type="text" size="50" disabled readonly value="${escapeHtml(value)}">`;
    // Functions, so that just the one for the page's kind runs. Matching skips its first two
    // answers, which hold the replies to a right and a wrong try; the index starts after them, so
    // the third answer goes with chosen[0].
    const rows: Record<string, () => string[][]> = {
        matching: () =>
            page.answers
                .slice(2)
                .map(({ id, text }, index) => [
                    `<label for="stu_answer_${id}">${call.text(text)}</label><select id="stu_answer_${id}" disabled>` +
                        `<option selected value="${escapeHtml(chosen[index] ?? '')}">${escapeHtml(chosen[index] ?? '')}</option></select>`,
                    statistic,
                ]),
        essay: () => [[given ? call.text(given.text) : '', statistic]],
        shortAnswer: () => [[input(given?.text ?? ''), statistic]],
        numerical: () => [[input(given?.text ?? ''), statistic]],
    };
    const choices = () =>
        page.answers.map(({ id, text, score }) => {
            // The ids are compared as strings because split gives strings: a text of 12,14 ticks
            // both answers. The highlight below depends on the score instead, so right answers
            // stand out whether chosen or not.
            const isChosen = given?.answer === id || chosen.includes(String(id));
            const box = `<input type="checkbox" name="answer[${id}]" disabled${isChosen ? ' checked' : ''}> ${call.text(text)}`;

            return [score > 0 ? `<div class="highlight">${box}</div>` : box, isChosen ? statistic : '0%'];
        });

    return {
        score: given ? (given.isEssay ? 'Not graded yet' : given.isRight ? 'Points earned: 1' : 'Points earned: 0') : '',
        response: '',
        responseformat: 1,
        answers: (rows[page.kind] ?? choices)(),
    };
}
