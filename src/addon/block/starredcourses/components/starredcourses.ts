import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesMyCoursesUpdatedData, CoreCoursesUserCourse } from '@core/courses/providers/records';

import { AddonBlockCourseListComponent, courseListImports } from '../../classes/course-list-block';

/** The courses that the user starred, those first that changed last. */
@Component({
    selector: 'addon-block-starredcourses',
    templateUrl: '../../classes/course-list-block.html',
    styleUrl: '../../classes/course-list-block.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: courseListImports,
})
export class AddonBlockStarredCoursesComponent extends AddonBlockCourseListComponent {
    protected readonly none = 'addon.starredcourses.nocourses';

    constructor() {
        super('AddonBlockStarredCoursesComponent');
        this.fetchContentDefaultError = 'Error getting starred courses data.';
    }

    protected loadCourses(hasAny: () => boolean): Promise<CoreCoursesUserCourse[] | undefined> {
        return this.getCourses(hasAny, 'timemodified', 0, 'isfavourite');
    }

    /** A course that is not in the list yet may belong there now. Views, which the app also reports by itself, change nothing. */
    protected shouldRefreshOnUpdatedEvent({ action }: CoreCoursesMyCoursesUpdatedData): boolean {
        return action !== CoreCoursesProvider.ACTION_VIEW;
    }
}
