import { inject, Service } from '@angular/core';

import { CoreOutboxFiles } from '@core/fileuploader/classes/outbox-files';
import type { CoreFileUploaderOfflineFiles } from '@core/fileuploader/providers/fileuploader';
import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';

import { AddonModForumProvider } from './forum';

export interface AddonModForumOfflineDiscussionOptions {
    discussionsubscribe: boolean;
    discussionpinned?: boolean;
    /** Once they are uploaded, the site gets the id of their draft area in place of this. */
    attachmentsid?: CoreFileUploaderOfflineFiles;
}

export interface AddonModForumOfflineReplyOptions {
    private?: boolean;
    attachmentsid?: CoreFileUploaderOfflineFiles;
}

export type AddonModForumOfflineDiscussionEntry = CoreOfflineRow<AddonModForumOfflineProvider['discussions']>;
export type AddonModForumOfflineReplyEntry = CoreOfflineRow<AddonModForumOfflineProvider['replies']>;
export type AddonModForumOfflineEntry = AddonModForumOfflineDiscussionEntry | AddonModForumOfflineReplyEntry;

/** Keeps what users wrote in forums until the site has it. */
@Service()
export class AddonModForumOfflineProvider {
    /** New discussions: one row for each group that one is meant for. */
    readonly discussions = new CoreOfflineTable(
        'addon_mod_forum_discussions',
        {
            forumid: integer,
            /** Of the forum, to speak of it should the site refuse the discussion. */
            name: text,
            courseid: integer,
            subject: text,
            message: text,
            options: json<AddonModForumOfflineDiscussionOptions>(),
            /** 0 where there are no groups. */
            groupid: integer,
            userid: integer,
            /** Milliseconds. */
            timecreated: integer,
        },
        ['forumid', 'userid', 'timecreated'],
        { name: 'AddonModForumOfflineProvider', version: 1 },
    );

    readonly replies = new CoreOfflineTable(
        'addon_mod_forum_replies',
        {
            /** The post that is answered. */
            postid: integer,
            discussionid: integer,
            forumid: integer,
            name: text,
            courseid: integer,
            subject: text,
            message: text,
            options: json<AddonModForumOfflineReplyOptions>(),
            userid: integer,
            /** Milliseconds. It tells several answers to one post apart. */
            timecreated: integer,
        },
        ['postid', 'userid', 'timecreated'],
    );

    /** The files of both. Their rows name them among the options. */
    readonly files = new CoreOutboxFiles<AddonModForumOfflineEntry>(
        {
            getFolder: (row) =>
                `offlineforum/${row.forumid}/${'postid' in row ? `reply_${row.postid}` : 'newdisc'}_${row.timecreated}`,
            getFiles: ({ options }) => options.attachmentsid,
            setFiles: (row, files) => {
                row.options.attachmentsid = files.online.length + files.offline ? files : undefined;

                return row;
            },
        },
        AddonModForumProvider.COMPONENT,
        ({ forumid }) => forumid,
    );

    private readonly sites = inject(CoreSitesProvider);

    /** Newest first. */
    async getNewDiscussions(forumid: number, siteId?: string): Promise<AddonModForumOfflineDiscussionEntry[]> {
        const rows = await this.discussions.getAll({ forumid, userid: await this.getUserId(siteId) }, siteId);

        return rows.sort((a, b) => b.timecreated - a.timecreated);
    }

    /** Fails when it does not wait any more. */
    async getNewDiscussion(forumid: number, timecreated: number, siteId?: string): Promise<AddonModForumOfflineDiscussionEntry> {
        return this.discussions.get({ forumid, timecreated, userid: await this.getUserId(siteId) }, siteId);
    }

    /** Oldest first. */
    async getDiscussionReplies(discussionid: number, siteId?: string): Promise<AddonModForumOfflineReplyEntry[]> {
        const rows = await this.replies.getAll({ discussionid, userid: await this.getUserId(siteId) }, siteId);

        return rows.sort((a, b) => a.timecreated - b.timecreated);
    }

    async getForumReplies(forumid: number, siteId?: string): Promise<AddonModForumOfflineReplyEntry[]> {
        return this.replies.getAll({ forumid, userid: await this.getUserId(siteId) }, siteId);
    }

    private async getUserId(siteId?: string): Promise<number> {
        return (await this.sites.getSite(siteId)).getUserId();
    }
}
