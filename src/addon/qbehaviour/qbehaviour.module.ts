import { inject, NgModule, Type } from '@angular/core';

import { CoreQuestionBehaviourDelegate, CoreQuestionBehaviourHandler } from '@core/question/providers/behaviour-delegate';

import {
    AddonQbehaviourAdaptiveHandler,
    AddonQbehaviourAdaptiveNoPenaltyHandler,
    AddonQbehaviourImmediateFeedbackHandler,
    AddonQbehaviourInteractiveCountbackHandler,
    AddonQbehaviourInteractiveHandler,
} from './handlers/buttons';
import { AddonQbehaviourDeferredCBMHandler, AddonQbehaviourImmediateCBMHandler } from './handlers/certainty';
import { AddonQbehaviourDeferredFeedbackHandler, AddonQbehaviourManualGradedHandler } from './handlers/deferred-feedback';
import { AddonQbehaviourInformationItemHandler } from './handlers/information-item';

const HANDLERS: Type<CoreQuestionBehaviourHandler>[] = [
    AddonQbehaviourAdaptiveHandler,
    AddonQbehaviourAdaptiveNoPenaltyHandler,
    AddonQbehaviourDeferredCBMHandler,
    AddonQbehaviourDeferredFeedbackHandler,
    AddonQbehaviourImmediateCBMHandler,
    AddonQbehaviourImmediateFeedbackHandler,
    AddonQbehaviourInformationItemHandler,
    AddonQbehaviourInteractiveCountbackHandler,
    AddonQbehaviourInteractiveHandler,
    AddonQbehaviourManualGradedHandler,
];

/** The ways in which questions can be attempted. */
@NgModule()
export class AddonQbehaviourModule {
    constructor() {
        const delegate = inject(CoreQuestionBehaviourDelegate);
        HANDLERS.forEach((handler) => delegate.registerHandler(inject(handler)));
    }
}
