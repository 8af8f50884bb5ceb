import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonWorkshopAssessmentStrategyDelegate } from './providers/strategy-delegate';
import { AddonModWorkshopProvider } from './providers/workshop';
import { AddonModWorkshopPrefetchHandler } from './providers/workshop-download';
import { AddonModWorkshopHelperProvider } from './providers/workshop-helper';
import { AddonModWorkshopOfflineProvider } from './providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from './providers/workshop-sync';

const PAGES = {
    AddonModWorkshopAssessmentPage: () => import('./pages/assessment/assessment').then((m) => m.AddonModWorkshopAssessmentPage),
    AddonModWorkshopEditSubmissionPage: () =>
        import('./pages/edit-submission/edit-submission').then((m) => m.AddonModWorkshopEditSubmissionPage),
    AddonModWorkshopPhaseInfoPage: () => import('./pages/phase/phase').then((m) => m.AddonModWorkshopPhaseInfoPage),
    AddonModWorkshopSubmissionPage: () => import('./pages/submission/submission').then((m) => m.AddonModWorkshopSubmissionPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_WORKSHOP_PROVIDERS = [
    AddonModWorkshopProvider,
    AddonModWorkshopOfflineProvider,
    AddonModWorkshopSyncProvider,
    AddonModWorkshopHelperProvider,
    AddonWorkshopAssessmentStrategyDelegate,
] as const;

@NgModule()
export class AddonModWorkshopModule {
    constructor() {
        const workshops = inject(AddonModWorkshopProvider);
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'workshop',
            name: 'AddonModWorkshop',
            component: () => import('./components/index/index').then((m) => m.AddonModWorkshopIndexComponent),
            features: [
                CoreConstants.FEATURE_GROUPS,
                CoreConstants.FEATURE_GROUPINGS,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_PLAGIARISM,
            ],
            isEnabled: (siteId) => workshops.isPluginEnabled(siteId),
            download: AddonModWorkshopPrefetchHandler,
            sync: AddonModWorkshopSyncProvider,
            links: { instanceIdParam: 'w' },
        });
    }
}
