import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreOutboxCandidates } from '@providers/sync/arrival';
import { CoreSyncResult } from '@providers/sync/base-sync';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonModSurveyProvider, AddonModSurveySurvey } from './survey';
import { AddonModSurveyHelperProvider } from './survey-helper';
import { AddonModSurveyOfflineAnswers, AddonModSurveyOfflineProvider } from './survey-offline';

/** Sends the answers that were given to surveys offline. */
@Service()
export class AddonModSurveySyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_survey_autom_synced';

    readonly outbox = this.createActivityOutbox({
        table: inject(AddonModSurveyOfflineProvider).answers,
        getItemId: ({ surveyid, userid }) => this.getSyncId(surveyid, userid),
        getActivityId: ({ surveyid }) => surveyid,
        send: ({ surveyid, answers }, { siteId }) => this.surveys.submitAnswersOnline(surveyid, answers, siteId),
        findOnSite: (row, { siteId }) => this.findAnswers(row, siteId),
        updateStored: ({ surveyid, courseid }, stored) =>
            stored.change<{ surveys: AddonModSurveySurvey[] }>(this.surveys.records.getCourseKey(courseid), ({ surveys }) => {
                for (const survey of surveys) {
                    survey.surveydone ||= Number(survey.id) === Number(surveyid);
                }
            }),
        describe: async (row, siteId) => ({ name: row.name, text: await this.getWritten(row, siteId) }),
        getEventData: ({ userid }) => ({ userId: userid }),
    });

    private readonly helper = inject(AddonModSurveyHelperProvider);
    private readonly surveys = inject(AddonModSurveyProvider);

    constructor() {
        super('AddonModSurveySyncProvider', AddonModSurveyProvider.COMPONENT, 'survey');
    }

    getSyncId(surveyId: number, userId: number): string {
        return `${surveyId}#${userId}`;
    }

    async syncSurvey(surveyId: number, _userId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.syncActivity(surveyId, siteId);
    }

    /** What the user wrote, as HTML. What was chosen are numbers of options: nobody misses those. */
    private async getWritten({ answers, surveyid }: AddonModSurveyOfflineAnswers, siteId: string): Promise<string> {
        const options = { siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        // Without the questions, rather too much is kept than too little.
        const questions = await this.surveys.getQuestions(surveyid, options).catch(() => []);
        const choices = this.helper.formatQuestions(questions).filter(({ required, type }) => required || type > 0);
        const chosen = new Set(choices.map(({ name }) => name));

        return answers
            .filter(({ key, value }) => value !== '' && !chosen.has(key))
            .map(({ value }) => this.textUtils.formatHtmlLines(this.textUtils.escapeHTML(value)))
            .join('');
    }

    /**
     * Sites show nobody what they answered, only that they did, and take it once. So answers that were not there when these left are these.
     * The site is asked in any case: they may have been given elsewhere since the survey was last read.
     */
    private async findAnswers(
        { surveyid, courseid }: AddonModSurveyOfflineAnswers,
        siteId: string,
    ): Promise<CoreOutboxCandidates<void>> {
        const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const { surveydone } = await this.surveys.records.find(courseid, 'id', surveyid, options);
        const own = { userId: (await this.sitesProvider.getSite(siteId)).getUserId(), texts: [] };

        return { sent: own, found: surveydone ? [{ ...own, id: surveyid, time: undefined }] : [] };
    }
}

export class AddonModSurveySync extends makeSingleton(AddonModSurveySyncProvider) {}
