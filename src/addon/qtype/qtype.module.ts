import { inject, NgModule, Type } from '@angular/core';

import { CoreQuestionDelegate, CoreQuestionHandler } from '@core/question/providers/question-delegate';

import {
    AddonQtypeCalculatedHandler,
    AddonQtypeCalculatedSimpleHandler,
    AddonQtypeNumericalHandler,
} from './handlers/calculated';
import { AddonQtypeCalculatedMultiHandler, AddonQtypeMultichoiceHandler, AddonQtypeTrueFalseHandler } from './handlers/choices';
import { AddonQtypeDdImageOrTextHandler, AddonQtypeDdMarkerHandler, AddonQtypeDdwtosHandler } from './handlers/drags';
import { AddonQtypeEssayHandler } from './handlers/essay';
import {
    AddonQtypeGapSelectHandler,
    AddonQtypeMatchHandler,
    AddonQtypeMultiAnswerHandler,
    AddonQtypeRandomSaMatchHandler,
} from './handlers/gaps';
import { AddonQtypeDescriptionHandler, AddonQtypeShortAnswerHandler } from './handlers/texts';

const HANDLERS: Type<CoreQuestionHandler>[] = [
    AddonQtypeCalculatedHandler,
    AddonQtypeCalculatedMultiHandler,
    AddonQtypeCalculatedSimpleHandler,
    AddonQtypeDdImageOrTextHandler,
    AddonQtypeDdMarkerHandler,
    AddonQtypeDdwtosHandler,
    AddonQtypeDescriptionHandler,
    AddonQtypeEssayHandler,
    AddonQtypeGapSelectHandler,
    AddonQtypeMatchHandler,
    AddonQtypeMultiAnswerHandler,
    AddonQtypeMultichoiceHandler,
    AddonQtypeNumericalHandler,
    AddonQtypeRandomSaMatchHandler,
    AddonQtypeShortAnswerHandler,
    AddonQtypeTrueFalseHandler,
];

/** The types of questions that the app can show. */
@NgModule()
export class AddonQtypeModule {
    constructor() {
        const delegate = inject(CoreQuestionDelegate);
        HANDLERS.forEach((handler) => delegate.registerHandler(inject(handler)));
    }
}
