/*
 * Reads the completion statuses of a course from the site, sends manual marks, and brings stored
 * answers up to date once a mark is accepted. A read indexes the statuses by module id and can lay
 * marks waiting on the device over them. A new mark goes through the synchronisation when its
 * course is known, and straight to the site otherwise. Reading, entering a mark and invalidating
 * meet in one cache key per course and user, so they have to build it alike.
 */
import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import type { CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import { CoreCourses } from '@core/courses/providers/courses';
import { CoreCoursesUserCourse } from '@core/courses/providers/records';

import { addToProgress, countDone } from '../../classes/section-view';
import { CompletionTracking } from '../../constants';
import { CoreCourse, CoreCourseProvider } from '../course';
import { CoreCourseManualCompletionEntry, CoreCourseOfflineProvider } from '../offline';
import {
    CoreCourseMarkCompletedResult,
    CoreCourseModuleCompletionData,
    CoreCourseModuleData,
    CoreCourseSection,
} from '../records';
import { CoreCourseSyncProvider } from '../sync';

/** How the statuses of a course are to be read. */
export interface CompletionReadingOptions {
    siteId?: string;
    /** The account's own user by default. */
    userId?: number;
    /** Whether a stored answer of any age will do. */
    forceCache?: boolean;
    ignoreCache?: boolean;
    /** Whether marks that wait to be sent count. */
    includeOffline?: boolean;
}

/** Reads and marks which activities a user is done with, for `CoreCourseProvider`. */
@Service()
export class CoreCourseCompletions {
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly offline = inject(CoreCourseOfflineProvider);
    private readonly injector = inject(Injector);

    async getStatuses(
        courseId: number,
        { siteId, userId, forceCache, ignoreCache, includeOffline }: CompletionReadingOptions = {},
    ): Promise<Record<number, CoreCourseModuleCompletionData>> {
        const site = await this.sites.getSite(siteId);
        // A `userId` of 0 also means the account's own user, because `||` skips it.
        const user = userId || site.getUserId();
        const preSets: CoreSiteWSPreSets = {
            cacheKey: this.getCacheKey(courseId, user),
            component: CoreCourseProvider.COMPONENT,
            ...getCachePreSets(ignoreCache, forceCache),
        };
        const { statuses } = await site.read<{ statuses: CoreCourseModuleCompletionData[] }>(
            'core_completion_get_activities_completion_status',
            { courseid: courseId, userid: user },
            { ...preSets, shape: { statuses: [{ cmid: 0, state: 0 }] } },
        );

        // Indexed by module id, because `addOfflineMarks` looks each waiting mark up that way.
        const byModule: Record<number, CoreCourseModuleCompletionData> = this.utils.arrayToObject(statuses, 'cmid');
        // What waits on the device is the own user's, so it says nothing about others.
        if (includeOffline && user === site.getUserId()) {
            // The id is taken from the site itself, as `siteId` may be undefined here. The marks
            // are written into `byModule` in place.
            await this.addOfflineMarks(byModule, courseId, site.getId());
        }

        return byModule;
    }

    async mark(
        moduleId: number,
        completed: boolean | number,
        courseId: number | undefined,
        courseName: string | undefined,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreCourseMarkCompletedResult> {
        // Looked up only when the caller gives no course: a mark already waiting for this module
        // can supply it. A failed lookup counts as no waiting mark.
        const waiting = courseId ? undefined : await this.offline.getManualCompletion(moduleId, siteId).catch(() => undefined);
        const course = courseId || waiting?.courseid;
        if (!course) {
            // Marks are sent by course, so without one this cannot wait.
            return this.markOnline(moduleId, completed, siteId);
        }

        // The synchronisation reads courses, so it cannot be had at construction.
        const sync = this.injector.get(CoreCourseSyncProvider);
        // The stored name can only help when the course was missing too, since `waiting` is
        // undefined otherwise.
        const entry = this.offline.createEntry(moduleId, completed, course, courseName ?? waiting?.coursename, siteId);

        return sync.sendMark(entry, siteId);
    }

    /** Fails also when the site answers that it did not save the mark. */
    async markOnline(moduleId: number, completed: boolean | number, siteId?: string): Promise<CoreCourseMarkCompletedResult> {
        const site = await this.sites.getSite(siteId);
        // The state is sent as 1 or 0, so `true` and any number other than 0, such as 2, go out as
        // 1.
        const result = await site.write<CoreCourseMarkCompletedResult>(
            'core_completion_update_activity_completion_status_manually',
            { cmid: Number(moduleId), completed: completed ? 1 : 0 },
        );
        // The request itself may succeed and still carry a false `status`. The first warning gives
        // the message, with a translated text where there is none.
        if (!result.status) {
            throw CoreWSError.refused(result.warnings?.[0]?.message || this.translate.instant('core.errorchangecompletion'));
        }

        return result;
    }

    /** Enters a mark that the site has taken into what it said of the course before. */
    async enterMark(
        { cmid, completed, courseid, timecompleted }: CoreCourseManualCompletionEntry,
        stored: CoreOutboxStoredAnswers,
    ): Promise<void> {
        const site = await this.sites.getSite(stored.siteId);
        // Changes the stored status in place, and does nothing when the module has none. The time
        // goes from milliseconds to whole seconds: 5999 becomes 5.
        const enter = (status?: CoreCourseModuleCompletionData): unknown =>
            status && Object.assign(status, { state: completed, timecompleted: Math.floor(timecompleted / 1000) });
        // Both are filled while the sections are changed and used for the progress of the course
        // below, so the sections must come first. If they are not changed, `done` stays 0.
        let modules: CoreCourseModuleData[] = [];
        let done = 0;

        stored.change<{ statuses: CoreCourseModuleCompletionData[] }>(
            this.getCacheKey(courseid, site.getUserId()),
            ({ statuses }) => enter(statuses.find((status) => status.cmid === cmid)),
        );
        stored.change<CoreCourseSection[]>(CoreCourse.instance.getSectionsCacheKey(courseid), (sections) => {
            modules = CoreCourse.instance.getSectionsModules(sections);
            // Counted before the mark is entered, as entering it alters these same modules. With 3
            // done before and 4 after, `done` is -3 + 4 = 1; taking a mark away gives -1, and
            // repeating one gives 0.
            done = -countDone(modules);
            enter(modules.find(({ id }) => id === cmid)?.completiondata);
            done += countDone(modules);
        });
        stored.change<CoreCoursesUserCourse[]>(CoreCourses.instance.getUserCoursesCacheKey(), (courses) => {
            const course = courses.find(({ id }) => id === courseid);
            // Tests the type, so that a progress of 0 is still updated while a missing one is left
            // alone.
            if (typeof course?.progress === 'number') {
                course.progress = addToProgress(course.progress, done, modules);
            }
        });
    }

    invalidate(courseId: number, site: CoreSite, userId = site.getUserId()): Promise<void> {
        return site.invalidateWsCacheForKey(this.getCacheKey(courseId, userId));
    }

    private async addOfflineMarks(
        statuses: Record<number, CoreCourseModuleCompletionData>,
        courseId: number,
        siteId: string,
    ): Promise<void> {
        // If the waiting marks cannot be read, the statuses stand as the site gave them.
        const entries = await this.offline.getCourseManualCompletions(courseId, siteId).catch(() => []);
        for (const { cmid, completed } of entries) {
            const status = statuses[cmid];
            // Modules absent from the answer are not added, and those not tracked manually keep
            // the state that the site gave.
            if (status?.tracking === CompletionTracking.manual) {
                status.state = completed;
                status.offline = true;
            }
        }
    }

    /** How the keys of all users in a course begin, or those of all courses. */
    getCourseKey(courseId: number | ''): string {
        // Course 42 gives `bvCourse:activitiescompletion:42:` and an empty string stops before the
        // id. The closing colon keeps the start for course 4 from also matching course 42.
        return `bvCourse:activitiescompletion:${courseId && `${courseId}:`}`;
    }

    /**
     * User 7 in course 42 gets the course key followed by `7`.
     */
    private getCacheKey(courseId: number, userId: number): string {
        return `${this.getCourseKey(courseId)}${userId}`;
    }
}
