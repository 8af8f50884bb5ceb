import { ChangeDetectionStrategy, Component, inject } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';

import { CoreSiteHomeLinkComponent } from '../link/link';

/** Opens the search for courses. */
@Component({
    selector: 'core-sitehome-course-search',
    template: `
        @if (show) {
            <core-sitehome-link icon="search" text="core.courses.searchcourses" page="CoreCoursesSearchPage" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreSiteHomeLinkComponent],
})
export class CoreSiteHomeCourseSearchComponent {
    private readonly courses = inject(CoreCoursesProvider);

    protected readonly show = !this.courses.isSearchCoursesDisabledInSite();
}
