/** How letters begin that are read from the right. Unicode keeps these places for their scripts, also for those still to come. */
const FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\ud802\ud803\ud83a\ud83b]/;

/** What looks the same among the words of any language, or is there to choose from. */
const APART = 'code, math, pre, select, svg';
const COMMANDS_AND_ADDRESSES = /\\\p{L}+|https?:\S+/gu;

const WORDS = /\p{L}[\p{L}\p{M}]*/gu;

/** So many letters tell it of longer texts too, which are looked at anew with each letter that is typed. */
const ENOUGH = 2000;

/**
 * From which side a text is read. An Arabic one may begin with "HTML" or a formula, so most of its words count; where they don't tell,
 * browsers go by its first letter.
 *
 * @param wasFromRight Whether it stays so until most words by far are others: lines would jump at the foreign names that somebody writes.
 */
export function getTextDirection(text: Element, wasFromRight = false): 'auto' | 'rtl' {
    if (!FROM_RIGHT.test(text.textContent)) {
        return 'auto';
    }

    const words = readText(text).slice(0, ENOUGH).replace(COMMANDS_AND_ADDRESSES, ' ').match(WORDS) ?? [];
    const fromRight = words.filter((word) => FROM_RIGHT.test(word[0]));
    // A single Latin letter is a variable.
    const fromLeft = words.filter((word) => word.length > 1 && !FROM_RIGHT.test(word[0]));

    return fromRight.length * (wasFromRight ? 3 : 1) > fromLeft.length ? 'rtl' : 'auto';
}

function readText(text: Element): string {
    const nodes = document.createTreeWalker(text, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
        node instanceof Element && node.matches(APART) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
    );
    const parts: string[] = [];
    while (nodes.nextNode()) {
        if (nodes.currentNode instanceof Text) {
            parts.push(nodes.currentNode.data);
        }
    }

    return parts.join(' ');
}
