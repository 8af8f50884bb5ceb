import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CoreTagAreaDelegate } from '@core/tag/providers/area-delegate';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonModForumProvider } from './providers/forum';
import { AddonModForumPrefetchHandler } from './providers/forum-download';
import { AddonModForumHelperProvider } from './providers/forum-helper';
import { AddonModForumOfflineProvider } from './providers/forum-offline';
import { AddonModForumSyncProvider } from './providers/forum-sync';
import { AddonModForumDiscussionLinkHandler, AddonModForumPostLinkHandler } from './providers/link-handlers';
import { AddonModForumPushClickHandler } from './providers/push-click-handler';
import { AddonModForumTagAreaHandler } from './providers/tag-area-handler';
import { AddonModForumUnreadBadge } from './providers/unread-badge';

const PAGES = {
    AddonModForumDiscussionPage: () => import('./pages/discussion/discussion').then((m) => m.AddonModForumDiscussionPage),
    AddonModForumEditPostPage: () => import('./pages/edit-post/edit-post').then((m) => m.AddonModForumEditPostPage),
    AddonModForumNewDiscussionPage: () =>
        import('./pages/new-discussion/new-discussion').then((m) => m.AddonModForumNewDiscussionPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_FORUM_PROVIDERS = [
    AddonModForumProvider,
    AddonModForumOfflineProvider,
    AddonModForumHelperProvider,
    AddonModForumSyncProvider,
] as const;

@NgModule()
export class AddonModForumModule {
    constructor() {
        const unreadBadge = inject(AddonModForumUnreadBadge);
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'forum',
            name: 'AddonModForum',
            component: () => import('./components/index/index').then((m) => m.AddonModForumIndexComponent),
            features: [
                CoreConstants.FEATURE_GROUPS,
                CoreConstants.FEATURE_GROUPINGS,
                CoreConstants.FEATURE_COMPLETION_HAS_RULES,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_GRADE_OUTCOMES,
                CoreConstants.FEATURE_RATE,
                CoreConstants.FEATURE_PLAGIARISM,
            ],
            fillRow: (row, module, courseId, forCoursePage) => {
                if (forCoursePage) {
                    unreadBadge.fill(row, module, courseId);
                }
            },
            download: AddonModForumPrefetchHandler,
            sync: AddonModForumSyncProvider,
            links: { instanceIdParam: 'f', others: [AddonModForumDiscussionLinkHandler, AddonModForumPostLinkHandler] },
        });
        inject(CorePushNotificationsDelegate).registerClickHandler(inject(AddonModForumPushClickHandler));
        inject(CoreTagAreaDelegate).registerHandler(inject(AddonModForumTagAreaHandler));
    }
}
