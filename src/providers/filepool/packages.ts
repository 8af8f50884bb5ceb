import { inject, Service } from '@angular/core';
import SparkMD5 from 'spark-md5';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreError } from '@classes/error';
import { executeTogether } from '@classes/joint-statements';
import { SQLiteDB } from '@classes/sqlitedb';
import { CoreTurns } from '@classes/turns';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreEventsProvider } from '@providers/events';
import { CoreSharedReadings } from '@providers/shared-readings';

import { CoreFilepoolDeletions } from './deletions';
import { fixComponentId } from './identity';
import { CoreFilepoolComponentId, CoreFilepoolPackageEntry } from './records';
import { CoreFilepoolRowFinder } from './row-finder';
import { CoreFilepoolStore } from './store';
import { PACKAGES_TABLE } from './tables';

/** The later in the list, the more there is to do. */
const STATUSES: CorePackageStatus[] = [
    CoreConstants.NOT_DOWNLOADABLE,
    CoreConstants.DOWNLOADED,
    CoreConstants.DOWNLOADING,
    CoreConstants.OUTDATED,
    CoreConstants.NOT_DOWNLOADED,
];

/** Keeps the statuses of packages, and tells everyone when one is written. */
@Service()
export class CoreFilepoolPackages {
    private readonly store = inject(CoreFilepoolStore);
    private readonly deletions = inject(CoreFilepoolDeletions);
    private readonly events = inject(CoreEventsProvider);
    private readonly readings = inject(CoreSharedReadings);
    /** A status is made of the one before, so changes of a package follow each other. */
    private readonly turns = new CoreTurns();
    private readonly finder = new CoreFilepoolRowFinder<CoreFilepoolPackageEntry>(
        (siteId) => this.store.getDb(siteId),
        PACKAGES_TABLE,
        'id',
    );

    /** Tells packages apart. */
    getPackageId(component: string, componentId?: CoreFilepoolComponentId): string {
        return SparkMD5.hash(`${component}#${fixComponentId(componentId)}`);
    }

    /** Fails when nothing is known of the package. */
    async getPackageData(
        siteId: string,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CoreFilepoolPackageEntry> {
        const entry = await this.finder.find(siteId, this.getPackageId(component, componentId));
        if (!entry) {
            throw new CoreError();
        }

        return entry;
    }

    /** Never fails. */
    async getPackageStatus(siteId: string, component: string, componentId?: CoreFilepoolComponentId): Promise<CorePackageStatus> {
        const entry = await this.getPackageData(siteId, component, componentId).catch(() => undefined);

        return entry?.status || CoreConstants.NOT_DOWNLOADED;
    }

    /** What the owner stored with the last download. Fails when nothing is known of the package. */
    async getPackageExtra(siteId: string, component: string, componentId?: CoreFilepoolComponentId): Promise<string | undefined> {
        return (await this.getPackageData(siteId, component, componentId)).extra ?? undefined;
    }

    /** Stores the status of a package and tells everyone, also when it is the same as before. */
    storePackageStatus(
        siteId: string,
        status: CorePackageStatus,
        component: string,
        componentId?: CoreFilepoolComponentId,
        extra?: string | null,
    ): Promise<void> {
        return this.change(siteId, component, componentId, (db, id, current) =>
            this.write(db, id, current, siteId, status, component, componentId, extra),
        );
    }

    /** Notes that nothing of a package is on the device any more, also while it is coming. What never was has no status. */
    clearPackageStatus(siteId: string, component: string, componentId?: CoreFilepoolComponentId): Promise<void> {
        return this.change(siteId, component, componentId, async (db, id, current) => {
            if (current) {
                await this.write(db, id, current, siteId, CoreConstants.NOT_DOWNLOADED, component, componentId);
            }
        });
    }

    /** Changes the status of what is downloaded. A download that runs tells its own when it ends. */
    correctPackageStatus(
        siteId: string,
        status: CorePackageStatus,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<void> {
        return this.change(siteId, component, componentId, async (db, id, current) => {
            if (current && current.status !== CoreConstants.NOT_DOWNLOADED && current.status !== CoreConstants.DOWNLOADING) {
                await this.write(db, id, current, siteId, status, component, componentId);
            }
        });
    }

    private async write(
        db: SQLiteDB,
        id: string,
        current: CoreFilepoolPackageEntry | undefined,
        siteId: string,
        status: CorePackageStatus,
        component: string,
        componentId?: CoreFilepoolComponentId,
        extra?: string | null,
    ): Promise<void> {
        if (current?.status !== status) {
            const isStart = status === CoreConstants.DOWNLOADING;
            const entry: CoreFilepoolPackageEntry = {
                id,
                component,
                componentId: fixComponentId(componentId),
                status,
                previous: current?.status,
                updated: Date.now(),
                downloadTime: isStart
                    ? (this.readings.getStart() ?? CoreSiteClock.instance.getPastSecond(siteId))
                    : current?.downloadTime,
                previousDownloadTime: isStart ? current?.downloadTime : current?.previousDownloadTime,
                extra: extra ?? current?.extra,
            };
            // A course has hundreds.
            await executeTogether(db, [db.getSqlInsertQuery(PACKAGES_TABLE, entry)]);
        }
        this.triggerPackageStatusChanged(siteId, status, component, componentId);
    }

    /** Gives a package the status that it had before the last change, and completes with it. */
    setPackagePreviousStatus(
        siteId: string,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CorePackageStatus> {
        return this.change(siteId, component, componentId, async (db, id, current) => {
            if (!current) {
                throw new CoreError();
            }
            // A download that is over does not go on because of what came after it.
            const isOver = current.previous === CoreConstants.DOWNLOADING;
            const status = (isOver ? current.status : current.previous) || CoreConstants.NOT_DOWNLOADED;
            await db.updateRecords<Partial<CoreFilepoolPackageEntry>>(
                PACKAGES_TABLE,
                {
                    status,
                    updated: Date.now(),
                    ...(current.status === CoreConstants.DOWNLOADING ? { downloadTime: current.previousDownloadTime } : {}),
                },
                { id },
            );
            this.triggerPackageStatusChanged(siteId, status, component, componentId);

            return status;
        });
    }

    /** Counts what the owner itself just changed on the site as downloaded. */
    updatePackageDownloadTime(siteId: string, component: string, componentId?: CoreFilepoolComponentId): Promise<void> {
        return this.change(siteId, component, componentId, (db, id) =>
            db.updateRecords(PACKAGES_TABLE, { downloadTime: CoreSiteClock.instance.getPastSecond(siteId) }, { id }),
        );
    }

    /** Forgets all packages of an account whose folder was deleted, and tells everyone. */
    async clearAllPackagesStatus(siteId: string): Promise<void> {
        const db = await this.store.getDb(siteId);
        const entries = await db.getAllRecords<CoreFilepoolPackageEntry>(PACKAGES_TABLE);
        await executeTogether(db, [`DELETE FROM ${PACKAGES_TABLE}`]);
        for (const { component, componentId } of entries) {
            this.triggerPackageStatusChanged(siteId, CoreConstants.NOT_DOWNLOADED, component, componentId);
        }
    }

    triggerPackageStatusChanged(
        siteId: string,
        status: CorePackageStatus,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): void {
        const data = { component, componentId: fixComponentId(componentId), status };
        this.events.trigger(CoreEventsProvider.PACKAGE_STATUS_CHANGED, data, siteId);
    }

    /** The status of a list of packages, package by package: the one that needs the most to be done wins. */
    determinePackagesStatus(current: CorePackageStatus | '' | undefined, packageStatus: CorePackageStatus): CorePackageStatus {
        const status = current || CoreConstants.NOT_DOWNLOADABLE;

        return STATUSES.indexOf(packageStatus) > STATUSES.indexOf(status) ? packageStatus : status;
    }

    private change<T>(
        siteId: string,
        component: string,
        componentId: CoreFilepoolComponentId | undefined,
        work: (db: SQLiteDB, id: string, current?: CoreFilepoolPackageEntry) => Promise<T>,
    ): Promise<T> {
        const id = this.getPackageId(component, componentId);

        return this.turns.run(`${siteId}/${id}`, async () => {
            const current = await this.finder.find(siteId, id);
            this.deletions.check(siteId, { component, componentId });

            return work(await this.store.getDb(siteId), id, current);
        });
    }
}
