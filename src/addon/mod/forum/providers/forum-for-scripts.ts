import { inject, Service } from '@angular/core';

import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import type { AddonModForumOfflineReplyOptions } from './forum-offline';
import { AddonModForumProvider } from './forum';
import { AddonModForumSyncProvider } from './forum-sync';
import type { AddonModForumDiscussion, AddonModForumPost, AddonModForumReadOptions } from './records';

/** What scripts of sites find in `AddonModForumProvider` besides its own operations, or in another form. */
@Service()
export class AddonModForumProviderForScripts {
    private readonly forums = inject(AddonModForumProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModForumSyncProvider);

    /** Gives whether the site has the reply. One with a draft area of the site never waits: the site would forget the area. */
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
        allowOffline = true,
    ): Promise<boolean> {
        if (!allowOffline || Number(options.attachmentsid)) {
            return !!(await this.forums.replyPostOnline(postId, subject, message, options, siteId));
        }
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

    /** The discussions of several pages, all by default. Never fails: `error` tells whether some are missing. */
    async getDiscussionsInPages(
        forumId: number,
        { numPages = -1, page = 0, ...options }: AddonModForumReadOptions & { numPages?: number } = {},
    ): Promise<{ discussions: AddonModForumDiscussion[]; error: boolean }> {
        const discussions: AddonModForumDiscussion[] = [];
        try {
            for (let canLoadMore = numPages !== 0; canLoadMore; page++, numPages--) {
                const answer = await this.forums.getDiscussions(forumId, { ...options, page });
                discussions.push(...answer.discussions);
                canLoadMore = answer.canLoadMore && numPages !== 1;
            }
        } catch {
            return { discussions, error: true };
        }

        return { discussions, error: false };
    }

    getDiscussionPost(
        _forumId: number,
        discussionId: number,
        postId: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModForumPost> {
        return this.forums.getDiscussionPost(discussionId, postId, options);
    }

    isGetDiscussionPostsAvailable(site: CoreSite | undefined = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('mod_forum_get_discussion_posts');
    }

    isGetDiscussionPostAvailable(): boolean {
        return !!this.sites.getCurrentSite()?.wsAvailable('mod_forum_get_discussion_post');
    }

    invalidateAccessInformation(forumId: number, siteId?: string): Promise<void> {
        return this.forums.records.invalidateAnswers(`${forumId}:access`, siteId);
    }

    invalidateDiscussionPosts(discussionId: number, _forumId?: number, siteId?: string): Promise<void> {
        return this.forums.invalidateDiscussionPosts(discussionId, siteId);
    }

    invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.forums.records.invalidateContent(moduleId, courseId, siteId);
    }
}
