import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOptionsHandler, CoreCourseOptionsHandlerData } from '@core/course/providers/options-delegate';
import { CoreCourseAccess } from '@core/course/providers/records';
import { CoreCoursesAnyCourse, CoreCoursesOptions } from '@core/courses/providers/records';

import { AddonNotesProvider } from './notes';

/** The tab of a course with the notes about everybody in it. */
@Service()
export class AddonNotesCourseOptionHandler implements CoreCourseOptionsHandler {
    readonly name = 'AddonNotes';
    readonly priority = 200;

    private readonly notes = inject(AddonNotesProvider);

    isEnabled(): boolean {
        return this.notes.isPluginEnabled();
    }

    isEnabledForCourse(
        courseId: number,
        accessData: CoreCourseAccess,
        navOptions?: CoreCoursesOptions,
    ): boolean | Promise<boolean> {
        if (accessData?.type === CoreCourseProvider.ACCESS_GUEST) {
            return false;
        }

        return navOptions?.notes ?? this.notes.isPluginViewNotesEnabledForCourse(courseId);
    }

    async getDisplayData(): Promise<CoreCourseOptionsHandlerData> {
        const { AddonNotesListComponent } = await import('../components/list/list');

        return { title: 'addon.notes.notes', class: 'addon-notes-course-handler', component: AddonNotesListComponent };
    }

    async prefetch({ id }: CoreCoursesAnyCourse, siteId?: string): Promise<void> {
        await this.notes.getNotes(id, undefined, true, false, siteId);
    }
}
