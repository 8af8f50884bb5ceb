import { inject, Service } from '@angular/core';

import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import { combineResults, type CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModForumOfflineProvider } from './forum-offline';
import { AddonModForumSyncProvider } from './forum-sync';

/** What scripts of sites find in `AddonModForumSyncProvider` besides its own operations. A forum sends all that waits in it. */
@Service()
export class AddonModForumSyncProviderForScripts {
    private readonly offline = inject(AddonModForumOfflineProvider);
    private readonly ratings = inject(CoreRatingSyncProvider);
    private readonly sync = inject(AddonModForumSyncProvider);

    syncAllForums(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }

    syncForumDiscussions(forumId: number, _userId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(forumId, siteId);
    }

    async syncForumDiscussionsIfNeeded(forumId: number, _userId?: number, siteId?: string): Promise<CoreSyncResult | undefined> {
        return (await this.sync.isSyncNeeded(forumId, siteId)) ? this.sync.syncActivity(forumId, siteId) : undefined;
    }

    syncForumReplies(forumId: number, _userId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(forumId, siteId);
    }

    async syncDiscussionReplies(discussionId: number, _userId?: number, siteId?: string): Promise<CoreSyncResult> {
        const [reply] = await this.offline.getDiscussionReplies(discussionId, siteId);

        return reply ? this.sync.syncActivity(reply.forumid, siteId) : { warnings: [], updated: false };
    }

    /** What waits is always due. */
    syncDiscussionRepliesIfNeeded(discussionId: number, userId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.syncDiscussionReplies(discussionId, userId, siteId);
    }

    async syncRatings(cmId?: number, discussionId?: number, _force?: boolean, siteId?: string): Promise<CoreSyncResult> {
        const filter = { ...AddonModForumSyncProvider.RATED, instanceId: cmId, itemSetId: discussionId };

        return combineResults(await this.ratings.syncRatings(filter, siteId));
    }
}
