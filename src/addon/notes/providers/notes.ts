import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreEventsProvider } from '@providers/events';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonNotesOfflineProvider } from './notes-offline';
import { AddonNotesSync } from './notes-sync';
import {
    AddonNotesCourseNotes,
    AddonNotesCreatedNote,
    AddonNotesNewNote,
    AddonNotesNote,
    AddonNotesPublishState,
} from './records';

const ROOT_CACHE_KEY = 'bvaNotes:';
const NOTES_SHAPE = [{ id: 0, userid: 0, content: '' }] as const;

/** Reads what teachers note about people in a course. Takes the user's own notes. */
@Service()
export class AddonNotesProvider {
    private readonly events = inject(CoreEventsProvider);
    private readonly offline = inject(AddonNotesOfflineProvider);
    private readonly push = inject(CorePushNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Sends a note, or keeps it for later. Gives whether the site has it; fails when the site refuses it. */
    async addNote(
        userId: number,
        courseId: number,
        publishState: AddonNotesPublishState,
        noteText: string,
        siteId = this.sites.getCurrentSiteId(),
        draft?: CoreOutboxDraft,
    ): Promise<boolean> {
        const row = this.offline.createNote(userId, courseId, publishState, noteText);

        const { sent } = await AddonNotesSync.instance.notes.submit(row, siteId, undefined, draft);
        this.tellLists(courseId, siteId);

        return sent;
    }

    async addNotesOnline(notes: AddonNotesNewNote[], siteId?: string): Promise<AddonNotesCreatedNote[]> {
        const site = await this.sites.getSite(siteId);

        return site.write('core_notes_create_notes', { notes });
    }

    /** Deletes a note, now or later. Gives whether the site has deleted it; one that was never sent is just gone. */
    async deleteNote(note: AddonNotesNote, courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<boolean> {
        if (note.offline) {
            const { userid, content, created } = note;
            const [row] = await this.offline.notes.getAll({ userid, content, created }, siteId);
            await AddonNotesSync.instance.notes.discard(row, siteId);
            this.tellLists(courseId, siteId);

            return false;
        }
        const row = this.offline.createDeletion(Number(note.id), courseId, Number(note.userid));

        const { sent } = await AddonNotesSync.instance.deletions.submit(row, siteId);
        this.tellLists(courseId, siteId);

        return sent;
    }

    async deleteNotesOnline(noteIds: number[], courseId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write('core_notes_delete_notes', { notes: noteIds }, { responseExpected: false });
        await this.utils.ignoreErrors(this.invalidateNotes(courseId, undefined, siteId));
    }

    /**
     * The notes of a course, or those about one user there. Those that wait to be sent come first.
     *
     * @param onlyOnline Whether only those count that the site has.
     */
    async getNotes(
        courseid: number,
        userid?: number,
        ignoreCache = false,
        onlyOnline = false,
        siteId?: string,
    ): Promise<AddonNotesCourseNotes> {
        const site = await this.sites.getSite(siteId);
        const notes = await site.read<AddonNotesCourseNotes>(
            'core_notes_get_course_notes',
            { courseid, ...(userid && { userid }) },
            {
                cacheKey: this.getNotesCacheKey(courseid, userid),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { 'sitenotes?': NOTES_SHAPE, 'coursenotes?': NOTES_SHAPE, 'personalnotes?': NOTES_SHAPE },
                ...getCachePreSets(ignoreCache),
            },
        );
        if (!onlyOnline) {
            for (const row of await this.offline.getNotesForCourseAndUser(courseid, userid, site.getId())) {
                (notes[`${row.publishstate}notes`] ??= []).unshift({ ...row, offline: true });
            }
        }

        return notes;
    }

    /** Marks the notes that are to be deleted. */
    async setOfflineDeletedNotes(notes: AddonNotesNote[], courseId: number, siteId?: string): Promise<AddonNotesNote[]> {
        const deletions = await this.offline.getCourseDeletedNotes(courseId, siteId);
        for (const note of notes) {
            note.deleted = deletions.some(({ noteid }) => noteid === Number(note.id));
        }

        return notes;
    }

    /** Fills in whom the notes are about. Never fails. */
    async getNotesUserData(notes: AddonNotesNote[], courseId: number, siteId?: string): Promise<AddonNotesNote[]> {
        const people = await this.users.getNamesAndPictures(
            notes.map(({ userid }) => userid),
            courseId,
            siteId,
        );
        for (const note of notes) {
            const user = people.get(note.userid);
            note.userfullname = user?.fullname ?? this.translate.instant('addon.notes.userwithid', { id: note.userid });
            note.userprofileimageurl = user?.profileimageurl || undefined;
        }

        return notes;
    }

    async invalidateNotes(courseId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await (userId
            ? site.invalidateWsCacheForKey(this.getNotesCacheKey(courseId, userId))
            : site.invalidateWsCacheForKeyStartingWith(this.getNotesPrefixCacheKey(courseId)));
    }

    async logView(courseId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const params = { courseid: courseId, userid: userId || 0 };
        void this.utils.ignoreErrors(this.push.logViewListEvent('notes', 'core_notes_view_notes', params, site.getId()));
        await site.write('core_notes_view_notes', params);
    }

    /** Whether the current site has notes. */
    isPluginEnabled(): boolean {
        const site = this.sites.getCurrentSite();

        return !!site?.wsAvailable('core_notes_get_course_notes') && site.canUseAdvancedFeature('enablenotes');
    }

    /** Whether the user may read notes in a course. Fails when the site cannot be asked. */
    async isPluginViewNotesEnabledForCourse(courseId: number): Promise<boolean> {
        try {
            await this.getNotes(courseId, undefined, false, true);

            return true;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                return false;
            }
            throw error;
        }
    }

    /** Whether the user may write notes in a course. */
    async isPluginAddNoteEnabledForCourse(courseId: number, siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);
        // Only trying tells. Nobody has this id, so nothing is ever stored.
        const notes = [{ userid: -1, publishstate: 'personal', courseid: courseId, text: '', format: 1 }];

        return this.utils.promiseWorks(
            site.read('core_notes_create_notes', { notes }, { updateFrequency: CoreSite.FREQUENCY_RARELY }),
        );
    }

    getNotesCacheKey(courseId: number, userId?: number): string {
        return `${this.getNotesPrefixCacheKey(courseId)}${userId || ''}`;
    }

    getNotesPrefixCacheKey(courseId: number): string {
        return `${ROOT_CACHE_KEY}notes:${courseId}:`;
    }

    /** Notes about one user stand in the list of the course too. */
    private tellLists(courseId: number, siteId: string): void {
        const cacheKeys = [this.getNotesPrefixCacheKey(courseId)];
        this.events.trigger(CoreEventsProvider.ANSWERS_OUTDATED, { cacheKeys }, siteId);
    }
}
