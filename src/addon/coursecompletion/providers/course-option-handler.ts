import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOptionsHandler, CoreCourseOptionsHandlerData } from '@core/course/providers/options-delegate';
import { CoreCourseAccess } from '@core/course/providers/records';
import { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { AddonCourseCompletionProvider } from './coursecompletion';

/** The tab of a course that shows how far the user is with it. */
@Service()
export class AddonCourseCompletionCourseOptionHandler implements CoreCourseOptionsHandler {
    readonly name = 'AddonCourseCompletion';
    readonly priority = 200;

    private readonly completion = inject(AddonCourseCompletionProvider);

    isEnabled(): boolean {
        return this.completion.isPluginViewEnabled();
    }

    async isEnabledForCourse(courseId: number, accessData: CoreCourseAccess): Promise<boolean> {
        return (
            accessData?.type !== CoreCourseProvider.ACCESS_GUEST &&
            (await this.completion.isPluginViewEnabledForCourse(courseId)) &&
            this.completion.isPluginViewEnabledForUser(courseId)
        );
    }

    invalidateEnabledForCourse(courseId: number): Promise<void> {
        return this.completion.invalidateCourseCompletion(courseId);
    }

    async getDisplayData(): Promise<CoreCourseOptionsHandlerData> {
        const { AddonCourseCompletionReportComponent } = await import('../components/report/report');

        return {
            title: 'addon.coursecompletion.completionmenuitem',
            class: 'addon-coursecompletion-course-handler',
            component: AddonCourseCompletionReportComponent,
        };
    }

    async prefetch({ id }: CoreCoursesAnyCourse, siteId?: string): Promise<void> {
        try {
            await this.completion.getCompletion(id, undefined, { getFromCache: false, emergencyCache: false }, siteId);
        } catch (error) {
            // Teachers have none.
            if ((error as { errorcode?: string } | undefined)?.errorcode !== 'notenroled') {
                throw error;
            }
        }
    }
}
