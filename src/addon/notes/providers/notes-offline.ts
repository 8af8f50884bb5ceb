import { inject, Service } from '@angular/core';

import { CoreOfflineColumn, CoreOfflineRow, CoreOfflineTable, integer, text } from '@providers/sync/offline-table';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import type { AddonNotesPublishState } from './records';

export type AddonNotesOfflineNote = CoreOfflineRow<AddonNotesOfflineProvider['notes']>;
export type AddonNotesOfflineDeletion = CoreOfflineRow<AddonNotesOfflineProvider['deletions']>;

/** Keeps notes, and wishes to delete some, until the site knows of them. */
@Service()
export class AddonNotesOfflineProvider {
    static readonly NOTES_TABLE = 'addon_notes_offline_notes';
    static readonly NOTES_DELETED_TABLE = 'addon_notes_deleted_offline_notes';

    readonly notes = new CoreOfflineTable(
        AddonNotesOfflineProvider.NOTES_TABLE,
        {
            /** Whom it is about. */
            userid: integer,
            courseid: integer,
            publishstate: text as CoreOfflineColumn<AddonNotesPublishState>,
            /** As it was typed. */
            content: text,
            format: integer,
            /** Seconds. */
            created: integer,
            lastmodified: integer,
        },
        ['userid', 'content', 'created'],
    );

    readonly deletions = new CoreOfflineTable(
        AddonNotesOfflineProvider.NOTES_DELETED_TABLE,
        {
            noteid: integer,
            /** Seconds. */
            deleted: integer,
            courseid: integer,
            /** Whom it was about; 0 if that is not known. */
            userid: integer,
        },
        ['noteid'],
    );

    private readonly time = inject(CoreTimeUtilsProvider);

    createNote(userid: number, courseid: number, publishstate: AddonNotesPublishState, content: string): AddonNotesOfflineNote {
        const now = this.time.timestamp();

        return { userid, courseid, publishstate, content, format: 1, created: now, lastmodified: now };
    }

    createDeletion(noteid: number, courseid: number, userid = 0): AddonNotesOfflineDeletion {
        return { noteid, courseid, userid, deleted: this.time.timestamp() };
    }

    getNotesForCourseAndUser(courseid: number, userid?: number, siteId?: string): Promise<AddonNotesOfflineNote[]> {
        return userid ? this.notes.getAll({ courseid, userid }, siteId) : this.getNotesForCourse(courseid, siteId);
    }

    getNotesForCourse(courseid: number, siteId?: string): Promise<AddonNotesOfflineNote[]> {
        return this.notes.getAll({ courseid }, siteId);
    }

    getCourseDeletedNotes(courseid: number, siteId?: string): Promise<AddonNotesOfflineDeletion[]> {
        return this.deletions.getAll({ courseid }, siteId);
    }
}
