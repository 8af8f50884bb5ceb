import { inject, Injectable, Service } from '@angular/core';

import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import { AddonQbehaviourDeferredFeedbackHandler } from './deferred-feedback';

/**
 * Behaviours that let an answer be checked before the end: the site does so, at the tap of its buttons. Until then people want to see
 * that their answer is there, as with any other.
 */
@Injectable()
abstract class ButtonsHandler extends AddonQbehaviourDeferredFeedbackHandler {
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
