import { inject, Service } from '@angular/core';

import type { CoreEditorChanges } from '@core/editor/classes/choices-draft';
import { CoreOfflineRow, CoreOfflineTable, integer, json } from '@providers/sync/offline-table';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import type { AddonModFeedbackPageResponses } from './records';

/** A page of a questionnaire that waits to be sent. */
export type AddonModFeedbackOfflineResponse = CoreOfflineRow<AddonModFeedbackOfflineProvider['pages']>;

/** Keeps the pages of questionnaires that the site does not have yet: one row for each page. */
@Service()
export class AddonModFeedbackOfflineProvider {
    private readonly times = inject(CoreTimeUtilsProvider);

    readonly pages = new CoreOfflineTable(
        'addon_mod_feedback_answers',
        {
            feedbackid: integer,
            /** Counted from 0. */
            page: integer,
            courseid: integer,
            responses: json<AddonModFeedbackPageResponses>(),
            /** Seconds. */
            timemodified: integer,
            /** 1 if the answers are only kept, and the site is not to go on from this page. */
            goprevious: integer,
        },
        ['feedbackid', 'page'],
        { name: 'AddonModFeedbackOfflineProvider', version: 1 },
    );

    /**
     * When the site's copy of unfinished answers changed last, as far as this device knows, by the site's clock: 0 if the device has
     * changed it since. What changed later was changed elsewhere.
     */
    readonly knownAttempts = new CoreOfflineTable('addon_mod_feedback_attempts', { feedbackid: integer, timemodified: integer }, [
        'feedbackid',
    ]);

    /** What was answered on a page that is open, or was when the app was stopped: by item. */
    readonly drafts = new CoreOfflineTable(
        'addon_mod_feedback_drafts',
        { feedbackid: integer, page: integer, responses: json<CoreEditorChanges>() },
        ['feedbackid', 'page'],
    );

    /** @param isKept Whether the answers are only kept. Otherwise the site goes on to the next page, and hands in what has none. */
    createPage(
        feedbackId: number,
        page: number,
        responses: AddonModFeedbackPageResponses,
        courseId: number,
        isKept = false,
    ): AddonModFeedbackOfflineResponse {
        return {
            feedbackid: feedbackId,
            page,
            courseid: courseId,
            responses,
            timemodified: this.times.timestamp(),
            goprevious: Number(isKept),
        };
    }

    getFeedbackResponses(feedbackId: number, siteId?: string): Promise<AddonModFeedbackOfflineResponse[]> {
        return this.pages.getAll({ feedbackid: feedbackId }, siteId);
    }

    deleteFeedbackPageResponses(feedbackId: number, page: number, siteId?: string): Promise<void> {
        return this.pages.delete({ feedbackid: feedbackId, page }, siteId);
    }

    /**
     * Makes a page and all after it be sent without going on from them, as somebody answers that page anew: what is answered in part
     * is not handed in.
     */
    async keepPagesFrom(feedbackId: number, page: number, siteId?: string): Promise<void> {
        const rows = (await this.getFeedbackResponses(feedbackId, siteId)).filter((row) => row.page >= page && !row.goprevious);
        // The last page is the one that hands in all.
        for (const row of rows.toSorted((a, b) => b.page - a.page)) {
            await this.pages.put({ ...row, goprevious: 1 }, siteId);
        }
    }

    hasFeedbackOfflineData(feedbackId: number, siteId?: string): Promise<boolean> {
        return this.pages.has({ feedbackid: feedbackId }, siteId);
    }
}
