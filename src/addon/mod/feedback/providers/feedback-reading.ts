import { inject } from '@angular/core';

import { CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSite } from '@providers/site';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import type {
    AddonModFeedbackGroupOptions,
    AddonModFeedbackWSAccessInfo,
    AddonModFeedbackWSAnalysis,
    AddonModFeedbackWSAttempt,
    AddonModFeedbackWSFeedback,
    AddonModFeedbackWSItem,
    AddonModFeedbackWSNonRespondents,
    AddonModFeedbackWSResponsesAnalysis,
} from './records';

const ITEM_SHAPE = { id: 0, typ: '', presentation: '' } as const;

const GET_ACCESS = 'mod_feedback_get_feedback_access_information';
const GET_ANALYSIS = 'mod_feedback_get_analysis';
const GET_RESPONSES = 'mod_feedback_get_responses_analysis';
const GET_NON_RESPONDENTS = 'mod_feedback_get_non_respondents';

/** Reads questionnaires, what the user may do with them, and what people have answered. */
export abstract class AddonModFeedbackReading {
    static readonly COMPONENT = 'bvaModFeedback';

    readonly records = new CoreCourseActivityRecords<AddonModFeedbackWSFeedback>({
        type: 'feedback',
        component: AddonModFeedbackReading.COMPONENT,
        method: 'mod_feedback_get_feedbacks_by_courses',
        list: 'feedbacks',
    });

    protected readonly utils = inject(CoreUtilsProvider);

    getFeedback(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModFeedbackWSFeedback> {
        return this.records.get(courseId, moduleId, options);
    }

    getFeedbackById(courseId: number, id: number, options?: CoreActivityWSOptions): Promise<AddonModFeedbackWSFeedback> {
        return this.records.find(courseId, 'id', id, options);
    }

    getFeedbackAccessInformation(feedbackId: number, options?: CoreActivityWSOptions): Promise<AddonModFeedbackWSAccessInfo> {
        return this.records.read<AddonModFeedbackWSAccessInfo>(feedbackId, GET_ACCESS, { feedbackid: feedbackId }, {}, options);
    }

    getAccessKey(feedbackId: number): string {
        return this.records.getAnswerKey(feedbackId, GET_ACCESS);
    }

    /** All items, whatever the user has answered. */
    async getItems(feedbackId: number, options?: CoreActivityWSOptions): Promise<AddonModFeedbackWSItem[]> {
        const { items } = await this.records.read<{ items: AddonModFeedbackWSItem[] }>(
            feedbackId,
            'mod_feedback_get_items',
            { feedbackid: feedbackId },
            { 'items!': [ITEM_SHAPE] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return items;
    }

    getAnalysis(
        feedbackId: number,
        { groupId, page: _, ...options }: AddonModFeedbackGroupOptions = {},
    ): Promise<AddonModFeedbackWSAnalysis> {
        return this.records.read<AddonModFeedbackWSAnalysis>(
            feedbackId,
            GET_ANALYSIS,
            { feedbackid: feedbackId, ...(groupId && { groupid: groupId }) },
            { completedcount: 0, itemscount: 0, itemsdata: [{ item: ITEM_SHAPE }] },
            options,
        );
    }

    /** One page of what people have handed in. */
    getResponsesAnalysis(
        feedbackId: number,
        { groupId = 0, page = 0, ...options }: AddonModFeedbackGroupOptions = {},
    ): Promise<AddonModFeedbackWSResponsesAnalysis> {
        return this.records.read<AddonModFeedbackWSResponsesAnalysis>(
            feedbackId,
            GET_RESPONSES,
            { feedbackid: feedbackId, groupid: groupId, page },
            { attempts: [{ id: 0 }], totalattempts: 0, anonattempts: [{ id: 0 }], totalanonattempts: 0 },
            options,
        );
    }

    /** One page of those who have not handed in anything. */
    getNonRespondents(
        feedbackId: number,
        { groupId = 0, page = 0, ...options }: AddonModFeedbackGroupOptions = {},
    ): Promise<AddonModFeedbackWSNonRespondents> {
        return this.records.read<AddonModFeedbackWSNonRespondents>(
            feedbackId,
            GET_NON_RESPONDENTS,
            { feedbackid: feedbackId, groupid: groupId, page },
            { users: [{ userid: 0, fullname: '' }], total: 0 },
            options,
        );
    }

    /** What everybody has handed in. */
    async getAllResponsesAnalysis(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions = {},
    ): Promise<AddonModFeedbackWSResponsesAnalysis> {
        const [attempts, anonattempts]: AddonModFeedbackWSAttempt[][] = [[], []];
        let totals = { totalattempts: 0, totalanonattempts: 0 };
        for await (const answer of this.readPages((page) => this.getResponsesAnalysis(feedbackId, { ...options, page }))) {
            attempts.push(...answer.attempts);
            anonattempts.push(...answer.anonattempts);
            totals = answer;
        }
        const { totalattempts, totalanonattempts } = totals;

        return { attempts, anonattempts, totalattempts, totalanonattempts };
    }

    async getAllNonRespondents(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions = {},
    ): Promise<AddonModFeedbackWSNonRespondents> {
        const result: AddonModFeedbackWSNonRespondents = { users: [], total: 0 };
        for (let page = 0; ; page++) {
            const { users, total } = await this.getNonRespondents(feedbackId, { ...options, page });
            result.users.push(...users);
            result.total = total;
            if (!users.length || result.users.length >= total) {
                return result;
            }
        }
    }

    /** One of those that were handed in. Fails if the site does not list it. */
    async getAttempt(
        feedbackId: number,
        attemptId: number | string,
        options: AddonModFeedbackGroupOptions = {},
    ): Promise<AddonModFeedbackWSAttempt> {
        for await (const answer of this.readPages((page) => this.getResponsesAnalysis(feedbackId, { ...options, page }))) {
            const found = [...answer.attempts, ...answer.anonattempts].find(({ id }) => String(id) === String(attemptId));
            if (found) {
                return found;
            }
        }

        throw CoreWSError.refused();
    }

    /** When the user handed in answers last, in seconds; 0 if never. */
    async getLastCompletedTime(feedbackId: number, options?: CoreActivityWSOptions): Promise<number> {
        return this.noneIfRefused(async () => (await this.readLastCompleted(feedbackId, options))?.timemodified || 1);
    }

    /** A number that grows each time that the user hands in answers; 0 if they never did. */
    getLastCompletedId(feedbackId: number, options?: CoreActivityWSOptions): Promise<number> {
        return this.noneIfRefused(async () => {
            const completed = await this.readLastCompleted(feedbackId, options);

            return Number(completed?.id ?? completed?.timemodified) || 1;
        });
    }

    async isCompleted(feedbackId: number, options?: CoreActivityWSOptions): Promise<boolean> {
        return !!(await this.getLastCompletedTime(feedbackId, options).catch(() => 0));
    }

    /** @param formViewed Whether the user saw the questions, and not only what the questionnaire is about. */
    logView(feedbackId: number, name: string, formViewed = false, siteId?: string): Promise<void> {
        const params = { feedbackid: feedbackId, moduleviewed: formViewed ? 1 : 0 };

        return this.records.logView('mod_feedback_view_feedback', params, feedbackId, name, siteId);
    }

    private async readLastCompleted(feedbackId: number, options?: CoreActivityWSOptions) {
        const { completed } = await this.records.read<{ completed?: { id?: number; timemodified: number } }>(
            feedbackId,
            'mod_feedback_get_last_completed',
            { feedbackid: feedbackId },
            {},
            options,
        );

        return completed;
    }

    /** What a function gives, or 0 if the site says that there is none. */
    protected async noneIfRefused(read: () => Promise<number>): Promise<number> {
        try {
            return await read();
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                return 0;
            }
            throw error;
        }
    }

    /** Reads page after page until all that was announced is there. A page without anybody ends it too. */
    private async *readPages(
        read: (page: number) => Promise<AddonModFeedbackWSResponsesAnalysis>,
    ): AsyncGenerator<AddonModFeedbackWSResponsesAnalysis> {
        let [named, anonymous] = [0, 0];
        for (let page = 0; ; page++) {
            const answer = await read(page);
            // A list that is complete gets nothing more, whatever the site repeats.
            const attempts = named < answer.totalattempts ? answer.attempts : [];
            const anonattempts = anonymous < answer.totalanonattempts ? answer.anonattempts : [];
            yield { ...answer, attempts, anonattempts };

            named += attempts.length;
            anonymous += anonattempts.length;
            const isComplete = named >= answer.totalattempts && anonymous >= answer.totalanonattempts;
            if (isComplete || !(attempts.length + anonattempts.length)) {
                return;
            }
        }
    }
}
