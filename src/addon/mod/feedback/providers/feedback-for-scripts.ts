import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreWSExternalWarning } from '@providers/ws/records';

import { AddonModFeedbackProvider } from './feedback';
import type { AddonModFeedbackWSFeedback, AddonModFeedbackWSItem } from './records';

/** What scripts of sites find in `AddonModFeedbackProvider` besides its own operations, or in another form. */
@Service()
export class AddonModFeedbackProviderForScripts {
    private readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly sites = inject(CoreSitesProvider);

    getFeedbackDataByKey(
        courseId: number,
        key: keyof AddonModFeedbackWSFeedback,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModFeedbackWSFeedback> {
        return this.feedbacks.records.find(courseId, key, value, options);
    }

    async getItems(
        feedbackId: number,
        options?: CoreActivityWSOptions,
    ): Promise<{ items: AddonModFeedbackWSItem[]; warnings: CoreWSExternalWarning[] }> {
        return { items: await this.feedbacks.getItems(feedbackId, options), warnings: [] };
    }

    async getPageJumpTo(
        feedbackId: number,
        page: number,
        step: 1 | -1,
        options?: CoreActivityWSOptions,
    ): Promise<number | false> {
        return (await this.feedbacks.getPageJumpTo(feedbackId, page, step, options)) ?? false;
    }

    invalidateFeedbackData(courseId: number, siteId?: string): Promise<void> {
        return this.feedbacks.records.invalidate(courseId, siteId);
    }

    invalidateAllFeedbackData(feedbackId: number, siteId?: string): Promise<void> {
        return this.feedbacks.records.invalidateAnswers(feedbackId, siteId);
    }

    invalidateAnalysisData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidate(feedbackId, 'mod_feedback_get_analysis', siteId);
    }

    invalidateResponsesAnalysisData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidate(feedbackId, 'mod_feedback_get_responses_analysis', siteId);
    }

    invalidateNonRespondentsData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidate(feedbackId, 'mod_feedback_get_non_respondents', siteId);
    }

    invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.feedbacks.records.invalidateContent(moduleId, courseId, siteId);
    }

    private async invalidate(feedbackId: number, method: string, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.feedbacks.records.getAnswerKey(feedbackId, method));
    }
}
