import { inject, NgModule, Type } from '@angular/core';

import { AddonModQuizAccessRuleDelegate, AddonModQuizAccessRuleHandler } from '../providers/access-rules-delegate';
import { AddonModQuizAccessOfflineAttemptsHandler } from './offlineattempts/handler';
import { AddonModQuizAccessPasswordHandler } from './password/handler';
import * as plain from './plain-rules';
import { AddonModQuizAccessTimeLimitHandler } from './timelimit/handler';

const HANDLERS: Type<AddonModQuizAccessRuleHandler>[] = [
    plain.AddonModQuizAccessDelayBetweenAttemptsHandler,
    plain.AddonModQuizAccessIpAddressHandler,
    plain.AddonModQuizAccessNumAttemptsHandler,
    AddonModQuizAccessOfflineAttemptsHandler,
    plain.AddonModQuizAccessOpenCloseDateHandler,
    AddonModQuizAccessPasswordHandler,
    plain.AddonModQuizAccessSafeBrowserHandler,
    plain.AddonModQuizAccessSecureWindowHandler,
    AddonModQuizAccessTimeLimitHandler,
];

@NgModule()
export class AddonModQuizAccessRulesModule {
    constructor() {
        const rules = inject(AddonModQuizAccessRuleDelegate);
        HANDLERS.forEach((handler) => rules.registerHandler(inject(handler)));
    }
}
