import { Type } from '@angular/core';

import type { AddonModWorkshopAssessmentStrategyHandler } from '@addon/mod/workshop/classes/strategy-handler';
import { CoreSitePluginsBaseHandler } from '@core/siteplugins/classes/handlers/base-handler';

/** A way to judge works in workshops. The plug-in's script tells what the form holds, and what of it is sent. */
export class CoreSitePluginsWorkshopAssessmentStrategyHandler
    extends CoreSitePluginsBaseHandler
    implements AddonModWorkshopAssessmentStrategyHandler
{
    readonly strategyName = this.origin.key;

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/workshop-strategy/workshop-strategy'))
            .CoreSitePluginsWorkshopAssessmentStrategyComponent;
    }

    async getOriginalValues(): Promise<never[]> {
        return [];
    }

    hasDataChanged(): boolean {
        return false;
    }

    async prepareAssessmentData(): Promise<Record<string, never>> {
        return {};
    }
}
