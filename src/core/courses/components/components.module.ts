import { CoreCoursesCourseListItemComponent } from './course-list-item/course-list-item';
import { CoreCoursesCourseOptionsMenuComponent } from './course-options-menu/course-options-menu';
import { CoreCoursesCourseProgressComponent } from './course-progress/course-progress';
import { CoreCoursesMyCoursesComponent } from './my-courses/my-courses';

// The compiler imports the members from where it finds the list.
export * from './course-list-item/course-list-item';
export * from './course-options-menu/course-options-menu';
export * from './course-progress/course-progress';
export * from './my-courses/my-courses';

/** What lists courses. */
export const CoreCoursesComponentsModule = [
    CoreCoursesCourseProgressComponent,
    CoreCoursesCourseListItemComponent,
    CoreCoursesMyCoursesComponent,
    CoreCoursesCourseOptionsMenuComponent,
] as const;
