import { inject, NgModule } from '@angular/core';

import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';
import { CorePages } from '@navigation/pages';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';

import { AddonCourseCompletionCourseOptionHandler } from './providers/course-option-handler';
import { AddonCourseCompletionProvider } from './providers/coursecompletion';
import { AddonCourseCompletionUserHandler } from './providers/user-handler';

const PAGES = {
    AddonCourseCompletionReportPage: () => import('./pages/report/report').then((m) => m.AddonCourseCompletionReportPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_COURSECOMPLETION_PROVIDERS = [AddonCourseCompletionProvider] as const;

@NgModule()
export class AddonCourseCompletionModule {
    constructor() {
        inject(CorePages).register(PAGES);
        const completion = inject(AddonCourseCompletionProvider);
        inject(CoreConcernedAnswersProvider).registerForCourses((courseId) => [completion.getCourseKey(courseId)]);
        inject(CoreCourseOptionsDelegate).registerHandler(inject(AddonCourseCompletionCourseOptionHandler));
        inject(CoreUserDelegate).registerHandler(inject(AddonCourseCompletionUserHandler));
    }
}
