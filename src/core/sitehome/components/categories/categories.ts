import { ChangeDetectionStrategy, Component, inject } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';

import { CoreSiteHomeLinkComponent } from '../link/link';

/** Opens the categories of courses. */
@Component({
    selector: 'core-sitehome-categories',
    template: `
        @if (show) {
            <core-sitehome-link icon="folder-outline" text="core.courses.categories" page="CoreCoursesCategoriesPage" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreSiteHomeLinkComponent],
})
export class CoreSiteHomeCategoriesComponent {
    private readonly courses = inject(CoreCoursesProvider);

    protected readonly show = this.courses.isGetCoursesByFieldAvailable();
}
