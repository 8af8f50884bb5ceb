import { ChangeDetectionStrategy, Component, inject, OnInit, signal } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreContentScreen, CoreReads } from '@navigation/screen';

import { CoreSiteHomeLinkComponent } from '../link/link';

/** Opens the list of the user's courses, if there are any. */
@Component({
    selector: 'core-sitehome-enrolled-course-list',
    template: `
        @if (show()) {
            <core-sitehome-link icon="school-outline" text="core.courses.mycourses" page="CoreCoursesMyCoursesPage" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreSiteHomeLinkComponent],
})
export class CoreSiteHomeEnrolledCourseListComponent implements OnInit {
    protected readonly show = signal(false);

    private readonly courses = inject(CoreCoursesProvider);
    protected readonly screen = new CoreContentScreen(() => this.load());

    ngOnInit(): Promise<void> {
        return this.load();
    }

    @CoreReads()
    private async load(): Promise<void> {
        if (!this.courses.isMyCoursesDisabledInSite()) {
            this.show.set((await this.courses.getUserCourses().catch(() => [])).length > 0);
        }
    }
}
