import { ChangeDetectionStrategy, Component, inject } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';

import { CoreSiteHomeLinkComponent } from '../link/link';

/** Opens the list of all courses. */
@Component({
    selector: 'core-sitehome-all-course-list',
    template: `
        @if (show) {
            <core-sitehome-link
                icon="school-outline"
                text="core.courses.availablecourses"
                page="CoreCoursesAvailableCoursesPage"
            />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreSiteHomeLinkComponent],
})
export class CoreSiteHomeAllCourseListComponent {
    private readonly courses = inject(CoreCoursesProvider);

    protected readonly show = this.courses.isGetCoursesByFieldAvailable();
}
