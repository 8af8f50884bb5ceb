/** A formula in a text, with its delimiters. */
export interface AddonFilterFormula {
    /** The places of its first character, and after its last one. */
    start: number;
    end: number;
    /** What stands between the delimiters; the whole formula if it has none but its environment. */
    tex: string;
    /** Whether it stands in a line of its own. */
    isDisplay: boolean;
}

/** Longer ones would keep the browser busy. */
const MAX_LENGTH = 4000;

/** A backslash and its sign, two dollars, or the bounds of an environment that is a formula by itself. */
const TOKENS = /\\(begin|end)\{((?:equation|align|alignat|flalign|gather|multline|eqnarray)\*?)\}|\\[^]|\$\$/g;

const CLOSING: Record<string, string> = { '\\(': '\\)', '\\[': '\\]', $$: '$$' };

/**
 * Finds the formulas of a text, in time that grows with its length only: each way to begin a formula is given up for good when
 * it turns out that nothing ends it.
 */
export function findFormulas(text: string): AddonFilterFormula[] {
    const formulas: AddonFilterFormula[] = [];
    const tokens = [...text.matchAll(TOKENS)];
    const neverClosed = new Set<string>();

    for (let place = 0; place < tokens.length; place++) {
        const [opening, bound, environment] = tokens[place];
        const closing = bound === 'begin' ? `\\end{${environment}}` : CLOSING[opening];
        if (!closing || neverClosed.has(closing)) {
            continue;
        }

        // In a line there is no room for another formula inside; in a display there may be one, in a remark.
        const isInline = opening === '\\(';
        let last = place + 1;
        while (last < tokens.length && tokens[last][0] !== closing && !(isInline && CLOSING[tokens[last][0]])) {
            last++;
        }
        if (last === tokens.length) {
            neverClosed.add(closing);
        }
        if (tokens[last]?.[0] !== closing) {
            continue;
        }

        const start = tokens[place].index;
        const end = tokens[last].index + closing.length;
        if (end - start <= MAX_LENGTH) {
            const tex = bound ? text.slice(start, end) : text.slice(start + opening.length, end - closing.length);
            formulas.push({ start, end, tex, isDisplay: !isInline });
        }
        place = last;
    }

    return formulas;
}
