import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import type { AddonModForumOfflineReplyOptions } from './forum-offline';
import { AddonModForumSyncProvider } from './forum-sync';

/** What scripts of sites find in `AddonModForumProvider` besides its own operations. */
@Service()
export class AddonModForumProviderForScripts {
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModForumSyncProvider);

    /** Gives whether the site has the reply. */
    async replyPost(
        postId: number,
        discussionId: number,
        forumId: number,
        name: string,
        courseId: number,
        subject: string,
        message: string,
        options: AddonModForumOfflineReplyOptions = {},
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<boolean> {
        const site = await this.sites.getSite(siteId);
        const row = {
            postid: postId,
            discussionid: discussionId,
            forumid: forumId,
            name,
            courseid: courseId,
            subject,
            message,
            options,
            userid: site.getUserId(),
            timecreated: Date.now(),
        };

        return (await this.sync.replies.submit(row, siteId)).sent;
    }
}
