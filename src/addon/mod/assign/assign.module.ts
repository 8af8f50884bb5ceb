import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonModAssignProvider } from './providers/assign';
import { AddonModAssignPrefetchHandler } from './providers/assign-download';
import { AddonModAssignHelperProvider } from './providers/assign-helper';
import { AddonModAssignOfflineProvider } from './providers/assign-offline';
import { AddonModAssignSyncProvider } from './providers/assign-sync';
import { AddonModAssignFeedbackDelegate } from './providers/feedback-delegate';
import { AddonModAssignPushClickHandler } from './providers/push-click-handler';
import { AddonModAssignSubmissionDelegate } from './providers/submission-delegate';

const PAGES = {
    AddonModAssignSubmissionListPage: () =>
        import('./pages/submission-list/submission-list').then((m) => m.AddonModAssignSubmissionListPage),
    AddonModAssignSubmissionReviewPage: () =>
        import('./pages/submission-review/submission-review').then((m) => m.AddonModAssignSubmissionReviewPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_ASSIGN_PROVIDERS = [
    AddonModAssignProvider,
    AddonModAssignOfflineProvider,
    AddonModAssignSyncProvider,
    AddonModAssignHelperProvider,
    AddonModAssignFeedbackDelegate,
    AddonModAssignSubmissionDelegate,
] as const;

@NgModule()
export class AddonModAssignModule {
    constructor() {
        const assignments = inject(AddonModAssignProvider);
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'assign',
            name: 'AddonModAssign',
            component: () => import('./components/index/index').then((m) => m.AddonModAssignIndexComponent),
            features: [
                CoreConstants.FEATURE_GROUPS,
                CoreConstants.FEATURE_GROUPINGS,
                CoreConstants.FEATURE_COMPLETION_HAS_RULES,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_GRADE_OUTCOMES,
                CoreConstants.FEATURE_ADVANCED_GRADING,
                CoreConstants.FEATURE_PLAGIARISM,
                CoreConstants.FEATURE_COMMENT,
            ],
            isEnabled: (siteId) => assignments.isPluginEnabled(siteId),
            download: AddonModAssignPrefetchHandler,
            sync: AddonModAssignSyncProvider,
            links: {},
        });
        inject(CorePushNotificationsDelegate).registerClickHandler(inject(AddonModAssignPushClickHandler));
    }
}
