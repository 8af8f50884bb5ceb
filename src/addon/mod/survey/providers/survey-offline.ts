import { Service } from '@angular/core';

import { CoreCourseAnswerTable } from '@core/activity/classes/answer-table';
import { CoreOfflineRow, json } from '@providers/sync/offline-table';

import type { AddonModSurveyAnswer } from './survey';

/** The answers to a survey that wait to be sent. */
export type AddonModSurveyOfflineAnswers = CoreOfflineRow<AddonModSurveyOfflineProvider['answers']>;

/** Keeps what users answered in surveys until the site knows it: one row for each survey. */
@Service()
export class AddonModSurveyOfflineProvider {
    readonly answers = new CoreCourseAnswerTable(
        'addon_mod_survey_answers',
        'surveyid',
        { answers: json<AddonModSurveyAnswer[]>() },
        { name: 'AddonModSurveyOfflineProvider', version: 1 },
    );

    /** Fails when nothing waits. */
    async getSurveyData(surveyId: number, siteId?: string, userId?: number): Promise<AddonModSurveyOfflineAnswers> {
        return this.answers.get(await this.answers.getOwnKey(surveyId, siteId, userId), siteId);
    }

    /** None when nothing waits. */
    async getSurveyAnswers(surveyId: number, siteId?: string, userId?: number): Promise<AddonModSurveyAnswer[]> {
        const data = await this.getSurveyData(surveyId, siteId, userId).catch(() => undefined);

        return data?.answers ?? [];
    }
}
