import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreGradesCourseGrade, CoreGradesItem, CoreGradesTable } from './records';

/** What the site knows of grades. */
@Service()
export class CoreGradesProvider {
    static readonly ROOT_CACHE_KEY = 'bvGrades:';
    /** How something that is not graded says so. */
    static readonly TYPE_NONE = 0;

    private readonly courses = inject(CoreCoursesProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreGradesProvider');
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** The grade items of a user in a course, or the whole report where the site does not give them. */
    async getGradeItems(
        courseId: number,
        userId?: number,
        groupId?: number,
        siteId = this.sites.getCurrentSiteId(),
        ignoreCache = false,
    ): Promise<CoreGradesItem[] | CoreGradesTable> {
        if (await this.isGradeItemsAvailable(siteId)) {
            try {
                return await this.getCourseGradesItems(courseId, userId, groupId, siteId, ignoreCache);
            } catch {
                // The report may still be readable.
            }
        }

        return this.getCourseGradesTable(courseId, userId, siteId, ignoreCache);
    }

    async getCourseGradesItems(
        courseId: number,
        userId?: number,
        groupId = 0,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CoreGradesItem[]> {
        const site = await this.sites.getSite(siteId);
        userId = userId || site.getUserId();
        this.logger.debug(`Get grades items for course '${courseId}' and user '${userId}'`);
        const { usergrades } = await site.read<{ usergrades: { gradeitems: CoreGradesItem[] }[] }>(
            'gradereport_user_get_grade_items',
            { courseid: courseId, userid: userId, groupid: groupId },
            {
                cacheKey: this.getCourseGradesItemsCacheKey(courseId, userId, groupId),
                shape: { usergrades: [{ gradeitems: [{ id: 0 }] }] },
                ...getCachePreSets(ignoreCache),
            },
        );
        if (!usergrades[0]) {
            throw new CoreError();
        }

        return usergrades[0].gradeitems;
    }

    async getCourseGradesTable(
        courseId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CoreGradesTable> {
        const site = await this.sites.getSite(siteId);
        userId = userId || site.getUserId();
        this.logger.debug(`Get course grades table for course '${courseId}' and user '${userId}'`);
        const { tables } = await site.read<{ tables: CoreGradesTable[] }>(
            'gradereport_user_get_grades_table',
            { courseid: courseId, userid: userId },
            {
                cacheKey: this.getCourseGradesCacheKey(courseId, userId),
                shape: { tables: [{ maxdepth: 0, tabledata: [] }] },
                ...getCachePreSets(ignoreCache),
            },
        );
        if (!tables[0]) {
            throw new CoreError();
        }

        return tables[0];
    }

    /** What the user reached in each of their courses. */
    async getCoursesGrades(siteId?: string): Promise<CoreGradesCourseGrade[]> {
        const site = await this.sites.getSite(siteId);
        this.logger.debug('Get course grades');
        const { grades } = await site.read<{ grades: CoreGradesCourseGrade[] }>(
            'gradereport_overview_get_course_grades',
            {},
            { cacheKey: this.getCoursesGradesCacheKey(), shape: { grades: [{ courseid: 0, 'grade?': '' }] } },
        );

        return grades;
    }

    /** Whether the site has an overview of the grades in all courses. */
    async isCourseGradesEnabled(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);
        const url = site.getStoredConfig('mygradesurl');

        return (
            site.wsAvailable('gradereport_overview_get_course_grades') &&
            typeof url === 'string' &&
            url.includes('/grade/report/overview/')
        );
    }

    async isGradeItemsAvailable(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).wsAvailable('gradereport_user_get_grade_items');
    }

    /** Whether a course shows its grades to the user. */
    async isPluginEnabledForCourse(courseId: number, siteId?: string): Promise<boolean> {
        const { showgrades } = await this.courses.getUserCourse(courseId, true, siteId);

        return !this.utils.isFalseOrZero(showgrades);
    }

    /** Tells the site that the user looked at the grades in a course. */
    async logCourseGradesView(
        courseId: number,
        userId?: number,
        name?: string,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);
        userId = userId || site.getUserId();
        const method = 'gradereport_user_view_grade_report';
        const logged = { userid: userId };
        void this.getCourseName(courseId, name, siteId).then((courseName) =>
            this.pushNotifications.logViewEvent(courseId, courseName, 'grades', method, logged, siteId),
        );
        await site.write(method, { courseid: courseId, userid: userId });
    }

    /** Tells the site that the user looked at the grades in all courses. */
    async logCoursesGradesView(courseId?: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const params = { courseid: courseId || site.getSiteHomeId() };
        const method = 'gradereport_overview_view_grade_report';
        void this.pushNotifications.logViewListEvent('grades', method, params, siteId);
        await site.write(method, params);
    }

    async invalidateCourseGradesData(courseId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getCourseGradesCacheKey(courseId, userId || site.getUserId()));
    }

    async invalidateCourseGradesItemsData(courseId: number, userId?: number, groupId = 0, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getCourseGradesItemsCacheKey(courseId, userId || site.getUserId(), groupId));
    }

    /** Makes old what is known of everybody's grades in a course. */
    async invalidateAllCourseGradesData(courseId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKeyStartingWith(this.getCourseGradesPrefix(courseId));
    }

    async invalidateCoursesGradesData(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getCoursesGradesCacheKey());
    }

    getCoursesGradesCacheKey(): string {
        return `${CoreGradesProvider.ROOT_CACHE_KEY}coursesgrades`;
    }

    getCourseGradesCacheKey(courseId: number, userId: number): string {
        return `${this.getCourseGradesPrefix(courseId)}table:${userId}`;
    }

    getCourseGradesItemsCacheKey(courseId: number, userId: number, groupId = 0): string {
        return `${this.getCourseGradesPrefix(courseId)}items:${userId}:${groupId}`;
    }

    /** Ends in a separator, so that course 1 is not the beginning of course 12. Without a course, how the keys of all begin. */
    getCourseGradesPrefix(courseId: number | ''): string {
        return `${CoreGradesProvider.ROOT_CACHE_KEY}course:${courseId && `${courseId}:`}`;
    }

    private async getCourseName(courseId: number, name: string | undefined, siteId: string): Promise<string> {
        if (name) {
            return name;
        }
        const course = await this.utils.ignoreErrors(this.courses.getUserCourse(courseId, true, siteId));

        return course?.fullname ?? '';
    }
}
