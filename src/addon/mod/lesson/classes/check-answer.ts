import { CoreTextUtils } from '@providers/utils/text';

import { LESSON_OTHER_ANSWERS, LessonJump, LessonPageKind, MULTIANSWER_DELIMITER } from '../constants';
import type {
    AddonModLessonAnswerRecord,
    AddonModLessonFormData,
    AddonModLessonLessonRecord,
    AddonModLessonPageDataResult,
    AddonModLessonPageRecord,
} from '../providers/records';
import { isSet } from './flag';
import { jumptoIsCorrect } from './ways';

/** What an answer amounts to. */
export interface AddonModLessonCheckResult {
    /** The answer of the page that was given; 0 if none matches. */
    answerid: number;
    /** Whether there is nothing to judge. */
    noanswer: boolean;
    correctanswer: boolean;
    /** HTML. */
    response: string;
    /** One of `LessonJump`, or the id of a page. */
    jumpto: number;
    /** What was given, as HTML. */
    studentanswer: string;
    /** The same for the records. */
    userresponse: unknown;
    /** Whether only the site can tell what the answer amounts to. */
    isLeftToSite?: boolean;
}

/** An answer that is wanted, and whether it is right. */
type Judge = (answer: AddonModLessonAnswerRecord) => boolean;

interface Question {
    lesson: AddonModLessonLessonRecord;
    data: AddonModLessonPageDataResult & { page: AddonModLessonPageRecord };
    /** The pages of the lesson in their order. */
    order: readonly AddonModLessonPageRecord[];
}

const NOTHING: AddonModLessonCheckResult = {
    answerid: 0,
    noanswer: true,
    correctanswer: false,
    response: '',
    jumpto: 0,
    studentanswer: '',
    userresponse: null,
};

/** The regular expressions of a teacher with which what was typed may be compared. One that is none is left out here. */
export function getPatterns({ answers, page }: Question['data']): RegExp[] {
    const isCompared = Number(page.qtype) === LessonPageKind.shortAnswer && isSet(page.qoption);
    const read = (written: string, isWhole: boolean): RegExp[] => {
        try {
            return [readPattern(written, isWhole)];
        } catch {
            return [];
        }
    };

    return isCompared
        ? answers.flatMap(({ answer = '' }) => [
              ...read(answer, true),
              // A sign before it has a meaning in wrong answers only.
              ...(/^(?:--|\+\+)/.test(answer) ? read(answer.slice(2), answer.startsWith('--')) : []),
          ])
        : [];
}

/** What holds for an answer that is compared with a pattern which cannot be used here. The lesson goes on, and the site judges. */
export function leaveToSite(typed: string): AddonModLessonCheckResult {
    return {
        ...NOTHING,
        noanswer: false,
        jumpto: LessonJump.nextPage,
        studentanswer: CoreTextUtils.instance.escapeHTML(typed),
        userresponse: typed,
        isLeftToSite: true,
    };
}

/** Judges an answer as the site would, as far as that is possible without it. */
export function checkAnswer({ lesson, data, order }: Question, form: AddonModLessonFormData): AddonModLessonCheckResult {
    const { answers, page } = data;
    const isRight: Judge = ({ jumpto, score = 0 }) =>
        isSet(lesson.custom) ? score > 0 : jumptoIsCorrect(order, page.id, Number(jumpto));
    const hasOption = isSet(page.qoption);

    switch (Number(page.qtype)) {
        case LessonPageKind.essay:
            return checkEssay(answers, form);
        case LessonPageKind.matching:
            return checkMatching(answers, form);
        case LessonPageKind.multichoice:
            return hasOption ? checkSeveral(answers, form, isRight) : checkChoice(answers, form['answerid'], isRight);
        case LessonPageKind.trueFalse:
            return checkChoice(answers, form['answerid'] || undefined, isRight);
        case LessonPageKind.numerical:
            return checkOthers(lesson, answers, checkNumber(answers, form['answer'], isRight));
        case LessonPageKind.shortAnswer:
            try {
                return checkOthers(lesson, answers, checkText(answers, form['answer'], hasOption, isRight));
            } catch (error) {
                // Sites know other regular expressions than browsers do.
                if (error instanceof SyntaxError) {
                    return leaveToSite(String(form['answer']).trim());
                }
                throw error;
            }
        default:
            return NOTHING;
    }
}

function settle(
    answer: AddonModLessonAnswerRecord | undefined,
    correctanswer: boolean,
    given: Pick<AddonModLessonCheckResult, 'studentanswer' | 'userresponse'>,
): AddonModLessonCheckResult {
    return {
        ...NOTHING,
        noanswer: false,
        answerid: Number(answer?.id ?? 0),
        correctanswer,
        response: answer?.response ?? '',
        jumpto: Number(answer?.jumpto ?? 0),
        ...given,
    };
}

function checkChoice(
    answers: AddonModLessonAnswerRecord[],
    chosen: string | undefined,
    isRight: Judge,
): AddonModLessonCheckResult {
    if (chosen === undefined) {
        return NOTHING;
    }
    const answer = answers.find(({ id }) => Number(id) === Number(chosen));
    const text = answer?.answer ?? '';

    return settle(answer, !!answer && isRight(answer), { studentanswer: text, userresponse: text });
}

function checkSeveral(
    answers: AddonModLessonAnswerRecord[],
    form: AddonModLessonFormData,
    isRight: Judge,
): AddonModLessonCheckResult {
    const used = answers.toSorted((a, b) => a.id - b.id);
    const chosen = used.filter(({ id }) => form[`answer[${id}]`]);
    const right = used.filter(isRight);
    const wrong = chosen.find((answer) => !isRight(answer));
    const isAllRight = !wrong && chosen.length === right.length;
    const join = (name: 'answer' | 'response') => chosen.map((answer) => answer[name] ?? '').join(MULTIANSWER_DELIMITER);

    return {
        ...settle(isAllRight ? right[0] : wrong, isAllRight, {
            studentanswer: join('answer'),
            userresponse: chosen.map(({ id }) => id).join(),
        }),
        response: join('response'),
    };
}

/** The first two answers say what happens when all pairs are right, and when not. */
function checkMatching(answers: AddonModLessonAnswerRecord[], form: AddonModLessonFormData): AddonModLessonCheckResult {
    const [right, wrong, ...others] = answers;
    const pairs = others.filter(({ answer, response }) => answer || response).toSorted((a, b) => a.id - b.id);
    const chosen = pairs.map(({ id }) => form[`response[${id}]`] || '');
    if (!chosen.every(Boolean)) {
        return NOTHING;
    }
    const texts = chosen.map((text) => CoreTextUtils.instance.decodeHTML(text));
    const decode = (text = '') => CoreTextUtils.instance.decodeHTML(text).trim();
    const isRight = pairs.every(({ response }, index) => !!response && decode(response) === texts[index].trim());
    const outcome = isRight ? right : wrong;

    return {
        ...settle(outcome, isRight, {
            studentanswer: pairs
                .map(({ answer = '' }, index) => `<br />${answer} = ${CoreTextUtils.instance.escapeHTML(texts[index])}`)
                .join(''),
            userresponse: texts.join(),
        }),
        response: outcome?.answer ?? '',
    };
}

function checkEssay([answer]: AddonModLessonAnswerRecord[], form: AddonModLessonFormData): AddonModLessonCheckResult {
    const [text = ''] = ['answer_editor[text]', 'answer[text]', 'answer'].flatMap((name) => form[name] ?? []).map(String);
    if (CoreTextUtils.instance.htmlIsBlank(text)) {
        return NOTHING;
    }
    const essay = { sent: 0, graded: 0, score: 0, answer: text, answerformat: 1, response: '', responseformat: 1 };

    // A teacher will judge it.
    return { ...settle(answer, false, { studentanswer: text, userresponse: essay }), response: '' };
}

function checkNumber(
    answers: AddonModLessonAnswerRecord[],
    given: string | undefined,
    isRight: Judge,
): AddonModLessonCheckResult {
    const number = parseFloat(String(given ?? ''));
    if (Number.isNaN(number)) {
        return NOTHING;
    }
    const answer = answers.find(({ answer: expected = '' }) => {
        const [from, to = from] = expected.split(':').map((bound) => parseFloat(bound));

        return from <= number && number <= to;
    });

    return settle(answer, !!answer && isRight(answer), { studentanswer: String(number), userresponse: number });
}

function checkText(
    answers: AddonModLessonAnswerRecord[],
    given: string | undefined,
    isPattern: boolean,
    isRight: Judge,
): AddonModLessonCheckResult {
    const typed = typeof given === 'string' ? given.trim() : '';
    if (!typed) {
        return NOTHING;
    }
    let shown = CoreTextUtils.instance.escapeHTML(typed);
    const answer = answers.find((candidate) => {
        const expected = candidate.answer ?? '';
        if (!isPattern) {
            return new RegExp(`^${readWildcard(expected)}$`, 'i').test(typed);
        }
        const code = isRight(candidate) ? '' : expected.slice(0, 2);
        if (code === '--') {
            return !readPattern(expected.slice(2), true).test(typed);
        }
        if (code === '++') {
            const pattern = readPattern(expected.slice(2), false);
            if (![...typed.matchAll(pattern)].some(([text]) => text)) {
                return false;
            }
            shown = markMatches(typed, pattern);

            return true;
        }

        return readPattern(expected, true).test(typed);
    });

    return settle(answer, !!answer && isRight(answer), { studentanswer: shown, userresponse: typed });
}

/** The first star stands for anything. */
function readWildcard(expected: string): string {
    const [start, ...rest] = expected.split('*');
    const parts = rest.length ? [start, rest.join('*')] : [start];

    return parts.map((part) => CoreTextUtils.instance.escapeForRegex(part)).join('.*');
}

/** A regular expression as teachers write it: "/i" at its end ignores the case. */
function readPattern(expected: string, isWhole: boolean): RegExp {
    const source = expected.replace(/\/i$/, '');

    return new RegExp(isWhole ? `^${source}$` : source, (isWhole ? '' : 'g') + (source === expected ? '' : 'i'));
}

/** What was typed as HTML, with what a pattern finds in it marked. */
function markMatches(typed: string, pattern: RegExp): string {
    let end = 0;
    const escape = (text: string) => CoreTextUtils.instance.escapeHTML(text);
    const parts = [...typed.matchAll(pattern)]
        .filter(([text]) => text)
        .map((match) => {
            const before = typed.slice(end, match.index);
            end = match.index + match[0].length;

            return `${escape(before)}<span class="incorrect matches">${escape(match[0])}</span>`;
        });

    return parts.join('') + escape(typed.slice(end));
}

/** Where no answer matches, the last may stand for all others. Without points of their own such answers are wrong. */
function checkOthers(
    lesson: AddonModLessonLessonRecord,
    answers: AddonModLessonAnswerRecord[],
    result: AddonModLessonCheckResult,
): AddonModLessonCheckResult {
    const last = answers.at(-1);
    if (result.noanswer || result.answerid || !last?.answer?.includes(LESSON_OTHER_ANSWERS)) {
        return result;
    }

    const { studentanswer, userresponse } = result;

    return settle(last, isSet(lesson.custom) && (last.score ?? 0) > 0, { studentanswer, userresponse });
}
