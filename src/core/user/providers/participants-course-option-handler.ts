import { inject, Injector, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOptionsHandler, CoreCourseOptionsHandlerData } from '@core/course/providers/options-delegate';
import { CoreCourseAccess } from '@core/course/providers/records';
import { CoreCoursesAnyCourse, CoreCoursesOptions } from '@core/courses/providers/records';

import { CoreUserProvider } from './user';

/** The tab of a course that lists who takes part in it. */
@Service()
export class CoreUserParticipantsCourseOptionHandler implements CoreCourseOptionsHandler {
    readonly name = 'CoreUserParticipants';
    readonly priority = 600;

    private readonly users = inject(CoreUserProvider);

    isEnabled(): boolean {
        return true;
    }

    isEnabledForCourse(
        courseId: number,
        accessData: CoreCourseAccess,
        navOptions?: CoreCoursesOptions,
    ): boolean | Promise<boolean> {
        if (accessData?.type === CoreCourseProvider.ACCESS_GUEST) {
            return false;
        }

        return navOptions?.participants ?? this.users.isPluginEnabledForCourse(courseId);
    }

    async invalidateEnabledForCourse(courseId: number, navOptions?: CoreCoursesOptions): Promise<void> {
        if (navOptions?.participants === undefined) {
            await this.users.invalidateParticipantsList(courseId);
        }
    }

    async getDisplayData(_injector: Injector, { id }: CoreCoursesAnyCourse): Promise<CoreCourseOptionsHandlerData> {
        const { CoreUserParticipantsComponent } = await import('../components/participants/participants');

        return {
            title: 'core.user.participants',
            class: 'core-user-participants-handler',
            component: CoreUserParticipantsComponent,
            componentData: { courseId: id },
        };
    }

    async prefetch({ id }: CoreCoursesAnyCourse, siteId?: string): Promise<void> {
        await this.getParticipantsPage(id, 0, siteId);
    }

    /** Fetches this page of the list and all after it. */
    async getParticipantsPage(courseId: number, limitFrom: number, siteId?: string): Promise<void> {
        const { participants, canLoadMore } = await this.users.getParticipants(courseId, limitFrom, undefined, siteId, true);
        if (canLoadMore) {
            await this.getParticipantsPage(courseId, limitFrom + participants.length, siteId);
        }
    }
}
