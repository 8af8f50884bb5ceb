import { inject, Service } from '@angular/core';

import { removeQuestionPrefix } from '@core/question/classes/names';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers, CoreQuestionOwner } from '@core/question/providers/records';
import { convertToElement } from '@providers/utils/dom-html';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import type { AddonModQuizQuestionWSData } from './records';

/** Compares what was answered with what the site shows of it. */
@Service()
export class AddonModQuizFoundAnswers {
    private readonly questions = inject(CoreQuestionHelperProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly types = inject(CoreQuestionDelegate);

    /** Whether a question on the site holds these answers, which have the names that fields have within it. */
    holds(question: AddonModQuizQuestionWSData, answers: CoreQuestionAnswers, owner: CoreQuestionOwner): boolean {
        const names = this.questions.getAllInputNamesFromHtml(question.html);
        const found = Object.entries(this.questions.getAnswersFromForm(convertToElement(question.html)));
        const onSite = Object.fromEntries(
            found.map(([name, value]) => [
                removeQuestionPrefix(name),
                typeof value === 'boolean' ? String(Number(value)) : value,
            ]),
        );
        // What is over shows fewer fields.
        const own = Object.entries(answers).filter(([name]) => names[name]);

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
        const wordsOf = (text: string) => this.texts.cleanTags(text).replace(/\s+/g, '');
        const shown = wordsOf(element.innerHTML);

        return [writing, this.texts.escapeHTML(writing)].some((text) => shown.includes(wordsOf(text)));
    }

    /** What was written, to be kept at hand. */
    toHtml(answers: CoreQuestionAnswers): string {
        // Only what was written in an editor is HTML.
        const isHtml = Number(answers['answerformat']) === 1;

        return getWritings(answers)
            .map(([, text]) => `<p>${isHtml ? text : this.texts.escapeHTML(text)}</p>`)
            .join('');
    }
}

/** What was written, by its fields. Numbers of choices tell nobody anything. */
const getWritings = (answers: CoreQuestionAnswers): [field: string, text: string][] =>
    Object.entries(answers)
        .map(([field, value]): [string, string] => [field, String(value)])
        .filter(([field, text]) => /^(sub\d+_)?answer$/.test(field) && /\p{L}|\d[.,]\d/u.test(text));
