import { CoreCoursesCourseListItemComponent } from './course-list-item/course-list-item';
import { CoreCoursesCourseOptionsMenuComponent } from './course-options-menu/course-options-menu';
import { CoreCoursesCourseCardComponent } from './course-card/course-card';
import { CoreCoursesMyCoursesComponent } from './my-courses/my-courses';

// The compiler imports the members from where it finds the list.
export * from './course-list-item/course-list-item';
export * from './course-options-menu/course-options-menu';
export * from './course-card/course-card';
export * from './my-courses/my-courses';

/** What lists courses. */
export const CoreCoursesComponentsModule = [
    CoreCoursesCourseCardComponent,
    CoreCoursesCourseListItemComponent,
    CoreCoursesMyCoursesComponent,
    CoreCoursesCourseOptionsMenuComponent,
] as const;
