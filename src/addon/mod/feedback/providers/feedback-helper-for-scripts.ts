import { inject, Service } from '@angular/core';

import { AddonModFeedbackProvider } from './feedback';
import { AddonModFeedbackHelperProvider } from './feedback-helper';
import type {
    AddonModFeedbackGroupOptions,
    AddonModFeedbackWSNonRespondents,
    AddonModFeedbackWSResponsesAnalysis,
} from './records';

/** What scripts of sites find in `AddonModFeedbackHelperProvider` besides its own operations. */
@Service()
export class AddonModFeedbackHelperProviderForScripts {
    private readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly helper = inject(AddonModFeedbackHelperProvider);

    /** With people's pictures. */
    async getResponsesAnalysis(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions = {},
    ): Promise<AddonModFeedbackWSResponsesAnalysis> {
        const answer = await this.feedbacks.getResponsesAnalysis(feedbackId, options);

        return { ...answer, attempts: await this.helper.addImageProfileToAttempts(answer.attempts, 0, options.siteId) };
    }

    /** The same. */
    async getNonRespondents(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions = {},
    ): Promise<AddonModFeedbackWSNonRespondents> {
        const answer = await this.feedbacks.getNonRespondents(feedbackId, options);

        return { ...answer, users: await this.helper.addImageProfileToAttempts(answer.users, 0, options.siteId) };
    }
}
