import { Service } from '@angular/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreOfflineTable, integer, text } from '@providers/sync/offline-table';

import { CoreCourseMarkCompletedResult } from './records';

/** A mark that waits to be sent. */
export interface CoreCourseManualCompletionEntry {
    /** Id of the course module. */
    cmid: number;
    /** One of `CompletionState`. */
    completed: number;
    courseid: number;
    coursename: string;
    /** When the user made it, in milliseconds by the clock of the site: it tells which of two marks is newer. */
    timecompleted: number;
}

/** Keeps the activities that the user marked as done until the site knows it. */
@Service()
export class CoreCourseOfflineProvider {
    readonly marks = new CoreOfflineTable<CoreCourseManualCompletionEntry>(
        'course_manual_completion',
        { cmid: integer, completed: integer, courseid: integer, coursename: text, timecompleted: integer },
        ['cmid'],
        { name: 'CoreCourseOfflineProvider', version: 1 },
    );

    /** A new mark takes the place of the module's old one. */
    async markCompletedManually(
        moduleId: number,
        completed: boolean | number,
        courseId: number,
        courseName?: string,
        siteId?: string,
    ): Promise<CoreCourseMarkCompletedResult> {
        await this.marks.put(this.createEntry(moduleId, completed, courseId, courseName, siteId), siteId);

        return { status: true, offline: true };
    }

    createEntry(
        moduleId: number,
        completed: boolean | number,
        courseId: number,
        courseName = '',
        siteId?: string,
    ): CoreCourseManualCompletionEntry {
        return {
            cmid: Number(moduleId),
            completed: Number(completed),
            courseid: Number(courseId),
            coursename: courseName,
            timecompleted: CoreSiteClock.instance.getTime(siteId),
        };
    }

    /** Fails when nothing waits for the module. */
    getManualCompletion(moduleId: number, siteId?: string): Promise<CoreCourseManualCompletionEntry> {
        return this.marks.get({ cmid: moduleId }, siteId);
    }

    getCourseManualCompletions(courseId: number, siteId?: string): Promise<CoreCourseManualCompletionEntry[]> {
        return this.marks.getAll({ courseid: courseId }, siteId);
    }
}
