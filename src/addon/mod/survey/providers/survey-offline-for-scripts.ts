import { inject, Service } from '@angular/core';

import type { AddonModSurveyAnswer } from './survey';
import { type AddonModSurveyOfflineAnswers, AddonModSurveyOfflineProvider } from './survey-offline';

/** What scripts of sites find in `AddonModSurveyOfflineProvider` besides its own operations. */
@Service()
export class AddonModSurveyOfflineProviderForScripts {
    private readonly service = inject(AddonModSurveyOfflineProvider);

    async saveAnswers(
        surveyId: number,
        name: string,
        courseId: number,
        answers: AddonModSurveyAnswer[],
        siteId?: string,
        userId?: number,
    ): Promise<void> {
        await this.service.answers.put(
            await this.service.answers.create(surveyId, name, courseId, { answers }, siteId, userId),
            siteId,
        );
    }

    async deleteSurveyAnswers(surveyId: number, siteId?: string, userId?: number): Promise<void> {
        await this.service.answers.delete(await this.service.answers.getOwnKey(surveyId, siteId, userId), siteId);
    }

    async hasAnswers(surveyId: number, siteId?: string, userId?: number): Promise<boolean> {
        return (await this.service.getSurveyAnswers(surveyId, siteId, userId)).length > 0;
    }

    getAllData(siteId?: string): Promise<AddonModSurveyOfflineAnswers[]> {
        return this.service.answers.getAll({}, siteId);
    }
}
