import { inject, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { AddonModAssignBaseFeedbackHandler } from '@addon/mod/assign/classes/base-feedback-handler';
import { AddonModAssignBaseSubmissionHandler } from '@addon/mod/assign/classes/base-submission-handler';
import type { CoreSitePluginsHandlerOrigin } from '@core/siteplugins/providers/kinds';
import { CoreSitePluginsProvider } from '@core/siteplugins/providers/siteplugins';

/** A part of what students hand in. */
export class CoreSitePluginsAssignSubmissionHandler extends AddonModAssignBaseSubmissionHandler {
    constructor(origin: CoreSitePluginsHandlerOrigin) {
        super(inject(TranslateService));
        nameAfterPlugin(this, origin);
    }

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/assign-submission/assign-submission')).CoreSitePluginsAssignSubmissionComponent;
    }

    override isEnabledForEdit(): boolean {
        return true;
    }
}

/** A part of what graders give back. */
export class CoreSitePluginsAssignFeedbackHandler extends AddonModAssignBaseFeedbackHandler {
    constructor(origin: CoreSitePluginsHandlerOrigin) {
        super(inject(TranslateService));
        nameAfterPlugin(this, origin);
    }

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/assign-feedback/assign-feedback')).CoreSitePluginsAssignFeedbackComponent;
    }
}

/** People read the plug-in's own words for it, or else those of the site. */
function nameAfterPlugin(
    handler: CoreSitePluginsAssignSubmissionHandler | CoreSitePluginsAssignFeedbackHandler,
    { name, key, plugin }: CoreSitePluginsHandlerOrigin,
): void {
    const translate = inject(TranslateService);
    const textKey = inject(CoreSitePluginsProvider).getPrefixedString(plugin.addon, 'pluginname');
    handler.name = name;
    handler.type = key;
    handler.getPluginName = (part) => {
        const text: string = translate.instant(textKey);

        return text === textKey ? part.name || undefined : text;
    };
}
