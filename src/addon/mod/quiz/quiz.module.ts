import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CorePages } from '@navigation/pages';
import { CoreSiteGuards } from '@providers/site/guards';
import { CoreConstants } from '@singletons/constants';

import { AddonModQuizAccessRuleDelegate } from './providers/access-rules-delegate';
import { AddonModQuizEndings } from './providers/endings';
import { AddonModQuizGradeLinkHandler, AddonModQuizReviewLinkHandler } from './providers/link-handlers';
import { AddonModQuizPushClickHandler } from './providers/push-click-handler';
import { AddonModQuizProvider } from './providers/quiz';
import { AddonModQuizPrefetchHandler } from './providers/quiz-download';
import { AddonModQuizHelperProvider } from './providers/quiz-helper';
import { AddonModQuizOfflineProvider } from './providers/quiz-offline';
import { AddonModQuizSyncProvider } from './providers/quiz-sync';

const PAGES = {
    AddonModQuizAttemptPage: () => import('./pages/attempt/attempt').then((m) => m.AddonModQuizAttemptPage),
    AddonModQuizPreflightModalPage: () => import('./pages/preflight/preflight').then((m) => m.AddonModQuizPreflightModalPage),
    AddonModQuizNavigationModalPage: () => import('./pages/navigation/navigation').then((m) => m.AddonModQuizNavigationModalPage),
    AddonModQuizPlayerPage: () => import('./pages/player/player').then((m) => m.AddonModQuizPlayerPage),
    AddonModQuizReviewPage: () => import('./pages/review/review').then((m) => m.AddonModQuizReviewPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_QUIZ_PROVIDERS = [
    AddonModQuizProvider,
    AddonModQuizOfflineProvider,
    AddonModQuizSyncProvider,
    AddonModQuizHelperProvider,
    AddonModQuizAccessRuleDelegate,
] as const;

@NgModule()
export class AddonModQuizModule {
    constructor() {
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'quiz',
            name: 'AddonModQuiz',
            component: () => import('./components/index/index').then((m) => m.AddonModQuizIndexComponent),
            features: [
                CoreConstants.FEATURE_GROUPS,
                CoreConstants.FEATURE_GROUPINGS,
                CoreConstants.FEATURE_COMPLETION_HAS_RULES,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_GRADE_OUTCOMES,
                CoreConstants.FEATURE_CONTROLS_GRADE_VISIBILITY,
                CoreConstants.FEATURE_USES_QUESTIONS,
            ],
            download: AddonModQuizPrefetchHandler,
            sync: AddonModQuizSyncProvider,
            links: {
                instanceIdParam: 'q',
                others: [AddonModQuizGradeLinkHandler, AddonModQuizReviewLinkHandler],
            },
        });
        inject(CoreSiteGuards).add(inject(AddonModQuizEndings));
        inject(CorePushNotificationsDelegate).registerClickHandler(inject(AddonModQuizPushClickHandler));
    }
}
