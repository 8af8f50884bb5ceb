import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/course/classes/activity-sync-base';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncResult } from '@providers/sync/base-sync';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonModChoiceOption, AddonModChoiceProvider } from './choice';
import { AddonModChoiceOfflineProvider, AddonModChoiceOfflineResponse } from './choice-offline';

/** Changes options to what they are with an answer that the site may not know yet. */
export function enterResponse(
    options: AddonModChoiceOption[],
    { responses, deleting }: Pick<AddonModChoiceOfflineResponse, 'responses' | 'deleting'>,
): void {
    for (const option of options) {
        const isNamed = responses.includes(option.id);
        const isChecked = deleting ? option.checked && responses.length > 0 && !isNamed : isNamed;
        option.countanswers += Number(isChecked) - Number(!!option.checked);
        option.checked = isChecked;
    }
}

/** Sends the answers that were given to choices offline. */
@Service()
export class AddonModChoiceSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_choice_autom_synced';

    readonly outbox = this.createActivityOutbox({
        table: inject(AddonModChoiceOfflineProvider).responses,
        getItemId: ({ choiceid, userid }) => this.getSyncId(choiceid, userid),
        getActivityId: ({ choiceid }) => choiceid,
        send: (response, { siteId }) => this.send(response, siteId),
        hasArrived: (response, siteId) => this.hasArrived(response, siteId),
        updateStored: ({ choiceid, ...response }, stored) =>
            stored.change<{ options: AddonModChoiceOption[] }>(this.choices.getOptionsKey(choiceid), ({ options }) =>
                enterResponse(options, response),
            ),
        describe: ({ name }) => ({ name }),
        event: AddonModChoiceSyncProvider.AUTO_SYNCED,
        getEventData: ({ choiceid, userid }) => ({ choiceId: choiceid, userId: userid }),
    });

    private readonly choices = inject(AddonModChoiceProvider);

    constructor() {
        super('AddonModChoiceSyncProvider', AddonModChoiceProvider.COMPONENT, 'choice');
    }

    getSyncId(choiceId: number, userId: number): string {
        return `${choiceId}#${userId}`;
    }

    syncAllChoices(siteId?: string): Promise<void> {
        return this.syncAll(siteId);
    }

    async syncChoice(choiceId: number, userId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.syncActivity(choiceId, siteId);
    }

    private async send(response: AddonModChoiceOfflineResponse, siteId: string): Promise<void> {
        const { choiceid, responses, deleting } = response;
        if (!deleting) {
            return this.choices.submitResponseOnline(choiceid, responses, siteId);
        }
        try {
            await this.choices.deleteResponsesOnline(choiceid, responses, siteId);
        } catch (error) {
            // An answer that never reached the site cannot be taken back there.
            if (!this.isRefusal(error) || !(await this.hasArrived(response, siteId))) {
                throw error;
            }
        }
    }

    /** Whether the site has just the answers that were sent. A second time it may refuse them. */
    private async hasArrived(response: AddonModChoiceOfflineResponse, siteId: string): Promise<boolean> {
        const { choiceid, responses, deleting } = response;
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        const options = await this.choices.getOptions(choiceid, { siteId, readingStrategy });
        const chosen = new Set(options.filter(({ checked }) => checked).map(({ id }) => id));
        if (deleting) {
            return responses.length ? !responses.some((id) => chosen.has(id)) : !chosen.size;
        }

        return chosen.size === responses.length && responses.every((id) => chosen.has(id));
    }
}

export class AddonModChoiceSync extends makeSingleton(AddonModChoiceSyncProvider) {}
