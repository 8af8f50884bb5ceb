// Judges one answer, as the rules of each kind of question want it.
import { LESSON_OTHER_ANSWERS, LessonJump, MULTIANSWER_DELIMITER } from '../../../src/addon/mod/lesson/constants.ts';
import { type Answer, isQuestion, type Page } from './pages.ts';

/** What a page's form holds, by the names of its fields. */
export type Form = ReadonlyMap<string, string>;

/**
 * For typed short answers shown is markup and kept the raw text; for several choices kept is a
 * list of ids. The two can't stand in for each other.
 */
export interface Verdict {
    /** Nothing that could be judged was given. */
    isMissing?: boolean;
    isRight: boolean;
    /** The answer that the given one matches. */
    answer?: Answer;
    /**
     * With several choices this joins their responses in the order of shown, so that drawFeedback
     * can pair them by index.
     */
    response: string;
    /** A jump, or the id of a page. */
    to: number;
    /** What was given, as HTML: for the learner to see. */
    shown: string;
    /** The same for the records. */
    kept: string;
}

/**
 * All signs are replaced in one pass, so no entity made here is escaped again. "<" turns into its
 * code 60, "&" into code 38, which the second step renames.
 */
export const escapeHtml = (text: string): string =>
    text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`).replaceAll('&#38;', '&amp;');

/**
 * The same object is returned for each missing answer, so callers must not change it.
 */
const missing: Verdict = { isMissing: true, isRight: false, response: '', to: 0, shown: '', kept: '' };

/** Whether a way leads onwards: right answers do. */
function leadsOn(pages: Page[], page: Page, to: number): boolean {
    // An id that no page has gives -1, which is before all places and so doesn't lead onwards.
    const placeOf = (wanted: number) => pages.findIndex(({ id }) => id === wanted);

    return to < 0 || placeOf(to) > placeOf(page.id);
}

export function judge(pages: Page[], page: Page, form: Form, isCustom: boolean): Verdict {
    // With custom scoring the points decide, otherwise the direction of the jump.
    const isRight = (answer: Answer): boolean => (isCustom ? answer.score > 0 : leadsOn(pages, page, answer.jumpto));
    const settle = (answer: Answer | undefined, shown: string, kept = shown): Verdict => ({
        isRight: !!answer && isRight(answer),
        answer,
        response: answer?.response ?? '',
        to: answer?.jumpto ?? LessonJump.thisPage,
        shown,
        kept,
    });
    /** The answer that stands for all others is right only by its points. */
    const settleTyped = (answer: Answer | undefined, shown: string, kept = shown): Verdict => {
        const last = page.answers.at(-1);
        // The last answer steps in only when no other matched and its text holds the marker.
        const rest = !answer && last?.text.includes(LESSON_OTHER_ANSWERS) ? last : undefined;

        // Without this override, a catch-all answer that jumps to the next page would count as
        // right when scoring isn't custom.
        return rest ? { ...settle(rest, shown, kept), isRight: isCustom && rest.score > 0 } : settle(answer, shown, kept);
    };

    switch (page.kind) {
        case 'trueFalse':
        case 'multichoice': {
            // The option means regular expressions for short answers, so the kind has to be
            // checked too.
            if (page.option && page.kind === 'multichoice') {
                return judgeSeveral(page, form, isRight);
            }
            const chosen = form.get('answerid');
            if (chosen === undefined || (!chosen && page.kind === 'trueFalse')) {
                return missing;
            }
            const answer = page.answers.find(({ id }) => id === Number(chosen));

            return settle(answer, answer?.text ?? '');
        }
        case 'matching':
            return judgePairs(page, form);
        case 'numerical': {
            // Reads the leading number and drops what follows: "12 cm" is judged as 12.
            const number = parseFloat(form.get('answer') ?? '');
            if (Number.isNaN(number)) {
                return missing;
            }
            const answer = page.answers.find(({ text }) => {
                // "3:5" accepts 3 to 5 with both ends; "4" has no second part, so to becomes 4 as
                // well. Text without a number gives NaN, which fails both comparisons.
                const [from, to = from] = text.split(':').map(parseFloat);

                return from <= number && number <= to;
            });

            return settleTyped(answer, String(number));
        }
        case 'shortAnswer': {
            const typed = (form.get('answer') ?? '').trim();
            if (!typed) {
                return missing;
            }
            // The search below may replace this with a marked version, so it must be set before.
            let marked = escapeHtml(typed);
            const answer = page.answers.find((candidate) => {
                if (!page.option) {
                    return matches(candidate.text, typed);
                }
                // "--cat" splits into the code "--" and the rest "cat". Both groups may be empty
                // and the dot takes line breaks, so the pattern matches any text and the result is
                // not null.
                const [, code, rest] = /^(--|\+\+)?(.*)$/s.exec(candidate.text)!;
                if (isRight(candidate) || !code) {
                    return toPattern(candidate.text, true).test(typed);
                }
                // This one hits when the pattern is not met: "--cat" matches "dog" but not "cat".
                if (code === '--') {
                    return !toPattern(rest, true).test(typed);
                }
                // matchAll throws without the g flag. Empty hits are dropped, since a pattern such
                // as "x*" finds one in any text.
                const found = [...typed.matchAll(toPattern(rest, false, 'g'))].filter(([text]) => text);
                marked = mark(typed, found);

                return found.length > 0;
            });

            return settleTyped(answer, marked, typed);
        }
        case 'essay': {
            const text = form.get('answer[text]') ?? form.get('answer') ?? '';

            // Tags, spaces and line breaks alone count as nothing given. An essay is not marked
            // right here, but its response and jump still come from the first answer.
            return text.replace(/<[^>]*>|&nbsp;|\s/g, '') ? { ...settle(page.answers[0], text), isRight: false } : missing;
        }
        default:
            return missing;
    }
}

/** Expected texts may hold one star, which stands for anything. */
function matches(expected: string, typed: string): boolean {
    // Only the first star is special: "a*b*c" needs the start "a" and the end "b*c", with the
    // second star taken literally.
    const [start, ...rest] = expected.toLowerCase().split('*');
    const text = typed.toLowerCase();
    const end = rest.join('*');

    // The length check keeps start and end from sharing letters: "ab*ba" would otherwise accept
    // "aba", which has 3 letters where 4 are needed.
    return rest.length
        ? text.length >= start.length + end.length && text.startsWith(start) && text.endsWith(end)
        : text === start;
}

/** Sites know more than these patterns: "(?i)" at the beginning ignores the case too. */
function toPattern(text: string, isWhole: boolean, flags = ''): RegExp {
    // A changed text is the sign that case is ignored: "cat/i" becomes "cat" with the flag i.
    const source = text.replace(/\/i$|^\(\?i\)/, '');

    return new RegExp(isWhole ? `^${source}$` : source, flags + (source === text ? '' : 'i'));
}

/**
 * The matches must be in order and not overlap, as matchAll yields them. Their indexes count in
 * the raw text, so the pieces are cut first and escaped afterwards.
 */
function mark(text: string, found: RegExpExecArray[]): string {
    let end = 0;
    const parts = found.map((match) => {
        const before = text.slice(end, match.index);
        end = match.index + match[0].length;

        return `${escapeHtml(before)}<span class="incorrect matches">${escapeHtml(match[0])}</span>`;
    });

    return parts.join('') + escapeHtml(text.slice(end));
}

function judgeSeveral(page: Page, form: Form, isRight: (answer: Answer) => boolean): Verdict {
    // An unticked box sends "0" and an absent field gives NaN; both count as not chosen.
    const chosen = page.answers.filter(({ id }) => Number(form.get(`answer[${id}]`)));
    const wrong = chosen.find((answer) => !isRight(answer));
    const expected = page.answers.filter(isRight);
    // With no wrong choice, equal counts mean equal sets. One right choice out of two expected
    // fails here, and as wrong is then undefined, the learner stays on the page.
    const isAllRight = !wrong && chosen.length === expected.length;
    const answer = isAllRight ? expected[0] : wrong;

    return {
        isRight: isAllRight,
        answer,
        response: chosen.map(({ response }) => response).join(MULTIANSWER_DELIMITER),
        to: answer?.jumpto ?? LessonJump.thisPage,
        shown: chosen.map(({ text }) => text).join(MULTIANSWER_DELIMITER),
        kept: chosen.map(({ id }) => id).join(),
    };
}

/** The first two answers say what happens when all pairs are right, and when not. */
function judgePairs(page: Page, form: Form): Verdict {
    const [right, wrong, ...pairs] = page.answers;
    // One pair left at its empty option makes the whole answer missing, not wrong.
    const chosen = pairs.map(({ id }) => form.get(`response[${id}]`) ?? '');
    if (chosen.some((text) => !text)) {
        return missing;
    }
    // Texts are compared, not ids, so pairs with the same response may be swapped.
    const isRight = pairs.every(({ response }, index) => response.trim() === chosen[index].trim());
    const outcome = isRight ? right : wrong;

    return {
        isRight,
        answer: outcome,
        response: outcome.text,
        to: outcome.jumpto,
        shown: pairs.map(({ text }, index) => `<br />${text} = ${escapeHtml(chosen[index])}`).join(''),
        kept: chosen.join(),
    };
}

/** Where a jump leads to for a learner who has seen these pages. 0 is no page: the lesson is over. */
export function follow(pages: Page[], page: Page, jump: number, seen: ReadonlySet<number>): Page | undefined {
    // The lookup is by identity, so page must come from this very array; pagesOf builds new
    // objects at each call.
    const place = pages.indexOf(page);
    // Takes the pages between from and the next end, without either. If no end follows, it runs to
    // the last page.
    const within = (from: number, ends: Page['kind'][]): Page[] => {
        const end = pages.findIndex(({ kind }, index) => index > from && ends.includes(kind));

        return pages.slice(from + 1, end < 0 ? undefined : end);
    };
    // Looks back from the page, itself included. If there is none, -1 makes within begin at the
    // first page.
    const startOf = (kind: Page['kind']): number => pages.slice(0, place + 1).findLastIndex((entry) => entry.kind === kind);
    const branch = () => within(startOf('branchTable'), ['branchTable', 'endOfBranch']).filter(isQuestion);

    switch (jump) {
        case LessonJump.thisPage:
            return page;
        case LessonJump.nextPage:
            return pages[place + 1];
        case LessonJump.endOfLesson:
            return undefined;
        case LessonJump.randomPage:
            // This site's dice always show the same.
            return branch()[0];
        case LessonJump.unseenBranchPage: {
            const questions = branch();

            // Once all are seen, the way goes to the page after the last question, or after this
            // page if the branch has no questions.
            return questions.find(({ id }) => !seen.has(id)) ?? pages[pages.indexOf(questions.at(-1) ?? page) + 1];
        }
        case LessonJump.clusterJump: {
            const cluster = within(startOf('cluster'), ['endOfCluster']);
            const unseen = cluster.filter(isQuestion).find(({ id }) => !seen.has(id));

            // Two steps pass over the end of the cluster: with its last page at place 5 and the
            // end at 6, the learner gets to 7. Beyond the last page this is undefined, and the
            // lesson is over.
            return unseen ?? pages[pages.indexOf(cluster.at(-1) ?? page) + 2];
        }
        default:
            return pages.find(({ id }) => id === jump);
    }
}
