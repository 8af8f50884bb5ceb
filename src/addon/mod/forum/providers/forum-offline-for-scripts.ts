import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { AddonModForumProvider } from './forum';
import {
    type AddonModForumOfflineDiscussionEntry,
    type AddonModForumOfflineDiscussionOptions,
    AddonModForumOfflineProvider,
    type AddonModForumOfflineReplyEntry,
    type AddonModForumOfflineReplyOptions,
} from './forum-offline';

/** What scripts of sites find in `AddonModForumOfflineProvider` besides its own operations. */
@Service()
export class AddonModForumOfflineProviderForScripts {
    private readonly offline = inject(AddonModForumOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);

    async addNewDiscussion(
        forumId: number,
        name: string,
        courseId: number,
        subject: string,
        message: string,
        options: AddonModForumOfflineDiscussionOptions = { discussionsubscribe: false },
        groupId = 0,
        timeCreated = Date.now(),
        siteId?: string,
    ): Promise<void> {
        const row = {
            forumid: forumId,
            name,
            courseid: courseId,
            subject,
            message,
            options,
            groupid: groupId || AddonModForumProvider.ALL_PARTICIPANTS,
            userid: await this.getUserId(siteId),
            timecreated: timeCreated,
        };
        await this.offline.discussions.put(row, siteId);
    }

    async replyPost(
        postId: number,
        discussionId: number,
        forumId: number,
        name: string,
        courseId: number,
        subject: string,
        message: string,
        options: AddonModForumOfflineReplyOptions = {},
        siteId?: string,
    ): Promise<void> {
        const row = {
            postid: postId,
            discussionid: discussionId,
            forumid: forumId,
            name,
            courseid: courseId,
            subject,
            message,
            options,
            userid: await this.getUserId(siteId),
            timecreated: Date.now(),
        };
        // A newer reply of a script takes the place of the one before.
        await this.offline.replies.replace({ postid: postId, userid: row.userid }, row, siteId);
    }

    getAllNewDiscussions(siteId?: string): Promise<AddonModForumOfflineDiscussionEntry[]> {
        return this.offline.discussions.getAll({}, siteId);
    }

    getAllReplies(siteId?: string): Promise<AddonModForumOfflineReplyEntry[]> {
        return this.offline.replies.getAll({}, siteId);
    }

    async hasForumReplies(forumId: number, siteId?: string): Promise<boolean> {
        return (await this.offline.getForumReplies(forumId, siteId)).length > 0;
    }

    async deleteNewDiscussion(forumId: number, timeCreated: number, siteId?: string): Promise<void> {
        const userid = await this.getUserId(siteId);
        await this.offline.discussions.delete({ forumid: forumId, timecreated: timeCreated, userid }, siteId);
    }

    async deleteReply(postId: number, siteId?: string): Promise<void> {
        const userid = await this.getUserId(siteId);
        const rows = await this.offline.replies.getAll({ postid: postId, userid }, siteId);
        await Promise.all(
            rows.map(({ timecreated }) => this.offline.replies.delete({ postid: postId, userid, timecreated }, siteId)),
        );
    }

    private async getUserId(siteId?: string): Promise<number> {
        return (await this.sites.getSite(siteId)).getUserId();
    }
}
