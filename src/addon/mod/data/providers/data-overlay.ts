/*
 * Works out how an entry looks once waiting actions are applied to it. `createEntry` makes an
 * empty entry for one that only the device has, and `apply` runs through the actions in order,
 * setting flags for deletion and approval and letting the handler of each field lay what was
 * written over the contents. It works on a copy of the entry and of its map of contents.
 */
import { inject, Service } from '@angular/core';

import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';

import { AddonModDataProvider } from './data';
import { AddonModDataOfflineAction, AddonModDataOfflineProvider, isStoredFiles, readSubfields } from './data-offline';
import { AddonModDataFieldsDelegate } from './fields-delegate';
import type { AddonModDataDatabase, AddonModDataEntry, AddonModDataField } from './records';

/** Shows entries as they will be once the site knows what the user did. */
@Service()
export class AddonModDataOverlay {
    private readonly databases = inject(AddonModDataProvider);
    private readonly fields = inject(AddonModDataFieldsDelegate);
    private readonly offline = inject(AddonModDataOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** An entry that only the device has, without its contents. */
    async createEntry(
        dataid: number,
        { entryid, groupid }: Pick<AddonModDataOfflineAction, 'entryid' | 'groupid'>,
        siteId: string,
    ): Promise<AddonModDataEntry> {
        const site = await this.sites.getSite(siteId);
        // A negative id is minus the time of making in milliseconds, so -1700000000999 gives
        // 1700000000 seconds.
        const seconds = Math.floor(Math.abs(entryid) / 1000);

        // It starts as approved; `apply` takes that back if the database wants approval and the
        // user may not give it.
        return {
            id: entryid,
            dataid,
            groupid: groupid ?? 0,
            userid: site.getUserId(),
            fullname: site.getInfo()?.fullname ?? '',
            timecreated: seconds,
            timemodified: seconds,
            canmanageentry: true,
            approved: true,
            contents: {},
        };
    }

    /** @param actions Oldest first. */
    async apply(
        entry: AddonModDataEntry,
        actions: AddonModDataOfflineAction[],
        database: AddonModDataDatabase,
        fields: AddonModDataField[],
        siteId: string,
    ): Promise<AddonModDataEntry> {
        // Without actions the very same object comes back, and `hasOffline` is not set.
        if (!actions.length) {
            return entry;
        }
        // `timeonsite` keeps the time that the site knows, because each action overwrites
        // `timemodified` below.
        const changed: AddonModDataEntry = {
            ...entry,
            contents: { ...entry.contents },
            hasOffline: true,
            timeonsite: entry.timemodified,
        };
        for (const action of actions) {
            // Actions count milliseconds and entries seconds. The last action in the list decides.
            changed.timemodified = Math.floor(action.timemodified / 1000);
            if (action.action === 'delete') {
                changed.deleted = true;
            } else if (action.action === 'approve' || action.action === 'disapprove') {
                changed.approved = action.action === 'approve';
            } else {
                // The rights are only asked for while the entry still counts as approved, and
                // writing can take the approval away but never give it.
                changed.approved &&= !database.approval || (await this.canApprove(database, changed.groupid, siteId));
                // Each field writes only its own key of `contents`, so the fields can run side by
                // side. Waiting for them keeps the next action from being overtaken.
                await Promise.all(fields.map((field) => this.override(changed, action, field, siteId)));
            }
        }

        return changed;
    }

    /** Sites hold back whatever others write, also in an entry that was approved before. */
    private async canApprove({ id, coursemodule }: AddonModDataDatabase, groupId: number, siteId: string): Promise<boolean> {
        const options = { groupId, cmId: coursemodule, siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };

        // If the rights can't be read, the entry is shown as not approved.
        return this.databases.getDatabaseAccessInformation(id, options).then(
            ({ canapprove }) => canapprove,
            () => false,
        );
    }

    private async override(
        { contents }: AddonModDataEntry,
        action: AddonModDataOfflineAction,
        field: AddonModDataField,
        siteId: string,
    ): Promise<void> {
        // A field that the action does not mention keeps the content it had.
        const values = readSubfields(action.fields, field.id);
        if (!values) {
            return;
        }
        const stored = isStoredFiles(values['file']) ? values['file'] : undefined;
        const files = stored ? await this.offline.getFieldFiles(action, field.id, stored, siteId) : [];
        // A field without content so far starts from a bare object, so that the handler has
        // something to lay the values over.
        const original = contents[field.id] ?? { fieldid: field.id };
        contents[field.id] = { ...this.fields.getFieldHandler(field).overrideData(original, values, files), fieldid: field.id };
    }
}
