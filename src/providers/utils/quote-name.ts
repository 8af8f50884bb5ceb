import { CoreTextUtils } from './text';

/** What shows as a blank or as nothing, be it a letter by its kind, and what turns the direction of words. */
const GAPS = /[\s\p{Z}\p{Cc}\p{Bidi_Control}\u115f\u1160\u2800\u3164\uffa0]+/gu;

/** More than fits on a line, in characters. The style sheet does the rest. */
const MAX_LENGTH = 100;

/**
 * A name of somebody or of a site for a question, as HTML. Whoever gave it to themselves must write nothing else of the question: so it
 * stays on one line, without gaps, and turns no words around it.
 */
export function quoteName(name: string | null | undefined): string {
    const text = CoreTextUtils.instance;
    const line = text.readName(name).replace(GAPS, ' ').trim();

    return line && `<bdi class="core-quoted">${text.escapeHTML(text.shortenPlainText(line, MAX_LENGTH))}</bdi>`;
}
