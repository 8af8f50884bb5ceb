import { inject, Injectable, Service } from '@angular/core';

import { CoreQuestionBehaviourBaseHandler } from '@core/question/providers/behaviour-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionRecord } from '@core/question/providers/records';

/** Behaviours that let an answer be checked before the end: the site does so, at the tap of its buttons. */
@Injectable()
abstract class ButtonsHandler extends CoreQuestionBehaviourBaseHandler {
    private readonly helper = inject(CoreQuestionHelperProvider);

    override handleQuestion(_injector: unknown, question: CoreQuestionRecord): undefined {
        this.helper.extractQbehaviourButtons(question);
    }
}

@Service()
export class AddonQbehaviourAdaptiveHandler extends ButtonsHandler {
    override readonly name = 'AddonQbehaviourAdaptive';
    override readonly type = 'adaptive';
}

@Service()
export class AddonQbehaviourAdaptiveNoPenaltyHandler extends ButtonsHandler {
    override readonly name = 'AddonQbehaviourAdaptiveNoPenalty';
    override readonly type = 'adaptivenopenalty';
}

@Service()
export class AddonQbehaviourImmediateFeedbackHandler extends ButtonsHandler {
    override readonly name = 'AddonQbehaviourImmediateFeedback';
    override readonly type = 'immediatefeedback';
}

@Service()
export class AddonQbehaviourInteractiveHandler extends ButtonsHandler {
    override readonly name = 'AddonQbehaviourInteractive';
    override readonly type = 'interactive';
}

@Service()
export class AddonQbehaviourInteractiveCountbackHandler extends ButtonsHandler {
    override readonly name = 'AddonQbehaviourInteractiveCountback';
    override readonly type = 'interactivecountback';
}
