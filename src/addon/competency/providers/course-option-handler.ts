import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOptionsHandler, CoreCourseOptionsHandlerData } from '@core/course/providers/options-delegate';
import { CoreCourseAccess } from '@core/course/providers/records';
import { CoreCoursesAnyCourse, CoreCoursesOptions } from '@core/courses/providers/records';
import { CoreFilterHelperProvider } from '@providers/filter/filter-helper';
import { CoreSitesProvider } from '@providers/sites';

import { AddonCompetencyProvider } from './competency';
import { AddonCompetencyEntry } from './records';

/** The tab of a course with what one learns to do there. */
@Service()
export class AddonCompetencyCourseOptionHandler implements CoreCourseOptionsHandler {
    readonly name = 'AddonCompetency';
    readonly priority = 300;

    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly filters = inject(CoreFilterHelperProvider);
    private readonly sites = inject(CoreSitesProvider);

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForCourse(courseId: number, access: CoreCourseAccess, navOptions?: CoreCoursesOptions): Promise<boolean> {
        if (access?.type === CoreCourseProvider.ACCESS_GUEST) {
            return false;
        }
        if (navOptions?.competencies !== undefined) {
            return navOptions.competencies;
        }
        const course = await this.competencies.isPluginForCourseEnabled(courseId);

        return course.canmanagecoursecompetencies === false;
    }

    async invalidateEnabledForCourse(courseId: number, navOptions?: CoreCoursesOptions): Promise<void> {
        if (navOptions?.competencies === undefined) {
            await this.competencies.invalidateCourseCompetencies(courseId);
        }
    }

    async getDisplayData(): Promise<CoreCourseOptionsHandlerData> {
        const { AddonCompetencyCourseComponent } = await import('../components/course/course');

        return {
            title: 'addon.competency.competencies',
            class: 'addon-competency-course-handler',
            component: AddonCompetencyCourseComponent,
        };
    }

    async prefetch({ id }: CoreCoursesAnyCourse, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const { competencies } = await this.competencies.getCourseCompetencies(id, undefined, siteId, true);
        await Promise.all(competencies.map((entry) => this.prefetchCompetency(id, entry, siteId)));
    }

    /** With the filters that its texts go through. */
    private async prefetchCompetency(
        courseId: number,
        { competency, coursemodules = [], plans = [] }: AddonCompetencyEntry,
        siteId: string,
    ): Promise<void> {
        await Promise.all([
            this.competencies.getCompetencyInCourse(courseId, competency.id, undefined, siteId, true),
            this.competencies.getCompetencySummary(competency.id, undefined, siteId, true),
            ...coursemodules.map(({ id }) => this.filters.getFilters('module', id, { courseId }, siteId)),
            ...plans.map(({ userid }) => this.filters.getFilters('user', userid, {}, siteId)),
        ]);
    }
}
