import { Type } from '@angular/core';

import type { AddonModQuizAccessRuleHandler } from '@addon/mod/quiz/providers/access-rules-delegate';
import { CoreSitePluginsBaseHandler } from '@core/siteplugins/classes/handlers/base-handler';

/** A rule that guards quizzes. If it has a template, that is a form which the user fills in first. */
export class CoreSitePluginsQuizAccessRuleHandler extends CoreSitePluginsBaseHandler implements AddonModQuizAccessRuleHandler {
    readonly ruleName = this.origin.key;

    isPreflightCheckRequired(): boolean {
        return !!this.origin.content?.templates?.length;
    }

    getFixedPreflightData(): void {}

    async getPreflightComponent(): Promise<Type<unknown> | undefined> {
        return this.origin.content?.templates?.length
            ? (await import('../components/quiz-access-rule/quiz-access-rule')).CoreSitePluginsQuizAccessRuleComponent
            : undefined;
    }

    notifyPreflightCheckPassed(): void {}

    notifyPreflightCheckFailed(): void {}

    shouldShowTimeLeft(): boolean {
        return false;
    }
}
