import { inject, Service } from '@angular/core';

import { readAnswers } from '@core/question/classes/question-html';
import { CoreQuestionBehaviourBaseHandler } from '@core/question/providers/behaviour-delegate';
import { CoreQuestionProvider } from '@core/question/providers/question';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import type {
    CoreQuestionAnswers,
    CoreQuestionJudgement,
    CoreQuestionOwner,
    CoreQuestionRecord,
    CoreQuestionState,
} from '@core/question/providers/records';

/** In place of how the type of a question judges its answers. */
export interface AddonQbehaviourTests {
    /** @param answers All of them, those of the behaviour included. */
    isComplete(question: CoreQuestionRecord, answers: CoreQuestionAnswers, owner: CoreQuestionOwner): CoreQuestionJudgement;
    isSame(
        question: CoreQuestionRecord,
        previous: CoreQuestionAnswers,
        current: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
    ): boolean;
}

/** Nothing is marked before the end. Until then a question only tells whether its answer is whole. */
@Service()
export class AddonQbehaviourDeferredFeedbackHandler extends CoreQuestionBehaviourBaseHandler {
    override readonly name: string = 'AddonQbehaviourDeferredFeedback';
    override readonly type: string = 'deferredfeedback';

    private readonly store = inject(CoreQuestionProvider);
    protected readonly types = inject(CoreQuestionDelegate);

    override determineNewState(
        attemptId: number,
        question: CoreQuestionRecord,
        owner: CoreQuestionOwner,
    ): Promise<CoreQuestionState> {
        return this.determineNewStateDeferred(attemptId, question, owner);
    }

    /** Compares with what is stored, so call it before the new answers are. */
    async determineNewStateDeferred(
        attemptId: number,
        question: CoreQuestionRecord,
        owner: CoreQuestionOwner,
        tests?: AddonQbehaviourTests,
    ): Promise<CoreQuestionState> {
        const { component, siteId } = owner;
        const stored = await this.store.getQuestion(component, attemptId, question.slot, siteId).catch(() => undefined);
        const current = this.store.getState((stored ?? question).state);
        if (current.finished || !current.active) {
            return current;
        }

        const answers = question.answers ?? {};
        const basicAnswers = this.store.getBasicAnswers(answers);
        const previous = stored?.state
            ? this.store.convertAnswersArrayToObject(
                  await this.store.getQuestionAnswers(component, attemptId, question.slot, false, siteId),
                  true,
              )
            : readAnswers(question.html);
        // Not every site tells what it has already.
        if (Object.keys(previous).length) {
            const isSame = tests
                ? tests.isSame(question, previous, answers, owner)
                : this.types.isSameResponse(question, this.store.getBasicAnswers(previous), basicAnswers, owner);
            if (isSame) {
                return current;
            }
        }

        const complete = tests
            ? tests.isComplete(question, answers, owner)
            : this.types.isCompleteResponse(question, basicAnswers, owner);

        return this.store.getState(complete ? nameOf(complete, 'complete') : this.judgeIncomplete(question, basicAnswers, owner));
    }

    private judgeIncomplete(question: CoreQuestionRecord, answers: CoreQuestionAnswers, owner: CoreQuestionOwner): string {
        const gradable = this.types.isGradableResponse(question, answers, owner);

        return gradable ? nameOf(gradable, 'invalid') : 'todo';
    }
}

const nameOf = (judgement: CoreQuestionJudgement, name: string) => (judgement < 0 ? 'cannotdeterminestatus' : name);

/** Marked by people, after the end. */
@Service()
export class AddonQbehaviourManualGradedHandler extends AddonQbehaviourDeferredFeedbackHandler {
    override readonly name = 'AddonQbehaviourManualGraded';
    override readonly type = 'manualgraded';
}
