import { inject, Service } from '@angular/core';

import type { CoreFileUploaderOfflineFiles } from '@core/fileuploader/providers/fileuploader';
import { CoreSitesProvider } from '@providers/sites';

import { type EntryOptions, toEntry } from './glossary-for-scripts';
import { AddonModGlossaryOfflineProvider, type AddonModGlossaryWaitingEntry } from './glossary-offline';

/** What scripts of sites find in `AddonModGlossaryOfflineProvider` besides its own operations. */
@Service()
export class AddonModGlossaryOfflineProviderForScripts {
    private readonly offline = inject(AddonModGlossaryOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** Keeps an entry that the app sends with its next synchronisation. Gives false, as everything does that waits. */
    async addNewEntry(
        glossaryId: number,
        concept: string,
        definition: string,
        _courseId: number,
        options?: EntryOptions,
        attachments?: CoreFileUploaderOfflineFiles,
        timeCreated?: number,
        siteId?: string,
        userId?: number,
        discardEntry?: { concept: string; timecreated: number },
    ): Promise<false> {
        const entry = {
            ...toEntry(glossaryId, concept, definition, options ?? {}),
            userid: userId || (await this.sites.getSite(siteId)).getUserId(),
            timecreated: timeCreated || Date.now(),
            files: attachments ?? { online: [], offline: 0 },
        };
        if (discardEntry) {
            await this.offline.entries.replace({ glossaryid: glossaryId, ...discardEntry }, entry, siteId);
        } else {
            await this.offline.entries.put(entry, siteId);
        }

        return false;
    }

    getAllNewEntries(siteId?: string): Promise<AddonModGlossaryWaitingEntry[]> {
        return this.offline.entries.getAll({}, siteId);
    }

    /** Fails if there is none. */
    getNewEntry(
        glossaryid: number,
        concept: string,
        timecreated: number,
        siteId?: string,
    ): Promise<AddonModGlossaryWaitingEntry> {
        return this.offline.entries.get({ glossaryid, concept, timecreated }, siteId);
    }

    deleteNewEntry(glossaryid: number, concept: string, timecreated: number, siteId?: string): Promise<void> {
        return this.offline.entries.delete({ glossaryid, concept, timecreated }, siteId);
    }
}
