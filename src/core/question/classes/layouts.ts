// What the pages of questions hold, by the kinds of fields that they are answered with.
import { convertToElement } from '@providers/utils/dom-html';

import type { CoreQuestionRecord } from '../providers/records';
import { getCorrectness, replaceCorrectnessClasses, replaceFeedbackClasses, treatCorrectnessIcons } from './correctness';
import { NO_CHOICE } from './names';

/** 1 for right, 0 for wrong, nothing where the site does not say. */
type Correctness = 0 | 1 | undefined;

export interface CoreQuestionText {
    /** HTML. */
    text: string;
}

export interface CoreQuestionInput {
    id: string;
    name: string;
    value: string;
    readOnly: boolean;
    /** Whether it stands in the question's text, which then shows it. */
    isInline: boolean;
    correctClass: string;
    correctIcon: string;
    correctIconColor: string;
}

export interface CoreQuestionOption {
    id: string;
    name: string;
    value: string;
    checked: boolean;
    disabled: boolean;
    /** HTML. */
    text: string;
    isCorrect?: Correctness;
    feedback?: string;
}

export interface CoreQuestionSelect {
    id: string;
    name: string;
    disabled: boolean;
    /** The value; false while nothing is chosen. */
    selected: string | false;
    options: { value: string; label: string; selected: boolean }[];
    accessibilityLabel: string;
}

export interface CoreQuestionInputLayout extends CoreQuestionText {
    input: CoreQuestionInput;
}

export interface CoreQuestionCalculatedLayout extends CoreQuestionInputLayout {
    /** The units, in one of two forms, if they are not typed. */
    select?: CoreQuestionSelect;
    options?: CoreQuestionOption[];
    optionsName?: string;
    unit?: string;
    selectFirst?: boolean;
    optionsFirst?: boolean;
}

export interface CoreQuestionChoiceLayout extends CoreQuestionText {
    prompt: string;
    /** Whether several can be chosen. */
    multi: boolean;
    options: CoreQuestionOption[];
    optionsName: string;
    disabled: boolean;
    singleChoiceModel?: string;
    /** What takes a choice back. Its text is no HTML. */
    clear?: Pick<CoreQuestionOption, 'name' | 'text' | 'value'>;
}

export interface CoreQuestionMatchLayout extends CoreQuestionText {
    rows: (CoreQuestionSelect & { text: string; isCorrect: Correctness })[];
}

/** A page that lacks what its type needs. */
export class CoreQuestionLayoutError extends Error {}

/** A part without which a question cannot be shown. */
export function find<T extends Element = HTMLElement>(root: ParentNode, selector: string): T {
    const element = root.querySelector<T>(selector);
    if (!element) {
        throw new CoreQuestionLayoutError(`There is no ${selector}.`);
    }

    return element;
}

export function readText({ html }: CoreQuestionRecord): CoreQuestionText & { root: HTMLElement } {
    const root = convertToElement(html);

    return { root, text: find(root, '.qtext').innerHTML };
}

/** For types whose fields stay as the site made them. */
export function readOriginal({ html }: CoreQuestionRecord, selector: string): CoreQuestionText {
    const root = convertToElement(html);
    const content = find(root, selector);
    content.querySelector('input[name*=sequencecheck]')?.remove();
    content.querySelector('.validationerror')?.remove();
    replaceCorrectnessClasses(root);
    replaceFeedbackClasses(root);
    treatCorrectnessIcons(root);

    return { text: content.innerHTML };
}

export function readInput(question: CoreQuestionRecord): CoreQuestionInputLayout & { root: HTMLElement } {
    const { root, text } = readText(question);
    const field = find<HTMLInputElement>(root, 'input[type="text"][name*=answer]');
    const around = field.closest<HTMLElement>('.qtext');
    const input = {
        id: field.id,
        name: field.getAttribute('name')!,
        value: field.getAttribute('value') ?? '',
        readOnly: field.hasAttribute('readonly') || field.hasAttribute('disabled'),
        isInline: !!around,
        ...getCorrectness(field),
    };
    if (around) {
        replaceCorrectnessClasses(around);
        treatCorrectnessIcons(around);
    }

    return { root, text: around?.innerHTML ?? text, input };
}

export function readCalculated(question: CoreQuestionRecord): CoreQuestionCalculatedLayout {
    const { root, ...layout } = readInput(question);
    const answer = find(root, 'input[type="text"][name*=answer]');
    const unitsLeft = question.settings && question.settings['unitsleft'] !== null ? question.settings['unitsleft'] : undefined;
    const isFirst = (unit: Element) =>
        question.settings && question.settings['unitsleft'] !== null
            ? String(unitsLeft) === '1'
            : !!(unit.compareDocumentPosition(answer) & Node.DOCUMENT_POSITION_FOLLOWING);

    // What stands in the text is shown with it, and must not be there twice.
    const isInText = (unit: Element): boolean => !!unit.closest('.qtext');
    const units = root.querySelector<HTMLSelectElement>('select[name*=unit]');
    if (units?.options.length) {
        if (isInText(units)) {
            return layout;
        }
        const select = readSelect(units, root);

        return {
            ...layout,
            select: { ...select, selected: select.selected || select.options[0].value },
            selectFirst: isFirst(units),
        };
    }

    const radios = [...root.querySelectorAll<HTMLInputElement>('input[type="radio"]')].filter((radio) => !isInText(radio));
    if (!radios.length) {
        return layout;
    }
    const options = radios.map((radio) => readOption(radio, root));

    return {
        ...layout,
        options,
        optionsName: options.at(-1)!.name,
        unit: options.find(({ checked }) => checked)?.value,
        optionsFirst: isFirst(radios[0]),
    };
}

export function readMatch(question: CoreQuestionRecord): CoreQuestionMatchLayout {
    const { root, text } = readText(question);
    // What is to be matched may hold tables of its own.
    const rows = [...find<HTMLTableElement>(root, 'table.answer').rows].map((row) => {
        const [stem, cell] = row.cells;
        if (!stem || !cell) {
            throw new CoreQuestionLayoutError('A row has nothing to match.');
        }

        return {
            ...readSelect(find<HTMLSelectElement>(cell, 'select'), root),
            text: stem.innerHTML,
            isCorrect: readCorrectness(cell) ?? readCorrectness(find(cell, 'select')),
            accessibilityLabel: cell.querySelector('label')?.textContent ?? '',
        };
    });
    if (!rows.length) {
        throw new CoreQuestionLayoutError('There is nothing to match.');
    }

    return { text, rows };
}

export function readChoices(question: CoreQuestionRecord): CoreQuestionChoiceLayout {
    const { root, text } = readText(question);
    const radios = root.querySelectorAll<HTMLInputElement>('input[type="radio"]');
    const multi = !radios.length;
    const inputs = [...(multi ? root.querySelectorAll<HTMLInputElement>('input[type="checkbox"]') : radios)];
    const isClear = (input: HTMLInputElement) => input.getAttribute('value') === NO_CHOICE;
    const options = inputs
        .filter((input) => !isClear(input))
        .map((input) => {
            const option = readOption(input, root);
            const box = input.parentElement;

            return option.checked && box
                ? {
                      ...option,
                      isCorrect: readCorrectness(box) ?? readCorrectness(input),
                      feedback: box.querySelector('.specificfeedback')?.innerHTML,
                  }
                : option;
        });
    if (!options.length) {
        throw new CoreQuestionLayoutError('There is nothing to choose.');
    }

    return {
        text,
        prompt: root.querySelector('.prompt')?.innerHTML ?? '',
        multi,
        options,
        optionsName: options.at(-1)!.name,
        disabled: options.every(({ disabled }) => disabled),
        singleChoiceModel: multi ? undefined : options.find(({ checked }) => checked)?.value,
        clear: readClear(inputs.find(isClear), root),
    };
}

/** Its words alone: scripts of the site may make a link of them. */
function readClear(input: HTMLInputElement | undefined, root: HTMLElement): CoreQuestionChoiceLayout['clear'] {
    const text = input && !input.disabled && findLabel(input, root)?.textContent.trim();

    return text ? { name: input.name, value: NO_CHOICE, text } : undefined;
}

function findLabel(input: HTMLInputElement, root: HTMLElement): Element | null {
    const labelledBy = input.getAttribute('aria-labelledby');

    return (
        (labelledBy && root.querySelector(`[id="${CSS.escape(labelledBy)}"]`)) ||
        root.querySelector(`label[for="${CSS.escape(input.id)}"]`)
    );
}

function readOption(input: HTMLInputElement, root: HTMLElement): CoreQuestionOption {
    const label = findLabel(input, root);
    const [name, value] = [input.getAttribute('name'), input.getAttribute('value')];
    // The choice itself may stand in it.
    const words = label?.cloneNode(true) as Element | undefined;
    words?.querySelector('input')?.remove();
    if (!words?.innerHTML || !name || value === null) {
        throw new CoreQuestionLayoutError('A choice has no name, value or text.');
    }

    return { id: input.id, name, value, checked: input.checked, disabled: input.disabled, text: words.innerHTML };
}

function readSelect(select: HTMLSelectElement, root: HTMLElement): CoreQuestionSelect {
    const options = [...select.options].map((option) => {
        const value = option.getAttribute('value');
        if (value === null) {
            throw new CoreQuestionLayoutError('An option has no value.');
        }

        return { value, label: option.textContent, selected: option.hasAttribute('selected') };
    });
    if (!options.length) {
        throw new CoreQuestionLayoutError('A list has no options.');
    }

    return {
        id: select.id,
        name: select.getAttribute('name') ?? '',
        disabled: select.disabled,
        selected: options.findLast(({ selected }) => selected)?.value ?? false,
        options,
        accessibilityLabel: root.querySelector(`label[for="${CSS.escape(select.id)}"]`)?.textContent ?? '',
    };
}

function readCorrectness({ className }: Element): Correctness {
    if (className.includes('incorrect')) {
        return 0;
    }

    return className.includes('correct') ? 1 : undefined;
}
