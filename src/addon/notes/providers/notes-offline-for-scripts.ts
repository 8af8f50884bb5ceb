import { inject, Service } from '@angular/core';

import { type AddonNotesOfflineDeletion, type AddonNotesOfflineNote, AddonNotesOfflineProvider } from './notes-offline';
import type { AddonNotesPublishState } from './records';

/** What scripts of sites find in `AddonNotesOfflineProvider` besides its own operations. */
@Service()
export class AddonNotesOfflineProviderForScripts {
    private readonly service = inject(AddonNotesOfflineProvider);

    async saveNote(
        userId: number,
        courseId: number,
        publishState: AddonNotesPublishState,
        content: string,
        siteId?: string,
    ): Promise<AddonNotesOfflineNote> {
        const row = this.service.createNote(userId, courseId, publishState, content);
        await this.service.notes.put(row, siteId);

        return row;
    }

    async deleteNote(noteId: number, courseId: number, siteId?: string): Promise<AddonNotesOfflineDeletion> {
        const row = this.service.createDeletion(noteId, courseId);
        await this.service.deletions.put(row, siteId);

        return row;
    }

    /** Removes a note that was never sent. */
    deleteOfflineNote(userid: number, content: string, created: number, siteId?: string): Promise<void> {
        return this.service.notes.delete({ userid, content, created }, siteId);
    }

    undoDeleteNote(noteid: number, siteId?: string): Promise<void> {
        return this.service.deletions.delete({ noteid }, siteId);
    }

    getAllNotes(siteId?: string): Promise<AddonNotesOfflineNote[]> {
        return this.service.notes.getAll({}, siteId);
    }

    getAllDeletedNotes(siteId?: string): Promise<AddonNotesOfflineDeletion[]> {
        return this.service.deletions.getAll({}, siteId);
    }
}
