import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreWSError } from '@providers/ws';

import { AddonModSurveyOfflineProvider } from './survey-offline';
import { AddonModSurveySync } from './survey-sync';

export interface AddonModSurveySurvey extends CoreCourseActivityRecord {
    name: string;
    intro: string;
    /** Whether the user has answered it. That can be done once. */
    surveydone: boolean;
}

/** A question as the site has it, or the heading of several. */
export interface AddonModSurveyQuestion {
    id: number;
    text: string;
    /** Without questions below it: 0 for a free text, more for one of the options. Else it says how those are answered. */
    type: number;
    /** The question that this one belongs to; 0 if there is none. */
    parent: number;
    /** Ids of the questions below it, with commas. */
    multi: string;
    /** The answers to choose from, with commas. */
    options: string;
}

/** An answer as it is sent: the name that the question has for answers, and what was chosen or written. */
export interface AddonModSurveyAnswer {
    key: string;
    value: string | number;
}

/** Reads surveys: questionnaires that users answer once. Takes the user's answers. */
@Service()
export class AddonModSurveyProvider {
    static readonly COMPONENT = 'bvaModSurvey';

    readonly records = new CoreCourseActivityRecords<AddonModSurveySurvey>({
        type: 'survey',
        component: AddonModSurveyProvider.COMPONENT,
        method: 'mod_survey_get_surveys_by_courses',
        list: 'surveys',
    });

    private readonly offline = inject(AddonModSurveyOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);

    async getQuestions(surveyId: number, options?: CoreActivityWSOptions): Promise<AddonModSurveyQuestion[]> {
        const answer = await this.records.read<{ questions: AddonModSurveyQuestion[] }>(
            surveyId,
            'mod_survey_get_questions',
            { surveyid: surveyId },
            { 'questions!': [{ id: 0, text: '', type: 0, parent: 0 }] },
            { updateFrequency: CoreSite.FREQUENCY_RARELY, ...options },
        );

        return answer.questions;
    }

    /** Sends the user's answers, or keeps them for later. Gives whether the site has them; fails when the site refuses them. */
    async submitAnswers(
        surveyId: number,
        name: string,
        courseId: number,
        answers: AddonModSurveyAnswer[],
        siteId = this.sites.getCurrentSiteId(),
        draft?: CoreOutboxDraft,
    ): Promise<boolean> {
        const row = await this.offline.answers.create(surveyId, name, courseId, { answers }, siteId);

        return (await AddonModSurveySync.instance.outbox.submit(row, siteId, undefined, draft)).sent;
    }

    async submitAnswersOnline(surveyId: number, answers: AddonModSurveyAnswer[], siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.write<{ status?: boolean } | undefined>('mod_survey_submit_answers', {
            surveyid: surveyId,
            answers,
        });
        if (!answer?.status) {
            throw CoreWSError.refused();
        }
    }

    invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidateContent(moduleId, courseId, siteId);
    }

    logView(surveyId: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logActivityView(surveyId, name, siteId);
    }
}
