import { inject, NgModule } from '@angular/core';

import { CorePages } from '@app/pages';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';

import { CoreCoursesProvider } from './providers/courses';
import { CoreCoursesDashboardProvider } from './providers/dashboard';
import { CoreCoursesHelperProvider } from './providers/helper';
import { CoreDashboardMainMenuHandler } from './providers/mainmenu-handler';

/** The services that scripts of sites may use. */
export const CORE_COURSES_PROVIDERS = [CoreCoursesProvider, CoreCoursesDashboardProvider, CoreCoursesHelperProvider] as const;

@NgModule()
export class CoreCoursesModule {
    constructor() {
        inject(CorePages).register({
            CoreCoursesDashboardPage: () => import('./pages/dashboard/dashboard').then((m) => m.CoreCoursesDashboardPage),
        });
        inject(CoreMainMenuDelegate).registerHandler(inject(CoreDashboardMainMenuHandler));
    }
}
