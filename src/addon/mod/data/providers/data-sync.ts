/*
 * Brings waiting rows of the offline table to the site through an outbox whose callbacks are
 * mostly the private methods below. `send` carries out a row and `amend` deals with one that has
 * an earlier answer; on the way, edits are compared with what the site has and files are uploaded.
 * `findOnSite` and `isReached` tell whether a row has got there already, and `updateStored` enters
 * the outcome into the stored lists and entries. It also notes in `newIds` which id the site gave
 * to an entry made on the device, and the events read that.
 */
import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import { CoreEventsProvider } from '@providers/events';
import { askSite, CoreOutboxCandidates, CoreOutboxQuestion, CoreOutboxWriting, isSameWriting } from '@providers/sync/arrival';
import { combineResults, type CoreSyncResult } from '@providers/sync/base-sync';
import { CoreOutboxDescription, CoreOutboxSending, CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { CoreWSError } from '@providers/ws';

import { isRequired } from '../classes/field-handler';
import { AddonModDataProvider } from './data';
import {
    AddonModDataOfflineAction,
    AddonModDataOfflineProvider,
    isStoredFiles,
    readSubfields,
    writeSubfields,
} from './data-offline';
import { AddonModDataOverlay } from './data-overlay';
import { AddonModDataFieldsDelegate } from './fields-delegate';
import { AddonModDataEntry, AddonModDataField, AddonModDataSiteEntry, AddonModDataSubfieldValue } from './records';

/** What is deleted needs no changes, and what is changed must be there. */
const ORDER = ['delete', 'add', 'edit', 'approve', 'disapprove'];

interface SyncEventData {
    dataId: number;
    /** As the site has it now. Absent where all entries of the database have been synchronised. */
    entryId?: number;
    /** What an entry was called that was made on the device. */
    offlineEntryId?: number;
    /** Whether the entry was to be deleted. */
    deleted?: boolean;
}

/**
 * Adds the event to the shared type of all events, so that listeners and triggers are checked
 * against the same data.
 */
declare module '@providers/events' {
    interface CoreEventsData {
        addon_mod_data_autom_synced: CoreEventSiteData & CoreSyncResult & { activityId: string } & SyncEventData;
    }
}

/** Sends what was done in databases offline. */
@Service()
export class AddonModDataSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_data_autom_synced';
    /** What ratings in databases are about. */
    static readonly RATED = { component: 'mod_data', ratingArea: 'entry', contextLevel: 'module' };

    private readonly events = inject(CoreEventsProvider);
    private readonly comments = inject(CoreCommentsProvider);
    private readonly databases = inject(AddonModDataProvider);
    private readonly fields = inject(AddonModDataFieldsDelegate);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly offline = inject(AddonModDataOfflineProvider);
    private readonly overlay = inject(AddonModDataOverlay);
    private readonly uploader = inject(CoreFileUploaderProvider);
    protected override readonly ratings = inject(CoreRatingSyncProvider);
    /** What entries are called since the site has them, by what they were called on the device. */
    private readonly newIds = new Map<string, number>();

    /** Gives the entry as the site has it then. */
    readonly outbox = this.createActivityOutbox<AddonModDataOfflineAction, AddonModDataEntry | undefined>({
        table: this.offline.actions,
        getItemId: ({ dataid, entryid }) => this.getEntrySyncId(dataid, entryid),
        // New entries of one group share a place, such as `5#new#2` for group 2 of database 5,
        // while entry 12 has a place of its own, `5#12`.
        getPlaceId: ({ dataid, entryid, groupid }) =>
            entryid < 0 ? `${dataid}#new#${groupid}` : this.getEntrySyncId(dataid, entryid),
        getActivityId: ({ dataid }) => dataid,
        // Only an added entry has a draft, and its negative id tells it from other drafts.
        getDraft: ({ action, entryid }) => (action === 'add' ? { entry: entryid } : undefined),
        // The kind of action comes before the time. An edit written at 200 still goes before an
        // approval given at 100, since their places in `ORDER` give 2 - 3 = -1; times only decide
        // between actions of one kind.
        compare: (a, b) => ORDER.indexOf(a.action) - ORDER.indexOf(b.action) || a.timemodified - b.timemodified,
        send: (row, sending) => this.send(row, sending),
        amend: (row, earlier, sending) => this.amend(row, earlier, sending),
        findOnSite: (row, options) => this.findOnSite(row, options),
        hasArrived: (row, siteId) => this.isReached(row, siteId),
        updateStored: (row, stored) => this.updateStored(row, stored),
        describe: (row, siteId) => this.describe(row, siteId),
        // The folder belongs to the entry and not to the action, so an approval that is done must
        // leave the files of a waiting edit alone.
        cleanUp: async (row, siteId) => {
            if (row.action === 'add' || row.action === 'edit') {
                await this.uploader.removeStoredFiles(this.offline.getEntryFolder(row, siteId));
            }
        },
        // `getNewId` finds something only after `updateStored` has noted the new id. Until then
        // the event carries the id of the row, which is negative for an entry made on the device.
        getEventData: ({ dataid, entryid, action }, siteId): SyncEventData => ({
            dataId: dataid,
            entryId: this.getNewId(dataid, entryid, siteId) ?? entryid,
            ...(entryid < 0 && { offlineEntryId: entryid }),
            deleted: action === 'delete',
        }),
    });

    constructor() {
        super('AddonModDataSyncProvider', AddonModDataProvider.COMPONENT, 'data');
        // The set of an entry is its database.
        this.ratings.registerPlace(AddonModDataSyncProvider.RATED.component, {
            // This is the key that `updateStored` changes as well, so ratings and sent entries
            // meet in the same stored answer.
            getKeys: ({ itemsetid, itemid }) => [this.databases.getEntryKey(itemsetid, itemid)],
            read: ({ itemsetid, itemid }, options) => this.databases.getEntry(itemsetid, itemid, options),
        });
    }

    /**
     * Gathers the events of single entries while the base class works, and then triggers one event
     * for each database with the combined result.
     */
    override async syncWaiting(siteId: string): Promise<void> {
        const results = new Map<number, CoreSyncResult[]>();
        const { AUTO_SYNCED } = AddonModDataSyncProvider;
        const observer = this.events.on(
            AUTO_SYNCED,
            ({ dataId, ...result }) => results.set(dataId, [...(results.get(dataId) ?? []), result]),
            siteId,
        );
        try {
            await super.syncWaiting(siteId);
        } finally {
            // The listener must go first, since the summaries bear the same event name and would
            // be gathered again. As this stands in `finally`, databases that were done before a
            // failure are still reported.
            observer.off();
            results.forEach((ofEntries, dataId) => {
                const data = { activityId: String(dataId), dataId, ...combineResults(ofEntries) };
                this.events.trigger(AUTO_SYNCED, data, siteId);
            });
        }
    }

    /** Names what waits of an entry. */
    getEntrySyncId(dataId: number, entryId: number): string {
        return `${dataId}#${entryId}`;
    }

    /** The id of an entry that was made on this device, if the site has it by now. */
    getNewId(dataId: number, entryId: number, siteId: string): number | undefined {
        // The id of the site comes first because different sites can use the same numbers. The map
        // lives in memory only, so after a restart the id from the device leads nowhere.
        return this.newIds.get(`${siteId}#${this.getEntrySyncId(dataId, entryId)}`);
    }

    /** Entries of all participants stand in the list of each group, and nobody notes the group of one that is to be deleted. */
    private async getGroupIds(dataId: number, siteId: string): Promise<number[]> {
        // On failure the list is empty, and `updateStored` still covers group 0 and the entry's
        // own group.
        try {
            const { id } = await this.courseProvider.getModuleBasicInfoByInstance(dataId, 'data', siteId);
            const { groups } = await this.groups.getActivityGroupInfo(id, true, undefined, siteId);

            return groups.map((group) => Number(group.id));
        } catch {
            return [];
        }
    }

    /**
     * Deals with a row that may have an earlier answer. Normally it is just sent, and for an added
     * entry the id of the earlier one turns the adding into an edit: if the site has entry 40 from
     * before, 40 is edited and no second entry is made. If the group has changed, the earlier
     * entry is deleted and `deleted` is returned in place of an entry.
     */
    private async amend(
        row: AddonModDataOfflineAction,
        earlier: AddonModDataEntry | undefined,
        sending: CoreOutboxSending<AddonModDataOfflineAction>,
    ): Promise<AddonModDataEntry | undefined | 'deleted'> {
        // A row without a group never counts as moved. `Number` makes 2 and '2' the same group.
        if (row.action !== 'add' || !earlier || !row.groupid || Number(earlier.groupid) === Number(row.groupid)) {
            return this.send(row, sending, row.action === 'add' ? earlier?.id : undefined);
        }
        // Sites cannot move an entry to another group, and what others have said about it would go with it.
        const { siteId } = sending;
        const module = await this.courseProvider.getModuleBasicInfoByInstance(row.dataid, 'data', siteId);
        const about = ['module', module.id, 'mod_data', earlier.id, 'database_entry'] as const;
        // `parseInt` takes the leading digits, so a count written as `20+` is read as 20.
        if (parseInt(await this.comments.getCommentsCount(...about, siteId), 10) > 0) {
            throw CoreWSError.refused(this.translate.instant('core.alreadysent'));
        }
        // The deletion needs the id that the site uses, because `send` passes `entryid` on to the
        // site.
        const deletion = { ...row, entryid: earlier.id, action: 'delete' } as const;
        await this.send(deletion, sending);
        const site = await this.sitesProvider.getSite(siteId);
        // The deletion is made up here and is no row of the table, so its effects are entered by
        // hand. It clears the folder under the site's id; the files of the row lie under the row's
        // own id and stay.
        await this.updateStored(deletion, {
            siteId,
            // Nothing waits for these changes, and a stored answer that can't be changed must not
            // make the row fail.
            change: (key, change) => void site.changeStored(key, change).catch(() => undefined),
        });

        return 'deleted';
    }

    /**
     * Carries out one row and gives the entry as it is afterwards, or nothing after a deletion.
     * `earlierId` is for an added entry that the site already has, which is then edited under that
     * id.
     */
    private async send(
        row: AddonModDataOfflineAction,
        sending: CoreOutboxSending<AddonModDataOfflineAction>,
        earlierId?: number,
    ): Promise<AddonModDataEntry | undefined> {
        const { dataid, entryid, groupid, action } = row;
        const { siteId } = sending;
        let id = earlierId ?? entryid;
        if (action === 'delete') {
            await this.deleteUnlessGone(
                () => this.databases.deleteEntryOnline(entryid, siteId),
                () => this.isReached(row, siteId),
            );

            return undefined;
        }
        // Only an edit needs the state before it, to find what others changed meanwhile and to
        // judge a waiting approval. It must be read before anything is written.
        const before = action === 'edit' ? await this.databases.getEntry(dataid, entryid, sending.fresh) : undefined;
        if (action === 'add' && !earlierId) {
            id = await this.databases.addEntryOnline(dataid, await this.upload(row, sending), groupid, siteId);
        } else if (action === 'add' || action === 'edit') {
            // An edit is cut down to its changes, while an added entry with an earlier id sends
            // all its fields, as `before` is empty then. If no field is left, the site is not
            // asked to edit, but the entry is still read below.
            const fields = before ? await this.findChanges(row, before.entry, sending) : row.fields;
            if (fields.length) {
                // The row keeps its own `entryid` for the upload, since its files lie in the
                // folder of that id even where `id` is the one of the site.
                await this.databases.editEntryOnline(id, await this.upload({ ...row, fields }, sending), siteId);
            }
        } else {
            // An approval holds for what the user saw. With `shown` at 100, an unapproved entry
            // that was changed at 150 is refused and one changed at 100 passes. Taking an approval
            // back needs no such check.
            const isKnown = action === 'approve' && row.shown !== null;
            if (isKnown && !isAsShown(row, (await this.databases.getEntry(dataid, entryid, sending.fresh)).entry)) {
                throw CoreWSError.refused(this.translate.instant('core.course.warningmanualcompletionmodified'));
            }
            await this.databases.approveEntryOnline(entryid, action === 'approve', siteId);
        }

        // Only the site knows the addresses of new files, and the network may be gone when somebody looks.
        const entry = await this.databases.getEntry(dataid, id, sending.fresh).then(
            (answer) => answer.entry,
            () => undefined,
        );
        if (before) {
            await this.renewApproval(row, before.entry, entry, sending);
        }

        // The row is done even if the entry can't be read back, so one is put together that
        // carries the right id for `updateStored`.
        return entry ?? this.makeEntry(row, id, siteId);
    }

    /**
     * Has an approval that waits behind a change of the same user count for what came of that, unless they saw an older entry. It may have
     * been given while the change was on its way.
     */
    private async renewApproval(
        { dataid, entryid }: AddonModDataOfflineAction,
        before: AddonModDataEntry,
        after: AddonModDataEntry | undefined,
        { siteId, wasTaken }: CoreOutboxSending<AddonModDataOfflineAction>,
    ): Promise<void> {
        const actions = await this.offline.getEntryActions(dataid, entryid, siteId);
        const approval = actions.find(({ action }) => action === 'approve');
        if (approval && (wasTaken || isAsShown(approval, before))) {
            // The edit itself gives the entry a newer time. If the user approved what they saw at
            // 100 and the edit makes it 160, `shown` must become 160, or the approval would be
            // refused as outdated. If the entry could not be read, null drops the comparison.
            await this.offline.actions.put({ ...approval, shown: after ? Number(after.timemodified) : null }, siteId);
        }
    }

    /** The fields that the user has changed. What the site wants to see besides goes as it is there now. */
    private async findChanges(
        row: AddonModDataOfflineAction,
        entry: AddonModDataEntry,
        { siteId, wasTaken }: CoreOutboxSending<AddonModDataOfflineAction>,
    ): Promise<AddonModDataSubfieldValue[]> {
        // If no value says what was shown, there is nothing to compare with, and everything
        // written is sent.
        if (!row.fields.some(({ shown }) => shown !== undefined)) {
            return row.fields;
        }
        const fields = await this.databases.getFields(row.dataid, { siteId });

        // These are kept back, in case the changes alone would leave the form without content.
        const untouched: AddonModDataSubfieldValue[][] = [];
        const changes = fields.flatMap((field) => {
            const written = row.fields.filter(({ fieldid }) => Number(fieldid) === field.id);
            const current = this.fields.readStored(field, entry.contents[field.id]);
            // `every` is also true for an empty list, so a field that the row does not mention
            // counts as untouched.
            if (written.every(({ value, shown }) => value === shown)) {
                // An untouched field takes the values that the site has now, so that newer writing
                // of others is not undone. Fields with files keep the values of the row, which
                // `upload` can turn into draft areas.
                const same = this.fields.getFieldHandler(field).hasFiles ? written : current;
                if (written.length && isRequired(field)) {
                    return same;
                }
                untouched.push(same);

                return [];
            }
            // The field is overtaken if the site has neither what was shown nor what was written.
            // With 'a' shown and 'b' written, 'c' on the site is a conflict, while 'a' means that
            // nobody touched it and 'b' that somebody wrote the same. A subfield that the site
            // does not have is no conflict.
            const isOvertaken = written.some(({ subfield, value, shown }) => {
                const now = current.find((other) => other.subfield === subfield)?.value;

                return value !== shown && now !== undefined && now !== shown && now !== value;
            });
            // With `wasTaken` set, a difference is not held against the row.
            if (isOvertaken && !wasTaken) {
                throw CoreWSError.refused(this.translate.instant('core.course.warningmanualcompletionmodified'));
            }

            // One changed subfield sends all written values of its field, not just that one.
            return written;
        });
        // Tells whether at least one field has content in the eyes of its handler. If a user only
        // empties the title and an untouched description still has text, the description goes
        // along with the empty title.
        const isFilledIn = (values: AddonModDataSubfieldValue[]) =>
            fields.some((field) => {
                const own = readSubfields(values, field.id);

                return !!own && this.fields.getFieldHandler(field).hasValue(own);
            });

        // Whoever only empties fields would be told that a form without any content is none.
        return !changes.length || isFilledIn(changes) ? changes : [...changes, ...(untouched.find(isFilledIn) ?? [])];
    }

    /** Puts draft areas in the place of files. */
    private async upload(
        row: AddonModDataOfflineAction,
        { siteId, fresh, once }: CoreOutboxSending<AddonModDataOfflineAction>,
    ): Promise<AddonModDataSubfieldValue[]> {
        const values: AddonModDataSubfieldValue[] = [];
        // What was shown matters only on the device, so it is taken off each value before sending.
        for (const { shown: _, ...entry } of row.fields) {
            const { fieldid, subfield } = entry;
            // Decoded just to see whether it stands for files. Other values go on in the form in
            // which they were stored.
            const value = readSubfields([entry], fieldid)![subfield];
            if (!isStoredFiles(value)) {
                values.push(entry);
                continue;
            }
            const folder = this.offline.getEntryFieldFolder(row.dataid, row.entryid, fieldid, siteId);
            // Limits only matter for files that wait on the device. They are checked before the
            // upload, so a file over the limit stops the row before this field has a draft area.
            if (value.offline) {
                const fields = await this.databases.getFields(row.dataid, fresh);
                const size = Number(fields.find(({ id }) => id === Number(fieldid))?.param3);
                await this.uploader.checkLimits(value, folder, { size }, siteId);
            }
            // Files that the site has already count too: 2 online and 0 offline still make a draft
            // area. The field's id keeps its upload apart from those of other fields in `once`.
            // Without files the draft is 0, which is written as the text `0`, because `encode`
            // empties only '', null, undefined and false.
            const draftId =
                value.online.length + value.offline
                    ? await once(String(fieldid), () =>
                          this.uploader.uploadStoredFiles(value, folder, AddonModDataProvider.COMPONENT, row.dataid, siteId),
                      )
                    : 0;
            values.push(...writeSubfields(fieldid, { [subfield]: draftId }));
        }

        return values;
    }

    /** Whether an entry that the site had before is as it was to be. */
    private async isReached(row: AddonModDataOfflineAction, siteId: string): Promise<boolean | 'partly'> {
        const { dataid, entryid, action } = row;
        // A new entry has no id by which the site could be asked; `findOnSite` looks for it by its
        // content.
        if (action === 'add') {
            return false;
        }
        try {
            const { entry } = await this.databases.getEntry(dataid, entryid, askSite(siteId));
            if (action === 'edit') {
                // The row is laid over the entry, and the outcome is compared with the entry
                // itself. Only the texts count here, field by field; a difference in files goes
                // unnoticed by this check.
                const [sent, found] = await Promise.all([
                    this.tell(await this.applyRow(row, siteId), siteId),
                    this.tell(entry, siteId),
                ]);

                // To bring it twice changes nothing, while a correction may be no more than a space.
                return sent.texts.every((text, index) => isSameWriting(text, found.texts[index])) && 'partly';
            }

            // An entry that can still be read is not deleted. An approval, or taking it back, has
            // arrived if the flag of the site agrees with it.
            return action !== 'delete' && !!entry.approved === (action === 'approve');
        } catch (error) {
            // Only a refusal by the site shows that a deleted entry is gone. Other errors prove
            // nothing about the entry and go on to the caller.
            if (action === 'delete' && (await this.isRefusalOfWork(error, siteId))) {
                return true;
            }
            throw error;
        }
    }

    /** What tells an entry from others. */
    private async tell(entry: AddonModDataEntry, siteId: string): Promise<CoreOutboxWriting> {
        const { dataid, userid, groupid, contents } = entry;
        const fields = await this.databases.getFields(dataid, { siteId });
        // Fields without files give an empty list, which `flatMap` leaves out.
        const files = fields.flatMap((field) => {
            const handler = this.fields.getFieldHandler(field);

            return (handler.hasFiles && handler.getFile(contents[field.id])) || [];
        });

        // The texts follow the order of the fields, so two entries of one database can be compared
        // by position.
        return {
            userId: userid,
            facts: [groupid],
            texts: fields.flatMap((field) => this.fields.getFieldHandler(field).getTexts(contents[field.id])),
            files: await this.uploader.describeFiles(files),
        };
    }

    /** The newest entries, since a new one must be among them. */
    private async findOnSite(
        row: AddonModDataOfflineAction,
        options: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<AddonModDataEntry> | undefined> {
        if (row.action !== 'add') {
            return undefined;
        }
        const { entries } = await this.databases.getEntries(row.dataid, { ...options, groupId: row.groupid });

        // Both sides get the same shape, so that the row can be matched with the entries found.
        // `files` and `facts` stand after the spread because they replace what `tell` gives: the
        // files of the row are still on the device and are described from there.
        return {
            sent: {
                ...(await this.tell(await this.applyRow(row, options.siteId), options.siteId)),
                files: await this.offline.describeFiles(row),
                // Without a group the site may choose one.
                facts: [row.groupid || undefined],
            },
            found: await Promise.all(
                entries.map(async (entry) => ({
                    ...(await this.tell(entry, options.siteId)),
                    id: entry.id,
                    time: Number(entry.timecreated),
                    answer: entry,
                })),
            ),
        };
    }

    /** An entry as it will be once the site has a row. */
    private async applyRow(row: AddonModDataOfflineAction, siteId: string): Promise<AddonModDataEntry> {
        const [database, fields] = await Promise.all([
            this.databases.records.find(row.courseid, 'id', row.dataid, { siteId }),
            this.databases.getFields(row.dataid, { siteId }),
        ]);
        // An entry from the device starts without contents, and another one from what can be read
        // of it. Only this one row is laid over it, not others that wait for the same entry.
        const entry =
            row.entryid < 0
                ? await this.overlay.createEntry(row.dataid, row, siteId)
                : (await this.databases.getEntry(row.dataid, row.entryid, { siteId })).entry;

        return this.overlay.apply(entry, [row], database, fields, siteId);
    }

    /** The same as far as the device knows it, where it can't be read. */
    private async makeEntry(row: AddonModDataOfflineAction, id: number, siteId: string): Promise<AddonModDataEntry> {
        // Starts from the row laid over the entry and then removes the marks of waiting work. The
        // clock of the device stands in for the time of the site.
        const changed = await this.applyRow(row, siteId);
        const time = Math.floor(Date.now() / 1000);

        // `hasOffline` has to be reset because `apply` sets it. A new entry also gets a new time
        // of creation, while another keeps its own. Files without an address are left out, as
        // there is nothing to open them by.
        return {
            ...changed,
            id,
            hasOffline: false,
            timemodified: time,
            ...(row.entryid < 0 ? { timecreated: time } : {}),
            contents: Object.fromEntries(
                Object.entries(changed.contents).map(([fieldId, content]) => [
                    fieldId,
                    { ...content, files: content.files?.filter(({ fileurl }) => fileurl) },
                ]),
            ),
        };
    }

    /**
     * Enters the outcome of a row into the stored answers, so that lists and entries show it
     * without asking the site again. After a deletion there is no answer, and the entry is taken
     * out of the lists; for other actions a missing answer changes nothing.
     */
    private async updateStored(
        row: AddonModDataOfflineAction,
        { siteId, answer, change }: CoreOutboxStoredAnswers<AddonModDataEntry | undefined>,
    ): Promise<void> {
        const { dataid, entryid, action } = row;
        if (action === 'delete') {
            // Nothing else can be done to it.
            await this.offline.actions.delete({ dataid, entryid, action: 'edit' }, siteId);
            await this.offline.actions.delete({ dataid, entryid, action: 'approve' }, siteId);
            await this.offline.actions.delete({ dataid, entryid, action: 'disapprove' }, siteId);
            // The site has deleted the entry by now, so a folder that can't be removed must not
            // make the row fail.
            await this.uploader.removeStoredFiles(this.offline.getEntryFolder(row, siteId)).catch(() => undefined);
        } else if (!answer) {
            return;
        }
        if (action === 'add' && answer) {
            // The key must have the same form as in `getNewId`, with the id from the device in it.
            this.newIds.set(`${siteId}#${this.getEntrySyncId(dataid, entryid)}`, answer.id);
        }
        // Answers of the site hold contents as a list, while entries here hold them by field.
        // After a deletion this is undefined, which makes `enter` remove instead of replace.
        const entry: AddonModDataSiteEntry | undefined = answer && { ...answer, contents: Object.values(answer.contents) };
        // Replaces an entry where it stands or removes it after a deletion. In a list of 9, 8 and
        // 7, an edited 8 stays second. A new entry goes to the top, but only where `isFirst`
        // allows it, and an edited one that the list does not hold is not added.
        const enter = (entries: AddonModDataSiteEntry[], isFirst: boolean) => {
            const place = entries.findIndex(({ id }) => id === (entry?.id ?? entryid));
            if (place >= 0) {
                entries.splice(place, 1, ...(entry ? [entry] : []));
            } else if (entry && action === 'add' && isFirst) {
                entries.unshift(entry);
            }
        };
        const own = entry?.groupid ?? row.groupid ?? 0;
        // The set drops duplicates, so own group 3 with groups 3 and 4 gives 0, 3 and 4, and each
        // list is changed once.
        for (const groupId of new Set([0, own, ...(await this.getGroupIds(dataid, siteId))])) {
            // Both kinds of stored list are searched for the entry, but a new one is only put into
            // the first. With own group 3 it enters the lists of groups 0 and 3 but not that of 4;
            // without a group it enters all of them.
            for (const isFirst of [true, false]) {
                change<{ entries: AddonModDataSiteEntry[] }>(
                    this.databases.getEntriesKey(dataid, groupId, isFirst),
                    ({ entries }) => enter(entries, isFirst && (!groupId || !own || groupId === own)),
                );
            }
        }
        // The id is the one from the site, so a new entry is not looked for under its negative id.
        // After a deletion the stored answer of the single entry is not changed here.
        if (entry) {
            change<{ entry: AddonModDataSiteEntry }>(this.databases.getEntryKey(dataid, entry.id), (stored) => {
                stored.entry = entry;
            });
        }
    }

    /** What the user wrote, with the names of the fields. */
    private async describe(row: AddonModDataOfflineAction, siteId: string): Promise<CoreOutboxDescription> {
        // If the fields can't be read, the description still has its name, and the text is empty.
        const [name, fields] = await Promise.all([
            this.getActivityName(row.dataid, siteId),
            this.databases.getFields(row.dataid, { siteId }).catch(() => []),
        ]);
        const describeField = (field: AddonModDataField): string => {
            const values = readSubfields(row.fields, field.id);
            const handler = this.fields.getFieldHandler(field);
            // The values are laid over an empty content and without files, since `folder` below
            // says where those are.
            const content = values && handler.overrideData({ fieldid: field.id }, values, []);
            // `getParagraphs` is used as it comes if the handler has it. `getText` gives plain
            // text, which must be escaped because the result is put into HTML.
            const text =
                content && (handler.getParagraphs?.(content) ?? this.textUtils.escapeHTML(handler.getText(field, content)));

            // Fields without text are left out altogether, together with their names.
            return text ? `<div><strong>${this.textUtils.escapeHTML(field.name)}</strong><br>${text}</div>` : '';
        };

        const isWriting = row.action === 'add' || row.action === 'edit';

        return {
            name,
            text: fields.map(describeField).join(''),
            // What only approves an entry has no files, but a change that waits beside it may.
            folder: isWriting ? this.offline.getEntryFolder(row, siteId) : undefined,
        };
    }
}

/** Whether an entry is still the one that was approved. */
const isAsShown = ({ shown }: AddonModDataOfflineAction, { approved, timemodified }: AddonModDataEntry): boolean =>
    shown === null || !!approved || Number(timemodified) <= shown;
