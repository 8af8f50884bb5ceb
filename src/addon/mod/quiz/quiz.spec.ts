import { TestBed } from '@angular/core/testing';

import { AddonQtypeModule } from '@addon/qtype/qtype.module';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { useActivities } from '@testing/activities';

import { AddonModQuizAccessRulesModule } from './accessrules/accessrules.module';
import { AddonModQuizProvider } from './providers/quiz';
import { AddonModQuizHelperProvider } from './providers/quiz-helper';
import { AddonModQuizOfflineProvider } from './providers/quiz-offline';
import { AddonModQuizSyncProvider } from './providers/quiz-sync';
import type { AddonModQuizPlay } from './providers/records';
import { AddonModQuizModule } from './quiz.module';

const TIDES = 'Do you know the tides?';

describe('Quizzes', () => {
    const tests = useActivities(AddonModQuizModule, AddonModQuizAccessRulesModule, AddonQtypeModule);
    const fresh = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };

    /** Starts an attempt that is made offline. */
    const play = async (name: string): Promise<AddonModQuizPlay> => {
        const module = await tests.getModule(name);
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const quiz = await quizzes.getQuiz(module.course!, module.id);
        const accessInfo = await quizzes.getQuizAccessInformation(quiz.id, fresh);
        const preflightData = {};
        const attempt = await TestBed.inject(AddonModQuizHelperProvider).getAndCheckPreflightData({
            quiz,
            accessInfo,
            preflightData,
        });

        return { quiz, attempt, preflightData, offline: true };
    };

    it('take answers offline, and send them', async () => {
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const attempt = await play(TIDES);
        const { id } = attempt.attempt;
        await quizzes.processAttempt(attempt, { [`q${id}:4_answer`]: '1', [`q${id}:4_:sequencecheck`]: '1' });
        await quizzes.processAttempt(attempt, {}, { finish: true });
        expect(await TestBed.inject(AddonModQuizOfflineProvider).getAttemptById(id)).toMatchObject({ finished: 1 });

        const result = await TestBed.inject(AddonModQuizSyncProvider).syncQuiz(attempt.quiz);
        expect(result).toMatchObject({ attemptFinished: true, answersSent: true, warnings: [] });
        const { questions } = await quizzes.getAttemptReview(id, fresh);
        expect(questions.map(({ state }) => state)).toContain('gradedright');
    });
});
