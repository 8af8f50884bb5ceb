import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import type { NavController, NavParams } from '@navigation/nav-controller';

import { CoreCourseOpening } from '../opening/opening';
import { CoreCourseProvider } from './course';
import { CoreCourseStatuses } from './course/statuses';
import type { CoreCourseSection, CoreCourseStatusEntry } from './records';

/** What scripts of sites find in `CoreCourseProvider` besides its own operations. */
@Service()
export class CoreCourseProviderForScripts {
    private readonly opening = inject(CoreCourseOpening);
    private readonly service = inject(CoreCourseProvider);
    private readonly statuses = inject(CoreCourseStatuses);

    openCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void> {
        return this.opening.openCourse(navCtrl, course, params);
    }

    async getSection(
        courseId: number,
        sectionId: number,
        excludeModules?: boolean,
        excludeContents?: boolean,
        siteId?: string,
    ): Promise<CoreCourseSection> {
        if (sectionId < 0) {
            throw new CoreError('Invalid section ID');
        }
        const sections = await this.service.getSections(courseId, excludeModules, excludeContents, undefined, siteId);
        const section = sections.find(({ id }) => id === Number(sectionId));
        if (!section) {
            throw new CoreError('Unknown section');
        }

        return section;
    }

    /** Fails for a course that never was downloaded. */
    getCourseStatusData(courseId: number, siteId?: string): Promise<CoreCourseStatusEntry> {
        return this.statuses.getData(courseId, siteId);
    }
}
