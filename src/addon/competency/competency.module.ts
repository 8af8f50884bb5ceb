import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';
import { CorePages } from '@navigation/pages';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';

import { AddonCompetencyProvider } from './providers/competency';
import { AddonCompetencyHelperProvider } from './providers/competency-helper';
import { AddonCompetencyCompetencyLinkHandler } from './providers/competency-link-handler';
import { AddonCompetencyCourseOptionHandler } from './providers/course-option-handler';
import { AddonCompetencyMainMenuHandler } from './providers/mainmenu-handler';
import { AddonCompetencyPlanLinkHandler } from './providers/plan-link-handler';
import { AddonCompetencyPlansLinkHandler } from './providers/plans-link-handler';
import { AddonCompetencyPushClickHandler } from './providers/push-click-handler';
import { AddonCompetencyUserCompetencyLinkHandler } from './providers/user-competency-link-handler';
import { AddonCompetencyUserHandler } from './providers/user-handler';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_COMPETENCY_PROVIDERS = [AddonCompetencyProvider, AddonCompetencyHelperProvider] as const;

const PAGES = {
    AddonCompetencyPlanListPage: () => import('./pages/planlist/planlist').then((m) => m.AddonCompetencyPlanListPage),
    AddonCompetencyPlanPage: () => import('./pages/plan/plan').then((m) => m.AddonCompetencyPlanPage),
    AddonCompetencyCompetenciesPage: () =>
        import('./pages/competencies/competencies').then((m) => m.AddonCompetencyCompetenciesPage),
    AddonCompetencyCompetencyPage: () => import('./pages/competency/competency').then((m) => m.AddonCompetencyCompetencyPage),
    AddonCompetencyCompetencySummaryPage: () =>
        import('./pages/competencysummary/competencysummary').then((m) => m.AddonCompetencyCompetencySummaryPage),
    AddonCompetencyCourseCompetenciesPage: () =>
        import('./pages/coursecompetencies/coursecompetencies').then((m) => m.AddonCompetencyCourseCompetenciesPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class AddonCompetencyModule {
    constructor() {
        inject(CorePages).register(PAGES);
        // To complete an activity may be evidence.
        inject(CoreConcernedAnswersProvider).registerForCourses(() => [AddonCompetencyProvider.ROOT_CACHE_KEY]);
        inject(CoreMainMenuDelegate).registerHandler(inject(AddonCompetencyMainMenuHandler));
        inject(CoreCourseOptionsDelegate).registerHandler(inject(AddonCompetencyCourseOptionHandler));
        inject(CoreUserDelegate).registerHandler(inject(AddonCompetencyUserHandler));
        const links = inject(CoreContentLinksDelegate);
        links.registerHandler(inject(AddonCompetencyCompetencyLinkHandler));
        links.registerHandler(inject(AddonCompetencyPlanLinkHandler));
        links.registerHandler(inject(AddonCompetencyPlansLinkHandler));
        links.registerHandler(inject(AddonCompetencyUserCompetencyLinkHandler));
        inject(CorePushNotificationsDelegate).registerClickHandler(inject(AddonCompetencyPushClickHandler));
    }
}
