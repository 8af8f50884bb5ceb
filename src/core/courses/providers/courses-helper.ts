import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCoursesCompletion } from './asked';
import { CoreCoursesProvider } from './courses';
import { CoreCoursesCatalogueCourse, CoreCoursesUserCourse } from './records';

/** A course chosen in the picker; empty when none was. All courses together have the ids -1. */
export interface CoreCoursesChoice {
    courseId?: number;
    categoryId?: number;
}

export interface CoreCoursesForPopover {
    /** The user's courses, after an entry that stands for all of them. */
    courses: CoreCoursesUserCourse[];
    /** Category of the course that was asked about. */
    categoryId?: number;
}

const NUMBER_OF_COLORS = 10;

/** Completes the user's courses with what screens show of them, and lets the user pick one. */
@Service()
export class CoreCoursesHelperProvider {
    private readonly completion = inject(CoreCoursesCompletion);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /**
     * @param sort "fullname", "shortname", "lastaccess" or "timemodified"; any other leaves the site's order.
     * @param slice How many to keep; 0 for all.
     * @param filter "isfavourite" keeps the starred ones.
     */
    async getUserCoursesWithOptions(
        sort = 'fullname',
        slice = 0,
        filter?: string,
        loadCategoryNames = false,
    ): Promise<CoreCoursesUserCourse[]> {
        let courses = await this.courses.getUserCourses();
        if (!courses.length) {
            return [];
        }
        await Promise.all([this.loadCoursesOptions(courses), this.loadCoursesExtraInfo(courses, loadCategoryNames)]);

        if (filter === 'isfavourite') {
            courses = courses.filter((course) => course.isfavourite);
        }
        this.sortCourses(courses, sort);
        if (slice > 0) {
            courses = courses.slice(0, slice);
        }

        await Promise.all(
            courses
                .filter((course) => course.completed === undefined && !this.utils.isFalseOrZero(course.enablecompletion))
                .map(async (course) => {
                    const status = await this.utils.ignoreErrors(this.completion.getCompletion(course.id));
                    if (status) {
                        course.completed = status.completed;
                    }
                }),
        );

        return courses;
    }

    /** Sorts a list in place. */
    sortCourses(courses: CoreCoursesUserCourse[], sort: string): void {
        if (sort === 'fullname' || sort === 'shortname') {
            const collator = new Intl.Collator(this.translate.getCurrentLang() || undefined);
            const names = new Map(courses.map((course) => [course, (course[sort] ?? '').toLowerCase()]));
            courses.sort((a, b) => collator.compare(names.get(a)!, names.get(b)!));
        } else if (sort === 'lastaccess' || sort === 'timemodified') {
            courses.sort((a, b) => (b[sort] ?? 0) - (a[sort] ?? 0));
        }
    }

    /** Sets what the user may do in each course, where the site tells. */
    async loadCoursesOptions(courses: CoreCoursesUserCourse[]): Promise<void> {
        if (!courses.length || !this.courses.canGetAdminAndNavOptions()) {
            return;
        }
        const { navOptions, admOptions } = await this.courses.getCoursesAdminAndNavOptions(courses.map(({ id }) => id));
        for (const course of courses) {
            course.navOptions = navOptions[course.id];
            course.admOptions = admOptions[course.id];
        }
    }

    /** Sets the name, picture or colour, and on request the category, with which each course is shown. */
    async loadCoursesExtraInfo(courses: CoreCoursesUserCourse[], loadCategoryNames = false): Promise<void> {
        if (!courses.length) {
            return;
        }
        const needsCatalogue =
            this.courses.isGetCoursesByFieldAvailable() &&
            (loadCategoryNames || (courses[0].overviewfiles === undefined && courses[0].displayname === undefined));

        const [colors, catalogue] = await Promise.all([
            this.loadCourseColors(),
            needsCatalogue ? this.courses.getCoursesByField('ids', courses.map(({ id }) => id).join(',')) : undefined,
        ]);
        const byId = catalogue && new Map(catalogue.map((course) => [course.id, course]));

        for (const course of courses) {
            this.loadCourseExtraInfo(course, byId ? byId.get(course.id) : course, loadCategoryNames);
            if (!course.courseImage) {
                course.colorNumber = course.id % NUMBER_OF_COLORS;
                course.color = colors ? colors[course.colorNumber] : 0;
            }
        }
    }

    loadCourseExtraInfo(
        course: CoreCoursesUserCourse,
        courseByField?: Partial<CoreCoursesCatalogueCourse> | CoreCoursesUserCourse,
        addCategoryName = false,
    ): void {
        if (!courseByField) {
            delete course.displayname;
            course.courseImage = false;

            return;
        }
        course.displayname = courseByField.displayname;
        course.categoryname = (addCategoryName && courseByField.categoryname) || null;
        course.courseImage = courseByField.overviewfiles?.[0]?.fileurl ?? false;
    }

    async getCoursesForPopover(courseId?: number): Promise<CoreCoursesForPopover> {
        const courses: CoreCoursesUserCourse[] = [
            { id: -1, fullname: this.translate.instant('core.fulllistofcourses'), category: -1 },
            ...(await this.courses.getUserCourses(false)),
        ];

        return { courses, categoryId: courseId ? courses.find(({ id }) => id === courseId)?.category : undefined };
    }

    /** The ten colours that the site gives to courses without a picture. */
    private async loadCourseColors(): Promise<(string | null)[] | undefined> {
        const site = this.sites.getCurrentSite();
        if (!site?.isVersionGreaterEqualThan('3.8')) {
            return undefined;
        }
        const config = await this.utils.ignoreErrors(site.getConfig());

        return typeof config === 'object'
            ? Array.from({ length: NUMBER_OF_COLORS }, (_, index) => config[`core_admin_coursecolor${index + 1}`] || null)
            : undefined;
    }
}
