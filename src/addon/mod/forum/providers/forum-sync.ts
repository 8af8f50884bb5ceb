import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import type { CoreOutboxCandidates, CoreOutboxQuestion, CoreOutboxWriting } from '@providers/sync/arrival';
import { CoreOutboxSending, CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { getLastSecond } from '@providers/utils/time';
import { CoreWSError, CoreWSExternalFile } from '@providers/ws';

import { AddonModForumProvider } from './forum';
import {
    AddonModForumOfflineDiscussionEntry,
    AddonModForumOfflineEntry,
    AddonModForumOfflineProvider,
    AddonModForumOfflineReplyEntry,
} from './forum-offline';
import { AddonModForumDiscussion, AddonModForumPost } from './records';

type Sending = Pick<CoreOutboxSending<unknown>, 'fresh' | 'siteId' | 'once'>;

/** Sends what was written in forums offline: one after another, oldest first. */
@Service()
export class AddonModForumSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_forum_autom_synced';
    /** What ratings in forums are about. */
    static readonly RATED = { component: 'mod_forum', ratingArea: 'post', contextLevel: 'module' };

    private readonly offline = inject(AddonModForumOfflineProvider);
    private readonly forums = inject(AddonModForumProvider);
    protected override readonly ratings = inject(CoreRatingSyncProvider);

    readonly discussions = this.createActivityOutbox<AddonModForumOfflineDiscussionEntry, number>({
        table: this.offline.discussions,
        files: this.offline.files,
        getItemId: ({ forumid, timecreated }) => this.getNewDiscussionSyncId(forumid, timecreated),
        getPlaceId: ({ forumid, groupid }) => `${forumid}#${groupid}`,
        getActivityId: ({ forumid }) => forumid,
        getDraft: ({ timecreated }) => ({ newdiscussion: timecreated }),
        compare: (a, b) => a.timecreated - b.timecreated,
        send: async (row, sending) => {
            const { forumid, subject, message, options, groupid } = row;
            const attachmentsid = await this.upload(row, sending);

            return this.forums.addNewDiscussionOnline(
                forumid,
                subject,
                message,
                { ...options, attachmentsid },
                groupid,
                sending.siteId,
            );
        },
        amend: async (row, earlier, sending) => {
            const posts = await this.readPosts(earlier, sending);
            const first = posts.find(({ parentid }) => !Number(parentid));
            const newest = await this.readNewest(row.forumid, sending.fresh);
            const [groupId] = newest.find(({ id }) => id === earlier)?.facts ?? [];
            if (!first || (row.groupid && groupId !== undefined && groupId !== toGroup(row.groupid))) {
                return this.makeRoom(first, posts, sending.siteId);
            }
            // In a long list nobody finds for whom it is.
            await this.changePost(groupId === undefined ? undefined : first, row, sending);

            return earlier;
        },
        findOnSite: (row, options) => this.findDiscussions(row, options),
        updateStored: (row, stored) => this.enterDiscussion(row, stored),
        describe: (row) => this.describePost(row),
        getEventData: ({ userid }) => ({ userId: userid }),
    });

    readonly replies = this.createActivityOutbox<AddonModForumOfflineReplyEntry, number>({
        table: this.offline.replies,
        files: this.offline.files,
        getItemId: ({ discussionid }) => this.getDiscussionSyncId(discussionid),
        getActivityId: ({ forumid }) => forumid,
        getDraft: ({ timecreated }) => ({ edit: timecreated }),
        compare: (a, b) => a.timecreated - b.timecreated,
        // By this id it stands among the posts.
        getStuckId: ({ timecreated }) => -timecreated,
        send: async (row, sending) => {
            const { postid, subject, message, options } = row;
            const attachmentsid = await this.upload(row, sending);

            return this.forums.replyPostOnline(postid, subject, message, { ...options, attachmentsid }, sending.siteId);
        },
        amend: async (row, earlier, sending) => {
            const posts = await this.readPosts(row.discussionid, sending);
            const known = posts.find(({ id }) => Number(id) === earlier);
            if (!known || !!known.isprivatereply !== !!row.options.private) {
                return this.makeRoom(known, posts, sending.siteId);
            }
            await this.changePost(known, row, sending);

            return earlier;
        },
        findOnSite: (row, options) => this.findReplies(row, options),
        updateStored: (row, stored) => this.enterReply(row, stored),
        describe: (row) => this.describePost(row),
        refresh: async (rows, siteId) => {
            await Promise.all(rows.map(({ discussionid }) => this.forums.invalidateDiscussionPosts(discussionid, siteId)));
        },
        getEventData: ({ userid, discussionid }) => ({ userId: userid, discussionId: discussionid }),
    });

    constructor() {
        super('AddonModForumSyncProvider', AddonModForumProvider.COMPONENT, 'forum');
        this.ratings.registerPlace(AddonModForumSyncProvider.RATED.component, {
            getKeys: ({ itemsetid }) => this.forums.getPostsKeys(itemsetid),
            read: ({ itemsetid }, options) => this.forums.getDiscussionPosts(itemsetid, options),
        });
    }

    /** Names a new discussion that waits. */
    getNewDiscussionSyncId(forumId: number, timeCreated: number): string {
        return `new#${forumId}#${timeCreated}`;
    }

    /** Names the replies to a discussion that wait. */
    getDiscussionSyncId(discussionId: number): string {
        return `discussion#${discussionId}`;
    }

    /** Gives nothing for a post without files. */
    private async upload(row: AddonModForumOfflineEntry, sending: Sending): Promise<number | undefined> {
        if (!row.options.attachmentsid) {
            return undefined;
        }
        const { courseid, forumid } = row;
        const { maxattachments: most, maxbytes: size } = await this.forums.records.find(courseid, 'id', forumid, sending.fresh);

        return this.offline.files.upload(row, sending, { most, size });
    }

    /** Makes what waits of a post that the site has. */
    private async changePost(
        post: Pick<AddonModForumPost, 'id'> | undefined,
        row: AddonModForumOfflineEntry,
        sending: Sending,
    ): Promise<void> {
        const { subject, message } = row;
        const site = await this.sitesProvider.getSite(sending.siteId);
        if (!post || !site.wsAvailable('mod_forum_update_discussion_post')) {
            throw CoreWSError.refused(this.translate.instant('core.alreadysent'));
        }
        // An empty list is sent too: the earlier version may have had files.
        const attachmentsid = (await this.upload(row, sending)) ?? (await this.offline.files.upload(row, sending));
        await this.forums.updatePost(Number(post.id), subject, message, { attachmentsid }, sending.siteId);
    }

    /** The posts of a discussion; none if it is gone. */
    private async readPosts(discussionId: number, { fresh, siteId }: Sending): Promise<AddonModForumPost[]> {
        try {
            return (await this.forums.getDiscussionPosts(discussionId, fresh)).posts;
        } catch (error) {
            if (!(await this.isRefusalOfWork(error, siteId))) {
                throw error;
            }

            return [];
        }
    }

    /**
     * Deletes a post that others can read than those for whom it is now: sites cannot move one. What has been answered stays, and its author
     * hears of it.
     */
    private async makeRoom(
        post: AddonModForumPost | undefined,
        posts: readonly AddonModForumPost[],
        siteId: string,
    ): Promise<'deleted'> {
        if (post) {
            const isAnswered = posts.some(({ parentid }) => Number(parentid) === Number(post.id));
            if (isAnswered || !post.capabilities.delete) {
                throw CoreWSError.refused(this.translate.instant('core.alreadysent'));
            }
            await this.forums.deletePost(Number(post.id), siteId);
        }

        return 'deleted';
    }

    private describePost({ name, subject, message }: AddonModForumOfflineEntry) {
        return { name, text: `<p><strong>${this.textUtils.escapeHTML(subject)}</strong></p>${message}` };
    }

    private async findDiscussions(
        row: AddonModForumOfflineDiscussionEntry,
        options: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<number>> {
        return {
            // Without a group the site chooses one.
            sent: await this.tell(row, [row.groupid ? toGroup(row.groupid) : undefined]),
            found: await this.readNewest(row.forumid, options),
        };
    }

    private async readNewest(forumId: number, options: Pick<CoreOutboxQuestion, 'siteId' | 'readingStrategy'>) {
        const site = await this.sitesProvider.getSite(options.siteId);
        const { discussions } = await this.forums.getDiscussions(forumId, {
            ...options,
            sortOrder: site.wsAvailable('mod_forum_get_forum_discussions')
                ? AddonModForumProvider.SORTORDER_CREATED_DESC
                : undefined,
        });

        return discussions.map(({ discussion, userid, groupid, created, subject, message = '', attachments }) => ({
            id: Number(discussion),
            time: Number(created),
            userId: userid,
            facts: [toGroup(groupid)],
            texts: [subject, message],
            files: attachments as CoreWSExternalFile[],
            answer: Number(discussion),
        }));
    }

    private async findReplies(
        row: AddonModForumOfflineReplyEntry,
        options: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<number>> {
        const { posts } = await this.forums.getDiscussionPosts(row.discussionid, options);

        return {
            sent: await this.tell(row, [row.postid, !!row.options.private]),
            found: posts.map(({ id, author, parentid = 0, isprivatereply, timecreated, subject, message, attachments }) => ({
                id: Number(id),
                time: Number(timecreated),
                userId: author.id ?? 0,
                facts: [parentid, !!isprivatereply],
                texts: [subject, message],
                files: attachments as CoreWSExternalFile[],
                answer: Number(id),
            })),
        };
    }

    /** What tells a post from others. */
    private async tell(row: AddonModForumOfflineEntry, facts: CoreOutboxWriting['facts']): Promise<CoreOutboxWriting> {
        const files = await this.offline.files.describe(row);

        return { userId: row.userid, facts, texts: [row.subject, row.message], files };
    }

    private async enterDiscussion(
        row: AddonModForumOfflineDiscussionEntry,
        { siteId, answer, change }: CoreOutboxStoredAnswers<number>,
    ): Promise<void> {
        if (!answer) {
            return;
        }
        const author = await this.getAuthor(siteId);
        const now = getLastSecond();
        const discussion: AddonModForumDiscussion = {
            id: 0,
            discussion: answer,
            subject: row.subject,
            message: row.message,
            userid: row.userid,
            userfullname: author.fullname,
            userpictureurl: author.urls.profileimage,
            groupid: row.groupid || AddonModForumProvider.ALL_PARTICIPANTS,
            created: now,
            timemodified: now,
            parent: 0,
            numreplies: 0,
            numunread: 0,
            pinned: row.options.discussionpinned,
        };
        const { SORTORDER_CREATED_DESC, SORTORDER_LASTPOST_DESC } = AddonModForumProvider;
        for (const key of this.forums.getListKeys(row.forumid, true, [SORTORDER_LASTPOST_DESC, SORTORDER_CREATED_DESC])) {
            change<{ discussions: AddonModForumDiscussion[] }>(key, ({ discussions }) => {
                const known = discussions.find((other) => other.discussion === answer);
                if (known) {
                    Object.assign(known, { subject: row.subject, message: row.message });
                } else {
                    const place = discussion.pinned ? 0 : discussions.findIndex(({ pinned }) => !pinned);
                    discussions.splice(place < 0 ? discussions.length : place, 0, discussion);
                }
            });
        }
    }

    private async enterReply(
        row: AddonModForumOfflineReplyEntry,
        { siteId, answer, change }: CoreOutboxStoredAnswers<number>,
    ): Promise<void> {
        if (!answer) {
            return;
        }
        const author = await this.getAuthor(siteId);
        const now = getLastSecond();
        const post: AddonModForumPost = {
            id: answer,
            discussionid: row.discussionid,
            parentid: row.postid,
            hasparent: true,
            author: { id: row.userid, ...author },
            timecreated: now,
            subject: row.subject,
            message: row.message,
            attachments: [],
            capabilities: { reply: !row.options.private },
            unread: false,
            isprivatereply: !!row.options.private,
            tags: [],
        };
        let isNew = false;
        const enter = ({ posts }: { posts: AddonModForumPost[] }) => {
            const known = posts.find(({ id }) => Number(id) === answer);
            if (known) {
                Object.assign(known, { subject: row.subject, message: row.message });
            } else {
                posts.push(post);
                isNew = true;
            }
        };
        this.forums.getPostsKeys(row.discussionid).forEach((key) => change(key, enter));
        const count = ({ discussions }: { discussions: AddonModForumDiscussion[] }) => {
            const discussion = discussions.find((entry) => Number(entry.discussion) === row.discussionid);
            if (discussion && isNew) {
                discussion.numreplies = Number(discussion.numreplies) + 1;
            }
        };
        for (const isFirst of [true, false]) {
            this.forums.getListKeys(row.forumid, isFirst).forEach((key) => change(key, count));
        }
    }

    private async getAuthor(siteId: string) {
        const info = (await this.sitesProvider.getSite(siteId)).getInfo();

        return { fullname: info?.fullname ?? '', urls: { profileimage: info?.userpictureurl } };
    }
}

/** Sites have several numbers for everybody. */
const toGroup = (id?: number) => Math.max(0, Number(id) || 0);
