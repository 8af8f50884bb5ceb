/*
 * Gives scripts calls with plain arguments over the two tables of `CoreCommentsOfflineProvider`.
 * Saving and deleting have that service build a row, store it and hand the same row back, while
 * reading and removing go straight to the tables. Nothing here sends anything to the site, and
 * without a `siteId` the tables are left to choose one.
 */
import { inject, Service } from '@angular/core';

import { CoreCommentsOfflineComment, type CoreCommentsOfflineDeletion, CoreCommentsOfflineProvider } from './offline';

/** What scripts of sites find in `CoreCommentsOfflineProvider` besides its own operations. */
@Service()
export class CoreCommentsOfflineProviderForScripts {
    private readonly service = inject(CoreCommentsOfflineProvider);

    async saveComment(
        content: string,
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId?: string,
    ): Promise<CoreCommentsOfflineComment> {
        const row = this.service.createComment(content, { contextlevel, instanceid, component, itemid, area });
        await this.service.comments.put(row, siteId);

        // Reached only once the row is stored: a failed write rejects instead.
        return row;
    }

    async deleteComment(
        commentId: number,
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId?: string,
    ): Promise<CoreCommentsOfflineDeletion> {
        // The comment's id alone is the key of this table. The item goes along so that deletions
        // can be found by item.
        const row = this.service.createDeletion(commentId, { contextlevel, instanceid, component, itemid, area });
        await this.service.deletions.put(row, siteId);

        return row;
    }

    async getAllComments(siteId?: string): Promise<(CoreCommentsOfflineComment | CoreCommentsOfflineDeletion)[]> {
        // Comments come first, then deletions. If either read fails, the whole call rejects.
        return (await Promise.all([this.service.comments.getAll({}, siteId), this.service.deletions.getAll({}, siteId)])).flat();
    }

    removeComment(
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId?: string,
    ): Promise<void> {
        return this.service.comments.delete({ contextlevel, instanceid, component, itemid, area }, siteId);
    }

    removeDeletedComments(
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId?: string,
    ): Promise<void> {
        // No `commentid` among the conditions: this is about all deletions that wait for the item,
        // not a single one.
        return this.service.deletions.delete({ contextlevel, instanceid, component, itemid, area }, siteId);
    }
}
