import { InjectionToken } from '@angular/core';

/** What an activity needs of the course page that shows it as the whole course. */
export interface CoreCoursePage {
    /** Loads the course anew. */
    doRefresh(): Promise<void>;
}

/** Provided by the page of a course to the activity inside it. */
export const CORE_COURSE_PAGE = new InjectionToken<CoreCoursePage>('The course page around an activity');
