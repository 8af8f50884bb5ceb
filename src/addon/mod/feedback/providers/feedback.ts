import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { hasCaptcha, readFields, withoutCaptcha } from '../classes/answers';
import { getPageOf } from '../classes/items';
import {
    LINE_SEP,
    MULTICHOICE_ADJUST_SEP,
    MULTICHOICE_HIDENOSELECT,
    MULTICHOICE_TYPE_SEP,
    MULTICHOICERATED_VALUE_SEP,
} from '../constants';
import { AddonModFeedbackOfflineProvider, AddonModFeedbackOfflineResponse } from './feedback-offline';
import { AddonModFeedbackReading } from './feedback-reading';
import { AddonModFeedbackSync } from './feedback-sync';
import type {
    AddonModFeedbackPageItems,
    AddonModFeedbackPageResponses,
    AddonModFeedbackProcessPageOptions,
    AddonModFeedbackProcessPageReply,
    AddonModFeedbackWSItem,
    AddonModFeedbackWSValue,
} from './records';

const GET_UNFINISHED = 'mod_feedback_get_unfinished_responses';
const GET_FINISHED = 'mod_feedback_get_finished_responses';
const LAUNCH = 'mod_feedback_launch_feedback';

/** What the user has answered: to the site's knowledge, and what waits to be sent. */
interface UserAnswers {
    values: AddonModFeedbackWSValue[];
    waiting: AddonModFeedbackOfflineResponse[];
}

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonModFeedbackProvider.FORM_SUBMITTED]: {
            feedbackId: number;
            /** What the activity shows next. */
            tab: 'overview' | 'analysis';
            /** Whether the answers wait to be sent. */
            offline: boolean;
        };
    }
}

/** A page that asks for a captcha can only go on with a connection. */
export class AddonModFeedbackCaptchaError extends CoreError {}

/**
 * Reads questionnaires, and takes what people answer, page by page. Without a connection the pages wait, and the app finds out by
 * itself what the site would ask next.
 */
@Service()
export class AddonModFeedbackProvider extends AddonModFeedbackReading {
    static readonly FORM_SUBMITTED = 'addon_mod_feedback_form_submitted';
    // Scripts of sites know what stands in `constants.ts` by these names.
    static readonly LINE_SEP = LINE_SEP;
    static readonly MULTICHOICE_TYPE_SEP = MULTICHOICE_TYPE_SEP;
    static readonly MULTICHOICE_ADJUST_SEP = MULTICHOICE_ADJUST_SEP;
    static readonly MULTICHOICERATED_VALUE_SEP = MULTICHOICERATED_VALUE_SEP;
    static readonly MULTICHOICE_HIDENOSELECT = MULTICHOICE_HIDENOSELECT;

    private readonly app = inject(CoreAppProvider);
    private readonly offline = inject(AddonModFeedbackOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    /** Whether a site lets people answer in the app. */
    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return this.records.isAvailable(await this.sites.getSite(siteId));
    }

    /**
     * Sends the answers of a page, or keeps them for later, and says what comes next. Fails when the site refuses them.
     */
    async processPage(
        feedbackId: number,
        page: number,
        responses: AddonModFeedbackPageResponses,
        { goPrevious, formHasErrors, courseId, cmId, siteId = this.sites.getCurrentSiteId() }: AddonModFeedbackProcessPageOptions,
    ): Promise<AddonModFeedbackProcessPageReply> {
        const options = { cmId, siteId };
        // The site takes answers that are not complete only from those who do not go on.
        const isKept = !!goPrevious || !!formHasErrors;
        const sent = isKept ? withoutCaptcha(responses) : responses;
        const row = this.offline.createPage(feedbackId, page, sent, courseId, isKept);
        await this.offline.keepPagesFrom(feedbackId, page, siteId);
        const reply = hasCaptcha(sent)
            ? await this.sendWithCaptcha(row, siteId)
            : await AddonModFeedbackSync.instance.submitPage(row, siteId);
        if (formHasErrors && !goPrevious) {
            return { jumpto: page, completed: false, ...(!reply && { offline: true }) };
        }

        return reply ?? this.simulate(row, options);
    }

    /** Sends a page. */
    async processPageOnline(
        feedbackId: number,
        page: number,
        responses: AddonModFeedbackPageResponses,
        goPrevious: boolean,
        siteId?: string,
    ): Promise<AddonModFeedbackProcessPageReply> {
        const site = await this.sites.getSite(siteId);
        const reply = await site.write<AddonModFeedbackProcessPageReply>('mod_feedback_process_page', {
            feedbackid: feedbackId,
            page,
            responses: Object.entries(responses).map(([name, value]) => ({ name, value: String(value) })),
            goprevious: goPrevious ? 1 : 0,
        });

        // Sites name no page when they do not accept this one.
        return { ...reply, jumpto: Number(reply.jumpto ?? page) };
    }

    /** What stands on a page, with the user's answers. */
    async getPageItemsWithValues(
        feedbackId: number,
        page: number,
        options: CoreActivityWSOptions = {},
    ): Promise<AddonModFeedbackPageItems> {
        // The site does not know of answers that wait here, so it cannot tell what they lead to.
        const isKnown =
            options.readingStrategy !== CoreSitesReadingStrategy.PreferCache &&
            !(await this.offline.hasFeedbackOfflineData(feedbackId, options.siteId));
        if (isKnown) {
            try {
                // Both travel together.
                const [found, answers] = await Promise.all([
                    this.getPageItems(feedbackId, page, options.siteId),
                    this.readAnswers(feedbackId, options),
                ]);

                return { ...found, items: enterAnswers(found.items, answers) };
            } catch {
                // All items may be stored.
            }
        }

        return getPageOf(await this.getFilledItems(feedbackId, options), page);
    }

    /** What stands on a page, as the site finds it now. Stored answers of it would not know what was answered since. */
    getPageItems(feedbackId: number, page: number, siteId?: string): Promise<AddonModFeedbackPageItems> {
        return this.records.read<AddonModFeedbackPageItems>(
            feedbackId,
            'mod_feedback_get_page_items',
            { feedbackid: feedbackId, page },
            { 'items!': [{ id: 0, typ: '', presentation: '' }] },
            { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork },
        );
    }

    /** Enters the user's answers into items: those that the site has, and over them those that wait. Never fails. */
    async fillValues(
        feedbackId: number,
        items: AddonModFeedbackWSItem[],
        options: CoreActivityWSOptions = {},
    ): Promise<AddonModFeedbackWSItem[]> {
        return enterAnswers(items, await this.readAnswers(feedbackId, options));
    }

    /** The user's answers as the site has them: those not handed in yet, or else the last that were. */
    async getCurrentValues(feedbackId: number, options?: CoreActivityWSOptions): Promise<AddonModFeedbackWSValue[]> {
        const unfinished = await this.readValues(GET_UNFINISHED, feedbackId, options);

        return unfinished.length ? unfinished : this.getFinishedValues(feedbackId, options);
    }

    /** The answers that the user handed in last. */
    getFinishedValues(feedbackId: number, options?: CoreActivityWSOptions): Promise<AddonModFeedbackWSValue[]> {
        return this.readValues(GET_FINISHED, feedbackId, options);
    }

    /** The keys under which the user's answers are stored. */
    getValueKeys(feedbackId: number): { unfinished: string; finished: string } {
        return {
            unfinished: this.records.getAnswerKey(feedbackId, GET_UNFINISHED),
            finished: this.records.getAnswerKey(feedbackId, GET_FINISHED),
        };
    }

    /** When answers that are not handed in yet changed on the site, in seconds; 0 if there are none. */
    getCurrentCompletedTimeModified(feedbackId: number, options?: CoreActivityWSOptions): Promise<number> {
        return this.noneIfRefused(async () => {
            const { feedback } = await this.records.read<{ feedback?: { timemodified: number } }>(
                feedbackId,
                'mod_feedback_get_current_completed_tmp',
                { feedbackid: feedbackId },
                {},
                options,
            );

            return feedback?.timemodified ?? 0;
        });
    }

    /** The page on which the user goes on. */
    async getResumePage(feedbackId: number, options: CoreActivityWSOptions = {}): Promise<number> {
        const waiting = await this.offline.getFeedbackResponses(feedbackId, options.siteId).catch(() => []);
        if (waiting.length) {
            return (await this.findNextPage(waiting, options)) ?? 0;
        }

        return this.getResumePageOnSite(feedbackId, options);
    }

    /** The same as far as the site knows: 0 if it has no answers that are not handed in yet. */
    async getResumePageOnSite(feedbackId: number, options?: CoreActivityWSOptions): Promise<number> {
        const { gopage } = await this.records.read<{ gopage: number }>(
            feedbackId,
            LAUNCH,
            { feedbackid: feedbackId },
            { gopage: 0 },
            options,
        );

        return Math.max(0, gopage);
    }

    /** The key under which that page is stored. */
    getResumeKey(feedbackId: number): string {
        return this.records.getAnswerKey(feedbackId, LAUNCH);
    }

    /** Whether what waits to be sent is all that there is to answer. */
    async isCompletedOffline(feedbackId: number, options: CoreActivityWSOptions = {}): Promise<boolean> {
        const waiting = await this.offline.getFeedbackResponses(feedbackId, options.siteId).catch(() => []);

        return waiting.length > 0 && (await this.findNextPage(waiting, options)) === undefined;
    }

    /**
     * The first page on which anything stands, from a page on.
     *
     * @param step 1 to look forwards, -1 to look backwards.
     */
    async getPageJumpTo(
        feedbackId: number,
        page: number,
        step: 1 | -1,
        options: CoreActivityWSOptions = {},
    ): Promise<number | undefined> {
        const items = await this.getFilledItems(feedbackId, options);
        for (let next = page; next >= 0; next += step) {
            const found = getPageOf(items, next);
            if (found.items.length) {
                return next;
            }
            if (step > 0 && !found.hasnextpage) {
                return undefined;
            }
        }

        return undefined;
    }

    invalidateResumePageData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateKey(this.getResumeKey(feedbackId), siteId);
    }

    invalidateFeedbackAccessInformationData(feedbackId: number, siteId?: string): Promise<void> {
        return this.invalidateKey(this.getAccessKey(feedbackId), siteId);
    }

    async invalidateCurrentValuesData(feedbackId: number, siteId?: string): Promise<void> {
        await Promise.all(Object.values(this.getValueKeys(feedbackId)).map((key) => this.invalidateKey(key, siteId)));
    }

    private async invalidateKey(key: string, siteId?: string): Promise<void> {
        await (await this.sites.getSite(siteId)).invalidateWsCacheForKey(key);
    }

    private async readAnswers(feedbackId: number, options: CoreActivityWSOptions): Promise<UserAnswers> {
        const [values, waiting] = await Promise.all([
            this.getCurrentValues(feedbackId, options).catch(() => []),
            this.offline.getFeedbackResponses(feedbackId, options.siteId).catch(() => []),
        ]);

        return { values, waiting };
    }

    private async readValues(
        method: string,
        feedbackId: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModFeedbackWSValue[]> {
        const { responses } = await this.records.read<{ responses: AddonModFeedbackWSValue[] }>(
            feedbackId,
            method,
            { feedbackid: feedbackId },
            { 'responses!': [{ item: 0 }] },
            options,
        );

        // Sites store what people typed as HTML.
        return responses.map(({ item, value }) => ({
            item,
            value: typeof value === 'string' ? this.textUtils.decodeHTMLEntities(value) : value,
        }));
    }

    /** All items with the user's answers, from what is stored if that is possible. */
    private async getFilledItems(feedbackId: number, options: CoreActivityWSOptions): Promise<AddonModFeedbackWSItem[]> {
        const stored = { ...options, readingStrategy: CoreSitesReadingStrategy.PreferCache };

        return this.fillValues(feedbackId, await this.getItems(feedbackId, stored), stored);
    }

    /** Finds out what the site would say to a page that waits. */
    private async simulate(
        row: AddonModFeedbackOfflineResponse,
        options: CoreActivityWSOptions,
    ): Promise<AddonModFeedbackProcessPageReply> {
        const { feedbackid: id, page, goprevious } = row;
        const reply = { jumpto: page, completed: false, offline: true };
        if (goprevious) {
            return { ...reply, jumpto: (page && (await this.getPageJumpTo(id, page - 1, -1, options))) || 0 };
        }

        let next: number | undefined;
        let skipped: AddonModFeedbackOfflineResponse[];
        do {
            next = await this.getPageAfter(row, options);
            // Pages that were answered before it turned out that they are not asked would be sent, and taken for a new beginning.
            skipped = (await this.offline.getFeedbackResponses(id, options.siteId)).filter(
                (other) => other.page > page && other.page < (next ?? Infinity),
            );
            await Promise.all(skipped.map((other) => this.offline.deleteFeedbackPageResponses(id, other.page, options.siteId)));
            // Without their answers, the next page may have nothing to ask.
        } while (skipped.length);

        return next === undefined ? { ...reply, completed: true } : { ...reply, jumpto: next };
    }

    private async getPageAfter(
        { feedbackid: id, page }: AddonModFeedbackOfflineResponse,
        options: CoreActivityWSOptions,
    ): Promise<number | undefined> {
        return this.getPageJumpTo(id, page + 1, 1, options);
    }

    /** Where somebody goes on who left these pages; nowhere if all is answered. */
    private async findNextPage(
        waiting: AddonModFeedbackOfflineResponse[],
        options: CoreActivityWSOptions,
    ): Promise<number | undefined> {
        const [last] = waiting.toSorted((a, b) => b.timemodified - a.timemodified || b.page - a.page);

        return last.goprevious ? last.page : this.getPageAfter(last, options);
    }

    /** The answer to a captcha is too old soon, so such a page is sent now or not at all. What else stands on it is kept. */
    private async sendWithCaptcha(
        row: AddonModFeedbackOfflineResponse,
        siteId: string,
    ): Promise<AddonModFeedbackProcessPageReply> {
        const { feedbackid, responses } = row;
        try {
            if (this.app.isOnline()) {
                await AddonModFeedbackSync.instance.syncFeedback(feedbackid, siteId);

                return await AddonModFeedbackSync.instance.sendPage(row, siteId);
            }
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                throw error;
            }
        }
        await this.offline.pages.put({ ...row, responses: withoutCaptcha(responses), goprevious: 1 }, siteId);

        throw new AddonModFeedbackCaptchaError();
    }
}

function enterAnswers(items: AddonModFeedbackWSItem[], { values, waiting }: UserAnswers): AddonModFeedbackWSItem[] {
    const answers = new Map<number, string | number>(values.map(({ item, value }) => [Number(item), value]));
    const pages = waiting.map(({ responses }) => responses);
    readFields(items, pages).forEach((value, id) => answers.set(id, value));
    for (const item of items.filter(({ id, hasvalue }) => hasvalue && answers.has(Number(id)))) {
        item.rawValue = answers.get(Number(item.id));
    }

    return items;
}
