import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { AddonModSurveyQuestion } from './survey';

/** How the questions below another one are answered: its `type`. With any other, each is answered twice. */
const TYPE_FOUND = 1;
const TYPE_PREFERRED = 2;

/** A line of a questionnaire: a question, or the heading of those that follow. */
export interface AddonModSurveyEntry extends AddonModSurveyQuestion {
    multiArray: string[];
    optionsArray: string[];
    /** The name that its answer is sent under; headings have none. */
    name?: string;
    /** Its number among the questions, from 1. */
    num?: number;
    /** Whether the survey cannot be sent without an answer. */
    required?: boolean;
}

/** Makes a questionnaire of the questions that a site has. */
@Service()
export class AddonModSurveyHelperProvider {
    private readonly translate = inject(TranslateService);

    /** What is no text stays as it is. */
    commaStringToArray<T>(value: T): T extends string ? string[] : T {
        const pieces = typeof value === 'string' ? (value ? value.split(',') : []) : value;

        return pieces as T extends string ? string[] : T;
    }

    /** The questions that belong to no other, by id. */
    getParentQuestions(questions: AddonModSurveyQuestion[]): Partial<Record<number, AddonModSurveyQuestion>> {
        return Object.fromEntries(
            questions.filter(({ parent }) => Number(parent) === 0).map((question) => [question.id, question]),
        );
    }

    formatQuestions(questions: AddonModSurveyQuestion[]): AddonModSurveyEntry[] {
        const parents = this.getParentQuestions(questions);
        let num = 1;

        return questions
            .flatMap((question) => this.getEntries(question, parents[question.parent]))
            .map((entry) => (entry.name ? { ...entry, num: num++ } : entry));
    }

    private getEntries(question: AddonModSurveyQuestion, parent?: AddonModSurveyQuestion): AddonModSurveyEntry[] {
        const entry: AddonModSurveyEntry = {
            ...question,
            multiArray: this.commaStringToArray(question.multi),
            optionsArray: this.commaStringToArray(question.options),
        };
        const found = `q${question.id}`;
        const preferred = `qP${question.id}`;
        if (!parent) {
            const standsAlone = Array.isArray(entry.multiArray) && !entry.multiArray.length;

            return [standsAlone ? this.getSingleEntry({ ...entry, name: found }) : entry];
        }

        const part = {
            ...entry,
            required: true,
            // The heading may have the options for all of its questions.
            optionsArray: entry.optionsArray?.length ? entry.optionsArray : this.commaStringToArray(parent.options),
        };
        switch (Number(parent.type)) {
            case TYPE_FOUND:
                return [{ ...part, name: found }];
            case TYPE_PREFERRED:
                return [{ ...part, name: preferred }];
            default:
                return [
                    { ...part, name: preferred, text: this.introduce('ipreferthat', part.text) },
                    { ...part, name: found, text: this.introduce('ifoundthat', part.text) },
                ];
        }
    }

    private getSingleEntry(entry: AddonModSurveyEntry): AddonModSurveyEntry {
        return entry.type > 0
            ? { ...entry, optionsArray: [this.translate.instant('core.choose'), ...(entry.optionsArray ?? [])] }
            : entry;
    }

    private introduce(key: string, text: string): string {
        return `${this.translate.instant(`addon.mod_survey.${key}`)} ${text}`;
    }
}
