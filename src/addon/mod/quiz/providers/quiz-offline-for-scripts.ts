/*
 * Translates between the shapes that callers use here, such as records by slot and single slots,
 * and the lists and maps of the offline provider. All storage stays with that provider.
 */
import { inject, Service } from '@angular/core';

import type { CoreQuestionAnswers } from '@core/question/providers/records';

import { type AddonModQuizClassifiedAnswers, AddonModQuizOfflineProvider } from './quiz-offline';
import type { AddonModQuizAttemptWSData, AddonModQuizQuestionWSData, AddonModQuizQuizWSData } from './records';

/** What scripts of sites find in `AddonModQuizOfflineProvider` besides its own operations, or in another form. */
@Service()
export class AddonModQuizOfflineProviderForScripts {
    private readonly offline = inject(AddonModQuizOfflineProvider);

    /** @param questions Those of the whole attempt, by their slots. */
    processAttempt(
        quiz: AddonModQuizQuizWSData,
        attempt: AddonModQuizAttemptWSData,
        questions: Record<number, AddonModQuizQuestionWSData>,
        data: CoreQuestionAnswers,
        finish = false,
        siteId?: string,
    ): Promise<void> {
        // `offline: true` stores the row with `isonline` null, as an attempt made offline. Storing
        // does not read `preflightData`, so it can be empty.
        const play = { quiz, attempt, preflightData: {}, offline: true, siteId };

        // The keys are dropped, as answers are matched by each question's own `slot`. A later call
        // with `finish` false keeps a handed-in attempt so: max(1, 0) is 1.
        return this.offline.processAttempt(play, Object.values(questions), data, finish);
    }

    /** By the slots of their questions. */
    classifyAnswersInQuestions(answers: CoreQuestionAnswers): Record<number, AddonModQuizClassifiedAnswers> {
        return Object.fromEntries(this.offline.classifyAnswersInQuestions(answers));
    }

    removeQuestionAndAnswers(attemptId: number, slot: number, siteId?: string): Promise<void> {
        return this.offline.removeQuestionsAndAnswers(attemptId, [slot], siteId);
    }

    async removeAttemptAndAnswers(id: number, siteId?: string): Promise<void> {
        // `removeAnswers` leaves the attempt's row, so that is deleted beside it. Neither waits
        // for the other, and the promise rejects if one fails.
        await Promise.all([this.offline.removeAnswers(id, siteId), this.offline.attempts.delete({ id }, siteId)]);
    }
}
