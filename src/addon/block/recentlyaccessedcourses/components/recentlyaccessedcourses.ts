import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesMyCoursesUpdatedData, CoreCoursesUserCourse } from '@core/courses/providers/records';

import { AddonBlockCourseListComponent, courseListImports } from '../../classes/course-list-block';

const MAX_COURSES = 10;

/** The courses in which the user was last. */
@Component({
    selector: 'addon-block-recentlyaccessedcourses',
    templateUrl: '../../classes/course-list-block.html',
    styleUrl: '../../classes/course-list-block.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: courseListImports,
})
export class AddonBlockRecentlyAccessedCoursesComponent extends AddonBlockCourseListComponent {
    protected readonly none = 'addon.block_recentlyaccessedcourses.nocourses';

    constructor() {
        super('AddonBlockRecentlyAccessedCoursesComponent');
        this.fetchContentDefaultError = 'Error getting recent courses data.';
    }

    protected loadCourses(hasAny: () => boolean): Promise<CoreCoursesUserCourse[] | undefined> {
        return this.getCourses(hasAny, 'lastaccess', MAX_COURSES);
    }

    /** Whoever opens the course that is first already, or the site home, changes nothing. */
    protected shouldRefreshOnUpdatedEvent({ action, courseId, state }: CoreCoursesMyCoursesUpdatedData): boolean {
        const [first] = this.courses();
        switch (action) {
            case CoreCoursesProvider.ACTION_ENROL:
                return true;
            case CoreCoursesProvider.ACTION_VIEW:
                return !!first && courseId !== first.id && courseId !== this.site?.getSiteHomeId();
            default:
                return state === CoreCoursesProvider.STATE_FAVOURITE && this.hasCourse(courseId);
        }
    }

    private hasCourse(courseId: number): boolean {
        return this.courses().some(({ id }) => id === courseId);
    }
}
