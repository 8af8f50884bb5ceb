import { Service } from '@angular/core';

import { CoreCourseAnswerTable } from '@core/activity/classes/answer-table';
import { CoreOfflineRow, integer, json } from '@providers/sync/offline-table';

/** An answer that waits to be sent, or a wish to take answers back. */
export type AddonModChoiceOfflineResponse = CoreOfflineRow<AddonModChoiceOfflineProvider['responses']>;

/** Keeps what users answered in choices until the site knows it: one row for each choice. */
@Service()
export class AddonModChoiceOfflineProvider {
    readonly responses = new CoreCourseAnswerTable(
        'addon_mod_choice_responses',
        'choiceid',
        {
            /** Ids of options. */
            responses: json<number[]>(),
            /** 1 if those options, or all if there are none, are to be taken back. */
            deleting: integer,
            /** The answers that the site had, as the user saw them. Nothing where that is not known. */
            shown: json<number[] | null>(),
        },
        { name: 'AddonModChoiceOfflineProvider', version: 1 },
    );

    createResponse(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[] = [],
        deleting = false,
        siteId?: string,
        userId?: number,
        shown?: number[],
    ): Promise<AddonModChoiceOfflineResponse> {
        const content = { responses, deleting: Number(deleting), shown: shown ?? null };

        return this.responses.create(choiceId, name, courseId, content, siteId, userId);
    }

    /** Fails when nothing waits. */
    async getResponse(choiceId: number, siteId?: string, userId?: number): Promise<AddonModChoiceOfflineResponse> {
        return this.responses.get(await this.responses.getOwnKey(choiceId, siteId, userId), siteId);
    }
}
