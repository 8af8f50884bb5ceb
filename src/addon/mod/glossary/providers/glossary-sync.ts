import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreOutboxCandidates, CoreOutboxQuestion } from '@providers/sync/arrival';
import type { CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { getLastSecond } from '@providers/utils/time';
import { CoreWSError } from '@providers/ws';

import { BROWSE_BY_LETTER, NEWEST_FIRST } from './browse-modes';
import { AddonModGlossaryProvider } from './glossary';
import { AddonModGlossaryOfflineProvider, AddonModGlossaryWaitingEntry } from './glossary-offline';
import type { AddonModGlossaryEntries, AddonModGlossaryEntry } from './records';

/** Sends new entries that were written offline. */
@Service()
export class AddonModGlossarySyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_glossary_autom_synced';
    /** What ratings in glossaries are about. */
    static readonly RATED = { component: 'mod_glossary', ratingArea: 'entry', contextLevel: 'module' };

    private readonly glossaries = inject(AddonModGlossaryProvider);
    private readonly offline = inject(AddonModGlossaryOfflineProvider);
    protected override readonly ratings = inject(CoreRatingSyncProvider);

    readonly outbox = this.createActivityOutbox<AddonModGlossaryWaitingEntry, number>({
        table: this.offline.entries,
        files: this.offline.files,
        getItemId: ({ glossaryid, timecreated }) => `${glossaryid}#${timecreated}`,
        getPlaceId: ({ glossaryid }) => glossaryid,
        getActivityId: ({ glossaryid }) => glossaryid,
        getDraft: ({ timecreated }) => ({ entry: timecreated }),
        send: async (entry, sending) => {
            const hasFiles = entry.files.offline > 0 || entry.files.online.length > 0;
            const attachmentsId = hasFiles ? await this.offline.files.upload(entry, sending) : 0;

            const options = { ...entry.options, categories: await this.findCategories(entry, sending.fresh) };

            return this.glossaries.addEntryOnline({ ...entry, options }, attachmentsId, sending.siteId);
        },
        // Sites do not let apps change entries.
        amend: () => Promise.reject(CoreWSError.refused(this.translate.instant('core.alreadysent'))),
        findOnSite: (entry, options) => this.findEntries(entry, options),
        updateStored: (entry, stored) => this.enterEntry(entry, stored),
        describe: ({ concept, definition, options: { aliases } }) => ({
            name: concept,
            text: definition + (aliases && this.describeAliases(aliases)),
        }),
        getEventData: ({ userid }) => ({ userId: userid }),
    });

    constructor() {
        super('AddonModGlossarySyncProvider', AddonModGlossaryProvider.COMPONENT, 'glossary');
        this.ratings.registerPlace(AddonModGlossarySyncProvider.RATED.component, {
            getKeys: ({ itemid }) => [this.glossaries.getEntryKey(itemid)],
            read: ({ itemid }, options) => this.glossaries.getEntry(itemid, options),
        });
    }

    /** Those of an entry that are still there: for one that was deleted meanwhile, sites refuse all of it. */
    private async findCategories(
        { glossaryid, options: { categories } }: AddonModGlossaryWaitingEntry,
        fresh: CoreActivityWSOptions,
    ): Promise<number[]> {
        const known = categories.length
            ? await this.glossaries.getAllCategories(glossaryid, fresh).catch(() => undefined)
            : undefined;

        return known ? categories.filter((category) => known.some(({ id }) => Number(id) === Number(category))) : categories;
    }

    private describeAliases(aliases: string): string {
        const label = this.translate.instant('addon.mod_glossary.aliases');

        return `<p>${this.textUtils.escapeHTML(this.translate.instant('core.labelled', { label, value: aliases }))}</p>`;
    }

    /** Lists tell neither the other names of an entry nor its categories. */
    private async findEntries(
        row: AddonModGlossaryWaitingEntry,
        options: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<number>> {
        const { entries } = await this.glossaries.getEntries(row.glossaryid, NEWEST_FIRST, 0, options);

        return {
            sent: {
                userId: row.userid,
                texts: [row.concept, row.definition],
                files: await this.offline.files.describe(row),
            },
            found: entries.map(({ id, timecreated, userid = 0, concept, definition, attachments }) => ({
                id: Number(id),
                time: Number(timecreated),
                userId: userid,
                texts: [concept, definition],
                files: attachments,
                answer: Number(id),
            })),
        };
    }

    /** Puts it where people look for it. Pages stay as long as they are, so that those after them are still found. */
    private async enterEntry(
        row: AddonModGlossaryWaitingEntry,
        { siteId, answer, change }: CoreOutboxStoredAnswers<number>,
    ): Promise<void> {
        if (!answer) {
            return;
        }
        const info = (await this.sitesProvider.getSite(siteId)).getInfo();
        const entry: AddonModGlossaryEntry = {
            id: answer,
            glossaryid: row.glossaryid,
            concept: row.concept,
            definition: row.definition,
            userid: row.userid,
            userfullname: info?.fullname,
            userpictureurl: info?.userpictureurl,
            timecreated: getLastSecond(),
            timemodified: getLastSecond(),
        };
        const { compare } = new Intl.Collator();
        const keyOf = ({ method }: { method: string }) => this.glossaries.records.getAnswerKey(row.glossaryid, method);
        let isEntered = false;
        change<AddonModGlossaryEntries>(keyOf(BROWSE_BY_LETTER), ({ entries, count }) => {
            const place = entries.findIndex(({ concept }) => compare(concept, entry.concept) > 0);
            const isWhole = entries.length >= Number(count);
            // Of several pages it is the one that has words before and after it.
            if (!isEntered && (place > 0 || isWhole) && !entries.some(({ id }) => Number(id) === answer)) {
                entries.splice(place < 0 ? entries.length : place, 0, entry);
                isEntered = true;
            }
        });
        // Nothing tells which page of several is the first.
        change<AddonModGlossaryEntries>(keyOf(NEWEST_FIRST), ({ entries, count }) => {
            if (entries.length >= Number(count) && !entries.some(({ id }) => Number(id) === answer)) {
                entries.unshift(entry);
            }
        });
    }
}
