import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';

/** An answer that waits to be sent, or a wish to take answers back. */
export type AddonModChoiceOfflineResponse = CoreOfflineRow<AddonModChoiceOfflineProvider['responses']>;

/** Keeps what users answered in choices until the site knows it: one row for each choice. */
@Service()
export class AddonModChoiceOfflineProvider {
    readonly responses = new CoreOfflineTable(
        'addon_mod_choice_responses',
        {
            choiceid: integer,
            /** Of the choice, to speak of it should the site refuse the answer. */
            name: text,
            courseid: integer,
            userid: integer,
            /** Ids of options. */
            responses: json<number[]>(),
            /** 1 if those options, or all if there are none, are to be taken back. */
            deleting: integer,
            /** Milliseconds. */
            timecreated: integer,
        },
        ['choiceid', 'userid'],
        { name: 'AddonModChoiceOfflineProvider', version: 1 },
    );

    private readonly sites = inject(CoreSitesProvider);

    async createResponse(
        choiceId: number,
        name: string,
        courseId: number,
        responses: number[] = [],
        deleting = false,
        siteId?: string,
        userId?: number,
    ): Promise<AddonModChoiceOfflineResponse> {
        return {
            ...(await this.getKey(choiceId, siteId, userId)),
            name,
            courseid: courseId,
            responses,
            deleting: Number(deleting),
            timecreated: Date.now(),
        };
    }

    async saveResponse(...response: Parameters<AddonModChoiceOfflineProvider['createResponse']>): Promise<void> {
        await this.responses.put(await this.createResponse(...response), response[5]);
    }

    async deleteResponse(choiceId: number, siteId?: string, userId?: number): Promise<void> {
        await this.responses.delete(await this.getKey(choiceId, siteId, userId), siteId);
    }

    /** Fails when nothing waits. */
    async getResponse(choiceId: number, siteId?: string, userId?: number): Promise<AddonModChoiceOfflineResponse> {
        return this.responses.get(await this.getKey(choiceId, siteId, userId), siteId);
    }

    async hasResponse(choiceId: number, siteId?: string, userId?: number): Promise<boolean> {
        return this.responses.has(await this.getKey(choiceId, siteId, userId), siteId);
    }

    getResponses(siteId?: string): Promise<AddonModChoiceOfflineResponse[]> {
        return this.responses.getAll({}, siteId);
    }

    private async getKey(choiceid: number, siteId?: string, userId?: number) {
        return { choiceid, userid: userId ?? (await this.sites.getSite(siteId)).getUserId() };
    }
}
