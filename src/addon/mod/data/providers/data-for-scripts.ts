/*
 * Gives scripts of sites plain calls for reading, writing and invalidating databases, and passes
 * the work on to the providers that the app itself uses. Adding and editing meet in one private
 * method, which builds a row, checks it if it cannot be sent now, and then stores it or submits it
 * to the outbox. Fields that the site refuses come back as part of the result, while other errors
 * are thrown. An entry that waits on the device goes by a negative id, which scripts can pass back
 * in later calls.
 */
import { inject, Service } from '@angular/core';

import { appendPages } from '@core/activity/classes/pages-for-scripts';
import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import { CoreAppProvider } from '@providers/app';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModDataFieldsError, AddonModDataProvider } from './data';
import { AddonModDataHelperProvider } from './data-helper';
import { AddonModDataAction, AddonModDataOfflineProvider } from './data-offline';
import { AddonModDataSyncProvider } from './data-sync';
import { AddonModDataFieldsDelegateForScripts } from './fields-delegate-for-scripts';
import type {
    AddonModDataDatabase,
    AddonModDataEntry,
    AddonModDataField,
    AddonModDataFieldNotification,
    AddonModDataReadOptions,
    AddonModDataSubfieldValue,
} from './records';

/** One value of an entry. The part of the field may be missing, which is its main value. */
type Value = Omit<AddonModDataSubfieldValue, 'subfield'> & Partial<AddonModDataSubfieldValue>;

/**
 * `checkFields` looks at the values alone, so the keys have no influence on the outcome.
 */
type Fields = Record<number, AddonModDataField>;

/** What came of writing an entry. */
interface Written {
    /**
     * Negative while the entry waits on the device, and 0 if the site refused its fields.
     */
    newentryid?: number;
    updated?: boolean;
    /** Why it was refused. */
    fieldnotifications?: AddonModDataFieldNotification[];
    /** Whether the site knows of it. */
    sent?: boolean;
}

/** What scripts of sites find in `AddonModDataProvider` besides its own operations. */
@Service()
export class AddonModDataProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModDataDatabase> {
    private readonly app = inject(CoreAppProvider);
    private readonly databases = inject(AddonModDataProvider);
    private readonly fields = inject(AddonModDataFieldsDelegateForScripts);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly helper = inject(AddonModDataHelperProvider);
    private readonly offline = inject(AddonModDataOfflineProvider);
    private readonly sync = inject(AddonModDataSyncProvider);

    constructor() {
        super(inject(AddonModDataProvider).records);
    }

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return this.records.isAvailable(await this.sites.getSite(siteId));
    }

    fetchEntriesRecursive(
        dataId: number,
        entries: AddonModDataEntry[],
        options: AddonModDataReadOptions = {},
    ): Promise<AddonModDataEntry[]> {
        // `Object.assign` gives back the caller's own object, so page and size are set there too.
        // The same object goes to `appendPages` and into the request below, so a page that is
        // changed in one shows in the other. A copy for either would break that link.
        const read = Object.assign(options, {
            page: options.page ?? 0,
            perPage: options.perPage ?? AddonModDataProvider.PER_PAGE,
        });

        return appendPages(entries, read, async () => {
            const { entries: rows, totalcount } = await this.databases.getEntries(dataId, read);

            return { rows, totalcount };
        });
    }

    /** @param key Such as "id" or "coursemodule". */
    getDatabaseByKey(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModDataDatabase> {
        return this.find(courseId, key, value, options);
    }

    /**
     * Takes the id of the module in the course, whereas `getDatabaseById` takes that of the
     * database itself.
     */
    getDatabase(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModDataDatabase> {
        return this.get(courseId, cmId, options);
    }

    getDatabaseById(courseId: number, id: number, options?: CoreActivityWSOptions): Promise<AddonModDataDatabase> {
        return this.find(courseId, 'id', id, options);
    }

    /** What the site would refuse, or false. */
    checkFields(fields: Fields, contents: Value[]): AddonModDataFieldNotification[] | false {
        // Values for the main part of a field may come without a subfield, so they are completed
        // before the handlers of fields see them.
        const values = contents.map(complete);
        const faults = Object.values(fields).flatMap((field) => {
            const notification = this.fields.getFieldsNotifications(field, values);

            return notification ? [{ fieldname: field.name, notification }] : [];
        });

        // An empty list would be truthy, so false stands for no faults and callers can simply test
        // the result. One notification among three fields gives a list of one.
        return faults.length > 0 && faults;
    }

    /** @param entryId Negative for an entry that only the device has; nothing for a new one. */
    addEntry(
        dataId: number,
        entryId: number | undefined,
        courseId: number,
        contents: Value[],
        groupId?: number,
        fields?: Fields,
        siteId?: string,
        forceOffline?: boolean,
    ): Promise<Written> {
        return this.write('add', { dataId, entryId, courseId, contents, groupId }, fields, siteId, forceOffline);
    }

    editEntry(
        dataId: number,
        entryId: number,
        courseId: number,
        contents: Value[],
        fields?: Fields,
        siteId?: string,
        forceOffline?: boolean,
    ): Promise<Written> {
        // No group is passed for an edit, so the row carries group 0.
        return this.write('edit', { dataId, entryId, courseId, contents }, fields, siteId, forceOffline);
    }

    /** Gives nothing for an entry that only the device had. */
    deleteEntry(
        dataId: number,
        entryId: number,
        courseId?: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<{ sent: boolean } | undefined> {
        return this.helper.deleteEntry(dataId, entryId, courseId, siteId);
    }

    /** Gives nothing if that only takes back what waited. */
    approveEntry(
        dataId: number,
        entryId: number,
        approve: boolean,
        courseId?: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<{ sent: boolean } | undefined> {
        // The time of the entry as seen is not passed on, so an approval from here is submitted
        // with `shown` as null.
        return this.helper.approveEntry(dataId, entryId, approve, courseId, siteId);
    }

    /**
     * Goes straight to the site, without row, outbox or check beforehand. If there is no
     * connection, the error reaches the script and nothing is kept for later.
     */
    addEntryOnline(dataId: number, contents: Value[], groupId = 0, siteId?: string): Promise<Written> {
        return answer(async () => ({
            newentryid: await this.databases.addEntryOnline(dataId, contents.map(complete), groupId, siteId),
        }));
    }

    editEntryOnline(entryId: number, contents: Value[], siteId?: string): Promise<Written> {
        // `updated` is set only once the site has accepted the edit; refused fields turn it into
        // false in `answer`.
        return answer(async () => {
            await this.databases.editEntryOnline(entryId, contents.map(complete), siteId);

            return { updated: true };
        });
    }

    /** Takes back what waits. Gives whether there was any. */
    async deleteEntryOfflineAction(
        dataId: number,
        entryId: number,
        action: AddonModDataAction,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<boolean> {
        const row = (await this.offline.getEntryActions(dataId, entryId, siteId)).find((other) => other.action === action);

        // False if no such action waits, otherwise whatever the outbox says of the withdrawal.
        return !!row && this.sync.outbox.withdraw(row, siteId);
    }

    invalidateDatabaseData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    invalidateDatabaseAccessInformationData(dataId: number, siteId?: string): Promise<void> {
        // Answers are named by database and subject, such as "12:access" for database 12. The
        // methods below build their names alike, and these must agree with the names used for
        // reading.
        return this.records.invalidateAnswers(`${dataId}:access`, siteId);
    }

    invalidateEntriesData(dataId: number, siteId?: string): Promise<void> {
        return this.databases.invalidateEntries(dataId, undefined, siteId);
    }

    invalidateEntryData(dataId: number, entryId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${dataId}:entry:${entryId}`, siteId);
    }

    invalidateFieldsData(dataId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${dataId}:fields`, siteId);
    }

    /** All but the fields. */
    async invalidateDatabaseWSData(dataId: number, siteId?: string): Promise<void> {
        // For database 12 these are "12:access", "12:entries" and "12:entry". The last is the name
        // from `invalidateEntryData` without the id of an entry.
        await Promise.all(
            ['access', 'entries', 'entry'].map((about) => this.records.invalidateAnswers(`${dataId}:${about}`, siteId)),
        );
    }

    async invalidateFiles(moduleId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        await this.filepool.invalidateFilesByComponent(siteId, AddonModDataProvider.COMPONENT, moduleId);
    }

    /**
     * Both kinds of writing end here. Either the fields are refused on the device and nothing is
     * stored, or the row is put aside as the caller forces it, or the outbox decides whether it is
     * sent or waits.
     */
    private write(
        action: 'add' | 'edit',
        entry: { dataId: number; entryId?: number; courseId: number; contents: Value[]; groupId?: number },
        fields: Fields = {},
        siteId = this.sites.getCurrentSiteId(),
        forceOffline = false,
    ): Promise<Written> {
        // One reading of the clock serves as time of change and, negated, as id of an entry that
        // has none: at 5000 a new entry becomes -5000. An id that is given, even a negative one,
        // is kept, so a waiting entry can be written again under its id.
        const timemodified = Date.now();
        const row = {
            dataid: entry.dataId,
            entryid: entry.entryId || -timemodified,
            courseid: entry.courseId,
            groupid: entry.groupId ?? 0,
            action,
            fields: entry.contents.map(complete),
            timemodified,
            shown: null,
        };

        return answer(async () => {
            // Nobody would learn in time of what the site will refuse.
            const faults = (forceOffline || !this.app.isOnline()) && this.checkFields(fields, entry.contents);
            // Also false if the check was skipped because the row can be sent at once; then the
            // site judges the fields, and `answer` turns its refusal into the same kind of result.
            // Without `fields` there is nothing to check by, and the row goes on.
            if (faults) {
                return { fieldnotifications: faults };
            }
            // Stored directly, as submitting could send it at once.
            if (forceOffline) {
                await this.offline.actions.put(row, siteId);
            }
            const result = forceOffline ? { sent: false as const } : await this.sync.outbox.submit(row, siteId);
            // A sent entry has the id from the site's answer; one that waits has the id of its
            // row, such as -5000.
            const id = result.sent ? result.answer?.id : row.entryid;

            return { ...(action === 'add' ? { newentryid: id } : { updated: true }), sent: result.sent };
        });
    }
}

/**
 * The default applies to a missing subfield only; one that is given stays as it is.
 */
const complete = ({ subfield = '', ...value }: Value): AddonModDataSubfieldValue => ({ ...value, subfield });

/** What is wrong with fields is no failure for scripts. */
async function answer(work: () => Promise<Written>): Promise<Written> {
    // The `await` is needed: without it, a rejected promise would leave this function before the
    // catch could see it.
    try {
        return await work();
    } catch (error) {
        if (error instanceof AddonModDataFieldsError) {
            // `sent` is true although nothing was written, because the site did get the entry and
            // answered. A refusal found on the device has no `sent` at all.
            return { newentryid: 0, updated: false, fieldnotifications: error.notifications, sent: true };
        }
        throw error;
    }
}
