// Questions of several parts, each with a list or a line of its own.
import { escapeHtml } from '../filters.ts';
import { type Common, fillGaps, gapsOf, iconOf, type Kind, markOf, questionText, shareOf } from './kinds.ts';
import { isSame } from './typed.ts';

/**
 * Each stem stands beside its own match, so the position of a pair is also the key to its answer.
 */
export type MatchQuestion = Common & { type: 'match' | 'randomsamatch'; pairs: [stem: string, match: string][] };

/** `[[1]]` is a gap with the first word. */
export type GapQuestion = Common & { type: 'gapselect'; words: string[] };

/** `[[1]]` is the first part: a word to type, or several to choose from, of which the first is right. */
export type ClozeQuestion = Common & { type: 'multianswer'; parts: (string | string[])[] };

/**
 * Labels go in as HTML, which is what lets "&nbsp;" show as a blank. If `chosen` equals no value,
 * nothing is selected and a browser falls back to the first option.
 */
const renderOptions = (options: { value: string; label: string }[], chosen: string) =>
    options
        .map(({ value, label }) => `<option value="${value}"${value === chosen ? ' selected' : ''}>${label}</option>`)
        .join('');

export const matches: Kind<MatchQuestion> = {
    // Field names count from 0 but values from 1, as 0 is taken by "Choose...": the right answer
    // in `sub0` is "1".
    fields: ({ pairs }) => pairs.map((_, index) => `sub${index}`),
    needsAll: true,
    zeroIsNone: true,
    // Two right answers of three give 2/3. There must be at least one pair, or this divides by
    // zero.
    mark: ({ pairs }, answers) => pairs.filter((_, index) => answers[`sub${index}`] === String(index + 1)).length / pairs.length,
    render({ text, pairs }, prefix, state) {
        // Each list has all matches, in one order for all.
        const options = pairs.map(([, label], index) => ({ value: String(index + 1), label }));
        // Sorting by label hides which match belongs to which stem. The values were given out
        // before, so they still point to the pairs, and "Choose..." is added after the sort to
        // stay on top.
        options.sort((one, other) => (one.label < other.label ? -1 : 1)).unshift({ value: '0', label: 'Choose...' });
        const rows = pairs.map(([stem], index) => {
            const name = `${prefix}sub${index}`;
            const chosen = state.answers[`sub${index}`] ?? '0';

            return `<tr><td class="text">${stem}</td><td class="control${markOf(state, chosen === String(index + 1))}">
                <label class="accesshide" for="${name}">Answer ${index + 1}</label>
                <select id="${name}" name="${name}"${state.isOver ? ' disabled' : ''}>${renderOptions(options, chosen)}</select></td></tr>`;
        });

        return `${questionText(text)}<div class="ablock"><table class="answer"><tbody>${rows.join('')}</tbody></table></div>`;
    },
};

export const gaps: Kind<GapQuestion> = {
    // Named by where a gap stands, not by the number in it: in "[[2]] and [[1]]", `p1` is right
    // with "2" and `p2` with "1".
    fields: ({ text }) => gapsOf(text).map((_, index) => `p${index + 1}`),
    needsAll: true,
    mark: ({ text }, answers) => shareOf(gapsOf(text), answers),
    render({ text, words }, prefix, state) {
        // The values count from 1 to match the numbers in the gaps. The words keep their order,
        // since a gap may ask for any of them.
        const options = [{ value: '', label: '&nbsp;' }, ...words.map((label, index) => ({ value: String(index + 1), label }))];
        const filled = fillGaps(text, (right, index) => {
            const chosen = state.answers[`p${index + 1}`] ?? '';

            return `<span class="control${markOf(state, chosen === right)}"><select name="${prefix}p${index + 1}"
                aria-label="Word ${index + 1}"${state.isOver ? ' disabled' : ''}>${renderOptions(options, chosen)}</select></span>`;
        });

        return questionText(filled);
    },
};

/**
 * The options of a list are numbered before they are sorted, so "0" is the first one given, the
 * right one. Typed words are compared without regard to case or outer spaces, and a missing answer
 * counts as empty.
 */
const isPartRight = (part: string | string[], answer?: string) => (Array.isArray(part) ? answer === '0' : isSame(part, answer));

/**
 * `zeroIsNone` must stay unset here, unlike for matches: "0" is the right choice of a list, and
 * `judge` would take it for no answer.
 */
export const cloze: Kind<ClozeQuestion> = {
    fields: ({ parts }) => parts.map((_, index) => `sub${index + 1}_answer`),
    needsAll: true,
    mark: ({ parts }, answers) =>
        parts.filter((part, index) => isPartRight(part, answers[`sub${index + 1}_answer`])).length / parts.length,
    render: ({ text, parts }, prefix, state) =>
        fillGaps(text, (number) => {
            // Needs a part for every number in the text, as `isPartRight` cannot compare with a
            // missing one.
            const part = parts[Number(number) - 1];
            // Uses the number in the gap and not its position, so `[[2]]` reads `sub2_answer`
            // wherever it stands, in line with `fields`.
            const name = `sub${number}_answer`;
            const chosen = state.answers[name] ?? '';
            const id = prefix + name;
            const field = `id="${id}" name="${id}"${state.isOver ? ' disabled' : ''}`;
            const options = [
                { value: '', label: '&nbsp;' },
                ...(Array.isArray(part) ? part : []).map((label, index) => ({ value: String(index), label })),
            ];
            // Not in the order of the values, or the first would always be right.
            options.sort((one, other) => (one.label < other.label ? -1 : 1));
            const isRight = isPartRight(part, chosen);
            const feedback = state.isOver
                ? `<span class="feedbackspan accesshide">The right answer is: ${escapeHtml(Array.isArray(part) ? part[0] : part)}</span>`
                : '';

            return `<span class="subquestion${markOf(state, isRight)}"><label class="accesshide" for="${id}">Answer ${number}</label>${
                Array.isArray(part)
                    ? `<select ${field}>${renderOptions(options, chosen)}</select>`
                    : `<input type="text" ${field} value="${escapeHtml(chosen)}">`
            }${iconOf(state, isRight)}${feedback}</span>`;
        }),
};
