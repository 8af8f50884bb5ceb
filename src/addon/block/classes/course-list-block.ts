import { Directive, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreCoursesCoursesDownload } from '@core/courses/classes/courses-download';
import { CoreCoursesCourseCardComponent } from '@core/courses/components/course-card/course-card';
import type { CoreCoursesUserCourse } from '@core/courses/providers/records';

import { AddonBlockCoursesHeaderComponent } from '../components/courses-header/courses-header';
import { AddonBlockStripComponent } from '../components/strip/strip';
import { AddonBlockCoursesComponent } from './courses-block';

/** What the template of such a block uses. */
export const courseListImports = [
    AddonBlockCoursesHeaderComponent,
    AddonBlockStripComponent,
    CoreCoursesCourseCardComponent,
    CoreLoadErrorComponent,
    TranslatePipe,
];

/** A block that is one row of courses. */
@Directive()
export abstract class AddonBlockCourseListComponent extends AddonBlockCoursesComponent {
    protected readonly courses = signal<CoreCoursesUserCourse[]>([]);
    protected readonly download = new CoreCoursesCoursesDownload(() => this.courses());
    protected readonly downloads = [this.download];
    /** Key of what somebody is told who has no such courses. */
    protected abstract readonly none: string;

    protected abstract loadCourses(hasAny: () => boolean): Promise<CoreCoursesUserCourse[] | undefined>;

    protected override async fetchContent(): Promise<void> {
        const courses = await this.loadCourses(() => this.courses().length > 0);
        if (courses) {
            this.courses.set(courses);
            void this.initPrefetchCoursesIcons();
        }
    }

    protected override showLoadError(error: unknown): void {
        this.screen.showLoadError(error, this.fetchContentDefaultError, this.courses().length > 0);
    }
}
