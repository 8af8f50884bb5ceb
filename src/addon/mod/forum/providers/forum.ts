import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import { AddonModForumEvents } from './events';
import { AddonModKnownForums } from './known-forums';
import { convertOldPost, convertTags } from './post-formats';
import {
    AddonModForumAccessInformation,
    AddonModForumCanAddDiscussion,
    AddonModForumData,
    AddonModForumDiscussion,
    AddonModForumDiscussionsPage,
    AddonModForumOldPost,
    AddonModForumPost,
    AddonModForumPosts,
    AddonModForumPostTag,
    AddonModForumReadOptions,
    AddonModForumSortOrder,
} from './records';

const GET_DISCUSSIONS = 'mod_forum_get_forum_discussions';
const GET_DISCUSSIONS_OLD = 'mod_forum_get_forum_discussions_paginated';
const GET_POST = 'mod_forum_get_discussion_post';
const GET_POSTS = 'mod_forum_get_discussion_posts';
const GET_POSTS_OLD = 'mod_forum_get_forum_discussion_posts';

/** Reads forums, and tells the site what the user does in them. */
@Service()
export class AddonModForumProvider {
    static readonly COMPONENT = 'bvaModForum';
    static readonly ROOT_CACHE_KEY = 'bvaModForum:';

    // How scripts of sites know what stands in `events.ts`.
    static readonly NEW_DISCUSSION_EVENT = AddonModForumEvents.NEW_DISCUSSION;
    static readonly REPLY_DISCUSSION_EVENT = AddonModForumEvents.REPLY_DISCUSSION;
    static readonly CHANGE_DISCUSSION_EVENT = AddonModForumEvents.CHANGE_DISCUSSION;
    static readonly VIEW_DISCUSSION_EVENT = AddonModForumEvents.VIEW_DISCUSSION;
    static readonly MARK_READ_EVENT = AddonModForumEvents.MARK_READ;

    static readonly DISCUSSIONS_PER_PAGE = 20;

    static readonly SORTORDER_LASTPOST_DESC = 1;
    static readonly SORTORDER_LASTPOST_ASC = 2;
    static readonly SORTORDER_CREATED_DESC = 3;
    static readonly SORTORDER_CREATED_ASC = 4;
    static readonly SORTORDER_REPLIES_DESC = 5;
    static readonly SORTORDER_REPLIES_ASC = 6;
    static readonly PREFERENCE_SORTORDER = 'forum_discussionlistsortorder';

    /** The group of what is for everybody. */
    static readonly ALL_PARTICIPANTS = -1;

    readonly records = new AddonModKnownForums(AddonModForumProvider.COMPONENT);

    private readonly groups = inject(CoreGroupsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    getCourseForums(courseId: number, options?: CoreActivityWSOptions): Promise<AddonModForumData[]> {
        return this.records.getAll(courseId, options);
    }

    /** That of a course module. */
    getForum(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModForumData> {
        return this.records.find(courseId, 'cmid', cmId, options);
    }

    getForumById(courseId: number, forumId: number, options?: CoreActivityWSOptions): Promise<AddonModForumData> {
        return this.records.find(courseId, 'id', forumId, options);
    }

    invalidateForumData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    /** Nothing is known of the user's rights on sites that do not tell them. */
    async getAccessInformation(forumId: number, options: CoreActivityWSOptions = {}): Promise<AddonModForumAccessInformation> {
        const method = 'mod_forum_get_forum_access_information';
        const site = await this.sites.getSite(options.siteId);

        return site.wsAvailable(method)
            ? this.records.read<AddonModForumAccessInformation>(`${forumId}:access`, method, { forumid: forumId }, {}, options)
            : {};
    }

    /** Whether the user may start a discussion in a group, and what may be done with it. */
    async canAddDiscussion(
        forumId: number,
        groupId: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModForumCanAddDiscussion> {
        const answer = await this.records.read<Partial<AddonModForumCanAddDiscussion>>(
            `${forumId}:canadd:${groupId}`,
            'mod_forum_can_add_discussion',
            { forumid: forumId, groupid: groupId },
            {},
            options,
        );

        return { status: false, canpindiscussions: false, cancreateattachment: true, ...answer };
    }

    canAddDiscussionToAll(forumId: number, options?: CoreActivityWSOptions): Promise<AddonModForumCanAddDiscussion> {
        return this.canAddDiscussion(forumId, AddonModForumProvider.ALL_PARTICIPANTS, options);
    }

    /** Whether a discussion for everybody shows to everybody: the oldest releases show it to nobody in a group. */
    isAllParticipantsFixed(): boolean {
        return !!this.sites.getCurrentSite()?.isVersionGreaterEqualThan('3.2');
    }

    isDiscussionListSortingAvailable(): boolean {
        return this.isAvailable(GET_DISCUSSIONS);
    }

    getAvailableSortOrders(): AddonModForumSortOrder[] {
        const orders = [
            { label: 'addon.mod_forum.discussionlistsortbylastpostdesc', value: AddonModForumProvider.SORTORDER_LASTPOST_DESC },
            { label: 'addon.mod_forum.discussionlistsortbylastpostasc', value: AddonModForumProvider.SORTORDER_LASTPOST_ASC },
            { label: 'addon.mod_forum.discussionlistsortbycreateddesc', value: AddonModForumProvider.SORTORDER_CREATED_DESC },
            { label: 'addon.mod_forum.discussionlistsortbycreatedasc', value: AddonModForumProvider.SORTORDER_CREATED_ASC },
            { label: 'addon.mod_forum.discussionlistsortbyrepliesdesc', value: AddonModForumProvider.SORTORDER_REPLIES_DESC },
            { label: 'addon.mod_forum.discussionlistsortbyrepliesasc', value: AddonModForumProvider.SORTORDER_REPLIES_ASC },
        ];

        return this.isDiscussionListSortingAvailable() ? orders : orders.slice(0, 1);
    }

    /** The one in which the user wants to see discussions: the first, until they choose another. */
    async getChosenSortOrder(siteId?: string): Promise<AddonModForumSortOrder> {
        const orders = this.getAvailableSortOrders();
        const value =
            orders.length > 1 &&
            (await this.users.getUserPreference(AddonModForumProvider.PREFERENCE_SORTORDER, siteId).catch(() => null));

        return orders.find((order) => order.value === Number(value)) ?? orders[0];
    }

    async getDiscussions(forumId: number, options: AddonModForumReadOptions = {}): Promise<AddonModForumDiscussionsPage> {
        const { sortOrder = AddonModForumProvider.SORTORDER_LASTPOST_DESC, page = 0, ...others } = options;
        const site = await this.sites.getSite(options.siteId);
        const isUsualOrder = sortOrder === AddonModForumProvider.SORTORDER_LASTPOST_DESC;
        const params = { forumid: forumId, page, perpage: AddonModForumProvider.DISCUSSIONS_PER_PAGE };
        const read = (method: string, order: object) =>
            this.records.read<{ discussions: AddonModForumDiscussion[] }>(
                this.getListName(forumId, sortOrder, page),
                method,
                { ...params, ...order },
                { discussions: [{ id: 0, discussion: 0, subject: '' }] },
                others,
            );
        const readOld = () => read(GET_DISCUSSIONS_OLD, { sortby: 'timemodified', sortdirection: 'DESC' });

        let answer: { discussions: AddonModForumDiscussion[] };
        if (site.wsAvailable(GET_DISCUSSIONS)) {
            answer = await read(GET_DISCUSSIONS, { sortorder: sortOrder }).catch((error) => {
                // The list may have been stored before the site was brought up to date.
                if (isUsualOrder && !this.utils.isWebServiceError(error)) {
                    return readOld().catch(() => Promise.reject(error));
                }
                throw error;
            });
        } else if (isUsualOrder) {
            answer = await readOld();
        } else {
            throw new CoreError();
        }
        this.storeUserData(answer.discussions, site.getId());

        return {
            discussions: answer.discussions,
            canLoadMore: answer.discussions.length >= AddonModForumProvider.DISCUSSIONS_PER_PAGE,
        };
    }

    /** Keys under which the lists are stored in which a discussion may stand: the first pages of all orders, or what follows. */
    getListKeys(forumId: number, isFirst: boolean, orders = [1, 2, 3, 4, 5, 6]): string[] {
        const getKey = (order: number, method: string) =>
            this.records.getAnswerKey(this.getListName(forumId, order, isFirst ? 0 : 1), method);

        return [
            getKey(AddonModForumProvider.SORTORDER_LASTPOST_DESC, GET_DISCUSSIONS_OLD),
            ...orders.map((order) => getKey(order, GET_DISCUSSIONS)),
        ];
    }

    /** Gives the discussions with the names of their groups. They stay without if the groups cannot be read. */
    async formatDiscussionsGroups<T extends { groupid: number; groupname?: string }>(
        cmId: number,
        discussions: readonly T[],
        siteId?: string,
    ): Promise<T[]> {
        const allowed = await this.groups.getActivityAllowedGroups(cmId, undefined, siteId).catch(() => ({ groups: [] }));
        const names = new Map(allowed.groups.map(({ id, name }) => [Number(id), name]));
        names.set(AddonModForumProvider.ALL_PARTICIPANTS, this.translate.instant('core.allparticipants'));

        return discussions.map((discussion) => ({
            ...discussion,
            groupname: names.get(Number(discussion.groupid)) ?? discussion.groupname,
        }));
    }

    async getDiscussionPosts(discussionId: number, options: CoreActivityWSOptions = {}): Promise<AddonModForumPosts> {
        const site = await this.sites.getSite(options.siteId);
        const read = <Post>(method: string) =>
            this.records.read<AddonModForumPosts>(
                `discussion${discussionId}`,
                method,
                { discussionid: discussionId },
                { posts: [{ id: 0, subject: '', message: '' }] },
                options,
            ) as Promise<{ posts: Post[] }>;

        let answer: AddonModForumPosts;
        if (site.wsAvailable(GET_POSTS)) {
            const { posts, ...others } = await read<AddonModForumPost>(GET_POSTS);
            answer = {
                ...others,
                posts: posts.map((post) => ({
                    ...post,
                    author: post.author ?? {},
                    capabilities: post.capabilities ?? {},
                    tags: convertTags(post.tags as unknown as AddonModForumPostTag[]),
                })),
            };
        } else {
            const { posts, ...others } = await read<AddonModForumOldPost | AddonModForumPost>(GET_POSTS_OLD);
            answer = { ...others, posts: posts.map(convertOldPost) };
        }
        this.storeUserData(answer.posts, site.getId());

        return answer;
    }

    /** Keys under which the posts of a discussion may be stored. Whatever is entered there has the form of today's posts. */
    getPostsKeys(discussionId: number): string[] {
        return [GET_POSTS, GET_POSTS_OLD].map((method) => this.records.getAnswerKey(`discussion${discussionId}`, method));
    }

    /** The key under which one post is stored, with its texts as they were written. */
    getPostKey(discussionId: number, postId: number): string {
        return this.records.getAnswerKey(`discussion${discussionId}:${postId}`, GET_POST);
    }

    async getDiscussionPost(
        discussionId: number,
        postId: number,
        options: CoreActivityWSOptions = {},
    ): Promise<AddonModForumPost> {
        const { post } = await this.records.read<{ post: AddonModForumPost }>(
            `discussion${discussionId}:${postId}`,
            GET_POST,
            { postid: postId },
            { post: { id: 0 } },
            { updateFrequency: CoreSite.FREQUENCY_USUALLY, ...options },
        );

        return post;
    }

    /** Sorts them in place by their time. Those that wait to be sent come last. */
    sortDiscussionPosts(posts: AddonModForumPost[], direction: 'ASC' | 'DESC'): void {
        const sign = direction === 'ASC' ? 1 : -1;
        const timeOf = ({ timecreated }: AddonModForumPost) => parseInt(String(timecreated), 10) || 0;
        posts.sort((a, b) => {
            const [one, other] = [timeOf(a), timeOf(b)];

            return one && other ? sign * (one - other) : Number(!one) - Number(!other);
        });
    }

    invalidateDiscussionsList(forumId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${forumId}:discussions`, siteId);
    }

    invalidateDiscussionPosts(discussionId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`discussion${discussionId}`, siteId);
    }

    invalidateAccessInformation(forumId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${forumId}:access`, siteId);
    }

    invalidateCanAddDiscussion(forumId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${forumId}:canadd`, siteId);
    }

    /** Gives the id of the new discussion. */
    async addNewDiscussionOnline(
        forumId: number,
        subject: string,
        message: string,
        options: object,
        groupId?: number,
        siteId?: string,
    ): Promise<number> {
        const answer = await this.write<{ discussionid?: number }>(
            'mod_forum_add_discussion',
            {
                forumid: forumId,
                subject,
                message,
                options: this.utils.objectToArrayOfObjects({ ...options }, 'name', 'value'),
                ...(groupId ? { groupid: groupId } : {}),
            },
            siteId,
        );
        if (!answer?.discussionid) {
            throw CoreWSError.refused();
        }

        return answer.discussionid;
    }

    /** Gives the id of the new post. */
    async replyPostOnline(postId: number, subject: string, message: string, options: object, siteId?: string): Promise<number> {
        const answer = await this.write<{ postid?: number }>(
            'mod_forum_add_discussion_post',
            { postid: postId, subject, message, options: this.utils.objectToArrayOfObjects({ ...options }, 'name', 'value') },
            siteId,
        );
        if (!answer?.postid) {
            throw CoreWSError.refused();
        }

        return answer.postid;
    }

    /** Fails when the site does not take the change. An empty subject or message stays as it is. */
    async updatePost(postId: number, subject: string, message: string, options: object, siteId?: string): Promise<true> {
        const answer = await this.write<{ status?: boolean }>(
            'mod_forum_update_discussion_post',
            { postid: postId, subject, message, options: this.utils.objectToArrayOfObjects({ ...options }, 'name', 'value') },
            siteId,
        );
        if (!answer?.status) {
            throw CoreWSError.refused();
        }

        return true;
    }

    /** Fails when the post stays. */
    async deletePost(postId: number, siteId?: string): Promise<{ status?: boolean }> {
        const answer = await this.write<{ status?: boolean }>('mod_forum_delete_post', { postid: postId }, siteId);
        if (!answer?.status) {
            throw CoreWSError.refused();
        }

        return answer;
    }

    setLockState(
        forumId: number,
        discussionId: number,
        isLocked: boolean,
        siteId?: string,
    ): Promise<Partial<AddonModForumDiscussion>> {
        // The site takes 0 for locked.
        const params = { forumid: forumId, discussionid: discussionId, targetstate: isLocked ? 0 : 1 };

        return this.write('mod_forum_set_lock_state', params, siteId);
    }

    setPinState(discussionId: number, isPinned: boolean, siteId?: string): Promise<Partial<AddonModForumDiscussion>> {
        return this.write('mod_forum_set_pin_state', { discussionid: discussionId, targetstate: Number(isPinned) }, siteId);
    }

    toggleFavouriteState(discussionId: number, isStarred: boolean, siteId?: string): Promise<Partial<AddonModForumDiscussion>> {
        const params = { discussionid: discussionId, targetstate: Number(isStarred) };

        return this.write('mod_forum_toggle_favourite_state', params, siteId);
    }

    isSetPinStateAvailableForSite(): boolean {
        return this.isAvailable('mod_forum_set_pin_state');
    }

    isDeletePostAvailable(): boolean {
        return this.isAvailable('mod_forum_delete_post');
    }

    isUpdatePostAvailable(): boolean {
        return this.isAvailable('mod_forum_update_discussion_post');
    }

    logView(forumId: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logActivityView(forumId, name, siteId);
    }

    private getListName(forumId: number, sortOrder: number, page: number): string {
        return `${forumId}:discussions:${sortOrder}:${page ? 'further' : 'first'}`;
    }

    private isAvailable(method: string): boolean {
        return this.sites.getCurrentSite()?.wsAvailable(method) ?? false;
    }

    private async write<T>(method: string, params: Record<string, unknown>, siteId?: string): Promise<T> {
        return (await this.sites.getSite(siteId)).write<T>(method, params);
    }

    /** Keeps who wrote what, for what is shown offline. Nobody waits for it. */
    private storeUserData(entries: readonly (AddonModForumDiscussion | AddonModForumPost)[], siteId: string): void {
        const found = new Map<number, { id: number; fullname?: string; profileimageurl?: string }>();
        const add = (id: unknown, fullname?: string | false, profileimageurl?: string) => {
            const userId = parseInt(String(id), 10);
            if (userId && !found.has(userId)) {
                found.set(userId, { id: userId, fullname: fullname || undefined, profileimageurl });
            }
        };
        for (const entry of entries) {
            if ('author' in entry) {
                add(entry.author.id, entry.author.fullname, entry.author.urls?.profileimage);
            } else {
                add(entry.userid, entry.userfullname, entry.userpictureurl);
                add(entry.usermodified, entry.usermodifiedfullname, entry.usermodifiedpictureurl);
            }
        }
        void this.utils.ignoreErrors(this.users.storeUsers([...found.values()], siteId));
    }
}
