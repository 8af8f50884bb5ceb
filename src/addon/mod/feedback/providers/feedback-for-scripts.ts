import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreWSExternalWarning } from '@providers/ws/records';

import { AddonModFeedbackProvider } from './feedback';
import type { AddonModFeedbackWSFeedback, AddonModFeedbackWSItem } from './records';

/** What scripts of sites find in `AddonModFeedbackProvider` besides its own operations, or in another form. */
@Service()
export class AddonModFeedbackProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModFeedbackWSFeedback> {
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly feedbacks = inject(AddonModFeedbackProvider);

    constructor() {
        super(inject(AddonModFeedbackProvider).records);
    }

    getFeedbackDataByKey(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModFeedbackWSFeedback> {
        return this.find(courseId, key, value, options);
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
        return this.records.invalidate(courseId, siteId);
    }

    invalidateAllFeedbackData(feedbackId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(feedbackId, siteId);
    }

    invalidateFiles(moduleId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.filepool.invalidateFilesByComponent(siteId, this.records.component, moduleId);
    }

    invalidateAnalysisData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(feedbackId, 'mod_feedback_get_analysis', siteId);
    }

    invalidateResponsesAnalysisData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(feedbackId, 'mod_feedback_get_responses_analysis', siteId);
    }

    invalidateNonRespondentsData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(feedbackId, 'mod_feedback_get_non_respondents', siteId);
    }
}
