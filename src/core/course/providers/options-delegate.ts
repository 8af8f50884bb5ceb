import { Service } from '@angular/core';

/** Knows what features add to the page of a course. */
@Service()
export class CoreCourseOptionsDelegate {
    /** Lets what a course offers be found out anew; of every course when none is given. */
    clearAndInvalidateCoursesOptions(_courseId?: number): Promise<void> {
        return Promise.resolve();
    }
}
