import { Service, Type } from '@angular/core';

import type { AddonModQuizAccessRuleHandler } from '../../providers/access-rules-delegate';
import type { AddonModQuizAttemptWSData, AddonModQuizQuizWSData } from '../../providers/records';

/** Asks before the clock begins to run. */
@Service()
export class AddonModQuizAccessTimeLimitHandler implements AddonModQuizAccessRuleHandler {
    readonly name = 'AddonModQuizAccessTimeLimit';
    readonly ruleName = 'quizaccess_timelimit';

    isEnabled(): boolean {
        return true;
    }

    isPreflightCheckRequired(_quiz: AddonModQuizQuizWSData, attempt?: AddonModQuizAttemptWSData): boolean {
        return !attempt;
    }

    async getPreflightComponent(): Promise<Type<unknown>> {
        return (await import('./form')).AddonModQuizAccessTimeLimitComponent;
    }

    shouldShowTimeLeft({ preview }: AddonModQuizAttemptWSData, endTime: number, timeNow: number): boolean {
        return !(preview && timeNow > endTime);
    }
}
