import { inject, Service, Type } from '@angular/core';

import { getBasicAnswers } from '@core/question/classes/names';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionOwner, CoreQuestionRecord, CoreQuestionState } from '@core/question/providers/records';

import { AddonQbehaviourDeferredFeedbackHandler, AddonQbehaviourTests } from './deferred-feedback';

const CERTAINTY = '-certainty';

const loadChoice = async (): Promise<Type<unknown>[]> => [
    (await import('../components/certainty')).AddonQbehaviourDeferredCBMComponent,
];

/** Whoever is certain wins more, and loses more. Marked at the end. */
@Service()
export class AddonQbehaviourDeferredCBMHandler extends AddonQbehaviourDeferredFeedbackHandler {
    override readonly name: string = 'AddonQbehaviourDeferredCBM';
    override readonly type: string = 'deferredcbm';

    protected readonly helper = inject(CoreQuestionHelperProvider);

    private readonly tests: AddonQbehaviourTests = {
        isComplete: (question, answers, owner) => {
            // The type would take the fields of the behaviour for a part of the answer.
            const complete = this.types.isCompleteResponse(question, getBasicAnswers(answers), owner);

            return complete > 0 && !answers[CERTAINTY] ? 0 : complete;
        },
        isSame: (question, previous, current, owner) =>
            this.types.isSameResponse(question, getBasicAnswers(previous), getBasicAnswers(current), owner) &&
            previous[CERTAINTY] === current[CERTAINTY],
    };

    override determineNewState(
        attemptId: number,
        question: CoreQuestionRecord,
        owner: CoreQuestionOwner,
    ): Promise<CoreQuestionState> {
        return this.determineNewStateDeferred(attemptId, question, owner, this.tests);
    }

    override handleQuestion(_injector: unknown, question: CoreQuestionRecord): Promise<Type<unknown>[]> | undefined {
        return this.helper.extractQbehaviourCBM(question) ? loadChoice() : undefined;
    }
}

/** The same with a button that has the site check the answer at once. */
@Service()
export class AddonQbehaviourImmediateCBMHandler extends AddonQbehaviourDeferredCBMHandler {
    override readonly name = 'AddonQbehaviourImmediateCBM';
    override readonly type = 'immediatecbm';

    override handleQuestion(injector: unknown, question: CoreQuestionRecord): Promise<Type<unknown>[]> | undefined {
        this.helper.extractQbehaviourButtons(question);

        return super.handleQuestion(injector, question);
    }
}
