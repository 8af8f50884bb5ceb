import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { removeElementFromHtml } from '@providers/utils/dom-html';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizCombinedReviewOptions, AddonModQuizQuizWSData, AddonModQuizReview } from '../../providers/records';

/** So many seconds over the time limit are not worth a word. */
const SPARED = 60;

export interface AddonModQuizReviewRow {
    /** Key of its text, or the text of the site. */
    name: string;
    text?: string;
    html?: string;
}

/** Says in a few rows what an attempt came to. */
@Service()
export class AddonModQuizReviewSummary {
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);

    describe(
        quiz: AddonModQuizQuizWSData,
        options: AddonModQuizCombinedReviewOptions,
        review: AddonModQuizReview,
    ): AddonModQuizReviewRow[] {
        const { attempt } = review;
        const state = { name: 'addon.mod_quiz.status', text: this.quizzes.getAttemptReadableStateName(attempt.state) };
        if (attempt.state !== AddonModQuizProvider.ATTEMPT_FINISHED) {
            return [state];
        }
        const taken = attempt.timefinish - attempt.timestart;
        const over = quiz.timelimit ? taken - quiz.timelimit : 0;
        const rows: AddonModQuizReviewRow[] = [
            ...this.getGrades(quiz, options, review),
            state,
            { name: 'addon.mod_quiz.completedon', text: this.time.userDate(attempt.timefinish * 1000) },
            { name: 'addon.mod_quiz.timetaken', text: taken ? this.time.formatTime(taken) : '' },
            { name: 'addon.mod_quiz.overdue', text: over > SPARED ? this.time.formatTime(over) : '' },
            ...(review.additionaldata ?? []).map(({ title, content }) => ({
                name: title,
                html: removeElementFromHtml(content, '.helptooltip', false),
            })),
        ];

        return rows.filter(({ html, text }) => html || text);
    }

    private getGrades(
        quiz: AddonModQuizQuizWSData,
        { someoptions }: AddonModQuizCombinedReviewOptions,
        { attempt, grade }: AddonModQuizReview,
    ): AddonModQuizReviewRow[] {
        const { decimalpoints, sumgrades } = quiz;
        const areShown = Number(someoptions['marks']) >= AddonModQuizProvider.QUESTION_OPTIONS_MARK_AND_MAX;
        if (!areShown || !this.quizzes.quizHasGrades(quiz)) {
            return [];
        }
        const format = (value?: number | string | null) =>
            this.quizzes.formatGrade(value === null || value === undefined ? value : Number(value), decimalpoints);
        const say = (key: string, $a: Record<string, unknown>) => this.translate.instant(`addon.mod_quiz.${key}`, { $a });
        const name = 'addon.mod_quiz.grade';
        if (grade === null || grade === undefined || grade === '') {
            return [{ name, text: format(undefined) }];
        }
        const figures = { grade: format(grade), maxgrade: format(quiz.grade) };
        const percent = this.texts.roundToDecimals((Number(attempt.sumgrades) * 100) / Number(sumgrades), 0);
        const marks = { grade: format(attempt.sumgrades), maxgrade: format(sumgrades) };

        return [
            { name, text: quiz.grade === 100 ? say('outof', figures) : say('outofpercent', { ...figures, percent }) },
            { name: 'addon.mod_quiz.marks', text: quiz.grade === sumgrades ? '' : say('outofshort', marks) },
        ];
    }
}
