/*
 * Reshapes what the app's helper gives and takes into the forms that scripts of sites use. Reading
 * goes through that helper, whose single list is split here into entries of the site and entries
 * of the device. The rest works out which actions a template offers, lays waiting actions over one
 * entry, and turns the values of a form into rows of content. Where no site is given, the current
 * one is used.
 */
import { inject, Service } from '@angular/core';

import { CoreRatingOfflineProvider } from '@core/rating/providers/rating-offline';
import { CoreSitesProvider } from '@providers/sites';

import type { AddonModDataFormValues } from '../classes/field-handler';
import { AddonModDataProvider } from './data';
import { AddonModDataHelperProvider } from './data-helper';
import { type AddonModDataOfflineAction, AddonModDataOfflineProvider, writeSubfields } from './data-offline';
import { AddonModDataOverlay } from './data-overlay';
import { AddonModDataSyncProvider } from './data-sync';
import { AddonModDataFieldsDelegate } from './fields-delegate';
import type {
    AddonModDataAccessInfo,
    AddonModDataDatabase,
    AddonModDataEntry,
    AddonModDataEntryAnswer,
    AddonModDataEntryContent,
    AddonModDataField,
    AddonModDataReadOptions,
    AddonModDataSearchItem,
    AddonModDataSubfieldValue,
} from './records';

/**
 * A page for scripts, with entries of the device kept apart; the counts are the site's and leave
 * those out.
 */
interface Listing {
    entries: AddonModDataEntry[];
    totalcount: number;
    /** Of a search: how many were looked through. */
    maxcount?: number;
    /** Those that only the device has. */
    offlineEntries: AddonModDataEntry[];
    hasOfflineActions: boolean;
    hasOfflineRatings: boolean;
}

/** What scripts of sites find in `AddonModDataHelperProvider` in another form than the app. */
@Service()
export class AddonModDataHelperProviderForScripts {
    private readonly databases = inject(AddonModDataProvider);
    private readonly delegate = inject(AddonModDataFieldsDelegate);
    private readonly helper = inject(AddonModDataHelperProvider);
    private readonly offline = inject(AddonModDataOfflineProvider);
    private readonly overlay = inject(AddonModDataOverlay);
    private readonly ratings = inject(CoreRatingOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);

    async fetchEntries(
        database: AddonModDataDatabase,
        fields: AddonModDataField[],
        {
            search: text = '',
            advSearch,
            siteId = this.sites.getCurrentSiteId(),
            ...options
        }: AddonModDataReadOptions & { search?: string; advSearch?: AddonModDataSearchItem[] } = {},
    ): Promise<Listing> {
        // Text wins over an advanced search: given both, only the text is looked for. With
        // neither, the helper finds nothing wanted and reads the plain list. Sorting reaches the
        // request through `options`, which still hold `sort` and `order`.
        const search = {
            text,
            advanced: advSearch ?? [],
            searchingAdvanced: !text && !!advSearch?.length,
            sortBy: options.sort ?? 0,
            sortDirection: options.order ?? ('DESC' as const),
        };
        // Ratings are looked up by the id of the module, while actions on entries go by the id of
        // the database.
        const rated = { ...AddonModDataSyncProvider.RATED, instanceId: database.coursemodule };
        // The helper reads the waiting actions too but does not give them back, so they are read
        // here once more to tell whether there are any.
        const [{ entries, offlineCount, ...counts }, actions, hasOfflineRatings] = await Promise.all([
            this.helper.fetchEntries(database, fields, { ...options, siteId, search }),
            this.offline.getDatabaseEntries(database.id, siteId),
            this.ratings.hasRatings(rated, siteId),
        ]);

        // Relies on the helper putting entries of the device first: with an `offlineCount` of 2
        // and 27 entries, the first 2 go to `offlineEntries` and the other 25 to `entries`.
        return {
            ...counts,
            entries: entries.slice(offlineCount),
            offlineEntries: entries.slice(0, offlineCount),
            hasOfflineActions: actions.length > 0,
            hasOfflineRatings,
        };
    }

    fetchEntry(
        database: AddonModDataDatabase,
        fields: AddonModDataField[],
        entryId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<AddonModDataEntryAnswer> {
        return this.helper.fetchEntry(database, fields, entryId, siteId);
    }

    /** What an entry shows and offers, by the marks that templates have for it. */
    getActions(
        { approval, comments }: AddonModDataDatabase,
        { canapprove }: AddonModDataAccessInfo,
        { approved, canmanageentry, deleted = false }: AddonModDataEntry,
    ): Record<string, boolean> {
        // Needs a database with approval, a user who may approve, and an entry that is not marked
        // as deleted.
        const canApprove = !!approval && canapprove && !deleted;

        // At most one of approve and disapprove is on, depending on the state of the entry. An
        // entry marked as deleted loses both, and editing as well, but deleting still follows
        // `canmanageentry` alone.
        return {
            more: true,
            moreurl: true,
            user: true,
            userpicture: true,
            timeadded: true,
            timemodified: true,
            tags: true,
            edit: canmanageentry && !deleted,
            delete: canmanageentry,
            approve: canApprove && !approved,
            disapprove: canApprove && approved,
            approvalstatus: !!approval,
            comments: !!comments,
            delcheck: false,
            export: false,
        };
    }

    /** An entry as it will be once the site has what waits of it. */
    async applyOfflineActions(
        entry: AddonModDataEntry,
        actions: AddonModDataOfflineAction[],
        fields: AddonModDataField[],
    ): Promise<AddonModDataEntry> {
        // The first action stands for all of them when course and database are looked up, so they
        // must all belong to one database. Without actions the very same entry is returned, not a
        // copy.
        const [action] = actions;
        if (!action) {
            return entry;
        }
        const database = await this.databases.records.find(action.courseid, 'id', action.dataid);

        // The overlay works for the current site, so entry and actions have to come from there.
        return this.overlay.apply(entry, actions, database, fields, this.sites.getCurrentSiteId());
    }

    /**
     * Turns values such as `{ f_7: 'Oarweed' }`, by the ids of their fields, into what `addEntry` and `editEntry` take. Files stay as they
     * are.
     */
    async getEditDataFromForm(
        inputData: AddonModDataFormValues | undefined,
        fields: AddonModDataField[],
        _dataId?: number,
        _entryId?: number,
        entryContents: Record<number, AddonModDataEntryContent> = {},
    ): Promise<AddonModDataSubfieldValue[]> {
        // For field 7 both `f_7` and `f_7_url` count, but `f_71` does not, thanks to the second
        // underscore. Fields without any such name are left out rather than written as empty. If
        // there is no input, no field gets through, which is why the handler can be given
        // `inputData` without another check.
        return fields
            .filter(({ id }) => Object.keys(inputData ?? {}).some((name) => name === `f_${id}` || name.startsWith(`f_${id}_`)))
            .flatMap((field) =>
                writeSubfields(
                    field.id,
                    this.delegate.getFieldHandler(field).getFieldEditData(field, inputData!, entryContents[field.id]),
                ),
            );
    }
}
