import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';
import { CorePages } from '@navigation/pages';
import { CoreEventsProvider } from '@providers/events';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';

import { CoreGradesCourseOptionHandler } from './providers/course-option-handler';
import { CoreGradesProvider } from './providers/grades';
import { CoreGradesHelperProvider } from './providers/grades-helper';
import { CoreGradesMainMenuHandler } from './providers/mainmenu-handler';
import { CoreGradesOverviewLinkHandler } from './providers/overview-link-handler';
import { CoreGradesUserHandler } from './providers/user-handler';
import { CoreGradesUserLinkHandler } from './providers/user-link-handler';

const PAGES = {
    CoreGradesCoursePage: () => import('./pages/course/course').then((m) => m.CoreGradesCoursePage),
    CoreGradesCoursesPage: () => import('./pages/courses/courses').then((m) => m.CoreGradesCoursesPage),
    CoreGradesCourseSplitPage: () => import('./pages/course-split/course-split').then((m) => m.CoreGradesCourseSplitPage),
    CoreGradesGradePage: () => import('./pages/grade/grade').then((m) => m.CoreGradesGradePage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_GRADES_PROVIDERS = [CoreGradesProvider, CoreGradesHelperProvider] as const;

@NgModule()
export class CoreGradesModule {
    constructor() {
        const events = inject(CoreEventsProvider);
        const userHandler = inject(CoreGradesUserHandler);
        inject(CorePages).register(PAGES);
        const grades = inject(CoreGradesProvider);
        inject(CoreConcernedAnswersProvider).registerForCourses((courseId) => [
            grades.getCourseGradesPrefix(courseId),
            grades.getCoursesGradesCacheKey(),
        ]);
        inject(CoreMainMenuDelegate).registerHandler(inject(CoreGradesMainMenuHandler));
        inject(CoreCourseOptionsDelegate).registerHandler(inject(CoreGradesCourseOptionHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreGradesUserLinkHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreGradesOverviewLinkHandler));
        inject(CoreUserDelegate).registerHandler(userHandler);
        events.on(CoreUserProvider.PROFILE_REFRESHED, ({ courseId, userId }) =>
            userHandler.clearViewGradesCache(courseId, userId),
        );
        events.on(CoreEventsProvider.LOGOUT, () => userHandler.clearViewGradesCache());
    }
}
