import type { CoreQuestionAnswers } from '../providers/records';

// The names of fields, such as "q17:3_answer": usage, slot, and the field's own name.

/** The value with which a choice is taken back: the site would leave it as it was if nothing came. */
export const NO_CHOICE = '-1';

/** The name that a field has within its question. */
export function removeQuestionPrefix(name: string): string {
    return name.slice(name.indexOf('_') + 1);
}

/** NaN for a field of no question. */
export function getQuestionSlotFromName(name: string): number {
    return Number(/:(\d+)_/.exec(name)?.[1] ?? NaN);
}

/** Whether an answer belongs to the engine (":sequencecheck") or the behaviour ("-certainty"), and not to the response. */
export function isExtraAnswer(name: string): boolean {
    return name.startsWith(':') || name.startsWith('-');
}

export function getBasicAnswers(answers: CoreQuestionAnswers): CoreQuestionAnswers {
    return Object.fromEntries(Object.entries(answers).filter(([name]) => !isExtraAnswer(name)));
}

/** Whether both hold the same response. What is missing counts as blank. */
export function compareAllAnswers(previous: CoreQuestionAnswers, current: CoreQuestionAnswers): boolean {
    const names = new Set([...Object.keys(previous), ...Object.keys(current)]);

    return [...names].every((name) => isExtraAnswer(name) || String(previous[name] ?? '') === String(current[name] ?? ''));
}
