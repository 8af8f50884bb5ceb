/*
 * Lets answers and questions be saved with the four parts of their owner given one by one, and
 * gathers these into the object that the question provider takes. The two checks of answers go to
 * plain functions in `classes/names` instead, as they depend on nothing but their arguments.
 */
import { inject, Service } from '@angular/core';

import * as names from '../classes/names';
import { CoreQuestionProvider } from './question';
import type { CoreQuestionAnswers, CoreQuestionRecord } from './records';

/** What scripts of sites find in `CoreQuestionProvider` in another form than the app. */
@Service()
export class CoreQuestionProviderForScripts {
    private readonly questions = inject(CoreQuestionProvider);

    saveAnswers(
        component: string,
        componentId: number,
        attemptId: number,
        userId: number,
        answers: CoreQuestionAnswers,
        timemodified?: number,
        siteId?: string,
    ): Promise<void> {
        // componentId, attemptId and userId are all numbers, so no type check catches two of them
        // swapped; their order must match the signature.
        return this.questions.saveAnswers({ component, componentId, attemptId, userId }, answers, timemodified, siteId);
    }

    saveQuestion(
        component: string,
        componentId: number,
        attemptId: number,
        userId: number,
        question: CoreQuestionRecord,
        state: string,
        siteId?: string,
    ): Promise<void> {
        return this.questions.saveQuestion({ component, componentId, attemptId, userId }, question, state, siteId);
    }

    compareAllAnswers(previous: CoreQuestionAnswers, current: CoreQuestionAnswers): boolean {
        return names.compareAllAnswers(previous, current);
    }

    isExtraAnswer(name: string): boolean {
        return names.isExtraAnswer(name);
    }
}
