import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizAttemptWSData, AddonModQuizCombinedReviewOptions, AddonModQuizQuizData } from '../../providers/records';

/** What all attempts of the user came to. */
export interface AddonModQuizResult {
    /** Empty if it must not be seen. */
    grade: string;
    /** Whether a teacher has changed it. */
    isOverridden: boolean;
    /** What the teacher writes, and what the quiz says to such a grade: HTML. */
    gradebookFeedback: string;
    overallFeedback: string;
    /** The text of the grade that stands out among the attempts, if one does. */
    highlightedGrade?: string;
}

interface Circumstances {
    hasMoreAttempts: boolean;
    reviewOptions: AddonModQuizCombinedReviewOptions;
    siteId: string;
}

/** Works out what the attempts of a user came to. The gradebook has the last word. */
@Service()
export class AddonModQuizResultReader {
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly translate = inject(TranslateService);

    async read(
        quiz: AddonModQuizQuizData,
        attempts: readonly AddonModQuizAttemptWSData[],
        { hasMoreAttempts, reviewOptions, siteId }: Circumstances,
    ): Promise<AddonModQuizResult | undefined> {
        if (!attempts.length || !quiz.showGradeColumn) {
            return undefined;
        }
        const options = { cmId: quiz.coursemodule, siteId };
        const [best, entry] = await Promise.all([
            this.quizzes.getUserBestGrade(quiz.id, options),
            this.quizzes.getGradeFromGradebook(quiz.course, quiz.coursemodule, false, siteId).catch(() => undefined),
        ]);
        const bestGrade = best.hasgrade ? best.grade : undefined;
        // Where the gradebook has an entry without a grade, a teacher keeps the grade back. Older sites tell it only as a text.
        const isKeptBack = !!entry && ['', '-'].includes(entry.gradeformatted?.trim() ?? '');
        const known = entry?.graderaw ?? (isKeptBack ? undefined : bestGrade);
        if (bestGrade === undefined || known === undefined || known === null) {
            return undefined;
        }

        const format = (grade: number) => this.quizzes.formatGrade(grade, quiz.decimalpoints);
        // The gradebook cuts off what lies above the best grade that there is.
        const isCut = bestGrade > known && known === quiz.grade;
        const grade = isCut ? bestGrade : known;
        const isSeen =
            !!this.quizzes.getLastFinishedAttemptFromList(attempts) &&
            Number(reviewOptions.alloptions['marks']) >= AddonModQuizProvider.QUESTION_OPTIONS_MARK_AND_MAX;
        const isHighest = Number(quiz.grademethod) === AddonModQuizProvider.GRADEHIGHEST && attempts.length > 1;
        // The grade tells enough where its text cannot be had.
        const feedback = quiz.showFeedbackColumn
            ? await this.quizzes.getFeedbackForGrade(quiz.id, known, options).catch(() => undefined)
            : undefined;

        return {
            grade: isSeen ? this.say(quiz, format(grade), hasMoreAttempts) : '',
            isOverridden: !isCut && format(known) !== format(bestGrade),
            gradebookFeedback: entry?.feedback ?? '',
            overallFeedback: feedback?.feedbacktext ?? '',
            highlightedGrade: isSeen && isHighest ? format(known) : undefined,
        };
    }

    private say({ gradeFormatted, grademethod }: AddonModQuizQuizData, mygrade: string, hasMoreAttempts: boolean): string {
        const say = (key: string, $a: unknown): string => this.translate.instant(`addon.mod_quiz.${key}`, { $a });
        if (!hasMoreAttempts) {
            return say('yourfinalgradeis', say('outofshort', { grade: mygrade, maxgrade: gradeFormatted }));
        }

        return say('gradesofar', { method: this.quizzes.getQuizGradeMethod(grademethod), mygrade, quizgrade: gradeFormatted });
    }
}
