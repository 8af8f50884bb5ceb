import { NgModule } from '@angular/core';

import { CoreQuestionBehaviourDelegate } from './providers/behaviour-delegate';
import { CoreQuestionProvider } from './providers/question';
import { CoreQuestionDelegate } from './providers/question-delegate';
import { CoreQuestionHelperProvider } from './providers/question-helper';

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_QUESTION_PROVIDERS = [
    CoreQuestionProvider,
    CoreQuestionDelegate,
    CoreQuestionBehaviourDelegate,
    CoreQuestionHelperProvider,
] as const;

/** Types and behaviours plug themselves in: see `src/addon/qtype` and `src/addon/qbehaviour`. */
@NgModule()
export class CoreQuestionModule {}
