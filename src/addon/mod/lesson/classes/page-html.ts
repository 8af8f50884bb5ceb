import { CoreTextUtils } from '@providers/utils/text';

import { LessonPageKind, LessonPageType } from '../constants';
import type { AddonModLessonFormData, AddonModLessonPageDataResult } from '../providers/records';

/** A way on from a page without a question. */
export interface AddonModLessonPageButton {
    /** HTML. */
    content: string;
    title: string;
    /** What its form holds besides. */
    data: AddonModLessonFormData;
}

/** A field of a question. Labels are HTML. */
export type AddonModLessonField =
    | { kind: 'choice'; type: 'radio' | 'checkbox'; name: string; value: string; label: string; isChecked: boolean }
    | { kind: 'select'; name: string; value: string; label: string; options: { value: string; text: string }[] }
    | { kind: 'text'; name: string; value: string; isNumber: boolean }
    | { kind: 'essay'; name: string; value: string };

export interface AddonModLessonQuestion {
    hidden: AddonModLessonFormData;
    fields: AddonModLessonField[];
}

/** The ways on from a page, out of the page as the site draws it. Older lessons have no container for them. */
export function readButtons(html = ''): AddonModLessonPageButton[] {
    const page = CoreTextUtils.instance.convertToElement(html);
    const container = page.querySelector('.branchbuttoncontainer') ?? (page.querySelector('form input[type=submit]') && page);

    return [...(container?.querySelectorAll('form') ?? [])].flatMap((form) => {
        const submit = form.querySelector<HTMLInputElement | HTMLButtonElement>('input[type=submit], button[type=submit]');
        const inputs = [...form.querySelectorAll('input')];
        if (!submit || !inputs.length) {
            return [];
        }
        const fields = inputs.filter(({ type }) => type !== 'submit').map(({ name, value }) => [name, value]);
        const content = submit.localName === 'input' ? CoreTextUtils.instance.escapeHTML(submit.value) : submit.innerHTML.trim();

        return [{ content, title: submit.title, data: Object.fromEntries(fields) }];
    });
}

/** What a page shows, without the form that belongs to it. */
export function readContents({ page, pagecontent = '' }: AddonModLessonPageDataResult): string {
    const drawn = CoreTextUtils.instance.convertToElement(pagecontent);
    // There may be a box of that name around all of the page.
    const contents = [...drawn.querySelectorAll('.contents')].find((element) => !element.querySelector('.contents, form'));
    if (contents) {
        return contents.innerHTML.trim();
    }
    const hasOwn = Number(page?.type) === LessonPageType.question || Number(page?.qtype) === LessonPageKind.branchTable;

    return hasOwn ? (page?.contents ?? '') : pagecontent;
}

/** The fields of a question, out of the page as the site draws it. They keep their names: by these the answer is judged. */
export function readQuestion({ page, pagecontent = '' }: AddonModLessonPageDataResult): AddonModLessonQuestion {
    const drawn = CoreTextUtils.instance.convertToElement(pagecontent);
    const isFilledIn = (form: Element) => form.querySelector('input:not([type=hidden], [type=submit]), select, textarea');
    const form = [...drawn.querySelectorAll('form')].find(isFilledIn) ?? drawn;
    const controls = [...form.querySelectorAll<HTMLInputElement>('input, select, textarea')].filter(
        ({ name, type }) => name && !['submit', 'button', 'image', 'reset'].includes(type),
    );
    const isNumber = Number(page?.qtype) === LessonPageKind.numerical;
    const fields = controls.filter(({ type }) => type !== 'hidden');
    const visible = new Set(fields.map(({ name }) => name));
    // Beside a box to tick, forms have a field that speaks for it when it is empty.
    const hidden = controls.filter(({ name, type }) => type === 'hidden' && !visible.has(name));

    return {
        hidden: Object.fromEntries(hidden.map(({ name, value }) => [name, value])),
        fields: fields.map((field) => readField(form, field, isNumber)),
    };
}

function readField(form: Element, field: HTMLInputElement | HTMLSelectElement, isNumber: boolean): AddonModLessonField {
    const { name, type, value } = field;
    if (field.localName === 'textarea') {
        return { kind: 'essay', name, value };
    }
    if (field.localName === 'select') {
        const options = [...(field as HTMLSelectElement).options].map((option) => ({ value: option.value, text: option.text }));

        return { kind: 'select', name, value, label: readLabel(form, field), options };
    }
    if (type === 'radio' || type === 'checkbox') {
        const isChecked = (field as HTMLInputElement).checked;

        return { kind: 'choice', type, name, value: type === 'checkbox' ? '1' : value, label: readLabel(form, field), isChecked };
    }

    return { kind: 'text', name, value, isNumber };
}

/** What belongs to a field: its label, or else what stands beside it. */
function readLabel(form: Element, field: Element): string {
    const label = [...form.querySelectorAll('label')].find((entry) => field.id && entry.htmlFor === field.id);
    const around = (label ?? field.closest('label') ?? field.parentElement)?.cloneNode(true) as Element | undefined;
    around?.querySelectorAll('input, select').forEach((control) => control.remove());

    return around?.innerHTML.trim() ?? '';
}
