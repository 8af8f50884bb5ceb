import { inject, Service } from '@angular/core';

import { CoreEventsProvider, type CoreEventSiteData } from '@providers/events';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCommentsOfflineProvider } from './offline';
import type { CoreCommentsComment, CoreCommentsEventItem, CoreCommentsItem, CoreCommentsPage } from './records';
import { CoreCommentsSync } from './sync';

declare module '@providers/events' {
    interface CoreEventsData {
        [CoreCommentsProvider.REFRESH_COMMENTS_EVENT]: CoreEventSiteData & CoreCommentsEventItem;
        [CoreCommentsProvider.COMMENTS_COUNT_CHANGED_EVENT]: CoreEventSiteData & CoreCommentsEventItem & { countChange: number };
    }
}

const ROOT_CACHE_KEY = 'bvComments:comments:';

/** Reads what people say about things on a site: entries, submissions, blogs. Takes the comments of the user. */
@Service()
export class CoreCommentsProvider {
    /** Has counters of comments look again. */
    static readonly REFRESH_COMMENTS_EVENT = 'core_comments_refresh_comments';
    static readonly COMMENTS_COUNT_CHANGED_EVENT = 'core_comments_count_changed';

    /** The most comments that came at once from a site that doesn't tell how many there are. */
    static pageSize = 1;
    /** Whether a page after the first had comments too, so that `pageSize` is what the site gives at once. */
    static pageSizeOK = false;

    private readonly events = inject(CoreEventsProvider);
    private readonly offline = inject(CoreCommentsOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async getComments(
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        page = 0,
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<CoreCommentsPage> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.read<CoreCommentsPage>(
            'core_comment_get_comments',
            { contextlevel, instanceid, component, itemid, area, page },
            {
                cacheKey: this.getCommentsCacheKey(contextlevel, instanceid, component, itemid, area),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { comments: [{ id: 0, content: '', timecreated: 0, userid: 0 }] },
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );
        if (answer.count === undefined) {
            CoreCommentsProvider.pageSize = Math.max(CoreCommentsProvider.pageSize, answer.comments.length);
        }

        return answer;
    }

    /** How many comments an item has, as a text: "14+" if there are more than the site gives at once, "-1" if nobody knows. */
    async getCommentsCount(
        contextLevel: string,
        instanceId: number,
        component: string,
        itemId: number,
        area = '',
        siteId?: string,
    ): Promise<string> {
        const read = async (page: number) => {
            try {
                const answer = await this.getComments(contextLevel, instanceId, component, itemId, area, page, siteId);

                return { count: answer.count ?? answer.comments.length, isExact: answer.count !== undefined };
            } catch {
                return { count: -1, isExact: false };
            }
        };
        const { count, isExact } = await read(0);
        if (isExact || count < CoreCommentsProvider.pageSize) {
            return String(count);
        }
        CoreCommentsProvider.pageSizeOK ||= (await read(1)).count > 0;

        return CoreCommentsProvider.pageSizeOK ? `${CoreCommentsProvider.pageSize - 1}+` : String(count);
    }

    /** Gives what the site made of it, or false if it is kept for later. Fails when the site refuses it. */
    async addComment(
        content: string,
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId = this.sites.getCurrentSiteId(),
        draft?: CoreOutboxDraft,
    ): Promise<CoreCommentsComment[] | false> {
        const row = this.offline.createComment(content, { contextlevel, instanceid, component, itemid, area });
        const submission = await CoreCommentsSync.instance.comments.submit(row, siteId, undefined, draft);

        return submission.sent && (submission.answer ?? []);
    }

    async addCommentOnline(
        content: string,
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId?: string,
    ): Promise<CoreCommentsComment[]> {
        const item = { contextlevel, instanceid, component, itemid, area };
        const comments = await this.addCommentsOnline([{ ...item, content }], siteId);
        await this.utils.ignoreErrors(this.invalidateCommentsData(contextlevel, instanceid, component, itemid, area, siteId));

        return comments;
    }

    async addCommentsOnline(
        comments: (CoreCommentsItem & { content: string })[],
        siteId?: string,
    ): Promise<CoreCommentsComment[]> {
        const site = await this.sites.getSite(siteId);

        return site.write('core_comment_add_comments', { comments });
    }

    /**
     * Deletes a comment, now or later. One without an id was never sent, and is gone at once.
     *
     * @return Whether the site has deleted it.
     */
    async deleteComment(comment: CoreCommentsItem & { id?: number }, siteId = this.sites.getCurrentSiteId()): Promise<boolean> {
        const { id, contextlevel, instanceid, component, itemid, area } = comment;
        if (!id) {
            const row = await this.offline.getComment(contextlevel, instanceid, component, itemid, area, siteId);
            await CoreCommentsSync.instance.comments.discard(row, siteId);

            return false;
        }
        const row = this.offline.createDeletion(id, { contextlevel, instanceid, component, itemid, area });

        return (await CoreCommentsSync.instance.deletions.submit(row, siteId)).sent;
    }

    async deleteCommentsOnline(
        commentIds: number[],
        contextLevel: string,
        instanceId: number,
        component: string,
        itemId: number,
        area = '',
        siteId?: string,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write('core_comment_delete_comments', { comments: commentIds }, { responseExpected: false });
        await this.utils.ignoreErrors(this.invalidateCommentsData(contextLevel, instanceId, component, itemId, area, siteId));
    }

    /** Whether comments can be written, and deleted, on a site. */
    async isAddCommentsAvailable(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return !this.areCommentsDisabledInSite(site) && site.wsAvailable('core_comment_add_comments');
    }

    areCommentsDisabledInSite(site = this.sites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled('NoDelegate_CoreComments');
    }

    async invalidateCommentsData(
        contextLevel: string,
        instanceId: number,
        component: string,
        itemId: number,
        area = '',
        siteId?: string,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCommentsCacheKey(contextLevel, instanceId, component, itemId, area));
    }

    /** Makes old what is known of the comments on everything in a context. */
    async invalidateCommentsByInstance(contextLevel: string, instanceId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(`${ROOT_CACHE_KEY}${contextLevel}:${instanceId}:`);
    }

    /** Has counters of comments ask the site again: that of one item, or those of all in a context. */
    async refreshCounters(
        item: CoreCommentsEventItem & Required<Pick<CoreCommentsEventItem, 'contextLevel' | 'instanceId'>>,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const { contextLevel, instanceId, component, itemId, area } = item;
        await (component && itemId !== undefined
            ? this.invalidateCommentsData(contextLevel, instanceId, component, itemId, area, siteId)
            : this.invalidateCommentsByInstance(contextLevel, instanceId, siteId));
        this.events.trigger(CoreCommentsProvider.REFRESH_COMMENTS_EVENT, item, siteId);
    }

    /** One key for all pages. */
    getCommentsCacheKey(contextLevel: string, instanceId: number, component: string, itemId: number, area = ''): string {
        return `${ROOT_CACHE_KEY}${contextLevel}:${instanceId}:${component}:${itemId}:${area}`;
    }
}
