import { inject, Injector, Service, Type } from '@angular/core';

import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';

import { getState } from '../classes/states';
import { CoreQuestionDelegate } from './question-delegate';
import type { CoreQuestionOwner, CoreQuestionRecord, CoreQuestionState } from './records';

/** What knows one way in which questions are attempted, such as with feedback at once. */
export interface CoreQuestionBehaviourHandler extends CoreDelegateHandler {
    /** The behaviour's name on the site. */
    type: string;

    /** What the new answers, in `answers`, make of a question that is answered offline. Without it the state stays. */
    determineNewState?(
        attemptId: number,
        question: CoreQuestionRecord,
        owner: CoreQuestionOwner,
    ): CoreQuestionState | Promise<CoreQuestionState>;

    /** Takes the behaviour's fields and buttons out of a question that is about to be shown. Gives what shows them instead. */
    handleQuestion?(
        injector: Injector,
        question: CoreQuestionRecord,
    ): Type<unknown>[] | undefined | Promise<Type<unknown>[] | undefined>;
}

/** For behaviours that change nothing offline. */
export class CoreQuestionBehaviourBaseHandler implements CoreQuestionBehaviourHandler {
    readonly name: string = 'CoreQuestionBehaviourBase';
    readonly type: string = 'base';

    isEnabled(): boolean {
        return true;
    }

    determineNewState(
        _attemptId: number,
        question: CoreQuestionRecord,
        _owner: CoreQuestionOwner,
    ): CoreQuestionState | Promise<CoreQuestionState> {
        return getState(question.state);
    }

    handleQuestion(
        _injector: Injector,
        _question: CoreQuestionRecord,
    ): Type<unknown>[] | undefined | Promise<Type<unknown>[] | undefined> {
        return undefined;
    }
}

@Service()
export class CoreQuestionBehaviourDefaultHandler extends CoreQuestionBehaviourBaseHandler {
    override readonly name = 'CoreQuestionBehaviourDefault';
    override readonly type = 'default';
}

/** Knows the behaviours that the app can follow. Which one a question has is up to its type. */
@Service()
export class CoreQuestionBehaviourDelegate extends CoreDelegate<CoreQuestionBehaviourHandler> {
    protected override readonly handlerNameProperty = 'type';
    protected override readonly defaultHandler: CoreQuestionBehaviourHandler = new CoreQuestionBehaviourDefaultHandler();

    private readonly questions = inject(CoreQuestionDelegate);

    constructor() {
        super('CoreQuestionBehaviourDelegate');
    }

    isBehaviourSupported(behaviour: string): boolean {
        return this.hasHandler(behaviour, true);
    }

    async determineNewState(
        behaviour: string,
        attemptId: number,
        question: CoreQuestionRecord,
        owner: CoreQuestionOwner,
    ): Promise<CoreQuestionState> {
        const type = this.questions.getBehaviourForQuestion(question, behaviour);

        return this.executeFunctionOnEnabled(type, 'determineNewState', [attemptId, question, owner])!;
    }

    async handleQuestion(
        injector: Injector,
        behaviour: string,
        question: CoreQuestionRecord,
    ): Promise<Type<unknown>[] | undefined> {
        const type = this.questions.getBehaviourForQuestion(question, behaviour);

        return this.executeFunctionOnEnabled(type, 'handleQuestion', [injector, question]);
    }
}
