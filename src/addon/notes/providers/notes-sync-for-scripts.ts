import { inject, Service } from '@angular/core';

import { AddonNotesSyncProvider } from './notes-sync';

/** What scripts of sites find in `AddonNotesSyncProvider` besides its own operations. */
@Service()
export class AddonNotesSyncProviderForScripts {
    private readonly service = inject(AddonNotesSyncProvider);

    syncAllNotes(siteId?: string): Promise<void> {
        return this.service.syncOnSites('all notes', (id) => this.service.syncWaiting(id), [], siteId);
    }

    async syncNotesIfNeeded(courseId: number, siteId?: string): Promise<string[] | undefined> {
        return (await this.service.isSyncNeeded(courseId, siteId)) ? this.service.syncNotes(courseId, siteId) : undefined;
    }
}
