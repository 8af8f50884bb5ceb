import { inject, Service } from '@angular/core';

import { AddonModChoiceOfflineProvider, type AddonModChoiceOfflineResponse } from './choice-offline';

/** What scripts of sites find in `AddonModChoiceOfflineProvider` besides its own operations. */
@Service()
export class AddonModChoiceOfflineProviderForScripts {
    private readonly service = inject(AddonModChoiceOfflineProvider);

    async saveResponse(...response: Parameters<AddonModChoiceOfflineProvider['createResponse']>): Promise<void> {
        await this.service.responses.put(await this.service.createResponse(...response), response[5]);
    }

    async deleteResponse(choiceId: number, siteId?: string, userId?: number): Promise<void> {
        await this.service.responses.delete(await this.service.responses.getOwnKey(choiceId, siteId, userId), siteId);
    }

    async hasResponse(choiceId: number, siteId?: string, userId?: number): Promise<boolean> {
        return this.service.responses.has(await this.service.responses.getOwnKey(choiceId, siteId, userId), siteId);
    }

    getResponses(siteId?: string): Promise<AddonModChoiceOfflineResponse[]> {
        return this.service.responses.getAll({}, siteId);
    }
}
