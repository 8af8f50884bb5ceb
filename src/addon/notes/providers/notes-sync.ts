import { inject, Service } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreEventSiteData } from '@providers/events';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreOutboxCandidates, CoreOutboxQuestion } from '@providers/sync/arrival';
import { CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';
import { CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { CoreWSError } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonNotesProvider } from './notes';
import { AddonNotesOfflineDeletion, AddonNotesOfflineNote, AddonNotesOfflineProvider } from './notes-offline';
import { AddonNotesCourseNotes, AddonNotesNote } from './records';

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonNotesSyncProvider.AUTO_SYNCED]: CoreEventSiteData & CoreSyncResult & { courseId: number };
    }
}

/** Ids that the site gave to the notes of a call, by their key. */
type CreatedNotes = Map<string, number>;

const getKey = ({ userid, content, created }: AddonNotesOfflineNote) => JSON.stringify([userid, content, created]);

const getLists = (notes: AddonNotesCourseNotes) => Object.values(notes).filter(Array.isArray) as AddonNotesNote[][];

/** Sends the notes that were written offline, those of a course together, and deletes others. */
@Service()
export class AddonNotesSyncProvider extends CoreSyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_notes_autom_synced';
    /** Component under which refused notes are kept, with their course as the activity. */
    static readonly COMPONENT = 'AddonNotes';

    private readonly courses = inject(CoreCoursesProvider);
    private readonly offline = inject(AddonNotesOfflineProvider);
    private readonly provider = inject(AddonNotesProvider);

    /** What both kinds of work say. */
    private readonly common = {
        getLabel: (): string => this.translate.instant('addon.notes.notes'),
        getActivityId: ({ courseid }: { courseid: number }) => courseid,
        refresh: ([{ courseid }]: { courseid: number }[], siteId: string) =>
            this.provider.invalidateNotes(courseid, undefined, siteId),
        event: AddonNotesSyncProvider.AUTO_SYNCED,
        getEventData: ({ courseid }: { courseid: number }) => ({ courseId: courseid }),
    } as const;

    readonly notes = this.createOutbox<AddonNotesOfflineNote, CreatedNotes>({
        ...this.common,
        table: this.offline.notes,
        getItemId: ({ courseid }) => courseid,
        getParcelId: ({ courseid }) => String(courseid),
        send: async (_first, { rows, siteId, refuse }) => {
            const notes = rows.map(({ content, userid, publishstate, courseid, format }) => ({
                userid,
                publishstate,
                courseid,
                text: this.toHtml(content),
                format,
            }));
            const created = await this.provider.addNotesOnline(notes, siteId);
            const ids: CreatedNotes = new Map();
            rows.forEach((row, index) => {
                const { noteid, errormessage } = created[index] ?? {};
                if (Number(noteid) === -1) {
                    refuse(row, CoreWSError.refused(errormessage));
                } else {
                    ids.set(getKey(row), Number(noteid));
                }
            });

            return ids;
        },
        findOnSite: (row, options) => this.findNotes(row, options),
        getEntryId: (ids, row) => ids.get(getKey(row)),
        updateStored: (row, stored) => this.enterNote(row, stored),
        describe: async (row, siteId) => {
            // It is shown beside the notes about anybody in the course.
            const [{ userfullname }] = await this.provider.getNotesUserData([{ ...row }], row.courseid, siteId);

            return {
                ...(await this.describeRefusal(row, siteId)),
                text: `<p><strong>${this.textUtils.escapeHTML(userfullname)}</strong></p>${this.toHtml(row.content)}`,
            };
        },
    });

    readonly deletions = this.createOutbox<AddonNotesOfflineDeletion>({
        ...this.common,
        table: this.offline.deletions,
        getItemId: ({ courseid }) => this.getDeletionsSyncId(courseid),
        // Each for itself: sites do not tell which of several they kept.
        send: ({ courseid, noteid }, { siteId }) => this.provider.deleteNotesOnline([noteid], courseid, siteId),
        hasArrived: async ({ courseid, noteid }, siteId) => {
            const notes = await this.provider.getNotes(courseid, undefined, true, true, siteId);

            return !getLists(notes).some((list) => list.some(({ id }) => Number(id) === noteid));
        },
        updateStored: ({ courseid, userid, noteid }, { change }) => {
            for (const user of [undefined, userid]) {
                change<AddonNotesCourseNotes>(this.provider.getNotesCacheKey(courseid, user), (notes) => {
                    for (const list of getLists(notes)) {
                        list.splice(0, list.length, ...list.filter(({ id }) => Number(id) !== noteid));
                    }
                });
            }
        },
        describe: (row, siteId) => this.describeRefusal(row, siteId),
    });

    constructor() {
        super('AddonNotesSync', AddonNotesSyncProvider.COMPONENT);
    }

    /** Sends what waits in a course. Gives the warnings. */
    async syncNotes(courseId: number, siteId?: string): Promise<string[]> {
        const results = await Promise.all([
            this.notes.sync(courseId, siteId),
            this.deletions.sync(this.getDeletionsSyncId(courseId), siteId),
        ]);

        return [...new Set(results.flatMap(({ warnings }) => warnings))];
    }

    private getDeletionsSyncId(courseId: number): string {
        return `${courseId}#deletions`;
    }

    private async describeRefusal({ courseid }: { courseid: number }, siteId: string) {
        const course = await this.courses.getUserCourse(courseid, true, siteId).catch(() => undefined);
        const name = course?.fullname || String(courseid);

        return {
            name,
            getWarning: (error: string): string =>
                this.translate.instant('addon.notes.warningnotenotsent', { course: name, error }),
        };
    }

    /** Notes are typed as plain text, and the site takes HTML. */
    private toHtml(content: string): string {
        return this.textUtils.formatHtmlLines(this.textUtils.escapeHTML(content));
    }

    private async findNotes(
        row: AddonNotesOfflineNote,
        { siteId, readingStrategy }: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<CreatedNotes>> {
        const userId = (await this.sitesProvider.getSite(siteId)).getUserId();
        const mustAskSite = readingStrategy === CoreSitesReadingStrategy.OnlyNetwork;
        const notes = await this.provider.getNotes(row.courseid, row.userid, mustAskSite, true, siteId);

        return {
            sent: { userId, texts: [this.toHtml(row.content)] },
            found: (notes[`${row.publishstate}notes`] ?? []).map(({ id, created, usermodified = 0, content }) => ({
                id: Number(id),
                time: Number(created),
                userId: usermodified,
                texts: [content],
                answer: new Map([[getKey(row), Number(id)]]),
            })),
        };
    }

    private async enterNote(
        row: AddonNotesOfflineNote,
        { answer, siteId, change }: CoreOutboxStoredAnswers<CreatedNotes>,
    ): Promise<void> {
        const id = answer?.get(getKey(row));
        if (!id) {
            return;
        }
        const usermodified = (await this.sitesProvider.getSite(siteId)).getUserId();
        for (const user of [undefined, row.userid]) {
            change<AddonNotesCourseNotes>(this.provider.getNotesCacheKey(row.courseid, user), (notes) => {
                const list = (notes[`${row.publishstate}notes`] ??= []);
                if (!list.some((note) => Number(note.id) === id)) {
                    list.unshift({ ...row, id, usermodified, content: this.textUtils.escapeHTML(row.content) });
                }
            });
        }
    }
}

export class AddonNotesSync extends makeSingleton(AddonNotesSyncProvider) {}
