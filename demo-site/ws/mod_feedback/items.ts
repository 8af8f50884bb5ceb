import {
    CURRENT_TIME,
    InfoMode,
    LINE_SEP,
    MULTICHOICE_ADJUST_SEP,
    MULTICHOICE_TYPE_SEP,
    MULTICHOICERATED_VALUE_SEP,
} from '../../../src/addon/mod/feedback/constants.ts';
import type { Call } from '../../call.ts';
import { escapeHtml } from '../../filters.ts';
import { now, type Module } from '../../state.ts';

/** A question, or what stands between questions, as a teacher enters it. */
export interface Item {
    typ: 'label' | 'info' | 'numeric' | 'textfield' | 'textarea' | 'multichoice' | 'multichoicerated' | 'pagebreak' | 'captcha';
    name: string;
    presentation: string;
    options?: string;
    required?: boolean;
    /** The item, by its name, and the answer to it without which this one is not asked. */
    onlyIf?: [name: string, answer: string];
}

export interface NumberedItem extends Item {
    id: number;
    position: number;
    page: number;
}

export interface FeedbackSettings {
    items: Item[];
    isAnonymous?: boolean;
    canRepeat?: boolean;
    /** HTML that is shown after the last page. */
    thanks?: string;
    /** Where people go on afterwards. */
    siteAfterSubmit?: string;
    /** Whether those who have answered see the analysis. */
    publishes?: boolean;
    /** Seconds. */
    timeopen?: number;
    timeclose?: number;
}

/** Answers as the site keeps them: by the id of the item. Those to check boxes are the numbers of the choices. */
export type Answers = Map<number, string>;

export const settingsOf = (module: Module): Required<FeedbackSettings> => ({
    items: [],
    isAnonymous: false,
    canRepeat: false,
    thanks: '',
    siteAfterSubmit: '',
    publishes: false,
    timeopen: 0,
    timeclose: 0,
    ...module.settings,
});

/** The choices of an item: how they are shown, and their texts. */
export const choices = (look: 'r' | 'c' | 'd', ...texts: string[]): string =>
    `${look}${MULTICHOICE_TYPE_SEP}${texts.join(LINE_SEP)}${look === 'd' ? '' : `${MULTICHOICE_ADJUST_SEP}1`}`;

export const rated = (weight: number, text: string): string => `${weight}${MULTICHOICERATED_VALUE_SEP}${text}`;

export const between = (from: number | '', to: number | ''): string => `${from}${LINE_SEP}${to}`;

export function itemsOf(module: Module): NumberedItem[] {
    let page = 0;

    return settingsOf(module).items.map((item, index) => ({
        ...item,
        id: module.instance * 100 + index + 1,
        position: index + 1,
        page: item.typ === 'pagebreak' ? page++ : page,
    }));
}

export const countPages = (module: Module): number => (itemsOf(module).at(-1)?.page ?? 0) + 1;

const hasValue = ({ typ }: Item): boolean => !['label', 'pagebreak', 'captcha'].includes(typ);

const isChoice = ({ typ }: Item): boolean => typ === 'multichoice' || typ === 'multichoicerated';

export const lookOf = ({ presentation }: Item): string => presentation.split(MULTICHOICE_TYPE_SEP)[0] || 'r';

/** The choices of an item, with the weights of rated ones. */
export function choicesOf(item: Item): { text: string; weight?: number }[] {
    const [, list = ''] = item.presentation.split(MULTICHOICE_TYPE_SEP);

    return list
        .split(MULTICHOICE_ADJUST_SEP)[0]
        .split(LINE_SEP)
        .map((entry) => {
            const [first, ...others] = entry.split(MULTICHOICERATED_VALUE_SEP);

            return item.typ === 'multichoicerated'
                ? { text: others.join(MULTICHOICERATED_VALUE_SEP).trim(), weight: Number(first) }
                : { text: entry.trim() };
        });
}

/** The numbers of the choices in an answer. */
export const chosenIn = (answer = ''): number[] => answer.split(LINE_SEP).map(Number).filter(Boolean);

/** What somebody else reads of an answer, as HTML. */
export function printAnswer(item: Item, answer: string): string {
    return isChoice(item)
        ? chosenIn(answer)
              .map((number) => choicesOf(item)[number - 1]?.text ?? '')
              .join(', ')
        : item.typ === 'info' && Number(item.presentation) === InfoMode.responseTime
          ? new Date(Number(answer) * 1000).toUTCString()
          : escapeHtml(answer).replaceAll('\n', '<br />');
}

function isAsked(item: NumberedItem, items: NumberedItem[], answers: Answers): boolean {
    const [name, wanted] = item.onlyIf ?? [];
    const other = items.find((entry) => entry.name === name);
    if (!other || other.page >= item.page) {
        return true;
    }
    const answer = answers.get(other.id);

    return isChoice(other) ? chosenIn(answer).some((number) => choicesOf(other)[number - 1]?.text === wanted) : answer === wanted;
}

/** What stands on a page for somebody who has given these answers. */
export function itemsOfPage(module: Module, page: number, answers: Answers): NumberedItem[] {
    const items = itemsOf(module);

    return items.filter((item) => item.page === page && item.typ !== 'pagebreak' && isAsked(item, items, answers));
}

/** The next page on which anything stands, in either direction. */
export function findPage(module: Module, page: number, step: 1 | -1, answers: Answers): number | undefined {
    for (let next = page + step; next >= 0 && next < countPages(module); next += step) {
        if (itemsOfPage(module, next, answers).length) {
            return next;
        }
    }

    return undefined;
}

export function itemRecord(call: Call, module: Module, item: NumberedItem) {
    const [name] = item.onlyIf ?? [];
    const mode = item.typ === 'info' ? Number(item.presentation) : 0;
    const { fullname, category } = call.site.courses.get(module.course)!;

    return {
        id: item.id,
        feedback: module.instance,
        template: 0,
        name: call.name(item.name),
        label: '',
        presentation: call.text(item.presentation),
        typ: item.typ,
        hasvalue: hasValue(item) ? 1 : 0,
        position: item.position,
        required: !!item.required,
        dependitem: (name && itemsOf(module).find((other) => other.name === name)?.id) || 0,
        dependvalue: item.onlyIf?.[1] ?? '',
        options: item.options ?? '',
        itemfiles: [],
        itemnumber: null,
        otherdata:
            mode === InfoMode.course
                ? call.name(fullname)
                : mode === InfoMode.category
                  ? call.name(call.site.categories.get(category)?.name ?? '')
                  : null,
    };
}

/** Reads the answers that a form sends for the items of a page, by the names of its fields. */
export function readAnswers(items: NumberedItem[], fields: { name: string; value: string }[]): Answers {
    const values = new Map(fields.map(({ name, value }) => [name, value]));
    const answers: Answers = new Map();
    for (const item of items.filter(hasValue)) {
        const name = `${item.typ}_${item.id}`;
        if (item.typ === 'multichoice' && lookOf(item) === 'c') {
            const ticked = choicesOf(item).flatMap((_, index) => {
                const value = Number(values.get(`${name}[${index + 1}]`) ?? 0);

                return value === index + 1 ? value : [];
            });
            answers.set(item.id, ticked.join(LINE_SEP) || '0');
            continue;
        }
        const value = values.get(item.typ === 'multichoice' && lookOf(item) === 'd' ? `${name}[0]` : name);
        if (value !== undefined) {
            answers.set(item.id, value === CURRENT_TIME ? String(now()) : value);
        }
    }

    return answers;
}

/** Whether a form would go on with these answers. */
export function isValid(items: NumberedItem[], answers: Answers, captcha: string | undefined): boolean {
    return items.every((item) => {
        if (item.typ === 'captcha') {
            return captcha === 'a person';
        }
        const answer = answers.get(item.id) ?? '';
        const isEmpty = answer === '' || (isChoice(item) && !chosenIn(answer).length);
        if (isEmpty || item.typ !== 'numeric') {
            return !isEmpty || !item.required || !hasValue(item);
        }
        const [from, to] = item.presentation.split(LINE_SEP);

        return !(Number(answer) < Number(from || -Infinity) || Number(answer) > Number(to || Infinity)) && !isNaN(Number(answer));
    });
}
