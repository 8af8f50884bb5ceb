import { inject, Service } from '@angular/core';

import type { NavController, NavParams } from '@navigation/nav-controller';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreRouter } from '@core/mainmenu/providers/router';

import type { CoreCourseFormatHandler } from './format-delegate';
import type { CoreCourseSection } from './records';

/** Shows the courses whose format has no handler of its own, and what the handlers of others leave to it. */
@Service()
export class CoreCourseFormatDefaultHandler implements CoreCourseFormatHandler {
    name = 'CoreCourseFormatDefault';
    format = 'default';

    private readonly courses = inject(CoreCoursesProvider);
    private readonly router = inject(CoreRouter);

    isEnabled(): boolean {
        return true;
    }

    getCourseTitle(course: CoreCoursesAnyCourse): string {
        return course.displayname || course.fullname || '';
    }

    canViewAllSections(): boolean {
        return true;
    }

    displayBlocks(): boolean {
        return true;
    }

    displayEnableDownload(): boolean {
        return true;
    }

    displaySectionSelector(): boolean {
        return true;
    }

    displayRefresher(): boolean {
        return true;
    }

    /** The section that the teacher marked as the current one. */
    async getCurrentSection(course: CoreCoursesAnyCourse, sections: CoreCourseSection[]): Promise<CoreCourseSection> {
        const marker = course.marker ?? (await this.loadMarker(course.id));

        return (marker > 0 && sections.find(({ section }) => section === marker)) || sections[0];
    }

    async invalidateData(course: CoreCoursesAnyCourse): Promise<void> {
        await this.courses.invalidateCoursesByField('id', course.id);
    }

    async openCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void> {
        const pageParams = { ...params, course };
        if (!navCtrl) {
            return this.router.goTo({ page: 'CoreCourseSectionPage', params: pageParams });
        }
        // Whoever opens the course need not wait until the page has come in.
        void navCtrl.push('CoreCourseSectionPage', pageParams);
    }

    shouldRefreshWhenCompletionChanges(): boolean {
        return true;
    }

    /** Lists of a user's courses leave the mark out. */
    private async loadMarker(courseId: number): Promise<number> {
        if (!this.courses.isGetCoursesByFieldAvailable()) {
            return 0;
        }
        try {
            return (await this.courses.getCourseByField('id', courseId)).marker ?? 0;
        } catch {
            return 0;
        }
    }
}
