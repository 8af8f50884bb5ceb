import { inject, Service } from '@angular/core';

import {
    CoreAttachment,
    CoreFileUploaderOfflineFiles,
    CoreFileUploaderProvider,
} from '@core/fileuploader/providers/fileuploader';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModGlossaryOfflineProvider, AddonModGlossaryWaitingEntry } from './glossary-offline';

interface EntryData {
    concept?: string;
    definition?: string | null;
}

/**
 * What scripts of sites do with the files of entries. They lie where the app looks for them when it sends an entry, which it knows by the
 * time of its creation: people may change the concept.
 */
@Service()
export class AddonModGlossaryHelperProvider {
    private readonly offline = inject(AddonModGlossaryOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Gives what `addNewEntry` of the offline store takes as attachments. */
    async storeFiles(
        glossaryId: number,
        _entryName: string,
        timeCreated: number,
        files: CoreAttachment[],
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreFileUploaderOfflineFiles> {
        const row = await this.offline.files.store(toRow(glossaryId, timeCreated), files, siteId);

        return row.files;
    }

    /** Fails when there are none. */
    async getStoredFiles(
        glossaryId: number,
        _entryName: string,
        timeCreated: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreAttachment[]> {
        const folder = this.offline.files.getFolder(toRow(glossaryId, timeCreated), siteId);

        return this.uploader.markOfflineFiles(await this.uploader.getStoredFiles(folder));
    }

    async deleteStoredFiles(
        glossaryId: number,
        _entryName: string,
        timeCreated: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        await this.utils.ignoreErrors(this.offline.files.remove(toRow(glossaryId, timeCreated), siteId));
    }

    /** @param original What the form began with, if it was not empty. */
    hasEntryDataChanged(
        entry: EntryData,
        files: CoreAttachment[] = [],
        original?: EntryData & { files?: CoreAttachment[] },
    ): boolean {
        const { concept, definition, files: before } = original?.concept ? original : {};

        return (
            (entry.concept || '') !== (concept || '') ||
            (entry.definition || '') !== (definition || '') ||
            this.uploader.areFileListDifferent(files, before)
        );
    }
}

const toRow = (glossaryid: number, timecreated: number) => ({ glossaryid, timecreated }) as AddonModGlossaryWaitingEntry;
