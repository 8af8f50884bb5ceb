import { sum } from '@singletons/array';

import type { AddonModFeedbackWSAnalysis, AddonModFeedbackWSItem } from '../providers/records';

/** What was chosen of an item. */
interface AnsweredChoice {
    answertext: string;
    answercount: number;
    /** Its part of all answers: 1 for all. */
    quotient: number;
    /** What a rated choice counts. */
    value?: string | number;
    /** What it adds to the average. */
    avg?: string | number;
}

/** An item with what people answered, as the analysis shows it. */
export interface AddonModFeedbackAnalysedItem {
    id: number;
    name: string;
    /** Its place among all items, counted from 1. */
    number: number;
    template: 'numeric' | 'list' | 'chart';
    /** Texts that people wrote. */
    texts: readonly string[];
    choices: readonly { text: string; weight?: string; percentage: number; count: number }[];
    average?: number;
    chartType: 'doughnut' | 'bar';
}

/** Those that anybody has answered. */
export function analyse({ itemsdata }: Pick<AddonModFeedbackWSAnalysis, 'itemsdata'>): AddonModFeedbackAnalysedItem[] {
    return itemsdata.flatMap(({ item, data = [] }, index) => (data.length ? (analyseItem(item, data, index + 1) ?? []) : []));
}

function analyseItem(item: AddonModFeedbackWSItem, data: string[], number: number): AddonModFeedbackAnalysedItem | undefined {
    const { id, name, typ, presentation } = item;
    // With check boxes, the parts are no parts of a whole.
    const chartType = presentation.startsWith('c') ? 'bar' : 'doughnut';
    const base = { id, name, number, texts: [], choices: [], chartType } as const;
    switch (typ) {
        case 'numeric': {
            const numbers = data.map(Number).filter((value) => !isNaN(value));

            return { ...base, template: 'numeric', average: sum(numbers) / (numbers.length || 1) };
        }
        case 'info': {
            const texts = data.flatMap((entry) => String(parse<{ show?: string }>(entry)?.show || '') || []);

            return { ...base, template: 'list', texts };
        }
        case 'textfield':
        case 'textarea':
            return { ...base, template: 'list', texts: data };
        case 'multichoice':
        case 'multichoicerated': {
            const answers = data.flatMap((entry) => {
                const answer = parse<AnsweredChoice>(entry);

                return answer?.answertext === undefined ? [] : answer;
            });
            const choices = answers.map(({ answertext, answercount, quotient, value }) => ({
                text: answertext,
                weight: value ? String(value) : undefined,
                percentage: Number((100 * quotient).toFixed(2)),
                count: answercount,
            }));
            const average = typ === 'multichoicerated' ? sum(answers.map(({ avg }) => Number(avg) || 0)) : undefined;

            return { ...base, template: 'chart', choices, average };
        }
        default:
            return undefined;
    }
}

/** Nothing for what is no record. */
function parse<T>(text: string): T | undefined {
    try {
        const value = JSON.parse(text) as T | null;

        return typeof value === 'object' ? (value ?? undefined) : undefined;
    } catch {
        return undefined;
    }
}
