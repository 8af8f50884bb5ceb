import { inject, Service } from '@angular/core';

import type { CoreCourseModuleData } from '@core/course/providers/records';
import type { NavController } from '@navigation/nav-controller';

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

    /** @param feature "Respondents" or "NonRespondents"; "analysis", or nothing, for a tab of the activity itself. */
    async openFeature(
        feature: string,
        nav: NavController,
        module: CoreCourseModuleData,
        courseId: number,
        group = 0,
    ): Promise<void> {
        if (feature === 'Respondents' || feature === 'NonRespondents') {
            return this.helper.openFeature(feature, nav, module, courseId, group);
        }
        const params = { module, courseId, group, tab: feature === 'analysis' ? 'analysis' : 'overview' };
        await nav.push('AddonModFeedbackIndexPage', params);
    }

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
