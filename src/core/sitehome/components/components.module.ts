import { CoreSiteHomeAllCourseListComponent } from './all-course-list/all-course-list';
import { CoreSiteHomeCategoriesComponent } from './categories/categories';
import { CoreSiteHomeCourseSearchComponent } from './course-search/course-search';
import { CoreSiteHomeEnrolledCourseListComponent } from './enrolled-course-list/enrolled-course-list';
import { CoreSiteHomeIndexComponent } from './index/index';
import { CoreSiteHomeNewsComponent } from './news/news';

// The compiler imports the members from where it finds the list.
export * from './all-course-list/all-course-list';
export * from './categories/categories';
export * from './course-search/course-search';
export * from './enrolled-course-list/enrolled-course-list';
export * from './index/index';
export * from './news/news';

/** What the site home consists of. */
export const CoreSiteHomeComponentsModule = [
    CoreSiteHomeIndexComponent,
    CoreSiteHomeAllCourseListComponent,
    CoreSiteHomeCategoriesComponent,
    CoreSiteHomeCourseSearchComponent,
    CoreSiteHomeEnrolledCourseListComponent,
    CoreSiteHomeNewsComponent,
] as const;
