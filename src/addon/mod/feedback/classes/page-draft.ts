import { inject } from '@angular/core';

import { AddonModFeedbackOfflineProvider } from '../providers/feedback-offline';
import type { AddonModFeedbackPageResponses } from '../providers/records';

/** Keeps what is answered on the open page of a questionnaire until it is sent or given up. To be made in a field of the screen. */
export class AddonModFeedbackPageDraft {
    private readonly drafts = inject(AddonModFeedbackOfflineProvider).drafts;
    private saving: Promise<void> = Promise.resolve();
    private isWaiting = false;

    constructor(private readonly siteId: string) {}

    /** The first page on which something was left; nothing if there is none. */
    async findPage(feedbackId: number): Promise<number | undefined> {
        const drafts = await this.drafts.getAll({ feedbackid: feedbackId }, this.siteId).catch(() => []);

        return drafts.length ? Math.min(...drafts.map(({ page }) => page)) : undefined;
    }

    async read(feedbackId: number, page: number): Promise<AddonModFeedbackPageResponses | undefined> {
        const draft = await this.drafts.get({ feedbackid: feedbackId, page }, this.siteId).catch(() => undefined);

        return draft?.responses;
    }

    /** Stores what is there once the store is free, however much is typed until then. */
    save(feedbackId: number, page: number, read: () => AddonModFeedbackPageResponses): void {
        if (this.isWaiting) {
            return;
        }
        this.isWaiting = true;
        this.saving = this.saving.then(async () => {
            this.isWaiting = false;
            // A full device must not keep anybody from answering.
            await this.drafts.put({ feedbackid: feedbackId, page, responses: read() }, this.siteId).catch(() => undefined);
        });
    }

    /** @param page All pages when absent. */
    async discard(feedbackId: number, page?: number): Promise<void> {
        await this.saving;
        const conditions = { feedbackid: feedbackId, ...(page !== undefined && { page }) };
        await this.drafts.delete(conditions, this.siteId).catch(() => undefined);
    }
}
