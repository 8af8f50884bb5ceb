import { inject, Service } from '@angular/core';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseOpening } from '@core/course/opening/opening';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { NavController } from '@navigation/nav-controller';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreGradesProvider } from './grades';
import {
    CoreGradesCourseGrade,
    CoreGradesFormattedRow,
    CoreGradesItem,
    CoreGradesMenuItem,
    CoreGradesModuleGrade,
} from './records';
import { CoreGradesReportFormat } from './report-format';

/** Name of the tab of a course that shows its grades. */
const TAB = 'CoreGrades';

/** Makes grades ready to be shown, and opens them. */
@Service()
export class CoreGradesHelperProvider extends CoreGradesReportFormat {
    protected readonly logger = inject(CoreLoggerProvider).getInstance('CoreGradesHelperProvider');

    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly grades = inject(CoreGradesProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly readings = inject(CoreSharedReadings);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async getGradeItem(courseId: number, gradeId: number, userId?: number): Promise<CoreGradesFormattedRow | ''> {
        return this.getGradesTableRow(await this.grades.getCourseGradesTable(courseId, userId), gradeId);
    }

    /** The grades of one activity, which may have several: its own, and those of outcomes. */
    async getGradeModuleItems(
        courseId: number,
        moduleId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CoreGradesModuleGrade[]> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const grades = await this.readings.read(`grades/${siteId}/${courseId}/${userId}/${groupId}/${ignoreCache}`, () =>
            this.grades.getGradeItems(courseId, userId, groupId, siteId, ignoreCache),
        );
        if (!Array.isArray(grades)) {
            return this.getModuleGradesTableRows(grades, moduleId).map((row) => ({
                ...row,
                gradeformatted: this.domUtils.convertToElement(row.grade ?? '').textContent.trim(),
            }));
        }

        return grades.filter(({ cmid }) => Number(cmid) === Number(moduleId)).map((item) => this.formatGradeItem(item));
    }

    formatGradeItem(item: CoreGradesItem): CoreGradesModuleGrade {
        const { itemname, ...others } = item;

        return { ...others, itemname: itemname ?? undefined };
    }

    async invalidateGradeModuleItems(courseId: number, userId?: number, groupId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        userId = userId || site.getUserId();
        // Where the items could not be read, the report was.
        await Promise.all([
            this.grades.invalidateCourseGradesItemsData(courseId, userId, groupId, site.getId()),
            this.grades.invalidateCourseGradesData(courseId, userId, site.getId()),
        ]);
    }

    /** Names the courses of an overview. Those that nobody can name are left out. */
    async getGradesCourseData(grades: CoreGradesCourseGrade[]): Promise<CoreGradesCourseGrade[]> {
        const siteId = this.sites.getCurrentSiteId();
        const stored = await this.utils.ignoreErrors(
            this.courses.getUserCourses(true, siteId, CoreSitesReadingStrategy.OnlyCache),
            [],
        );
        if (this.addCourseData(grades, byId(stored))) {
            const courses = (await this.courses.isGetCoursesByFieldAvailableInSite(siteId))
                ? await this.courses.getCoursesByField('ids', grades.map(({ courseid }) => courseid).join(','), siteId)
                : await this.courses.getUserCourses(undefined, siteId, CoreSitesReadingStrategy.PreferNetwork);
            this.addCourseData(grades, byId(courses));
        }

        return grades.filter(({ courseFullName }) => courseFullName !== undefined);
    }

    /** Gives whether some course is not among those given. */
    addCourseData(grades: CoreGradesCourseGrade[], courses: Partial<Record<number, { fullname: string }>>): boolean {
        for (const grade of grades) {
            grade.courseFullName = courses[grade.courseid]?.fullname ?? grade.courseFullName;
        }

        return grades.some(({ courseid }) => !courses[courseid]);
    }

    /** Opens the grade of an activity, or the grades of its course where that cannot be found. */
    async goToGrades(
        courseId: number,
        userId?: number,
        moduleId?: number,
        navCtrl?: NavController,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            const finding = moduleId && this.utils.ignoreErrors(this.findGradeId(courseId, moduleId, userId, siteId));
            const gradeId = finding && (await loading.orCancel(finding));
            if (gradeId) {
                // What is stored may have been read before it was given.
                await this.utils.ignoreErrors(this.grades.invalidateCourseGradesData(courseId, userId, siteId));
                const params = { courseId, userId, gradeId };
                await this.utils.ignoreErrors(this.linkHelper.goInSite(navCtrl, 'CoreGradesGradePage', params, siteId));
            } else {
                await this.openCourseGrades(courseId, userId, navCtrl, siteId);
            }
        } finally {
            loading.dismiss();
        }
    }

    /**
     * The grades that can be given, to choose from.
     *
     * @param gradingType The highest number of points; negative where grades are those of a scale.
     * @param defaultLabel Of an entry for no grade, if there is to be one.
     * @param scale The grades of the scale, joined by commas. By default that of the module.
     */
    async makeGradesMenu(
        gradingType: number,
        moduleId?: number,
        defaultLabel = '',
        defaultValue: number | string = '',
        scale?: string,
    ): Promise<CoreGradesMenuItem[]> {
        if (gradingType < 0) {
            const info = !scale && moduleId ? await this.courseProvider.getModuleBasicGradeInfo(moduleId) : false;
            const list = scale || (info && info.scale);

            return list ? this.utils.makeMenuFromList<number | string>(list, defaultLabel, undefined, defaultValue) : [];
        }
        if (!(gradingType > 0)) {
            return [];
        }
        const points = Array.from({ length: Math.floor(gradingType) + 1 }, (_, index) => gradingType - index);

        return [
            ...(defaultLabel ? [{ label: defaultLabel, value: defaultValue }] : []),
            ...points.map((value) => ({ label: `${value} / ${gradingType}`, value })),
        ];
    }

    private async findGradeId(
        courseId: number,
        moduleId: number,
        userId: number | undefined,
        siteId: string,
    ): Promise<number | undefined> {
        if (!(await this.grades.isGradeItemsAvailable(siteId))) {
            return undefined;
        }
        const items = await this.grades.getGradeItems(courseId, userId, undefined, siteId);

        return Array.isArray(items) ? items.find(({ cmid }) => Number(cmid) === Number(moduleId))?.id : undefined;
    }

    private async openCourseGrades(
        courseId: number,
        userId: number | undefined,
        navCtrl: NavController | undefined,
        siteId: string,
    ): Promise<void> {
        const currentUserId = (await this.utils.ignoreErrors(this.sites.getSite(siteId)))?.getUserId();
        const course = { id: Number(courseId) };
        if (userId && Number(userId) !== currentUserId) {
            const params = { course, userId };
            await this.utils.ignoreErrors(this.linkHelper.goInSite(navCtrl, 'CoreGradesCoursePage', params, siteId));
        } else if (this.courseProvider.currentViewIsCourse(navCtrl, courseId)) {
            this.courseProvider.selectCourseTab(TAB);
        } else {
            const found = await this.utils.ignoreErrors(this.courseOpening.getCourse(courseId, siteId));
            if (found) {
                const params = { course: found.course, selectedTab: TAB };
                await this.utils.ignoreErrors(this.linkHelper.goInSite(navCtrl, 'CoreCourseSectionPage', params, siteId));
            } else {
                await this.linkHelper.goInSite(navCtrl, 'CoreGradesCoursePage', { course }, siteId);
            }
        }
    }
}

function byId<Course extends { id: number }>(courses: Course[]): Record<number, Course> {
    return Object.fromEntries(courses.map((course) => [course.id, course]));
}
