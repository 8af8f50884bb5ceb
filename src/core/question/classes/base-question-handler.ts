import type { Injector, Type } from '@angular/core';

import type { CoreQuestionHandler } from '../providers/question-delegate';
import type { CoreQuestionAnswers, CoreQuestionJudgement, CoreQuestionRecord } from '../providers/records';
import { compareAllAnswers } from './names';

/** For types that leave judging answers to the site. */
export abstract class CoreQuestionBaseHandler implements CoreQuestionHandler {
    abstract readonly name: string;
    abstract readonly type: string;

    isEnabled(): boolean | Promise<boolean> {
        return true;
    }

    getComponent(_injector: Injector, _question: CoreQuestionRecord): Type<unknown> | undefined | Promise<Type<unknown>> {
        return undefined;
    }

    isCompleteResponse(_question: CoreQuestionRecord, _answers: CoreQuestionAnswers): CoreQuestionJudgement {
        return -1;
    }

    isGradableResponse(_question: CoreQuestionRecord, _answers: CoreQuestionAnswers): CoreQuestionJudgement {
        return -1;
    }

    isSameResponse(_question: CoreQuestionRecord, previous: CoreQuestionAnswers, current: CoreQuestionAnswers): boolean {
        return compareAllAnswers(previous, current);
    }
}
