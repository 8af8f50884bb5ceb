import { inject, Service } from '@angular/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreSiteSchema } from '@classes/schemas';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCourseProvider } from '../course';
import { CoreCourseStatusEntry } from '../records';

const COURSE_STATUS_TABLE = 'course_status';

const schema: CoreSiteSchema = {
    name: 'CoreCourseProvider',
    version: 1,
    tables: [
        {
            name: COURSE_STATUS_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'status', type: 'TEXT', notNull: true },
                { name: 'previous', type: 'TEXT' },
                { name: 'updated', type: 'INTEGER' },
                { name: 'downloadTime', type: 'INTEGER' },
                { name: 'previousDownloadTime', type: 'INTEGER' },
            ],
        },
    ],
};

const DOWNLOADED_STATUSES = [CoreConstants.DOWNLOADED, CoreConstants.DOWNLOADING, CoreConstants.OUTDATED];

/** Remembers how far each course is downloaded as a whole, for `CoreCourseProvider`. */
@Service()
export class CoreCourseStatuses {
    private readonly sites = inject(CoreSitesProvider);
    private readonly events = inject(CoreEventsProvider);

    constructor() {
        void this.sites.registerSiteSchema(schema);
    }

    async getData(courseId: number, siteId?: string): Promise<CoreCourseStatusEntry> {
        const db = await this.sites.getSiteDb(siteId);

        return db.getRecord(COURSE_STATUS_TABLE, { id: courseId });
    }

    async get(courseId: number, siteId?: string): Promise<CorePackageStatus> {
        const entry = await this.getData(courseId, siteId).catch(() => undefined);

        return entry?.status || CoreConstants.NOT_DOWNLOADED;
    }

    async getDownloadedIds(siteId?: string): Promise<number[]> {
        const db = await this.sites.getSiteDb(siteId);
        const entries = await db.getRecordsList<CoreCourseStatusEntry>(COURSE_STATUS_TABLE, 'status', DOWNLOADED_STATUSES);

        return entries.map(({ id }) => id);
    }

    async set(courseId: number, status: CorePackageStatus, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const before = await this.getData(courseId, siteId).catch(() => undefined);

        if (before?.status !== status) {
            const isStart = status === CoreConstants.DOWNLOADING;
            await db.insertRecord(COURSE_STATUS_TABLE, {
                id: courseId,
                status,
                previous: before?.status ?? null,
                updated: Date.now(),
                downloadTime: isStart ? CoreSiteClock.instance.getPastSecond(siteId) : (before?.downloadTime ?? null),
                previousDownloadTime: (isStart ? before?.downloadTime : before?.previousDownloadTime) ?? null,
            });
        }

        this.announce(courseId, status, siteId);
    }

    async setPrevious(courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<CorePackageStatus> {
        const db = await this.sites.getSiteDb(siteId);
        const entry = await this.getData(courseId, siteId);
        const status = entry.previous || CoreConstants.NOT_DOWNLOADED;

        await db.updateRecords(
            COURSE_STATUS_TABLE,
            {
                status,
                updated: Date.now(),
                // The download that was broken off does not count.
                ...(entry.status === CoreConstants.DOWNLOADING ? { downloadTime: entry.previousDownloadTime ?? null } : {}),
            },
            { id: courseId },
        );
        this.announce(courseId, status, siteId);

        return status;
    }

    async clearAll(siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.deleteRecords(COURSE_STATUS_TABLE);

        this.announce(CoreCourseProvider.ALL_COURSES_CLEARED, CoreConstants.NOT_DOWNLOADED, siteId);
    }

    private announce(courseId: number, status: CorePackageStatus, siteId: string): void {
        this.events.trigger(CoreEventsProvider.COURSE_STATUS_CHANGED, { courseId, status }, siteId);
    }
}
