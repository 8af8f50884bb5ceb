import { inject, Injector, Service } from '@angular/core';

import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreCourseFormatHandler, CoreCourseFormatReplacement } from '../../../providers/format-delegate';
import { CoreCourseModuleDelegate } from '../../../providers/module-delegate';
import type { CoreCourseSection } from '../../../providers/records';

/** Courses that are one activity: its main screen stands in place of the sections. */
@Service()
export class CoreCourseFormatSingleActivityHandler implements CoreCourseFormatHandler {
    name = 'CoreCourseFormatSingleActivity';
    format = 'singleactivity';

    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);

    isEnabled(): boolean {
        return true;
    }

    canViewAllSections(): boolean {
        return false;
    }

    displayBlocks(): boolean {
        return false;
    }

    getCourseTitle(course: CoreCoursesAnyCourse, sections?: CoreCourseSection[]): string {
        return sections?.[0]?.modules?.[0]?.name || course.displayname || course.fullname || '';
    }

    displayEnableDownload(): boolean {
        return false;
    }

    displaySectionSelector(): boolean {
        return false;
    }

    displayRefresher(_course: CoreCoursesAnyCourse, sections: CoreCourseSection[]): boolean {
        const module = sections[0]?.modules?.[0];

        return !module || module.uservisible === false || this.moduleDelegate.displayRefresherInSingleActivity(module.modname);
    }

    async getCourseFormatComponent(_injector: Injector, _course: CoreCoursesAnyCourse): Promise<CoreCourseFormatReplacement> {
        return (await import('../components/singleactivity')).CoreCourseFormatSingleActivityComponent;
    }

    shouldRefreshWhenCompletionChanges(): boolean {
        return false;
    }
}
