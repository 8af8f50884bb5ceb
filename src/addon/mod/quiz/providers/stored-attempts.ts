import { inject, Service } from '@angular/core';

import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreOutboxStoredAnswers } from '@providers/sync/outbox';

import { getPages } from '../classes/layout';
import { AddonModQuizProvider } from './quiz';
import { AddonModQuizAttemptDBRecord, AddonModQuizOfflineProvider } from './quiz-offline';
import type { AddonModQuizAttemptWSData, AddonModQuizQuestionWSData } from './records';

/** Lets an attempt that the site has taken look as it did before, although the network may be gone again. */
@Service()
export class AddonModQuizStoredAttempts {
    private readonly offline = inject(AddonModQuizOfflineProvider);
    private readonly questions = inject(CoreQuestionHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);

    async enter(
        { id, quizid, timemodified }: AddonModQuizAttemptDBRecord,
        { answer: state, change, siteId }: CoreOutboxStoredAnswers<string>,
    ): Promise<void> {
        const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const [attempts, answers] = await Promise.all([
            this.quizzes.getUserAttempts(quizid, options).catch(() => []),
            this.offline.getAnswers(id, siteId),
        ]);
        const isFinished = !state || this.quizzes.isAttemptFinished(state);
        if (isFinished) {
            change<{ attempts: AddonModQuizAttemptWSData[] }>(this.quizzes.getUserAttemptsCacheKey(quizid), (stored) => {
                const attempt = stored.attempts.find((entry) => entry.id === id);
                if (attempt) {
                    Object.assign(attempt, {
                        state: state ?? AddonModQuizProvider.ATTEMPT_FINISHED,
                        timefinish: attempt.timefinish || timemodified,
                    });
                }
            });

            return;
        }

        const classified = this.offline.classifyAnswersInQuestions(answers);
        const states = await this.offline.getStates(id, siteId);
        const fillIn = ({ questions }: { questions: AddonModQuizQuestionWSData[] }): void => {
            for (const question of questions) {
                const localAnswers = classified.get(question.slot)?.answers;
                if (localAnswers) {
                    const filled = { ...question, localAnswers };
                    this.questions.loadLocalAnswersInHtml(filled);
                    Object.assign(question, { html: filled.html, state: states.get(question.slot) ?? question.state });
                }
            }
        };
        const { layout } = attempts.find((attempt) => attempt.id === id) ?? {};
        change(this.quizzes.getAttemptSummaryCacheKey(id), fillIn);
        getPages(layout).forEach((_slots, page) => change(this.quizzes.getAttemptDataCacheKey(id, page), fillIn));
    }
}
