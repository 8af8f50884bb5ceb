import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreTagAreaDelegate } from '@core/tag/providers/area-delegate';
import { CorePages } from '@navigation/pages';
import { CoreEventsProvider } from '@providers/events';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserOfflineProvider } from './providers/offline';
import { CoreUserParticipantsCourseOptionHandler } from './providers/participants-course-option-handler';
import { CoreUserParticipantsLinkHandler } from './providers/participants-link-handler';
import { CoreUserProfileFieldDelegate } from './providers/profile-field-delegate';
import { CoreUserProfileLinkHandler } from './providers/profile-link-handler';
import { CoreUserProfileMailHandler } from './providers/profile-mail-handler';
import { CoreUserSyncProvider } from './providers/sync';
import { CoreUserTagAreaHandler } from './providers/tag-area-handler';
import { CoreUserProvider } from './providers/user';
import { CoreUserDelegate } from './providers/user-delegate';
import { CoreUserHelperProvider } from './providers/user-helper';

const PAGES = {
    CoreUserAboutPage: () => import('./pages/about/about').then((m) => m.CoreUserAboutPage),
    CoreUserParticipantsPage: () => import('./pages/participants/participants').then((m) => m.CoreUserParticipantsPage),
    CoreUserProfilePage: () => import('./pages/profile/profile').then((m) => m.CoreUserProfilePage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_USER_PROVIDERS = [
    CoreUserDelegate,
    CoreUserProfileFieldDelegate,
    CoreUserProvider,
    CoreUserHelperProvider,
    CoreUserOfflineProvider,
    CoreUserSyncProvider,
] as const;

@NgModule()
export class CoreUserModule {
    constructor() {
        const users = inject(CoreUserProvider);
        const utils = inject(CoreUtilsProvider);
        inject(CorePages).register(PAGES);
        // From the start on, it sends what waits.
        inject(CoreUserSyncProvider);
        inject(CoreUserDelegate).registerHandler(inject(CoreUserProfileMailHandler));
        inject(CoreCourseOptionsDelegate).registerHandler(inject(CoreUserParticipantsCourseOptionHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreUserProfileLinkHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreUserParticipantsLinkHandler));
        inject(CoreTagAreaDelegate).registerHandler(inject(CoreUserTagAreaHandler));
        inject(CoreEventsProvider).on(CoreEventsProvider.USER_DELETED, ({ params, siteId }) => {
            const userId = getUserId(params);
            if (userId > 0) {
                void utils.ignoreErrors(users.deleteStoredUser(userId, siteId));
            }
        });
    }
}

/** The user whom the site no longer has, by the request in which it said so. */
function getUserId(params: Record<string, unknown> = {}): number {
    const { userid, userids, field, values, userlist } = params as {
        userid?: number;
        userids?: number[];
        field?: string;
        values?: number[];
        userlist?: { userid: number }[];
    };

    return Number(userid || userids?.[0] || (field === 'id' && values?.[0]) || userlist?.[0]?.userid) || 0;
}
