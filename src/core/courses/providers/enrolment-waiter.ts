import { inject, Service } from '@angular/core';

import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCoursesProvider } from './courses';
import { CoreCoursesUserCourse } from './records';

const INTERVAL = 5000;
const TIMEOUT = 60000;

/** Sites take a moment until a new enrolment shows in the list of a user's courses. */
@Service()
export class CoreCoursesEnrolmentWaiter {
    private readonly courses = inject(CoreCoursesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Gives the course once it is listed, or nothing when the site takes too long. Never fails. */
    async wait(courseId: number, siteId?: string, isCancelled = () => false): Promise<CoreCoursesUserCourse | undefined> {
        const start = Date.now();
        for (;;) {
            await this.utils.ignoreErrors(this.courses.invalidateUserCourses(siteId));
            const course = await this.utils.ignoreErrors(this.courses.getUserCourse(courseId, false, siteId));
            if (course || isCancelled() || Date.now() - start > TIMEOUT) {
                return course;
            }
            await this.utils.wait(INTERVAL);
            if (isCancelled()) {
                return undefined;
            }
        }
    }
}
