import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreAttachment, CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { findChanges } from '@providers/utils/changes';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { AddonModForumProvider } from './forum';
import {
    AddonModForumOfflineDiscussionEntry,
    AddonModForumOfflineProvider,
    AddonModForumOfflineReplyEntry,
} from './forum-offline';
import { AddonModForumSyncProvider } from './forum-sync';
import { AddonModForumAccessInformation, AddonModForumData, AddonModForumDiscussion, AddonModForumPost } from './records';

/** What a user writes. */
export interface AddonModForumWriting {
    subject: string;
    /** HTML. */
    message: string;
    files: CoreAttachment[];
    /** The draft of the message, while it is sent. */
    draft?: CoreOutboxDraft;
}

/** A post as the site has it, for a form that changes it. */
export interface AddonModForumOriginal extends AddonModForumWriting {
    /** The pictures and the like that the message shows. */
    inlineFiles?: CoreWSExternalFile[];
}

export interface AddonModForumNewDiscussion extends AddonModForumWriting {
    /** One discussion is made in each; 0 where there are no groups. */
    groupIds: number[];
    isSubscribed: boolean;
    isPinned: boolean;
}

/** What came of posting in several groups. */
export interface AddonModForumNewDiscussionResult {
    /** Ids of the discussions that the site has. */
    discussionIds: number[];
    /** How many the site refused, while it took others. */
    refused: number;
}

/** How many pages of a forum are searched for a discussion that was opened by its id: those of a thousand discussions. */
const SEARCHED_PAGES = 50;
/** How many of them are asked for at once. Most discussions stand on the first one. */
const SEARCHED_TOGETHER = 7;

/** What the screens of forums have in common, between the site and what waits to be sent. */
@Service()
export class AddonModForumHelperProvider {
    private readonly forums = inject(AddonModForumProvider);
    private readonly offline = inject(AddonModForumOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModForumSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private lastTime = 0;

    /**
     * Sends a new discussion, or keeps it for later. It fails when the site refuses it in all groups.
     *
     * @param timeCreated Of the waiting discussion that this takes the place of.
     */
    async addNewDiscussion(
        forum: AddonModForumData,
        discussion: AddonModForumNewDiscussion,
        siteId: string,
        timeCreated = this.createTime(),
    ): Promise<AddonModForumNewDiscussionResult> {
        const userid = (await this.sites.getSite(siteId)).getUserId();
        const discussionIds: number[] = [];
        const refusals: unknown[] = [];
        // Each group has a row of its own, so that what one group got is not sent to it again because of another.
        for (const [index, groupid] of discussion.groupIds.entries()) {
            const row = {
                forumid: forum.id,
                name: forum.name,
                courseid: forum.course,
                subject: discussion.subject,
                message: discussion.message,
                options: {
                    discussionsubscribe: discussion.isSubscribed,
                    ...(discussion.isPinned ? { discussionpinned: true } : {}),
                },
                groupid,
                userid,
                timecreated: index ? this.createTime() : timeCreated,
            };
            try {
                const complete = await this.offline.files.store<AddonModForumOfflineDiscussionEntry>(
                    row,
                    discussion.files,
                    siteId,
                );
                // Groups that have to wait for others have nothing but the draft.
                const draft = index === discussion.groupIds.length - 1 ? discussion.draft : undefined;
                const submission = await this.sync.discussions.submit(complete, siteId, undefined, draft);
                discussionIds.push(...(submission.sent ? [submission.answer] : []));
            } catch (error) {
                refusals.push(error);
            }
        }
        if (refusals.length === discussion.groupIds.length) {
            throw refusals[0];
        }
        await this.forums.invalidateDiscussionsList(forum.id, siteId);

        return { discussionIds, refused: refusals.length };
    }

    /**
     * Sends a reply, or keeps it for later. Gives whether the site has it.
     *
     * @param timeCreated Of the waiting reply that this takes the place of.
     */
    async reply(
        forum: AddonModForumData,
        { id: postid, discussionid }: Pick<AddonModForumPost, 'id' | 'discussionid'>,
        { subject, message, files, isPrivate, draft }: AddonModForumWriting & { isPrivate: boolean },
        siteId: string,
        timeCreated = this.createTime(),
    ): Promise<boolean> {
        const row = {
            postid,
            discussionid,
            forumid: forum.id,
            name: forum.name,
            courseid: forum.course,
            subject,
            message,
            options: isPrivate ? { private: true } : {},
            userid: (await this.sites.getSite(siteId)).getUserId(),
            timecreated: timeCreated,
        };
        const complete = await this.offline.files.store<AddonModForumOfflineReplyEntry>(row, files, siteId);
        const { sent } = await this.sync.replies.submit(complete, siteId, undefined, draft);
        if (sent) {
            await this.forums.invalidateDiscussionPosts(discussionid, siteId);
        }

        return sent;
    }

    /** Reads a post for a form: the message as it was written, but with addresses by which its pictures show. */
    async getOriginal({ id, discussionid }: AddonModForumPost, cmId: number, siteId: string): Promise<AddonModForumOriginal> {
        const readingStrategy = CoreSitesReadingStrategy.Original;
        const post = await this.forums.getDiscussionPost(discussionid, id, { cmId, siteId, readingStrategy });

        return {
            subject: this.textUtils.decodeHTMLEntities(post.subject),
            message: this.textUtils.replacePluginfileUrls(post.message, post.messageinlinefiles),
            files: post.attachments ?? [],
            inlineFiles: post.messageinlinefiles,
        };
    }

    /**
     * Saves what was changed in a post that the site has. Fails if the site does not take it.
     *
     * @param shown With what the form was filled.
     * @param mayReplace Asked when somebody else has changed the same meanwhile; fails if that is to stay.
     */
    async updatePost(
        post: AddonModForumPost,
        shown: AddonModForumOriginal,
        written: AddonModForumWriting,
        forum: AddonModForumData,
        siteId: string,
        mayReplace: () => Promise<unknown>,
    ): Promise<void> {
        const toTexts = ({ subject, message }: AddonModForumWriting) => ({ subject, message });
        const current = await this.getOriginal(post, forum.cmid, siteId);
        const { changes, isOvertaken } = findChanges(toTexts(shown), toTexts(written), toTexts(current));
        const hasOtherFiles = this.uploader.areFileListDifferent(written.files, shown.files);
        if (isOvertaken || (hasOtherFiles && this.uploader.areFileListDifferent(current.files, shown.files))) {
            await mayReplace();
        }
        const { subject = '', message } = changes;
        if (!subject && !message && !hasOtherFiles) {
            return;
        }
        // An empty list is sent too: otherwise the site would keep the files that were removed.
        const attachmentsid = hasOtherFiles
            ? await this.uploader.uploadOrReuploadFiles(written.files, AddonModForumProvider.COMPONENT, forum.id, siteId)
            : undefined;
        const html = message ? this.textUtils.formatHtmlLines(message) : '';
        const text = this.textUtils.restorePluginfileUrls(html, shown.inlineFiles);
        await this.forums.updatePost(post.id, subject, text, { attachmentsid }, siteId);
        // Only now: whoever has lost the connection since sees it too.
        const texts = { ...(subject && { subject }), ...(message && { message: html }) };
        await this.enterChange(forum.id, post, siteId, ({ posts }, isMeant) =>
            posts.filter(isMeant).forEach((entry) => Object.assign(entry, texts)),
        );
        await this.forums.invalidateDiscussionPosts(post.discussionid, siteId);
        // Whoever corrects it again begins with this.
        void this.getOriginal(post, forum.cmid, siteId).catch(() => undefined);
    }

    /** Deletes a post that the site has, with all answers to it. Fails if it stays. */
    async deletePost(post: AddonModForumPost, forumId: number, siteId: string): Promise<void> {
        await this.forums.deletePost(post.id, siteId);
        await this.enterChange(forumId, post, siteId, (answer, isMeant) => {
            const gone = new Set(answer.posts.filter(isMeant).map(({ id }) => Number(id)));
            let size = -1;
            while (gone.size > size) {
                size = gone.size;
                answer.posts.filter(({ parentid }) => gone.has(Number(parentid))).forEach(({ id }) => gone.add(Number(id)));
            }
            answer.posts = answer.posts.filter(({ id }) => !gone.has(Number(id)));
        });
    }

    /** Enters what has happened to a post into the stored discussion, and into the lists if that begins with it. Never fails. */
    private async enterChange(
        forumId: number,
        { id, discussionid, parentid }: AddonModForumPost,
        siteId: string,
        change: (answer: { posts: AddonModForumPost[] }, isMeant: (post: AddonModForumPost) => boolean) => void,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const enter = (answer: { posts: AddonModForumPost[] }) => change(answer, (post) => Number(post.id) === Number(id));
        const lists = parentid ? [] : [true, false].flatMap((isFirst) => this.forums.getListKeys(forumId, isFirst));
        await Promise.allSettled([
            ...this.forums.getPostsKeys(discussionid).map((key) => site.changeStored(key, enter)),
            site.changeStored<{ post: AddonModForumPost }>(this.forums.getPostKey(discussionid, id), ({ post }) =>
                enter({ posts: [post] }),
            ),
            ...lists.map((key) =>
                site.changeStored<{ discussions: AddonModForumDiscussion[] }>(key, (list) => {
                    list.discussions = list.discussions.filter((entry) => {
                        if (Number(entry.discussion) !== Number(discussionid)) {
                            return true;
                        }
                        const answer = { posts: [{ id, subject: entry.subject } as AddonModForumPost] };
                        enter(answer);
                        Object.assign(entry, answer.posts[0], { id: entry.id });

                        return answer.posts.length > 0;
                    });
                }),
            ),
        ]);
    }

    /** A reply that waits, in the form of the posts of the site. */
    async convertOfflineReplyToOnline(row: AddonModForumOfflineReplyEntry, siteId: string): Promise<AddonModForumPost> {
        const info = (await this.sites.getSite(siteId)).getInfo();

        return {
            id: -row.timecreated,
            discussionid: row.discussionid,
            parentid: row.postid,
            hasparent: true,
            author: { id: row.userid, fullname: info?.fullname, urls: { profileimage: info?.userpictureurl } },
            timecreated: false,
            subject: row.subject,
            message: row.message,
            attachments: await this.offline.files.read(row, siteId),
            capabilities: { reply: false },
            isprivatereply: !!row.options.private,
        };
    }

    /** Finds a discussion in the first pages of its forum. */
    async findDiscussion(
        forumId: number,
        cmId: number,
        discussionId: number,
        siteId: string,
        pages = SEARCHED_PAGES,
    ): Promise<AddonModForumDiscussion | undefined> {
        for (let first = 0, count = 1; first < pages; first += count, count = SEARCHED_TOGETHER) {
            const parts = Array.from({ length: Math.min(count, pages - first) }, (_, index) =>
                this.forums.getDiscussions(forumId, { cmId, page: first + index, siteId }),
            );
            for (const part of await Promise.allSettled(parts)) {
                if (part.status === 'rejected') {
                    throw part.reason;
                }
                const { discussions, canLoadMore } = part.value;
                const found = discussions.find(({ discussion }) => Number(discussion) === Number(discussionId));
                if (found || !canLoadMore) {
                    return found;
                }
            }
        }

        return undefined;
    }

    isCutoffDateReached({ cutoffdate = 0 }: AddonModForumData): boolean {
        return cutoffdate > 0 && cutoffdate <= CoreSiteClock.instance.getLastSecond(undefined, 0, cutoffdate);
    }

    /** Whether it is too late for the user to write. */
    async isClosed(forum: AddonModForumData, options: CoreActivityWSOptions): Promise<boolean> {
        const access = await this.forums
            .getAccessInformation(forum.id, options)
            .catch((): AddonModForumAccessInformation => ({}));

        return this.isCutoffDateReached(forum) && !access.cancanoverridecutoff;
    }

    /** What is to be said of a forum's dates; nothing if it has none. */
    getAvailabilityMessage(forum: AddonModForumData): string {
        const { duedate = 0 } = forum;
        if (this.isCutoffDateReached(forum)) {
            return this.translate.instant('addon.mod_forum.cutoffdatereached');
        }
        const $a = duedate > 0 ? this.timeUtils.userDate(duedate * 1000) : '';

        return duedate > 0
            ? this.translate.instant(
                  `addon.mod_forum.${duedate <= CoreSiteClock.instance.getLastSecond(undefined, 0, duedate) ? 'thisforumisdue' : 'thisforumhasduedate'}`,
                  {
                      $a,
                  },
              )
            : '';
    }

    /** The time now, and never the same twice: by it, what waits is told apart. */
    private createTime(): number {
        this.lastTime = Math.max(Date.now(), this.lastTime + 1);

        return this.lastTime;
    }
}
