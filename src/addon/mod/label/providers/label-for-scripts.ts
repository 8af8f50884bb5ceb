import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { type AddonModLabelLabel, AddonModLabelProvider } from './label';

/** What scripts of sites find in `AddonModLabelProvider` besides its own operations. */
@Service()
export class AddonModLabelProviderForScripts {
    private readonly service = inject(AddonModLabelProvider);
    private readonly sites = inject(CoreSitesProvider);

    getLabelById(courseId: number, labelId: number, options?: CoreActivityWSOptions): Promise<AddonModLabelLabel> {
        return this.service.getLabelByField(courseId, 'id', labelId, options);
    }

    async isGetLabelAvailable(siteId?: string): Promise<boolean> {
        return this.service.isGetLabelAvailableForSite(await this.sites.getSite(siteId));
    }
}
