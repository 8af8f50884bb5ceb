import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { askSite } from '@providers/sync/arrival';
import { CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxSending } from '@providers/sync/outbox';
import { CoreWSError } from '@providers/ws/error';
import { makeSingleton } from '@singletons/core.singletons';

import { enterResponse, enterVote } from '../classes/own-vote';
import { AddonModChoiceOption, AddonModChoiceProvider, AddonModChoiceResult } from './choice';
import { AddonModChoiceOfflineProvider, AddonModChoiceOfflineResponse } from './choice-offline';

/** The answers that the site has, with those that the user has added or taken away. */
function mergeAnswers(current: ReadonlySet<number>, { responses, shown }: AddonModChoiceOfflineResponse): number[] {
    const before = shown ?? [];
    const added = responses.filter((id) => !before.includes(id));

    return [...new Set([...[...current].filter((id) => responses.includes(id) || !before.includes(id)), ...added])];
}

const isSameChoice = (chosen: ReadonlySet<number>, ids: readonly number[]): boolean =>
    chosen.size === ids.length && ids.every((id) => chosen.has(id));

/** Sends the answers that were given to choices offline. */
@Service()
export class AddonModChoiceSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_choice_autom_synced';

    readonly outbox = this.createActivityOutbox({
        table: inject(AddonModChoiceOfflineProvider).responses,
        getItemId: ({ choiceid, userid }) => this.getSyncId(choiceid, userid),
        getActivityId: ({ choiceid }) => choiceid,
        send: (response, sending) => this.send(response, sending),
        hasArrived: (response, siteId, wasTaken) => this.hasArrived(response, siteId, wasTaken),
        updateStored: async ({ choiceid, ...response }, stored) => {
            const voter = await this.choices.getVoter(stored.siteId);
            // Stored answers are changed in this order.
            let change = { before: [] as number[], after: [] as number[] };
            stored.change<{ options: AddonModChoiceOption[] }>(this.choices.getOptionsKey(choiceid), ({ options }) => {
                change = enterResponse(options, { ...response, responses: stored.answer ?? response.responses });
            });
            stored.change<{ options: AddonModChoiceResult[] }>(this.choices.getResultsKey(choiceid), ({ options }) =>
                enterVote(options, change, voter),
            );
        },
        describe: ({ name }) => ({ name }),
        getEventData: ({ userid }) => ({ userId: userid }),
    });

    private readonly choices = inject(AddonModChoiceProvider);

    constructor() {
        super('AddonModChoiceSyncProvider', AddonModChoiceProvider.COMPONENT, 'choice');
    }

    getSyncId(choiceId: number, userId: number): string {
        return `${choiceId}#${userId}`;
    }

    async syncChoice(choiceId: number, userId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.syncActivity(choiceId, siteId);
    }

    /** Gives the answers that the site has then, unless some were taken back. */
    private async send(
        response: AddonModChoiceOfflineResponse,
        { siteId, wasTaken, isAwaited }: CoreOutboxSending<AddonModChoiceOfflineResponse>,
    ): Promise<number[] | undefined> {
        const { choiceid, courseid, responses, deleting, shown } = response;
        // What an earlier version brought there was not shown, but is the user's own, and may have been taken back since.
        const mayDiffer = !!shown && !wasTaken;
        const canMerge =
            mayDiffer && !deleting && (await this.choices.records.find(courseid, 'id', choiceid, { siteId })).allowmultiple;
        const current = canMerge || (mayDiffer && !isAwaited) ? await this.getChosen(choiceid, siteId) : undefined;
        if (current && !canMerge && ![shown!, deleting ? [] : responses].some((known) => isSameChoice(current, known))) {
            throw CoreWSError.refused(this.translate.instant('core.course.warningmanualcompletionmodified'));
        }
        if (!deleting) {
            const all = current && canMerge ? mergeAnswers(current, response) : responses;
            await (all.length
                ? this.choices.submitResponseOnline(choiceid, all, siteId)
                : this.choices.deleteResponsesOnline(choiceid, [], siteId));

            return all;
        }
        await this.deleteUnlessGone(
            () => this.choices.deleteResponsesOnline(choiceid, responses, siteId),
            () => this.hasArrived(response, siteId),
        );

        return undefined;
    }

    /** Whether the site has just the answers that were sent. A second time it may refuse them. */
    private async hasArrived(response: AddonModChoiceOfflineResponse, siteId: string, wasTaken = false): Promise<boolean> {
        const { choiceid, responses, deleting } = response;
        const chosen = await this.getChosen(choiceid, siteId);
        if (!chosen) {
            return false;
        }
        if (deleting) {
            return responses.length ? !responses.some((id) => chosen.has(id)) : !chosen.size;
        }

        const wanted = response.shown && !wasTaken ? mergeAnswers(chosen, response) : responses;

        return isSameChoice(chosen, wanted);
    }

    /** What the user has chosen on the site; nothing if it does not tell. */
    private async getChosen(choiceId: number, siteId: string): Promise<Set<number> | undefined> {
        const options = await this.choices.getOptions(choiceId, askSite(siteId));
        if (options.length) {
            return new Set(options.filter(({ checked }) => checked).map(({ id }) => id));
        }
        // A choice that is closed may list none. Its results may name who chose what.
        const [results, { userid }] = await Promise.all([
            this.choices.getResults(choiceId, askSite(siteId)),
            this.choices.getVoter(siteId),
        ]);
        const isVoter = (voter: { userid?: number }) => Number(voter.userid) === userid;
        const own = results.filter(({ userresponses }) => userresponses?.some(isVoter)).map(({ id }) => id);

        return own.length ? new Set(own) : undefined;
    }
}

export class AddonModChoiceSync extends makeSingleton(AddonModChoiceSyncProvider) {}
