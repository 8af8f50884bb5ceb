/*
 * Combines what the site answers about entries with the actions that wait on the device, and
 * carries out new deletions and approvals. Reads fetch both and let the overlay lay the actions
 * over each entry. Writes first try to take back a waiting action that the new one would cancel,
 * and otherwise submit a row to the outbox. The methods for the user interface wrap this with a
 * question, a loading sign, a message and an event that tells of the change. Ids below zero belong
 * to entries made on the device.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreEventSiteData, CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSError } from '@providers/ws';

import { AddonModDataProvider } from './data';
import { AddonModDataAction, AddonModDataOfflineAction, AddonModDataOfflineProvider } from './data-offline';
import { AddonModDataOverlay } from './data-overlay';
import { AddonModDataSyncProvider } from './data-sync';
import type {
    AddonModDataDatabase,
    AddonModDataEntries,
    AddonModDataEntry,
    AddonModDataEntryAnswer,
    AddonModDataField,
    AddonModDataReadOptions,
    AddonModDataSearch,
} from './records';

/**
 * Adds the data of this event to the interface of the events provider by declaration merging; it
 * has an effect on types alone.
 */
declare module '@providers/events' {
    interface CoreEventsData {
        addon_mod_data_entry_changed: CoreEventSiteData & { dataId: number; entryId: number; deleted?: boolean };
    }
}

/** How long the user is told that something was done, in milliseconds. */
const TOAST_TIME = 3000;

/** Reads entries with what the user did to them, and does more of it. */
@Service()
export class AddonModDataHelperProvider {
    private readonly courses = inject(CoreCourseProvider);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly databases = inject(AddonModDataProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly offline = inject(AddonModDataOfflineProvider);
    private readonly overlay = inject(AddonModDataOverlay);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModDataSyncProvider);
    private readonly translate = inject(TranslateService);

    /** A page of entries. On the first one, those that only the device has come first, unless somebody searches. */
    async fetchEntries(
        database: AddonModDataDatabase,
        fields: AddonModDataField[],
        options: AddonModDataReadOptions & { siteId: string; search?: AddonModDataSearch },
    ): Promise<AddonModDataEntries & { offlineCount: number }> {
        // The search is split off because the requests take it in another form than the one it has
        // here.
        const { search, ...read } = options;
        const { siteId, groupId = 0, page = 0 } = read;
        // May be a text, a list of conditions or undefined. Texts and lists both have a length, so
        // one test below tells whether anything is searched for, and an empty search reads the
        // plain list.
        const wanted = search && (search.searchingAdvanced ? search.advanced : search.text);
        const [answer, actions] = await Promise.all([
            wanted?.length
                ? this.databases.searchEntries(database.id, {
                      ...read,
                      ...(typeof wanted === 'string' ? { search: wanted } : { advSearch: wanted }),
                  })
                : this.databases.getEntries(database.id, read),
            this.offline.getDatabaseEntries(database.id, siteId),
        ]);
        // An entry can have several actions waiting, such as an edit and an approval, and they are
        // applied together.
        const byEntry = Map.groupBy(actions, ({ entryid }) => entryid);
        // Group 0 on either side fits everything: an entry added for group 3 shows under group 3
        // and under 0, but not under 4. Later pages leave added entries out, or they would be
        // repeated on each.
        const isListed = ({ action, groupid }: AddonModDataOfflineAction) =>
            action === 'add' && !page && !wanted?.length && (!groupid || !groupId || groupid === groupId);
        // The ids are negated times, so ascending order puts -9000 before -5000, the later one
        // first. Sorting works on the filtered copy and leaves `actions` in its order.
        const added = await Promise.all(
            actions
                .filter(isListed)
                // Their ids are times: the newest first.
                .sort((a, b) => a.entryid - b.entryid)
                .map((action) => this.overlay.createEntry(database.id, action, siteId)),
        );
        // `Promise.all` keeps the order, so entries of the device stay in front. Callers that
        // split the list by `offlineCount` depend on that.
        const entries = await Promise.all(
            [...added, ...answer.entries].map((entry) =>
                this.overlay.apply(entry, byEntry.get(entry.id) ?? [], database, fields, siteId),
            ),
        );

        // `totalcount` remains that of the site and does not include the added entries.
        return { ...answer, entries, offlineCount: added.length };
    }

    /** Fails for an entry that only the device had, and that is gone. */
    async fetchEntry(
        database: AddonModDataDatabase,
        fields: AddonModDataField[],
        entryId: number,
        siteId: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonModDataEntryAnswer & { onSite?: AddonModDataEntry }> {
        const actions = await this.offline.getEntryActions(database.id, entryId, siteId);
        // The site is asked only for ids above zero. Any other entry is built from its waiting
        // "add" action, without a request.
        const answer =
            entryId > 0
                ? await this.databases.getEntry(database.id, entryId, {
                      cmId: database.coursemodule,
                      siteId,
                      readingStrategy,
                  })
                : { entry: await this.overlay.createEntry(database.id, this.findAdded(actions), siteId) };

        // `onSite` holds the entry from the site's answer beside the one with actions applied, and
        // is undefined for an entry made on the device.
        return {
            ...answer,
            onSite: entryId > 0 ? answer.entry : undefined,
            entry: await this.overlay.apply(answer.entry, actions, database, fields, siteId),
        };
    }

    /** Gives nothing for an entry that only the device had. */
    async deleteEntry(
        dataId: number,
        entryId: number,
        courseId: number | undefined,
        siteId: string,
    ): Promise<{ sent: boolean } | undefined> {
        // Only an entry of the device can vanish by withdrawing what waits; for one on the site,
        // the deletion has to be submitted.
        const [added] = entryId < 0 ? await this.offline.getEntryActions(dataId, entryId, siteId) : [];
        if (added && (await this.sync.outbox.withdraw(added, siteId))) {
            return undefined;
        }
        // The entry may have been sent in the meantime, so its old id is exchanged for the one it
        // has on the site: -5000 may have become 812. Deleting then goes on with 812.
        const known = entryId < 0 ? this.sync.getNewId(dataId, entryId, siteId) : entryId;

        // With no id from the site, the deletion could not name its entry, so it fails here
        // instead of being queued.
        if (!known) {
            throw CoreWSError.refused(this.translate.instant('core.alreadysent'));
        }

        return this.submit('delete', dataId, known, courseId, siteId);
    }

    /**
     * Gives nothing if that only takes back what waited.
     *
     * @param shown When the entry that the user saw was changed, in seconds. Nothing is published that its author has changed since.
     */
    async approveEntry(
        dataId: number,
        entryId: number,
        approve: boolean,
        courseId: number | undefined,
        siteId: string,
        shown?: number,
    ): Promise<{ sent: boolean } | undefined> {
        // A waiting "disapprove" is simply withdrawn when the user approves, and the other way
        // round. If none waits, or it can no longer be withdrawn, the new action is submitted.
        // `shown` goes along with approvals only.
        const actions = await this.offline.getEntryActions(dataId, entryId, siteId);
        const opposite = actions.find(({ action }) => action === (approve ? 'disapprove' : 'approve'));

        return opposite && (await this.sync.outbox.withdraw(opposite, siteId, true))
            ? undefined
            : this.submit(approve ? 'approve' : 'disapprove', dataId, entryId, courseId, siteId, approve ? shown : undefined);
    }

    /** Asks first. */
    async showDeleteEntryModal(dataId: number, entryId: number, courseId?: number, siteId?: string): Promise<void> {
        // A rejected promise means that the user declined, which ends the matter silently. The
        // deletion stays outside this block, so that its errors are not swallowed as well.
        try {
            await this.domUtils.showDeleteConfirm('addon.mod_data.confirmdeleterecord');
        } catch {
            return;
        }
        await this.change(
            'core.deleting',
            'addon.mod_data.errordeleting',
            'addon.mod_data.recorddeleted',
            { dataId, entryId, deleted: true },
            (id) => this.deleteEntry(dataId, entryId, courseId, id),
            siteId,
        );
    }

    /** For links, which anybody may have written. */
    async askToApprove(dataId: number, entryId: number, approve: boolean, courseId?: number, siteId?: string): Promise<void> {
        const question = approve ? 'addon.mod_data.confirmapprove' : 'addon.mod_data.confirmdisapprove';
        try {
            await this.domUtils.showConfirm(this.translate.instant(question));
        } catch {
            return;
        }
        await this.approveOrDisapproveEntry(dataId, entryId, approve, courseId, siteId);
    }

    async approveOrDisapproveEntry(
        dataId: number,
        entryId: number,
        approve: boolean,
        courseId?: number,
        siteId?: string,
        shown?: number,
    ): Promise<void> {
        // The callback uses the id that `change` hands it, since `siteId` may be undefined here
        // and the default is filled in there.
        await this.change(
            'core.sending',
            'addon.mod_data.errorapproving',
            approve ? 'addon.mod_data.recordapproved' : 'addon.mod_data.recorddisapproved',
            { dataId, entryId },
            (id) => this.approveEntry(dataId, entryId, approve, courseId, id, shown),
            siteId,
        );
    }

    /** Keeps an entry that was to be deleted, if the site does not know yet. */
    async undoDelete(dataId: number, entryId: number, siteId: string): Promise<void> {
        const actions = await this.offline.getEntryActions(dataId, entryId, siteId);
        const deletion = actions.find(({ action }) => action === 'delete');
        // False if no deletion waits any more as well as if withdrawing fails. In both cases the
        // event reports the entry as deleted.
        const isKept = !!deletion && (await this.sync.outbox.withdraw(deletion, siteId));
        this.events.trigger(AddonModDataProvider.ENTRY_CHANGED, { dataId, entryId, deleted: !isKept }, siteId);
    }

    private findAdded(actions: AddonModDataOfflineAction[]): AddonModDataOfflineAction {
        // For an entry of the device, the "add" action is the only source of its contents, so
        // nothing can be shown without it.
        const added = actions.find(({ action }) => action === 'add');
        if (!added) {
            throw new CoreError();
        }

        return added;
    }

    private async submit(
        action: AddonModDataAction,
        dataid: number,
        entryid: number,
        courseId: number | undefined,
        siteId: string,
        shown?: number,
    ): Promise<{ sent: boolean }> {
        // The course is looked up only if the caller does not know it, which saves a read.
        const courseid = courseId ?? (await this.courses.getModuleBasicInfoByInstance(dataid, 'data', siteId)).course;
        // Deletions and approvals carry no contents, hence the empty fields and group 0.
        // `timemodified` is in milliseconds, whereas `shown` is in seconds.
        const { sent } = await this.sync.outbox.submit(
            { dataid, entryid, courseid, action, groupid: 0, fields: [], timemodified: Date.now(), shown: shown ?? null },
            siteId,
        );

        return { sent };
    }

    /**
     * Runs one action with everything the user sees of it. Errors end here in a dialog and are not
     * thrown, so callers cannot tell failure from success by the promise.
     */
    private async change(
        progress: string,
        errorMessage: string,
        doneMessage: string,
        event: { dataId: number; entryId: number; deleted?: boolean },
        send: (siteId: string) => Promise<{ sent: boolean } | undefined>,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const loading = this.domUtils.showModalLoading(progress, true);
        try {
            // Undefined, for an action that was merely taken back, counts as done and not as
            // waiting.
            const isWaiting = (await send(siteId))?.sent === false;
            // Triggered for waiting actions too, because the lists show entries with those
            // applied.
            this.events.trigger(AddonModDataProvider.ENTRY_CHANGED, event, siteId);
            const kept = this.underWay.tell('core.datastoredoffline', AddonModDataProvider.COMPONENT, event.dataId, siteId);
            this.domUtils.showToast(this.translate.instant(isWaiting ? kept : doneMessage), false, TOAST_TIME);
        } catch (error) {
            // Not awaited, so that the loading sign is dismissed without waiting for the dialog.
            void this.domUtils.showErrorModalDefault(error, errorMessage, true);
            // After a failed approval the stored answers are invalidated before the event, so that
            // whoever reads again on hearing it does not get the old ones; a failure to invalidate
            // is ignored. A failed deletion triggers nothing, as its event would call the entry
            // deleted.
            if (!event.deleted) {
                // It may be another one by now, in the lists too.
                await this.databases.invalidateEntries(event.dataId, event.entryId, siteId).catch(() => undefined);
                this.events.trigger(AddonModDataProvider.ENTRY_CHANGED, event, siteId);
            }
        } finally {
            loading.dismiss();
        }
    }
}
