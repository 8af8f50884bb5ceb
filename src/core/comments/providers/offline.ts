/*
 * Defines two tables for what waits to be sent, one of comments and one of deletions, and builds
 * and reads their rows. The create methods only make a row with the present time; storing it is up
 * to the caller, through the public tables. The readers treat a failed read like an empty table,
 * so their callers need no error handling.
 */
import { Service } from '@angular/core';

import { CoreOfflineRow, CoreOfflineTable, integer, text } from '@providers/sync/offline-table';
import { getLastSecond } from '@providers/utils/time';

import type { CoreCommentsItem } from './records';

/**
 * Both row types are derived from the table definitions below, so a change of columns there
 * changes them too.
 */
export type CoreCommentsOfflineComment = CoreOfflineRow<CoreCommentsOfflineProvider['comments']>;
export type CoreCommentsOfflineDeletion = CoreOfflineRow<CoreCommentsOfflineProvider['deletions']>;

/**
 * Columns that both tables share. They match the fields of `CoreCommentsItem`, which lets the
 * create methods spread an item into a row.
 */
const item = { contextlevel: text, instanceid: integer, component: text, itemid: integer, area: text };

/** Keeps comments, and wishes to delete some, until the site knows of them. */
@Service()
export class CoreCommentsOfflineProvider {
    static readonly COMMENTS_TABLE = 'core_comments_offline_comments';
    static readonly COMMENTS_DELETED_TABLE = 'core_comments_deleted_offline_comments';

    /** One for each item: a new comment takes the place of the one before, which the user was changing. */
    readonly comments = new CoreOfflineTable(
        CoreCommentsOfflineProvider.COMMENTS_TABLE,
        {
            ...item,
            /** As it was typed. */
            content: text,
            /** Seconds. */
            lastmodified: integer,
        },
        ['contextlevel', 'instanceid', 'component', 'itemid', 'area'],
    );

    /**
     * Keyed by the comment alone, so many deletions can wait for one item, and asking twice for
     * the same comment leaves one row.
     */
    readonly deletions = new CoreOfflineTable(
        CoreCommentsOfflineProvider.COMMENTS_DELETED_TABLE,
        {
            commentid: integer,
            ...item,
            /** Seconds. */
            deleted: integer,
        },
        ['commentid'],
    );

    createComment(content: string, of: CoreCommentsItem): CoreCommentsOfflineComment {
        return { ...of, content, lastmodified: getLastSecond() };
    }

    createDeletion(commentid: number, of: CoreCommentsItem): CoreCommentsOfflineDeletion {
        return { ...of, commentid, deleted: getLastSecond() };
    }

    /** The comment on an item that waits, if any. */
    getComment(
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId?: string,
    ): Promise<CoreCommentsOfflineComment | undefined> {
        // A rejected read ends as undefined, so "nothing waits" and "could not be read" look alike
        // to callers.
        return this.comments.get({ contextlevel, instanceid, component, itemid, area }, siteId).catch(() => undefined);
    }

    getDeletedComments(
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId?: string,
    ): Promise<CoreCommentsOfflineDeletion[]> {
        return this.deletions.getAll({ contextlevel, instanceid, component, itemid, area }, siteId).catch(() => []);
    }

    /** All that waits for an item. */
    async getComments(
        ...of: Parameters<CoreCommentsOfflineProvider['getComment']>
    ): Promise<(CoreCommentsOfflineComment | CoreCommentsOfflineDeletion)[]> {
        const [comment, deletions] = await Promise.all([this.getComment(...of), this.getDeletedComments(...of)]);

        // The comment, if there is one, precedes the deletions; with nothing waiting the list is
        // empty.
        return [...(comment ? [comment] : []), ...deletions];
    }
}
