import { CURRENT_TIME, LINE_SEP } from '../constants';
import type { AddonModFeedbackPageResponses, AddonModFeedbackWSItem } from '../providers/records';
import { parseChoices } from './items';

/** The fields with which a captcha is answered. */
const CAPTCHA_FIELDS = /^(captcha_|g-recaptcha-response$|recaptcha_element$)/;

export const hasCaptcha = (responses: AddonModFeedbackPageResponses): boolean => 'g-recaptcha-response' in responses;

/** What is left when a captcha is not answered, or its answer too old. */
export function withoutCaptcha(responses: AddonModFeedbackPageResponses): AddonModFeedbackPageResponses {
    return Object.fromEntries(Object.entries(responses).filter(([name]) => !CAPTCHA_FIELDS.test(name)));
}

/** The answers in the fields of forms, by item. Check boxes have a field each, and one more. */
function groupFields(pages: AddonModFeedbackPageResponses[]): Map<number, (string | number)[]> {
    const answers = new Map<number, (string | number)[]>();
    for (const [name, value] of pages.flatMap((responses) => Object.entries(responses))) {
        const id = parseInt(name.split('_')[1], 10);
        if (id) {
            answers.set(id, [...(answers.get(id) ?? []), value]);
        }
    }

    return answers;
}

/** Gives the answers in the fields of forms as the site would keep them, by item. Items that were not asked have none. */
export function readFields(
    items: readonly AddonModFeedbackWSItem[],
    pages: AddonModFeedbackPageResponses[],
): Map<number, string | number> {
    const fields = groupFields(pages);
    const answers = new Map<number, string | number>();
    for (const item of items) {
        const values = item.hasvalue ? fields.get(Number(item.id)) : undefined;
        if (values) {
            const hasBoxes = item.typ === 'multichoice' && parseChoices(item).subtype === 'c';
            answers.set(Number(item.id), hasBoxes ? values.filter((value) => Number(value) > 0).join(LINE_SEP) : values[0]);
        }
    }

    return answers;
}

/** Whether two answers to an item say the same. To choose nothing and to write nothing is the same. */
export function isSameAnswer(one: string | number | undefined, other: string | number | undefined): boolean {
    const [first, second] = [one, other].map((value) => String(value ?? '').trim() || '0');

    return first === second || first === CURRENT_TIME || (!!Number(first) && Number(first) === Number(second));
}
