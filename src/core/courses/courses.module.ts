import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';

import { CoreCoursesCourseLinkHandler } from './providers/course-link-handler';
import { CoreCoursesProvider } from './providers/courses';
import { CoreCoursesIndexLinkHandler } from './providers/courses-index-link-handler';
import { CoreCoursesDashboardProvider } from './providers/dashboard';
import { CoreCoursesDashboardLinkHandler } from './providers/dashboard-link-handler';
import { CoreCoursesEnrolPushClickHandler } from './providers/enrol-push-click-handler';
import { CoreCoursesHelperProvider } from './providers/courses-helper';
import { CoreDashboardMainMenuHandler } from './providers/mainmenu-handler';
import { CoreCoursesRequestPushClickHandler } from './providers/request-push-click-handler';

const PAGES = {
    CoreCoursesAvailableCoursesPage: () =>
        import('./pages/available-courses/available-courses').then((m) => m.CoreCoursesAvailableCoursesPage),
    CoreCoursesCategoriesPage: () => import('./pages/categories/categories').then((m) => m.CoreCoursesCategoriesPage),
    CoreCoursesCoursePreviewPage: () =>
        import('./pages/course-preview/course-preview').then((m) => m.CoreCoursesCoursePreviewPage),
    CoreCoursesMyCoursesPage: () => import('./pages/my-courses/my-courses').then((m) => m.CoreCoursesMyCoursesPage),
    CoreCoursesSearchPage: () => import('./pages/search/search').then((m) => m.CoreCoursesSearchPage),
    CoreCoursesSelfEnrolPasswordPage: () =>
        import('./pages/self-enrol-password/self-enrol-password').then((m) => m.CoreCoursesSelfEnrolPasswordPage),
    CoreCoursesDashboardPage: () => import('./pages/dashboard/dashboard').then((m) => m.CoreCoursesDashboardPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_COURSES_PROVIDERS = [CoreCoursesProvider, CoreCoursesDashboardProvider, CoreCoursesHelperProvider] as const;

@NgModule()
export class CoreCoursesModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreMainMenuDelegate).registerHandler(inject(CoreDashboardMainMenuHandler));
        const linksDelegate = inject(CoreContentLinksDelegate);
        linksDelegate.registerHandler(inject(CoreCoursesCourseLinkHandler));
        linksDelegate.registerHandler(inject(CoreCoursesIndexLinkHandler));
        linksDelegate.registerHandler(inject(CoreCoursesDashboardLinkHandler));
        const pushDelegate = inject(CorePushNotificationsDelegate);
        pushDelegate.registerClickHandler(inject(CoreCoursesEnrolPushClickHandler));
        pushDelegate.registerClickHandler(inject(CoreCoursesRequestPushClickHandler));
    }
}
