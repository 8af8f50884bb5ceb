import { inject, Service } from '@angular/core';

import { AddonWorkshopAssessmentStrategyDelegate } from './strategy-delegate';

/** What scripts of sites find in `AddonWorkshopAssessmentStrategyDelegate` besides its own operations. */
@Service()
export class AddonWorkshopAssessmentStrategyDelegateForScripts {
    private readonly service = inject(AddonWorkshopAssessmentStrategyDelegate);

    isPluginSupported(workshopStrategy: string): boolean {
        return this.service.hasHandler(workshopStrategy, true);
    }
}
