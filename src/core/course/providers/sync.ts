import { inject, Service } from '@angular/core';

import { CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';
import { CoreOutboxSending } from '@providers/sync/outbox';
import { CoreTextUtils } from '@providers/utils/text';
import { CoreWSError } from '@providers/ws';

import { CoreCourse, CoreCourseProvider } from './course';
import { CoreCourseCompletions } from './course/completions';
import { CoreCourseLogHelperProvider } from './log-helper';
import { CoreCourseManualCompletionEntry, CoreCourseOfflineProvider } from './offline';
import { CoreCourseMarkCompletedResult } from './records';

export type CoreCourseSyncResult = CoreSyncResult;

/** What the event of an automatic synchronisation says. */
export interface CoreCourseAutoSyncData extends CoreCourseSyncResult {
    courseId: number;
    siteId: string;
}

declare module '@providers/events' {
    interface CoreEventsData {
        [CoreCourseSyncProvider.AUTO_SYNCED]: CoreCourseAutoSyncData;
    }
}

/** Sends the activities that were marked as done offline, and the views that were logged offline. */
@Service()
export class CoreCourseSyncProvider extends CoreSyncBaseProvider {
    static readonly AUTO_SYNCED = 'core_course_autom_synced';

    private readonly logHelper = inject(CoreCourseLogHelperProvider);
    private readonly completions = inject(CoreCourseCompletions);

    readonly outbox = this.createOutbox<CoreCourseManualCompletionEntry, CoreCourseMarkCompletedResult | undefined>({
        getLabel: () => this.translate.instant('core.course.completion'),
        table: inject(CoreCourseOfflineProvider).marks,
        getItemId: ({ courseid }) => courseid,
        send: (entry, sending) => this.send(entry, sending),
        hasArrived: async (entry, siteId) => {
            const status = await this.getStatus(entry, siteId);

            return status?.state === entry.completed && status.timecompleted * 1000 + 999 >= entry.timecompleted;
        },
        updateStored: (entry, stored) => this.completions.enterMark(entry, stored),
        // The page of the course shows the mark by itself.
        getChange: ({ courseid }) => ({
            courseId: courseid,
            cacheKeys: [CoreCourse.instance.getSectionsCacheKey(courseid)],
        }),
        describe: ({ coursename, courseid }) => ({
            name: coursename || String(courseid),
            getWarning: (error) =>
                this.translate.instant('core.course.warningofflinemanualcompletiondeleted', {
                    name: CoreTextUtils.instance.readName(coursename) || courseid,
                    error,
                }),
        }),
        refresh: ([{ courseid }], siteId) => this.refresh(courseid, siteId),
        event: CoreCourseSyncProvider.AUTO_SYNCED,
        getEventData: ({ courseid }) => ({ courseId: courseid }),
    });

    constructor() {
        super('CoreCourseSyncProvider', CoreCourseProvider.COMPONENT);
    }

    async syncAllCoursesFunc(siteId: string, _force = false): Promise<void> {
        await this.utils.allPromises([this.logHelper.syncSite(siteId), this.outbox.syncSite(siteId)]);
    }

    syncCourse(courseId: number, siteId?: string): Promise<CoreCourseSyncResult> {
        return this.outbox.sync(courseId, siteId);
    }

    /** Sends a mark that the user has just made, or keeps it if there is no connection. Fails when the site refuses it. */
    async sendMark(entry: CoreCourseManualCompletionEntry, siteId: string): Promise<CoreCourseMarkCompletedResult> {
        const submission = await this.outbox.submit(entry, siteId);

        // A mark whose answer got lost, and that is there, has none.
        return submission.sent ? (submission.answer ?? { status: true }) : { status: true, offline: true };
    }

    private async send(
        entry: CoreCourseManualCompletionEntry,
        { siteId, wasTaken, isAwaited }: CoreOutboxSending<CoreCourseManualCompletionEntry>,
    ): Promise<CoreCourseMarkCompletedResult> {
        // Nobody can have overtaken a mark that was made this moment, even if the clocks of device and site say so.
        if (!wasTaken && !isAwaited) {
            const status = await this.getStatus(entry, siteId);

            if (status && status.timecompleted * 1000 > entry.timecompleted) {
                if (status.state !== entry.completed) {
                    throw CoreWSError.refused(this.translate.instant('core.course.warningmanualcompletionmodified'));
                }

                return { status: true };
            }
        }

        return CoreCourse.instance.markCompletedManuallyOnline(entry.cmid, entry.completed, siteId);
    }

    /** What the site itself says now. */
    private async getStatus({ cmid, courseid }: CoreCourseManualCompletionEntry, siteId: string) {
        const statuses = await CoreCourse.instance.getActivitiesCompletionStatus(courseid, siteId, undefined, false, true, false);

        return statuses[cmid];
    }

    private async refresh(courseId: number, siteId: string): Promise<void> {
        const site = await this.sitesProvider.getSite(siteId);
        await CoreCourse.instance.invalidateSections(courseId, siteId);

        // Since 3.6 the sections hold how far the user is.
        await (site.isVersionGreaterEqualThan('3.6')
            ? CoreCourse.instance.getSections(courseId, false, true, undefined, siteId)
            : CoreCourse.instance.getActivitiesCompletionStatus(courseId, siteId));
    }
}
