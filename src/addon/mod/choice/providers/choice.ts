import { inject, Service } from '@angular/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import { AddonModChoiceOfflineProvider } from './choice-offline';
import { AddonModChoiceSync } from './choice-sync';

export interface AddonModChoiceChoice extends CoreCourseActivityRecord {
    name: string;
    intro: string;
    /** Seconds; 0 if it was always open, or never closes. */
    timeopen: number;
    timeclose: number;
    allowupdate: boolean;
    allowmultiple: boolean;
    /** When results are published: one of `AddonModChoiceProvider.RESULTS_...`; always with any other value. */
    showresults: number;
    /** `AddonModChoiceProvider.PUBLISH_ANONYMOUS` if results have no names; sites write it as a number or as `false`. */
    publish?: number | boolean;
    /** Whether the numbers of places that options name hold. */
    limitanswers?: boolean;
}

export interface AddonModChoiceOption {
    id: number;
    text: string;
    /** Whether the user has chosen it. */
    checked: boolean;
    /** Whether it is full, or answers are not taken now. */
    disabled: boolean;
    /** How many chose it. */
    countanswers: number;
    /** How many may choose it; 0 for any number. */
    maxanswers: number;
}

export interface AddonModChoiceResult {
    id: number;
    text: string;
    numberofuser: number;
    percentageamount: number;
    /** Those who chose it, where the user may know that. */
    userresponses: { userid?: number; fullname?: string; profileimageurl?: string }[];
}

const GET_OPTIONS = 'mod_choice_get_choice_options';
const GET_RESULTS = 'mod_choice_get_choice_results';

/** Reads choices: questions with a few answers to pick from. Takes the user's answers. */
@Service()
export class AddonModChoiceProvider {
    static readonly COMPONENT = 'bvaModChoice';

    static readonly RESULTS_NOT = 0;
    static readonly RESULTS_AFTER_ANSWER = 1;
    static readonly RESULTS_AFTER_CLOSE = 2;
    static readonly PUBLISH_ANONYMOUS = 0;

    readonly records = new CoreCourseActivityRecords<AddonModChoiceChoice>({
        type: 'choice',
        component: AddonModChoiceProvider.COMPONENT,
        method: 'mod_choice_get_choices_by_courses',
        list: 'choices',
    });

    private readonly offline = inject(AddonModChoiceOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async getOptions(choiceId: number, options?: CoreActivityWSOptions): Promise<AddonModChoiceOption[]> {
        const answer = await this.records.read<{ options: AddonModChoiceOption[] }>(
            choiceId,
            GET_OPTIONS,
            { choiceid: choiceId },
            { 'options!': [{ id: 0, text: '' }] },
            { updateFrequency: CoreSite.FREQUENCY_RARELY, ...options },
        );

        return answer.options;
    }

    /** The key under which the options are stored. */
    getOptionsKey(choiceId: number): string {
        return this.records.getAnswerKey(choiceId, GET_OPTIONS);
    }

    async getResults(choiceId: number, options?: CoreActivityWSOptions): Promise<AddonModChoiceResult[]> {
        const answer = await this.records.read<{ options: AddonModChoiceResult[] }>(
            choiceId,
            GET_RESULTS,
            { choiceid: choiceId },
            { options: [{ id: 0, text: '' }] },
            options,
        );

        return answer.options;
    }

    /** The key under which the results are stored. */
    getResultsKey(choiceId: number): string {
        return this.records.getAnswerKey(choiceId, GET_RESULTS);
    }

    /** An account's user as results name those who answered. */
    async getVoter(siteId?: string): Promise<AddonModChoiceResult['userresponses'][number]> {
        const site = await this.sites.getSite(siteId);
        const { fullname, userpictureurl } = site.getInfo() ?? {};

        return { userid: site.getUserId(), fullname, profileimageurl: userpictureurl };
    }

    /** Whether results are published to somebody who has answered, or has not. Asked while nobody's answer is known. */
    canStudentSeeResults({ showresults, timeclose }: AddonModChoiceChoice, hasAnswered: boolean): boolean {
        switch (showresults) {
            case AddonModChoiceProvider.RESULTS_NOT:
                return false;
            case AddonModChoiceProvider.RESULTS_AFTER_ANSWER:
                return hasAnswered;
            case AddonModChoiceProvider.RESULTS_AFTER_CLOSE:
                return timeclose > 0 && timeclose <= CoreSiteClock.instance.getLastSecond(undefined, 0, timeclose);
            default:
                return true;
        }
    }

    /**
     * Sends the user's answer, or keeps it for later. Gives whether the site has it; fails when the site refuses it.
     *
     * @param shown The answers that the user had before. What was chosen elsewhere since then is not replaced unseen.
     */
    async submitResponse(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[],
        siteId = this.sites.getCurrentSiteId(),
        shown?: number[],
    ): Promise<boolean> {
        return this.submit(choiceId, name, courseId, responses, false, siteId, shown);
    }

    /** The same for taking answers back: all of them if none are named. */
    async deleteResponses(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[] = [],
        siteId = this.sites.getCurrentSiteId(),
        shown?: number[],
    ): Promise<boolean> {
        return this.submit(choiceId, name, courseId, responses, true, siteId, shown);
    }

    async submitResponseOnline(choiceId: number, responses: number[], siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write('mod_choice_submit_choice_response', { choiceid: choiceId, responses });
        await this.utils.ignoreErrors(this.invalidateOptions(choiceId, siteId));
    }

    async deleteResponsesOnline(choiceId: number, responses: number[] = [], siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const params = { choiceid: choiceId, responses };
        const answer = await site.write<{ status?: boolean } | undefined>('mod_choice_delete_choice_responses', params);
        if (!answer || answer.status === false) {
            throw CoreWSError.refused();
        }
        await this.utils.ignoreErrors(this.invalidateOptions(choiceId, siteId));
    }

    /** Makes the options and the results old. */
    invalidateOptions(choiceId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(choiceId, siteId);
    }

    invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidateContent(moduleId, courseId, siteId);
    }

    logView(choiceId: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logActivityView(choiceId, name, siteId);
    }

    private async submit(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[],
        isDeleting: boolean,
        siteId: string,
        shown?: number[],
    ): Promise<boolean> {
        const earlier = await this.offline.getResponse(choiceId, siteId).catch(() => undefined);
        // What the user has seen since then is what waits here.
        const known = earlier ? (earlier.shown ?? undefined) : shown;
        const row = await this.offline.createResponse(choiceId, name, courseId, responses, isDeleting, siteId, undefined, known);

        return (await AddonModChoiceSync.instance.outbox.submit(row, siteId)).sent;
    }
}
