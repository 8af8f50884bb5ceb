import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonModLessonProvider } from './providers/lesson';
import { AddonModLessonPrefetchHandler } from './providers/lesson-download';
import { AddonModLessonOfflineProvider } from './providers/lesson-offline';
import { AddonModLessonSyncProvider } from './providers/lesson-sync';
import { AddonModLessonGradeLinkHandler, AddonModLessonReportLinkHandler } from './providers/link-handlers';
import { AddonModLessonPushClickHandler } from './providers/push-click-handler';

const PAGES = {
    AddonModLessonMenuModalPage: () => import('./pages/menu-modal/menu-modal').then((m) => m.AddonModLessonMenuModalPage),
    AddonModLessonPasswordModalPage: () =>
        import('./pages/password-modal/password-modal').then((m) => m.AddonModLessonPasswordModalPage),
    AddonModLessonPlayerPage: () => import('./pages/player/player').then((m) => m.AddonModLessonPlayerPage),
    AddonModLessonUserRetakePage: () => import('./pages/user-retake/user-retake').then((m) => m.AddonModLessonUserRetakePage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_LESSON_PROVIDERS = [
    AddonModLessonProvider,
    AddonModLessonOfflineProvider,
    AddonModLessonSyncProvider,
] as const;

@NgModule()
export class AddonModLessonModule {
    constructor() {
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'lesson',
            name: 'AddonModLesson',
            component: () => import('./components/index/index').then((m) => m.AddonModLessonIndexComponent),
            features: [
                CoreConstants.FEATURE_GROUPS,
                CoreConstants.FEATURE_GROUPINGS,
                CoreConstants.FEATURE_COMPLETION_HAS_RULES,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_GRADE_OUTCOMES,
            ],
            download: AddonModLessonPrefetchHandler,
            sync: AddonModLessonSyncProvider,
            links: {
                getPageParams: ({ userpassword }) => (userpassword ? { userpassword } : undefined),
                others: [AddonModLessonGradeLinkHandler, AddonModLessonReportLinkHandler],
            },
        });
        inject(CorePushNotificationsDelegate).registerClickHandler(inject(AddonModLessonPushClickHandler));
    }
}
