/*
 * Sums up the answers to one item as a list of texts. Empty answers are dropped first. Info items
 * give one JSON text per answer, choices give one per option with its count and share, and all
 * others give the printed answers.
 */
import type { Call } from '../../call.ts';
import { choicesOf, chosenIn, printAnswer, type NumberedItem } from './items.ts';
import type { Response } from './responses.ts';

/** What people answered to one item, as the site hands it to whoever draws it. */
export function analyse(call: Call, item: NumberedItem, responses: Response[]): string[] {
    const answers = responses.flatMap(({ answers: given }) => given.get(item.id) ?? []).filter((answer) => answer !== '');
    if (item.typ === 'info') {
        return answers.map((answer) => JSON.stringify({ userid: 0, show: printAnswer(item, answer) }));
    }
    if (item.typ !== 'multichoice' && item.typ !== 'multichoicerated') {
        return answers.map((answer) => printAnswer(item, answer));
    }

    // Answers without a choice do not count, so shares refer to those who chose.
    const chosen = answers.map(chosenIn).filter(({ length }) => length);

    return choicesOf(item).map(({ text, weight }, index) => {
        const count = chosen.filter((numbers) => numbers.includes(index + 1)).length;
        // One of four gives 0.25, and with a weight of 3 an avg of 0.75. Nobody gives 0 instead of
        // NaN.
        const quotient = chosen.length ? count / chosen.length : 0;

        return JSON.stringify({
            answertext: call.name(text),
            answercount: count,
            quotient,
            ...(weight === undefined ? {} : { value: weight, avg: weight * quotient }),
        });
    });
}
