import { inject, Service } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreFilterFamilies } from '@providers/filter/families';
import type { CoreFilterContext } from '@providers/filter/records';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCourseProvider } from './course';

@Service()
export class CoreCourseFilterFamilies implements CoreFilterFamilies {
    private readonly course = inject(CoreCourseProvider);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly sites = inject(CoreSitesProvider);

    async getModules(courseId: number, siteId?: string, wanted?: number): Promise<CoreFilterContext[]> {
        const sections = await this.course.getSections(courseId, false, true, undefined, siteId);
        const modules = sections.flatMap((section) => section.modules ?? []);
        const found = modules.find(({ id }) => id === Number(wanted));
        const isNews = wanted !== undefined && !found?.uservisible && (!found || this.course.wasModuleOpen(found.id, siteId));
        const ids = isNews ? [wanted] : modules.filter(({ uservisible }) => uservisible).map(({ id }) => id);

        return ids.map((instanceid) => ({ contextlevel: 'module', instanceid }));
    }

    async getCourses(courseId: number, siteId?: string): Promise<CoreFilterContext[]> {
        const ids = await this.courses.getCourseIdsIfEnrolled(Number(courseId), siteId);

        return ids.map((id) => ({ contextlevel: 'course', instanceid: id }));
    }

    async getBlocks(courseId: number, siteId?: string): Promise<CoreFilterContext[] | undefined> {
        if (!this.course.canGetCourseBlocks(await this.sites.getSite(siteId))) {
            return undefined;
        }
        const blocks = await this.course.getCourseBlocks(courseId, siteId);

        return blocks.map(({ instanceid }) => ({ contextlevel: 'block', instanceid }));
    }
}
