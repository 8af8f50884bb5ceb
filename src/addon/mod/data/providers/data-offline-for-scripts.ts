/*
 * Wraps the table of waiting entry actions in calls with positional arguments, for callers that do
 * not build rows or keys themselves. Writing and reading go straight to the `actions` table of the
 * offline provider, while deleting goes through the provider of databases for scripts. The folder
 * methods fall back to the current site if none is given.
 */
import { inject, Service } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModDataAction, AddonModDataOfflineAction, AddonModDataOfflineProvider } from './data-offline';
import { AddonModDataProviderForScripts } from './data-for-scripts';
import type { AddonModDataSubfieldValue } from './records';

/** What scripts of sites find in `AddonModDataOfflineProvider` besides its own operations. */
@Service()
export class AddonModDataOfflineProviderForScripts {
    private readonly databases = inject(AddonModDataProviderForScripts);
    private readonly files = inject(CoreFileProvider);
    private readonly offline = inject(AddonModDataOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);

    saveEntry(
        dataid: number,
        entryId: number | undefined,
        action: AddonModDataAction,
        courseid: number,
        groupid = 0,
        fields: AddonModDataSubfieldValue[] = [],
        timemodified = Date.now(),
        siteId?: string,
    ): Promise<void> {
        // Without an id, or with 0, the entry gets minus its time: 1700000000000 makes it entry
        // -1700000000000, and a negative id marks an entry that only the device has. `shown` is
        // null because nobody says which state the user saw, so an approval is later sent without
        // comparing times.
        const row = { dataid, entryid: entryId || -timemodified, action, courseid, groupid, fields, timemodified, shown: null };

        return this.offline.actions.put(row, siteId);
    }

    getEntry(dataid: number, entryid: number, action: AddonModDataAction, siteId?: string): Promise<AddonModDataOfflineAction> {
        return this.offline.actions.get({ dataid, entryid, action }, siteId);
    }

    getAllEntries(siteId?: string): Promise<AddonModDataOfflineAction[]> {
        return this.offline.actions.getAll({}, siteId);
    }

    async deleteEntry(dataId: number, entryId: number, action: AddonModDataAction, siteId?: string): Promise<void> {
        await this.databases.deleteEntryOfflineAction(dataId, entryId, action, siteId);
    }

    async deleteAllEntryActions(dataId: number, entryId: number, siteId?: string): Promise<void> {
        // The list is read once before anything is deleted. The actions go one after the other, so
        // a failure leaves the later ones waiting.
        for (const { action } of await this.offline.getEntryActions(dataId, entryId, siteId)) {
            await this.deleteEntry(dataId, entryId, action, siteId);
        }
    }

    /**
     * This is the parent of the folders that `getEntryFolder` of the offline provider builds, so
     * both must keep the same path.
     */
    async getDatabaseFolder(dataId: number, siteId = this.sites.getCurrentSiteId()): Promise<string> {
        return `${this.files.getSiteFolder(siteId)}/offlinedatabase/${dataId}`;
    }

    async getEntryFieldFolder(
        dataId: number,
        entryId: number,
        fieldId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<string> {
        return this.offline.getEntryFieldFolder(dataId, entryId, fieldId, siteId);
    }
}
