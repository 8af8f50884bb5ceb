import { inject, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { AddonModAssignBaseFeedbackHandler } from '@addon/mod/assign/classes/base-feedback-handler';
import { AddonModAssignBaseSubmissionHandler } from '@addon/mod/assign/classes/base-submission-handler';
import type { AddonModAssignPlugin } from '@addon/mod/assign/providers/records';
import type { CoreSitePluginsHandlerOrigin } from '@core/siteplugins/providers/kinds';
import { CoreSitePluginsProvider } from '@core/siteplugins/providers/siteplugins';

/** A part of what students hand in. */
export class CoreSitePluginsAssignSubmissionHandler extends AddonModAssignBaseSubmissionHandler {
    private readonly nameKey: string;

    constructor(origin: CoreSitePluginsHandlerOrigin) {
        super(inject(TranslateService));
        this.name = origin.name;
        this.type = origin.key;
        this.nameKey = inject(CoreSitePluginsProvider).getPrefixedString(origin.plugin.addon, 'pluginname');
    }

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/assign-submission/assign-submission')).CoreSitePluginsAssignSubmissionComponent;
    }

    override getPluginName(plugin: AddonModAssignPlugin): string | undefined {
        return getPluginName(this.translate, this.nameKey, plugin);
    }

    override isEnabledForEdit(): boolean {
        return true;
    }
}

/** A part of what graders give back. */
export class CoreSitePluginsAssignFeedbackHandler extends AddonModAssignBaseFeedbackHandler {
    private readonly nameKey: string;

    constructor(origin: CoreSitePluginsHandlerOrigin) {
        super(inject(TranslateService));
        this.name = origin.name;
        this.type = origin.key;
        this.nameKey = inject(CoreSitePluginsProvider).getPrefixedString(origin.plugin.addon, 'pluginname');
    }

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/assign-feedback/assign-feedback')).CoreSitePluginsAssignFeedbackComponent;
    }

    override getPluginName(plugin: AddonModAssignPlugin): string | undefined {
        return getPluginName(this.translate, this.nameKey, plugin);
    }
}

/** In the plug-in's own words, or else in those of the site. */
function getPluginName(translate: TranslateService, key: string, { name }: AddonModAssignPlugin): string | undefined {
    const text: string = translate.instant(key);

    return text === key ? name || undefined : text;
}
