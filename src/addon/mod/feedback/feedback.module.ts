import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonModFeedbackProvider } from './providers/feedback';
import { AddonModFeedbackPrefetchHandler } from './providers/feedback-download';
import { AddonModFeedbackHelperProvider } from './providers/feedback-helper';
import { AddonModFeedbackOfflineProvider } from './providers/feedback-offline';
import { AddonModFeedbackSyncProvider } from './providers/feedback-sync';
import {
    AddonModFeedbackAnalysisLinkHandler,
    AddonModFeedbackCompleteLinkHandler,
    AddonModFeedbackPrintLinkHandler,
    AddonModFeedbackShowEntriesLinkHandler,
    AddonModFeedbackShowNonRespondentsLinkHandler,
} from './providers/link-handlers';
import { AddonModFeedbackPushClickHandler } from './providers/push-click-handler';

const PAGES = {
    AddonModFeedbackAttemptPage: () => import('./pages/attempt/attempt').then((m) => m.AddonModFeedbackAttemptPage),
    AddonModFeedbackFormPage: () => import('./pages/form/form').then((m) => m.AddonModFeedbackFormPage),
    AddonModFeedbackNonRespondentsPage: () =>
        import('./pages/non-respondents/non-respondents').then((m) => m.AddonModFeedbackNonRespondentsPage),
    AddonModFeedbackRespondentsPage: () =>
        import('./pages/respondents/respondents').then((m) => m.AddonModFeedbackRespondentsPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_FEEDBACK_PROVIDERS = [
    AddonModFeedbackProvider,
    AddonModFeedbackHelperProvider,
    AddonModFeedbackSyncProvider,
    AddonModFeedbackOfflineProvider,
] as const;

@NgModule()
export class AddonModFeedbackModule {
    constructor() {
        const feedbacks = inject(AddonModFeedbackProvider);
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'feedback',
            name: 'AddonModFeedback',
            component: () => import('./components/index/index').then((m) => m.AddonModFeedbackIndexComponent),
            features: [CoreConstants.FEATURE_GROUPS, CoreConstants.FEATURE_GROUPINGS, CoreConstants.FEATURE_COMPLETION_HAS_RULES],
            isEnabled: (siteId) => feedbacks.isPluginEnabled(siteId),
            download: AddonModFeedbackPrefetchHandler,
            sync: AddonModFeedbackSyncProvider,
            links: {
                others: [
                    AddonModFeedbackAnalysisLinkHandler,
                    AddonModFeedbackShowEntriesLinkHandler,
                    AddonModFeedbackShowNonRespondentsLinkHandler,
                    AddonModFeedbackCompleteLinkHandler,
                    AddonModFeedbackPrintLinkHandler,
                ],
            },
        });
        inject(CorePushNotificationsDelegate).registerClickHandler(inject(AddonModFeedbackPushClickHandler));
    }
}
