import { inject } from '@angular/core';

import { findChoices, findValidChoices } from '@core/editor/classes/choices-draft';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModFeedbackOfflineProvider } from '../providers/feedback-offline';
import type { AddonModFeedbackPageResponses, AddonModFeedbackWSItem } from '../providers/records';
import { readFields } from './answers';

/** What is there to be kept of a page. */
export interface AddonModFeedbackAnsweredPage {
    items: readonly AddonModFeedbackWSItem[];
    responses: AddonModFeedbackPageResponses;
    /** The answers with which the page began. */
    original: AddonModFeedbackPageResponses;
}

/** Keeps what is answered on the open page of a questionnaire until it is sent or given up. To be made in a field of the screen. */
export class AddonModFeedbackPageDraft {
    private readonly drafts = inject(AddonModFeedbackOfflineProvider).drafts;
    private readonly utils = inject(CoreUtilsProvider);
    private saving: Promise<void> = Promise.resolve();
    private isWaiting = false;

    constructor(private readonly siteId: string) {}

    /** The pages on which something was left, from the first on. */
    async findPages(feedbackId: number): Promise<number[]> {
        const drafts = await this.drafts.getAll({ feedbackid: feedbackId }, this.siteId).catch(() => []);

        return drafts.map(({ page }) => page).sort((a, b) => a - b);
    }

    /**
     * What was answered before, by item. Where the site has another answer since, that one counts.
     *
     * @param original The answers with which the page begins this time.
     */
    async read(
        feedbackId: number,
        page: number,
        items: readonly AddonModFeedbackWSItem[],
        original: AddonModFeedbackPageResponses,
    ): Promise<Map<number, string | number>> {
        const draft = await this.drafts.get({ feedbackid: feedbackId, page }, this.siteId).catch(() => undefined);
        const start = byItem(items, original);
        const answers = findValidChoices(draft?.responses ?? {}, start);

        return new Map(items.filter(({ id }) => id in answers).map(({ id }) => [Number(id), answers[id] as string | number]));
    }

    /** Stores what is there once the store is free, however much is typed until then. */
    save(feedbackId: number, page: number, read: () => AddonModFeedbackAnsweredPage): void {
        if (this.isWaiting) {
            return;
        }
        this.isWaiting = true;
        this.saving = this.saving.then(async () => {
            this.isWaiting = false;
            const { items, responses, original } = read();
            const changes = findChoices(byItem(items, responses), byItem(items, original));
            const place = { feedbackid: feedbackId, page };
            const isChanged = Object.keys(changes).length > 0;
            // A full device must not keep anybody from answering.
            await this.utils.ignoreErrors(
                isChanged
                    ? this.drafts.put({ ...place, responses: changes }, this.siteId)
                    : this.drafts.delete(place, this.siteId),
            );
        });
    }

    /** @param page All pages when absent. */
    async discard(feedbackId: number, page?: number): Promise<void> {
        await this.saving;
        const conditions = { feedbackid: feedbackId, ...(page !== undefined && { page }) };
        await this.drafts.delete(conditions, this.siteId).catch(() => undefined);
    }
}

function byItem(
    items: readonly AddonModFeedbackWSItem[],
    responses: AddonModFeedbackPageResponses = {},
): Record<string, string | number> {
    return Object.fromEntries(readFields(items, [responses]));
}
