import { inject, Service } from '@angular/core';

import { CoreOutboxFiles } from '@core/fileuploader/classes/outbox-files';
import type { CoreFileUploaderOfflineFiles } from '@core/fileuploader/providers/fileuploader';
import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';

import { AddonModGlossaryNewEntry, AddonModGlossaryProvider } from './glossary';

/** A new entry that the site does not have yet. */
export type AddonModGlossaryWaitingEntry = CoreOfflineRow<AddonModGlossaryOfflineProvider['entries']>;

/** Keeps new entries until the site has them. */
@Service()
export class AddonModGlossaryOfflineProvider {
    readonly entries = new CoreOfflineTable(
        'addon_mod_glossary_entries',
        {
            glossaryid: integer,
            userid: integer,
            /** Milliseconds. */
            timecreated: integer,
            concept: text,
            definition: text,
            options: json<AddonModGlossaryNewEntry['options']>(),
            files: json<CoreFileUploaderOfflineFiles>(),
        },
        // People may change the concept while the entry waits.
        ['glossaryid', 'timecreated'],
    );
    readonly files = new CoreOutboxFiles(this.entries, AddonModGlossaryProvider.COMPONENT, ({ glossaryid }) => glossaryid);

    private readonly sites = inject(CoreSitesProvider);

    /** What somebody has written, by concept; the user by default. */
    async getGlossaryNewEntries(glossaryid: number, siteId?: string, userid?: number): Promise<AddonModGlossaryWaitingEntry[]> {
        userid ??= (await this.sites.getSite(siteId)).getUserId();
        const entries = await this.entries.getAll({ glossaryid, userid }, siteId);

        return entries.sort((a, b) => a.concept.localeCompare(b.concept));
    }

    /** Whether an entry that waits has this concept, besides the one that was begun at a time. */
    async isConceptUsed(glossaryid: number, concept: string, timeCreated?: number, siteId?: string): Promise<boolean> {
        const waiting = await this.entries.getAll({ glossaryid, concept }, siteId);

        return waiting.some(({ timecreated }) => timecreated !== timeCreated);
    }
}
