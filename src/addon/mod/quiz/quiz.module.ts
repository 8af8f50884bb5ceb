import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/course/classes/register-activity';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonModQuizAccessRuleDelegate } from './providers/access-rules-delegate';
import { AddonModQuizProvider } from './providers/quiz';
import { AddonModQuizPrefetchHandler } from './providers/quiz-download';
import { AddonModQuizHelperProvider } from './providers/quiz-helper';
import { AddonModQuizOfflineProvider } from './providers/quiz-offline';
import { AddonModQuizSyncProvider } from './providers/quiz-sync';

const PAGES = {
    AddonModQuizPreflightModalPage: () => import('./pages/preflight/preflight').then((m) => m.AddonModQuizPreflightModalPage),
    AddonModQuizPlayerPage: () => import('./pages/player/player').then((m) => m.AddonModQuizPlayerPage),
    AddonModQuizReviewPage: () => import('./pages/review/review').then((m) => m.AddonModQuizReviewPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The services that scripts of sites may use. */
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
            ],
            download: AddonModQuizPrefetchHandler,
            sync: AddonModQuizSyncProvider,
            links: {},
        });
    }
}
