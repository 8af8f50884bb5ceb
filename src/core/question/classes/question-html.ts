// The site sends questions as pages for a browser. These functions take such a page apart. Nothing in it loads or runs meanwhile.
import { convertToElement } from '@providers/utils/dom-html';
import { escapeForRegex } from '@providers/utils/text-functions';

import type { CoreQuestionAnswers, CoreQuestionField, CoreQuestionNamedValue, CoreQuestionRecord } from '../providers/records';
import { removeQuestionPrefix } from './names';

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** The fields of a record that hold HTML. */
export type QuestionHtmlProperty = 'html' | 'infoHtml' | 'feedbackHtml' | 'commentHtml';

const CONTROLS = 'input, select, textarea';

/** Whether a control holds an answer: the flag and the buttons do not. */
const isAnswer = (control: Control, name: string) =>
    !!name && !name.endsWith('_:flagged') && control.type !== 'submit' && control.type !== 'button';

const nameOf = (control: Element) => control.getAttribute('name') || control.getAttribute('ng-reflect-name') || '';

export function getAnswerControls(root: ParentNode): { control: Control; name: string }[] {
    return [...root.querySelectorAll<Control>(CONTROLS)]
        .map((control) => ({ control, name: nameOf(control) }))
        .filter(({ control, name }) => isAnswer(control, name));
}

/** So many questions are made together. */
const REMEMBERED = 4;

/** The pages that were looked at last, by their HTML. */
const seen = new Map<string, HTMLElement>();

/**
 * The page of a question, to look at. A question is asked many things before it is shown, and all of them of the same page: it is
 * parsed once.
 */
export function look(html: string): HTMLElement {
    return seen.get(html) ?? remember(html, convertToElement(html));
}

/** The new HTML of a page that `look` gave for the old one, after it was changed. */
function noteChange(root: HTMLElement, before: string): string {
    const html = toHtml(root);
    seen.delete(before);
    remember(html, root);

    return html;
}

function remember(html: string, root: HTMLElement): HTMLElement {
    seen.set(html, root);
    if (seen.size > REMEMBERED) {
        seen.delete(seen.keys().next().value!);
    }

    return root;
}

/** Browsers drop the first line break of a text area, when they read it but not when they write it: a text would get shorter each time. */
function toHtml(root: HTMLElement): string {
    return root.innerHTML.replace(/(<textarea\b[^>]*>)\n/g, '$1\n\n');
}

/** What the fields of a form on screen hold. */
export function getAnswersFromForm(form?: HTMLElement | null): CoreQuestionAnswers {
    const answers: CoreQuestionAnswers = {};
    for (const { control, name } of form ? getAnswerControls(form) : []) {
        if (control.type === 'checkbox') {
            answers[name] = (control as HTMLInputElement).checked;
        } else if (control.type !== 'radio' || (control as HTMLInputElement).checked) {
            answers[name] = control.value;
        }
    }

    return answers;
}

/** What the site has of an answer, by the names that fields have within their question. */
export function readAnswers(html = ''): CoreQuestionAnswers {
    const answers = Object.entries(getAnswersFromForm(look(html)));

    return Object.fromEntries(answers.map(([name, answer]) => [removeQuestionPrefix(name), answer]));
}

/** Takes an element out of one of the record's texts. */
export function takeElement(question: CoreQuestionRecord, property: QuestionHtmlProperty, selector: string): Element | undefined {
    const html = question[property];
    const root = html ? look(html) : undefined;
    const element = root?.querySelector(selector);
    if (!html || !root || !element) {
        return undefined;
    }
    element.remove();
    question[property] = noteChange(root, html);

    return element;
}

/** Moves the last match that does not belong to the question itself into a field of its own. */
export function extractLastOutside(
    question: CoreQuestionRecord,
    selector: string,
    property: Exclude<QuestionHtmlProperty, 'html'>,
): void {
    const root = look(question.html);
    const block = [...root.querySelectorAll(selector)].findLast((element) => !element.closest('.formulation'));
    if (block) {
        question[property] = block.innerHTML;
        block.remove();
        question.html = noteChange(root, question.html);
    }
}

export function toField(element: Element): CoreQuestionField {
    return {
        id: element.id,
        name: element.getAttribute('name') ?? '',
        value: element.getAttribute('value') ?? '',
        disabled: element.hasAttribute('disabled'),
    };
}

export function findNamedValue(html: string | undefined, selector: string): CoreQuestionNamedValue | undefined {
    const element = html ? look(html).querySelector(selector) : null;
    const name = element?.getAttribute('name');
    const value = element?.getAttribute('value');

    return name && value !== null && value !== undefined ? { name, value } : undefined;
}

/** Puts what was answered offline into the fields, as if the site had sent it. */
export function fillIn(html: string, answers: CoreQuestionAnswers): string {
    if (!Object.keys(answers).length) {
        return html;
    }
    const root = convertToElement(html);
    for (const { control, name } of getAnswerControls(root)) {
        const answer = answers[removeQuestionPrefix(name)];
        if (answer === undefined) {
            continue;
        }
        const text = String(answer);
        if (control instanceof HTMLTextAreaElement) {
            control.textContent = text;
        } else if (control instanceof HTMLSelectElement) {
            const chosen = [...control.options].find((option) => option.value === text);
            if (chosen) {
                [...control.options].forEach((option) => option.toggleAttribute('selected', option === chosen));
            }
        } else if (control.type === 'radio') {
            control.toggleAttribute('checked', control.value === text);
        } else if (control.type === 'checkbox') {
            control.toggleAttribute('checked', text === '1' || text === 'true');
        } else {
            control.setAttribute('value', text);
        }
    }

    return toHtml(root);
}

const SCRIPTS = /<script\b[^>]*>[\s\S]*?<\/script\s*>/gi;

/** Moves the scripts out of a question. They are never run: all that counts are the arguments with which they would start it. */
export function extractScripts(question: CoreQuestionRecord, usageId: number): void {
    Object.assign(question, { scriptsCode: '', initObjects: null, amdArgs: null });
    const type = escapeForRegex(question.type);
    const oldCall = new RegExp(`M\\.qtype_${type}\\.init_question\\((.*?)\\}\\);`, 'g');
    const newCall = new RegExp(
        `require\\(\\[["']qtype_${type}/question["']\\],\\s*function\\(amd\\)\\s*\\{\\s*amd\\.init\\(` +
            // What texts hold does not end the call.
            `(["'](?:q${question.slot}|question-${usageId}-${question.slot})["'](?:"(?:[^"\\\\]|\\\\.)*"|[^"])*?)\\);`,
    );
    // Of scripts that nobody closes, each would be read to the end.
    const end = [...question.html.matchAll(/<\/script\s*>/gi)].at(-1);
    const closed = end ? end.index + end[0].length : 0;
    const withoutScripts = question.html.slice(0, closed).replace(SCRIPTS, (script) => {
        question.scriptsCode += script;
        const objects = [...script.matchAll(oldCall)].at(-1);
        if (objects) {
            question.initObjects = parse<Record<string, unknown>>(`${objects[1]}}`);
        }
        const args = newCall.exec(script);
        if (args) {
            question.amdArgs = parse<unknown[]>(`[${args[1].replace(/^'([^']*)'/, '"$1"')}]`);
        }

        return '';
    });
    question.html = withoutScripts + question.html.slice(closed);
}

function parse<T>(json: string): T | null {
    try {
        return JSON.parse(json) as T;
    } catch {
        return null;
    }
}
