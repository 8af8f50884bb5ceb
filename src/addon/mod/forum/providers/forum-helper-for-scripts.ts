import { inject, Service } from '@angular/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreError } from '@classes/error';
import type { CoreAttachment } from '@core/fileuploader/classes/file-list';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModForumHelperProvider } from './forum-helper';
import type { AddonModForumOfflineDiscussionOptions } from './forum-offline';
import type { AddonModForumData, AddonModForumDiscussion } from './records';

/** What scripts of sites find in `AddonModForumHelperProvider` besides its own operations, or in another form. */
@Service()
export class AddonModForumHelperProviderForScripts {
    private readonly helper = inject(AddonModForumHelperProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** Gives the ids of the new discussions, or null if they wait to be sent. */
    async addNewDiscussion(
        forumId: number,
        name: string,
        courseId: number,
        subject: string,
        message: string,
        attachments: CoreAttachment[] = [],
        options: Partial<AddonModForumOfflineDiscussionOptions> = {},
        groupIds: number[] = [0],
        timeCreated?: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<number[] | null> {
        const { discussionIds } = await this.helper.addNewDiscussion(
            { id: forumId, name, course: courseId } as AddonModForumData,
            {
                subject,
                message,
                files: attachments,
                groupIds: groupIds.length ? groupIds : [0],
                isSubscribed: !!options.discussionsubscribe,
                isPinned: !!options.discussionpinned,
            },
            siteId,
            timeCreated,
        );

        return discussionIds.length ? discussionIds : null;
    }

    async getDiscussionById(
        forumId: number,
        cmId: number,
        discussionId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<AddonModForumDiscussion> {
        const discussion = await this.helper.findDiscussion(forumId, cmId, discussionId, siteId);
        if (!discussion) {
            throw new CoreError();
        }

        return discussion;
    }

    isDueDateReached({ duedate = 0 }: AddonModForumData): boolean {
        return duedate > 0 && duedate <= CoreSiteClock.instance.getLastSecond(undefined, 0, duedate);
    }
}
