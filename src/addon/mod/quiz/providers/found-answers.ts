import { inject, Service } from '@angular/core';

import { UNSEEN } from '@core/question/classes/correctness';
import { NO_CHOICE, removeQuestionPrefix } from '@core/question/classes/names';
import { fillIn, getAnswerControls } from '@core/question/classes/question-html';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers, CoreQuestionOwner } from '@core/question/providers/records';
import { convertToElement } from '@providers/utils/dom-html';
import { nameFiles } from '@providers/utils/site-text';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import type { AddonModQuizQuestionWSData } from './records';

/** Compares what was answered with what the site shows of it. */
@Service()
export class AddonModQuizFoundAnswers {
    private readonly questions = inject(CoreQuestionHelperProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly types = inject(CoreQuestionDelegate);

    /**
     * Whether a question on the site holds these answers, which have the names that fields have within it.
     *
     * @param isExact Whether it lacks something also if that is only emoji, which some sites cannot store.
     */
    holds(
        question: AddonModQuizQuestionWSData,
        answers: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
        isExact = false,
    ): boolean {
        const names = this.questions.getAllInputNamesFromHtml(question.html);
        const found = Object.entries(this.questions.getAnswersFromForm(convertToElement(question.html)));
        const onSite = Object.fromEntries(
            found.map(([name, value]) => [
                removeQuestionPrefix(name),
                typeof value === 'boolean' ? String(Number(value)) : toComparable(value),
            ]),
        );
        const toStored = (name: string, value: CoreQuestionAnswers[string]) => {
            const given = toComparable(value);
            const bare = !isExact && typeof given === 'string' && this.texts.stripUnicode(given).trim();

            return bare && bare === onSite[name] ? bare : given;
        };
        // What is over shows fewer fields.
        const own = Object.entries(answers).flatMap(([name, value]) =>
            names[name] ? [[name, toStored(name, value)] as const] : [],
        );

        return (
            // Whose files are newer cannot be told.
            this.types.isSameResponse({ ...question, responsefileareas: undefined }, onSite, Object.fromEntries(own), owner) &&
            own.every(([name, value]) => !name.startsWith('-') || String(value) === String(onSite[name] ?? '')) &&
            getWritings(answers).every(([name, value]) => names[name] || this.isShown(question.html, value))
        );
    }

    /** Whether a question shows what was written to it, where it has no field for that any more. */
    private isShown(html: string, writing: string): boolean {
        const element = convertToElement(html);
        element.querySelectorAll('.qtext').forEach((text) => text.remove());
        const wordsOf = (text: string) => this.texts.cleanTags(text, true).replace(/\s+/g, '');
        const shown = wordsOf(element.innerHTML);

        return [writing, this.texts.escapeHTML(writing)].map(wordsOf).some((words) => {
            const bare = this.texts.stripUnicode(words);

            // Some scripts go with the emoji, and a full stop stands on every page.
            return shown.includes(words) || (/[\p{L}\p{N}]/u.test(bare) && shown.includes(bare));
        });
    }

    /**
     * What was written and chosen, to be kept at hand.
     *
     * @param question Absent if the device does not have it. Then nobody can say what the numbers of choices stand for.
     */
    toHtml(answers: CoreQuestionAnswers, question?: Pick<AddonModQuizQuestionWSData, 'html'>): string {
        // Only what was written in an editor is HTML.
        const isHtml = Number(answers['answerformat']) === 1;
        const root = convertToElement(question?.html ?? '');
        const lines = new Set(
            getAnswerControls(root).flatMap(({ control, name }) => (isLine(control) ? removeQuestionPrefix(name) : [])),
        );
        const written = getWritings(answers)
            .filter(([field]) => !lines.has(field))
            .map(([, text]) => `<p>${isHtml ? text : this.texts.escapeHTML(text)}</p>`);

        return this.describeShortAnswers(answers, question?.html) + written.join('');
    }

    /** What was chosen, or typed into a line, below its question: "True" or "42" alone would tell little. */
    private describeShortAnswers(answers: CoreQuestionAnswers, html = ''): string {
        const root = convertToElement(fillIn(html, answers));
        const given = getAnswerControls(root)
            .filter(({ name }) => !removeQuestionPrefix(name).startsWith('-') && removeQuestionPrefix(name) in answers)
            .map(({ control }) =>
                isLine(control) ? (control.getAttribute('value') ?? '').trim() : getChosenWords(control, root),
            )
            .filter(Boolean);
        if (!given.length) {
            return '';
        }
        const asked = root.querySelector('.qtext') ?? root.querySelector('.formulation') ?? root;
        asked.querySelectorAll(`select, label, script, .ablock, ${UNSEEN}`).forEach((part) => part.remove());
        const items = given.map((words) => `<li>${this.texts.escapeHTML(words)}</li>`);

        return `<p>${this.texts.escapeHTML(getWords(asked))}</p><ul>${items.join('')}</ul>`;
    }
}

/** Sites leave out the space that keyboards put after a word, and give the pictures of a text new addresses. */
const toComparable = (value: CoreQuestionAnswers[string]) => (typeof value === 'string' ? nameFiles(value).trim() : value);

/** Whether a control takes a short text or a number that people type. */
const isLine = (control: Element): boolean => control.matches('input:is([type=text], [type=number], :not([type]))');

/** The text of an element, or what its picture shows. */
const getWords = (element?: Element | null): string =>
    element?.textContent.replace(/\s+/g, ' ').trim() || element?.querySelector('img')?.alt || '';

function getChosenWords(control: Element, root: Element): string {
    if (control instanceof HTMLSelectElement) {
        const option = control.querySelector('option[selected]');
        const isNone = ['', '0'].includes(option?.getAttribute('value') ?? '') && option === control.options[0];
        const row = getWords(control.closest('tr')?.querySelector('.text'));

        return isNone ? '' : [row, getWords(option)].filter(Boolean).join(': ');
    }
    if (control.matches('[type="radio"][checked], [type="checkbox"][checked]')) {
        const ids = [control.id, ...(control.getAttribute('aria-labelledby') ?? '').split(' ')];
        const isLabel = (element: Element) => ids.some((id) => id && (element.id === id || element.getAttribute('for') === id));
        const label = [...root.querySelectorAll('label, [id]')].find((element) => element !== control && isLabel(element));

        return control.getAttribute('value') === NO_CHOICE ? '' : getWords(label ?? control.closest('label'));
    }
    // What was put into a place has a number among the things of its group.
    const place = /\bplace\d+\b/.exec(control.className)?.[0];
    const number = Number(control.getAttribute('value'));
    if (!place || !number) {
        return '';
    }
    const group = /\bgroup\d+\b/.exec(control.className)?.[0];

    const things = root.querySelectorAll(`.choice${number}${group ? `.${group}` : ''}:not(input)`);
    const words = new Set([...things].map(getWords));

    // Pictures do not name the group of a place.
    return words.size === 1 ? [...words][0] : '';
}

/** What was written, by its fields. Without the question, a whole number may be that of a choice. */
const getWritings = (answers: CoreQuestionAnswers): [field: string, text: string][] =>
    Object.entries(answers)
        .map(([field, value]): [string, string] => [field, String(value)])
        .filter(([field, text]) => /^(sub\d+_)?answer$/.test(field) && /\p{L}|\d[.,]\d/u.test(text));
