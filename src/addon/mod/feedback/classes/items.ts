import { LINE_SEP, MULTICHOICE_ADJUST_SEP, MULTICHOICE_TYPE_SEP, MULTICHOICERATED_VALUE_SEP } from '../constants';
import type { AddonModFeedbackPageItems, AddonModFeedbackWSItem } from '../providers/records';

export interface AddonModFeedbackParsedChoice {
    text: string;
    /** What a rated choice counts. */
    weight?: string;
}

export const isChoiceItem = ({ typ }: Pick<AddonModFeedbackWSItem, 'typ'>): boolean =>
    typ === 'multichoice' || typ === 'multichoicerated';

/** Reads how the choices of an item are shown (`r`: one of them, `c`: several, `d`: one in a list), and what they are. */
export function parseChoices({ presentation }: Pick<AddonModFeedbackWSItem, 'presentation'>): {
    subtype: string;
    choices: AddonModFeedbackParsedChoice[];
} {
    const [subtype, list = ''] = presentation.split(MULTICHOICE_TYPE_SEP);
    const choices = list
        .split(MULTICHOICE_ADJUST_SEP)[0]
        .split(LINE_SEP)
        .map((choice) => {
            const [first, text] = choice.split(MULTICHOICERATED_VALUE_SEP);

            return text === undefined ? { text: first } : { text, weight: first };
        });

    return { subtype: subtype || 'r', choices };
}

/**
 * Finds out what stands on a page, as the site would. The items must hold the user's answers.
 *
 * @param items All items of the questionnaire.
 */
export function getPageOf(items: AddonModFeedbackWSItem[], page: number): AddonModFeedbackPageItems {
    const earlier: AddonModFeedbackWSItem[] = [];
    const shown: AddonModFeedbackWSItem[] = [];
    let current = 0;
    for (const item of items) {
        if (item.typ === 'pagebreak') {
            current++;
        } else if (current < page) {
            earlier.push(item);
        } else if (current === page && (!(item.dependitem > 0) || isWanted(earlier, item))) {
            shown.push(item);
        }
    }

    return { items: shown, hasprevpage: page > 0, hasnextpage: current > page };
}

/** Whether an item is shown, after these answers on earlier pages. */
export function isWanted(earlier: AddonModFeedbackWSItem[], { dependitem, dependvalue }: AddonModFeedbackWSItem): boolean {
    const other = earlier.find(({ id }) => String(id) === String(dependitem));
    if (!other) {
        // It was deleted, or stands on the same page.
        return true;
    }
    if (other.typ === 'label') {
        return false;
    }
    if (isChoiceItem(other)) {
        return hasChosen(other, dependvalue);
    }

    return typeof other.rawValue === 'number' ? other.rawValue === Number(dependvalue) : other.rawValue === dependvalue;
}

/** Whether the user chose the choice with this text. */
function hasChosen(item: AddonModFeedbackWSItem, text: string): boolean {
    const { choices } = parseChoices(item);

    return String(item.rawValue ?? '')
        .split(LINE_SEP)
        .some((number) => choices[Number(number) - 1]?.text.trim() === text);
}
