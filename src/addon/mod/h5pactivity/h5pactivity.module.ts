import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePages, CorePagesOf } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonModH5PActivityPrefetchHandler } from './providers/download';
import { AddonModH5PActivityProvider } from './providers/h5pactivity';
import { AddonModH5PActivityReportLinkHandler } from './providers/report-link-handler';
import { AddonModH5PActivitySyncProvider } from './providers/sync';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_H5P_ACTIVITY_PROVIDERS = [AddonModH5PActivityProvider, AddonModH5PActivitySyncProvider] as const;

const PAGES = {
    AddonModH5PActivityUserAttemptsPage: () =>
        import('./pages/user-attempts/user-attempts').then((m) => m.AddonModH5PActivityUserAttemptsPage),
    AddonModH5PActivityAttemptResultsPage: () =>
        import('./pages/attempt-results/attempt-results').then((m) => m.AddonModH5PActivityAttemptResultsPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class AddonModH5PActivityModule {
    constructor() {
        const activities = inject(AddonModH5PActivityProvider);
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'h5pactivity',
            name: 'AddonModH5PActivity',
            component: () => import('./components/index/index').then((m) => m.AddonModH5PActivityIndexComponent),
            features: [
                CoreConstants.FEATURE_GROUPS,
                CoreConstants.FEATURE_GROUPINGS,
                CoreConstants.FEATURE_MODEDIT_DEFAULT_COMPLETION,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_GRADE_OUTCOMES,
            ],
            isEnabled: (siteId) => activities.isPluginEnabled(siteId),
            download: AddonModH5PActivityPrefetchHandler,
            sync: AddonModH5PActivitySyncProvider,
            links: { others: [AddonModH5PActivityReportLinkHandler] },
        });
    }
}
