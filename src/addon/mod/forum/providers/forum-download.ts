import { inject, Service } from '@angular/core';

import type { CoreActivityWSOptions } from '@providers/sites/records';
import { inParts } from '@providers/utils/promises';
import type { CoreWSExternalFile } from '@providers/ws/records';
import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreRatingProvider } from '@core/rating/providers/rating';
import type { CoreRatingInfo } from '@core/rating/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';

import { AddonModForumProvider } from './forum';
import {
    AddonModForumData,
    AddonModForumDiscussion,
    AddonModForumDiscussionsPage,
    AddonModForumPost,
    AddonModForumReadOptions,
} from './records';

/** How many pages of discussions are kept in the user's order: those that anybody is likely to look for on the way. */
const PAGES = 5;
/** How many discussions are asked for at the same time. */
const AT_ONCE = 5;

/** Downloads forums: the discussions that people spoke in last, with all their posts and files. */
@Service()
export class AddonModForumPrefetchHandler extends CoreCourseActivityDownload<AddonModForumData> {
    override readonly updatesNames = /^configuration$|^.*files$|^discussions$/;

    private readonly forums = inject(AddonModForumProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly ratings = inject(CoreRatingProvider);
    private readonly users = inject(CoreUserProvider);

    constructor() {
        super(inject(AddonModForumProvider).records);
    }

    protected async downloadAnswers(forum: AddonModForumData, options: CoreCourseDownloadOptions): Promise<CoreWSExternalFile[]> {
        const [discussions] = await Promise.all([
            this.readDiscussions(forum, options),
            this.forums.getAccessInformation(forum.id, options),
            this.readGroups(forum, options),
        ]);
        const { posts, ratings } = await this.readPosts(discussions, options);
        if (forum.assessed) {
            await this.ratings.prefetchRatings(
                { contextLevel: 'module', instanceId: forum.cmid },
                Number(forum.scale),
                this.ratings.mergeRatingInfos(ratings) ?? undefined,
                forum.course,
                options.siteId,
            );
        }
        await this.utils.ignoreErrors(
            this.users.prefetchUserAvatars(
                posts.map(({ author }) => ({ userpictureurl: author.urls?.profileimage })),
                'userpictureurl',
                options.siteId,
            ),
        );

        return this.getFilesOf(posts);
    }

    protected override async listFiles(forum: AddonModForumData, options: CoreActivityWSOptions): Promise<CoreWSExternalFile[]> {
        return this.getFilesOf((await this.readFirst(forum, options)).discussions);
    }

    protected override async hasMoreFiles(forum: AddonModForumData, options: CoreActivityWSOptions): Promise<boolean> {
        const { canLoadMore, discussions } = await this.readFirst(forum, options);

        return canLoadMore || discussions.some(({ numreplies }) => Number(numreplies));
    }

    /** The discussions that stand first come with the files of their first posts. */
    private async readFirst({ id }: AddonModForumData, options: CoreActivityWSOptions): Promise<AddonModForumDiscussionsPage> {
        const { value } = await this.forums.getChosenSortOrder(options.siteId);

        return this.forums.getDiscussions(id, { ...options, sortOrder: value });
    }

    private getFilesOf(
        posts: Partial<Pick<AddonModForumPost, 'attachments' | 'message' | 'messageinlinefiles'>>[],
    ): CoreWSExternalFile[] {
        return posts.flatMap(({ attachments = [], message, messageinlinefiles }) => [
            ...(attachments as CoreWSExternalFile[]),
            ...this.fileTexts.getFilesOfText(message, messageinlinefiles),
        ]);
    }

    private async readPosts(
        discussions: AddonModForumDiscussion[],
        options: CoreActivityWSOptions,
    ): Promise<{ posts: AddonModForumPost[]; ratings: (CoreRatingInfo | undefined)[] }> {
        const answers = await inParts(
            discussions,
            ({ discussion }) => this.forums.getDiscussionPosts(discussion, options),
            AT_ONCE,
        );

        return { posts: answers.flatMap((answer) => answer.posts), ratings: answers.map(({ ratinginfo }) => ratinginfo) };
    }

    /** In the order that the user chose, and what stands first in the others, since they can be chosen offline too. */
    private async readDiscussions(forum: AddonModForumData, options: CoreActivityWSOptions): Promise<AddonModForumDiscussion[]> {
        const chosen = await this.forums.getChosenSortOrder(options.siteId);
        const lists = await Promise.all(
            this.forums
                .getAvailableSortOrders()
                .map(({ value }) =>
                    this.readPages(forum.id, value === chosen.value ? PAGES : 1, { ...options, sortOrder: value }),
                ),
        );

        return [...new Map(lists.flat().map((discussion) => [discussion.discussion, discussion])).values()];
    }

    private async readPages(
        forumId: number,
        pages: number,
        options: AddonModForumReadOptions,
    ): Promise<AddonModForumDiscussion[]> {
        const found: AddonModForumDiscussion[] = [];
        for (let page = 0; page < pages; page++) {
            const { discussions, canLoadMore } = await this.forums.getDiscussions(forumId, { ...options, page });
            found.push(...discussions);
            if (!canLoadMore) {
                break;
            }
        }

        return found;
    }

    /** What the form for a new discussion asks for. */
    private async readGroups(forum: AddonModForumData, options: CoreCourseDownloadOptions): Promise<void> {
        // Some sites refuse to tell. Then the site decides when it gets a discussion.
        const mayWrite = async (group?: number): Promise<boolean> => {
            try {
                const answer =
                    group === undefined
                        ? this.forums.canAddDiscussionToAll(forum.id, options)
                        : this.forums.canAddDiscussion(forum.id, group, options);

                return (await answer).status;
            } catch (error) {
                if (this.utils.isWebServiceError(error)) {
                    return false;
                }
                throw error;
            }
        };
        const [{ groups }, status] = await Promise.all([
            this.groups.getActivityAllowedGroupsIfEnabled(forum.cmid, undefined, options.siteId, true),
            mayWrite(),
        ]);
        if (!status) {
            await Promise.all(groups.map(({ id }) => mayWrite(id)));
        }
    }
}
