import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModForumProvider } from './forum';
import { readDiscussionParams } from './link-handlers';

/** Opens the discussion of a notification about a new post. */
@Service()
export class AddonModForumPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonModForumPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModForum';

    private readonly forums = inject(AddonModForumProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    handles({ notif, brelvocomponent, name }: CorePushNotificationsNotificationData): boolean {
        return this.utils.isTrueOrOne(notif) && brelvocomponent === 'mod_forum' && name === 'posts';
    }

    async handleClick(
        { contexturl = '', customdata, courseid, site }: CorePushNotificationsNotificationData,
        nav?: NavController,
    ): Promise<void> {
        const params = readDiscussionParams(this.urls.extractUrlParams(contexturl), customdata, courseid);
        // What is stored was read before the post was written.
        await this.utils.ignoreErrors(this.forums.invalidateDiscussionPosts(params.discussionId, site));
        await this.links.goInSite(nav, 'AddonModForumDiscussionPage', params, site);
    }
}
