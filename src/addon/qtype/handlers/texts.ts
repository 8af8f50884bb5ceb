import { Injector, Service, Type } from '@angular/core';

import { CoreQuestionBaseHandler } from '@core/question/classes/base-question-handler';
import type { CoreQuestionAnswers, CoreQuestionJudgement, CoreQuestionRecord } from '@core/question/providers/records';

import { isGiven, isSameAt } from './calculated';
import { loadUsualComponents } from './usual-components';

/** A line of text. */
@Service()
export class AddonQtypeShortAnswerHandler extends CoreQuestionBaseHandler {
    readonly name = 'AddonQtypeShortAnswer';
    readonly type = 'qtype_shortanswer';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await loadUsualComponents()).AddonQtypeShortAnswerComponent;
    }

    override isCompleteResponse(_question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        return isGiven(answers['answer']) ? 1 : 0;
    }

    override isGradableResponse(question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        return this.isCompleteResponse(question, answers);
    }

    override isSameResponse(_question: CoreQuestionRecord, previous: CoreQuestionAnswers, current: CoreQuestionAnswers): boolean {
        return isSameAt('answer', previous, current);
    }
}

/** Something to read among the questions. */
@Service()
export class AddonQtypeDescriptionHandler extends CoreQuestionBaseHandler {
    readonly name = 'AddonQtypeDescription';
    readonly type = 'qtype_description';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await loadUsualComponents()).AddonQtypeDescriptionComponent;
    }

    getBehaviour(): string {
        return 'informationitem';
    }

    validateSequenceCheck(): boolean {
        return true;
    }
}
