import { inject, Service, Type } from '@angular/core';

import { getState } from '@core/question/classes/states';
import { CoreQuestionBehaviourBaseHandler } from '@core/question/providers/behaviour-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionRecord, CoreQuestionState } from '@core/question/providers/records';

import { AddonQbehaviourInformationItemComponent } from '../components/seen';

/** Something that is only read. The site wants to know that it was seen. */
@Service()
export class AddonQbehaviourInformationItemHandler extends CoreQuestionBehaviourBaseHandler {
    override readonly name = 'AddonQbehaviourInformationItem';
    override readonly type = 'informationitem';

    private readonly helper = inject(CoreQuestionHelperProvider);

    override determineNewState(_attemptId: number, { answers, state }: CoreQuestionRecord): CoreQuestionState {
        return getState(answers?.['-seen'] ? 'complete' : state || 'todo');
    }

    override handleQuestion(_injector: unknown, question: CoreQuestionRecord): Type<unknown>[] | undefined {
        return this.helper.extractQbehaviourSeenInput(question) ? [AddonQbehaviourInformationItemComponent] : undefined;
    }
}
