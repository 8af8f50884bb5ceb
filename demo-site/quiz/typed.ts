// Questions that are answered with a word or a number.
import { escapeHtml } from '../filters.ts';
import { classOf, type Common, type Kind, questionText } from './kinds.ts';

/** Signals are what a plug-in brings: apps show them in their own way. */
export type WordQuestion = Common & { type: 'shortanswer' | 'signal'; right: string[] };

export type NumberQuestion = Common & {
    type: 'numerical' | 'calculated' | 'calculatedsimple';
    right: number;
    /**
     * Greatest distance from `right` that still counts, itself included: with 6 and 0.5, 6.5 is
     * right and 6.6 is not. Left out, the number must be exact.
     */
    tolerance?: number;
    /** To choose from; the first is the right one. */
    units?: string[];
};

/** Where a text has one, the answer is typed there. */
const BLANK = '_____';

/**
 * " Reef Knot " is the same as "reef knot", but spaces within the words count.
 */
export const isSame = (one: string, other = '') => one.trim().toLowerCase() === other.trim().toLowerCase();

const renderLine = (prefix: string, answer = '', isOver: boolean, share: number | null) =>
    `<input type="text" name="${prefix}answer" id="${prefix}answer" class="${isOver ? classOf(share) : ''}"
        value="${escapeHtml(answer)}"${isOver ? ' readonly' : ''}>`;

export const words: Kind<WordQuestion> = {
    fields: () => ['answer'],
    // One match among the accepted words is enough. The share is 1 or 0, with nothing between.
    mark: ({ right }, { answer }) => Number(right.some((one) => isSame(one, answer))),
    render({ text }, prefix, { answers, isOver, share }) {
        const line = renderLine(prefix, answers['answer'], isOver, share);

        // The line is passed as a function because `replace` reads signs such as `$&` in a string
        // as patterns, and the line holds what somebody typed.
        return text.includes(BLANK)
            ? questionText(text.replace(BLANK, () => line))
            : `${questionText(text)}<div class="ablock">${line}</div>`;
    },
};

export const numbers: Kind<NumberQuestion> = {
    fields: ({ units }) => (units ? ['answer', 'unit'] : ['answer']),
    needsAll: true,
    // A comma works as the decimal point, so "6,5" is 6.5. Empty answers are ruled out first,
    // since `Number('')` is 0 and would be right wherever 0 is. What is no number becomes NaN,
    // which is never near. A wrong unit costs the whole mark.
    mark({ right, tolerance = 0, units }, { answer = '', unit }) {
        const isNear = answer !== '' && Math.abs(Number(answer.replace(',', '.')) - right) <= tolerance;

        return Number(isNear && (!units || unit === units[0]));
    },
    render({ text, units }, prefix, { answers, isOver, share }) {
        // Sorts a copy, so that `units[0]` remains the right unit for `mark` while its place in
        // the list gives nothing away.
        const options = (units ?? []).toSorted().map((unit) => {
            const selected = unit === answers['unit'] ? ' selected' : '';

            return `<option value="${unit}"${selected}>${unit}</option>`;
        });
        const list = `<label class="accesshide" for="${prefix}unit">Select one unit</label>
            <select id="${prefix}unit" name="${prefix}unit"${isOver ? ' disabled' : ''}><option value=""></option>${options.join('')}</select>`;

        return `${questionText(text)}<div class="ablock">${renderLine(prefix, answers['answer'], isOver, share)}${units ? list : ''}</div>`;
    },
    settings: ({ units }) => ({ unitgradingtype: '0', unitpenalty: '0.1', unitdisplay: units ? '2' : '3', unitsleft: '0' }),
};
