import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';
import { CorePages } from '@navigation/pages';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';

import { AddonBadgesBadgeLinkHandler } from './providers/badge-link-handler';
import { AddonBadgesProvider } from './providers/badges';
import { AddonBadgesMyBadgesLinkHandler } from './providers/mybadges-link-handler';
import { AddonBadgesPushClickHandler } from './providers/push-click-handler';
import { AddonBadgesUserHandler } from './providers/user-handler';

const PAGES = {
    AddonBadgesIssuedBadgePage: () => import('./pages/issued-badge/issued-badge').then((m) => m.AddonBadgesIssuedBadgePage),
    AddonBadgesUserBadgesPage: () => import('./pages/user-badges/user-badges').then((m) => m.AddonBadgesUserBadgesPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_BADGES_PROVIDERS = [AddonBadgesProvider] as const;

@NgModule()
export class AddonBadgesModule {
    constructor() {
        inject(CorePages).register(PAGES);
        // Many are given for what somebody completes.
        inject(CoreConcernedAnswersProvider).registerForCourses(() => [AddonBadgesProvider.ROOT_CACHE_KEY]);
        inject(CoreUserDelegate).registerHandler(inject(AddonBadgesUserHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(AddonBadgesMyBadgesLinkHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(AddonBadgesBadgeLinkHandler));
        inject(CorePushNotificationsDelegate).registerClickHandler(inject(AddonBadgesPushClickHandler));
    }
}
