import { inject, Service } from '@angular/core';

import { CoreSiteSchema } from '@classes/schemas';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCourseMarkCompletedResult } from './records';

export const MANUAL_COMPLETION_TABLE = 'course_manual_completion';

/** A mark that waits to be sent. */
export interface CoreCourseManualCompletionEntry {
    /** Id of the course module. */
    cmid: number;
    /** One of `CompletionState`. */
    completed: number;
    courseid: number;
    coursename: string;
    /** When the user made it, in milliseconds. */
    timecompleted: number;
}

const schema: CoreSiteSchema = {
    name: 'CoreCourseOfflineProvider',
    version: 1,
    tables: [
        {
            name: MANUAL_COMPLETION_TABLE,
            columns: [
                { name: 'cmid', type: 'INTEGER', primaryKey: true },
                { name: 'completed', type: 'INTEGER' },
                { name: 'courseid', type: 'INTEGER' },
                { name: 'coursename', type: 'TEXT' },
                { name: 'timecompleted', type: 'INTEGER' },
            ],
        },
    ],
};

/** Keeps the activities that the user marked as done until the site knows it. */
@Service()
export class CoreCourseOfflineProvider {
    private readonly sites = inject(CoreSitesProvider);

    constructor() {
        void this.sites.registerSiteSchema(schema);
    }

    /** A new mark takes the place of the module's old one. */
    async markCompletedManually(
        moduleId: number,
        completed: boolean | number,
        courseId: number,
        courseName?: string,
        siteId?: string,
    ): Promise<CoreCourseMarkCompletedResult> {
        const db = await this.sites.getSiteDb(siteId);
        await db.insertRecord(MANUAL_COMPLETION_TABLE, this.createEntry(moduleId, completed, courseId, courseName));

        return { status: true, offline: true };
    }

    createEntry(
        moduleId: number,
        completed: boolean | number,
        courseId: number,
        courseName = '',
    ): CoreCourseManualCompletionEntry {
        return {
            cmid: Number(moduleId),
            completed: Number(completed),
            courseid: Number(courseId),
            coursename: courseName,
            timecompleted: Date.now(),
        };
    }

    /** Fails when nothing waits for the module. */
    async getManualCompletion(moduleId: number, siteId?: string): Promise<CoreCourseManualCompletionEntry> {
        const db = await this.sites.getSiteDb(siteId);

        return db.getRecord(MANUAL_COMPLETION_TABLE, { cmid: moduleId });
    }

    async getCourseManualCompletions(courseId: number, siteId?: string): Promise<CoreCourseManualCompletionEntry[]> {
        const db = await this.sites.getSiteDb(siteId);

        return db.getRecords(MANUAL_COMPLETION_TABLE, { courseid: courseId });
    }

    async getAllManualCompletions(siteId?: string): Promise<CoreCourseManualCompletionEntry[]> {
        const db = await this.sites.getSiteDb(siteId);

        return db.getAllRecords(MANUAL_COMPLETION_TABLE);
    }

    async deleteManualCompletion(moduleId: number, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);

        return db.deleteRecords(MANUAL_COMPLETION_TABLE, { cmid: moduleId });
    }
}
