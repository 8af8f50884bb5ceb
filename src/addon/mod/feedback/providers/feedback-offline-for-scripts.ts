import { inject, Service } from '@angular/core';

import { AddonModFeedbackOfflineProvider, type AddonModFeedbackOfflineResponse } from './feedback-offline';
import type { AddonModFeedbackPageResponses } from './records';

/** What scripts of sites find in `AddonModFeedbackOfflineProvider` besides its own operations. */
@Service()
export class AddonModFeedbackOfflineProviderForScripts {
    private readonly service = inject(AddonModFeedbackOfflineProvider);

    async saveResponses(
        feedbackId: number,
        page: number,
        responses: AddonModFeedbackPageResponses,
        courseId: number,
        siteId?: string,
    ): Promise<void> {
        await this.service.pages.put(this.service.createPage(feedbackId, page, responses, courseId), siteId);
    }

    /** Fails when nothing of the page waits. */
    getFeedbackPageResponses(feedbackId: number, page: number, siteId?: string): Promise<AddonModFeedbackOfflineResponse> {
        return this.service.pages.get({ feedbackid: feedbackId, page }, siteId);
    }

    getAllFeedbackResponses(siteId?: string): Promise<AddonModFeedbackOfflineResponse[]> {
        return this.service.pages.getAll({}, siteId);
    }
}
