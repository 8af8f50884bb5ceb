/*
 * Sends waiting comments and deletions to the site through two outboxes, and mends the stored
 * pages of comments afterwards. Each outbox is a set of callbacks over one offline table: how to
 * send a row, how to tell whether the site has it already, and what to change in the cache.
 * `syncComments` runs both for one item. Changing a comment means adding the later one and then
 * deleting the earlier. Searches on the site share one paged reader, which relies on the newest
 * comments coming first.
 */
import { inject, Service } from '@angular/core';

import type { CoreEventSiteData } from '@providers/events';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';
import { askSite, CoreOutboxCandidates, CoreOutboxQuestion, isSameWork } from '@providers/sync/arrival';
import { CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { CoreWSError } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCommentsProvider } from './comments';
import { CoreCommentsOfflineComment, CoreCommentsOfflineDeletion, CoreCommentsOfflineProvider } from './offline';
import { CoreCommentsComment, CoreCommentsEventItem, CoreCommentsItem, CoreCommentsPage, toEventItem } from './records';

/**
 * Types the payload of the event: the item in event names, except that its component goes by
 * `componentName`.
 */
declare module '@providers/events' {
    interface CoreEventsData {
        [CoreCommentsSyncProvider.AUTO_SYNCED]: CoreEventSiteData &
            CoreSyncResult &
            Required<Omit<CoreCommentsEventItem, 'component'>> & { componentName: string; activityId: string };
    }
}

/** Pages of comments that are searched for one, so that an item with thousands does not keep the rest waiting. */
const SEARCHED_PAGES = 20;

/** Sends the comments that were written or deleted offline. */
@Service()
export class CoreCommentsSyncProvider extends CoreSyncBaseProvider {
    static readonly AUTO_SYNCED = 'core_comments_autom_synced';
    /** Component under which refused comments are kept, with an item's sync id as their activity. */
    static readonly COMPONENT = 'CoreComments';

    /**
     * Fields are set in the order they are written, and the outboxes below read `offline` and
     * `common` while they are created. Both must stay above them.
     */
    private readonly offline = inject(CoreCommentsOfflineProvider);
    private readonly provider = inject(CoreCommentsProvider);

    /** What both kinds of work say. */
    private readonly common = {
        getLabel: (): string => this.translate.instant('core.comments.comments'),
        getActivityId: (row: CoreCommentsItem) => this.getItemSyncId(row),
        // Counters may show another number now.
        refresh: ([row]: CoreCommentsItem[], siteId: string) => this.provider.refreshCounters(toEventItem(row), siteId),
        event: CoreCommentsSyncProvider.AUTO_SYNCED,
        getEventData: (row: CoreCommentsItem) => {
            const { component, ...item } = toEventItem(row);

            return { ...item, componentName: component };
        },
    } as const;

    readonly comments = this.createOutbox<CoreCommentsOfflineComment, CoreCommentsComment[]>({
        ...this.common,
        table: this.offline.comments,
        // The same id as the activity's, as an item has at most one waiting comment.
        getItemId: (row) => this.getItemSyncId(row),
        send: (row, { siteId }) => this.addComment(row, siteId),
        amend: (row, earlier, { siteId }) => this.replaceComment(row, earlier, siteId),
        findOnSite: (row, options) => this.findComments(row, options),
        // Undefined if the answer holds no comment.
        getEntryId: ([comment]) => comment?.id,
        updateStored: (row, stored) => this.enterComment(row, stored),
        describe: ({ content }) => ({
            ...this.describeRefusal(),
            text: this.toHtml(content),
        }),
    });

    /**
     * Needs no `amend`: a deletion has no content that could change.
     */
    readonly deletions = this.createOutbox<CoreCommentsOfflineDeletion>({
        ...this.common,
        table: this.offline.deletions,
        getItemId: (row) => this.getDeletionsSyncId(row),
        // Same id as the item's, so that deletions of one item form one parcel and `send` can pass
        // the ids of all its rows in one request.
        getParcelId: (row) => this.getDeletionsSyncId(row),
        send: (row, { rows, siteId }) =>
            this.deleteComments(
                row,
                rows.map(({ commentid }) => commentid),
                siteId,
            ),
        hasArrived: (row, siteId) => this.areGone(row, [row.commentid], siteId),
        // Drops just this row's comment from the stored pages, whereas `send` covers all rows at
        // once.
        updateStored: (row, { change }) =>
            change<CoreCommentsPage>(this.getCacheKey(row), (page) => dropComments(page, [row.commentid])),
        describe: () => this.describeRefusal(),
    });

    constructor() {
        super('CoreCommentsSync', CoreCommentsSyncProvider.COMPONENT);
    }

    /** Sends what waits for an item. Gives the warnings. */
    async syncComments(
        contextlevel: string,
        instanceid: number,
        component: string,
        itemid: number,
        area = '',
        siteId?: string,
    ): Promise<string[]> {
        const item = { contextlevel, instanceid, component, itemid, area };
        // The two outboxes have separate ids and run side by side; neither waits for the other.
        const results = await Promise.all([
            this.comments.sync(this.getItemSyncId(item), siteId),
            this.deletions.sync(this.getDeletionsSyncId(item), siteId),
        ]);

        // Both outboxes word refusals alike, so the same error in both would otherwise be shown
        // twice.
        return [...new Set(results.flatMap(({ warnings }) => warnings))];
    }

    /**
     * Joins the parts in a fixed order: "module", 12, "mod_data", 5 and no area give
     * "module#12#mod_data#5#". The last "#" stays when the area is empty. Waiting work is looked
     * up by this text, so its form must be the same wherever it is made.
     */
    getSyncId(contextLevel: string, instanceId: number, component: string, itemId: number, area = ''): string {
        return [contextLevel, instanceId, component, itemId, area].join('#');
    }

    private getItemSyncId({ contextlevel, instanceid, component, itemid, area }: CoreCommentsItem): string {
        return this.getSyncId(contextlevel, instanceid, component, itemid, area);
    }

    /**
     * The suffix keeps deletions apart from the comment of the same item, which would otherwise
     * share its sync id.
     */
    private getDeletionsSyncId(item: CoreCommentsItem): string {
        return `${this.getItemSyncId(item)}#deletions`;
    }

    private getCacheKey({ contextlevel, instanceid, component, itemid, area }: CoreCommentsItem): string {
        return this.provider.getCommentsCacheKey(contextlevel, instanceid, component, itemid, area);
    }

    private describeRefusal() {
        return {
            name: '',
            getWarning: (error: string): string => this.translate.instant('core.comments.warningcommentsnotsent', { error }),
        };
    }

    private addComment(
        { content, contextlevel, instanceid, component, itemid, area }: CoreCommentsOfflineComment,
        siteId: string,
    ): Promise<CoreCommentsComment[]> {
        return this.provider.addCommentOnline(content, contextlevel, instanceid, component, itemid, area, siteId);
    }

    /**
     * Sites cannot change comments, so the earlier one goes: once the later one is there, which the site may refuse. It is there already if
     * this broke off before.
     */
    private async replaceComment(
        row: CoreCommentsOfflineComment,
        earlier: CoreCommentsComment[],
        siteId: string,
    ): Promise<CoreCommentsComment[]> {
        const ids = earlier.map(({ id }) => Number(id));
        // Without an earlier comment there is nothing to replace, and the lines below need at
        // least one entry: `earlier[0]` is read, and the largest id is sought.
        if (!ids.length) {
            throw CoreWSError.refused(this.translate.instant('core.alreadysent'));
        }
        // The search for the later comment can stop at anything older than the earlier one.
        const since = Number(earlier[0].timecreated);
        const { sent, found } = await this.findComments(row, { ...askSite(siteId), since });
        // The earlier comment may have the same text, so only higher ids count. With 41 as the
        // earlier id, a match with id 41 is passed over and one with id 45 is taken as the later
        // comment, which is then not sent again.
        const known = found.find((entry) => entry.id > Math.max(...ids) && isSameWork(sent, entry));
        const answer = known?.answer ?? (await this.addComment(row, siteId));
        try {
            await this.deleteComments(row, ids, siteId);
            const site = await this.sitesProvider.getSite(siteId);
            // The site has done its part by now, so a failure to change the cache must not make
            // the replacement fail.
            await site
                .changeStored<CoreCommentsPage>(this.getCacheKey(row), (page) => dropComments(page, ids))
                .catch(() => undefined);
        } catch (error) {
            // What the site does not let go stays beside the later one.
            if (!this.isRefusal(error)) {
                // Any other failure leaves the work unfinished. When it is tried again, the search
                // above finds the later comment and only the deletion is repeated.
                throw error;
            }
        }

        return answer;
    }

    /**
     * Hands over the request together with a check of whether the comments are gone, since a
     * deletion may have reached the site although its answer did not.
     */
    private deleteComments(item: CoreCommentsItem, ids: number[], siteId: string): Promise<void> {
        const { contextlevel, instanceid, component, itemid, area } = item;

        return this.deleteUnlessGone(
            () => this.provider.deleteCommentsOnline(ids, contextlevel, instanceid, component, itemid, area, siteId),
            () => this.areGone(item, ids, siteId),
        );
    }

    /**
     * One of the ids on a page that is read is enough for false. Ids are turned into numbers
     * first, as `includes` would not match "7" with 7.
     */
    private async areGone(item: CoreCommentsItem, ids: readonly number[], siteId: string): Promise<boolean> {
        return !(await this.readComments(item, siteId, ({ id }) => ids.includes(Number(id)))).isFound;
    }

    /**
     * Escaping has to come first: the other way round it would also escape the markup made for the
     * lines.
     */
    private toHtml(content: string): string {
        return this.textUtils.formatHtmlLines(this.textUtils.escapeHTML(content));
    }

    /**
     * Gives the waiting comment and the site's comments in the same shape, so that they can be
     * compared. The text is turned into HTML for that, because the site's content is HTML.
     */
    private async findComments(
        row: CoreCommentsOfflineComment,
        { siteId, readingStrategy, since = 0 }: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<CoreCommentsComment[]>> {
        const userId = (await this.sitesProvider.getSite(siteId)).getUserId();
        // The newest come first.
        const { comments } =
            readingStrategy === CoreSitesReadingStrategy.OnlyNetwork
                ? await this.readComments(row, siteId, ({ timecreated }) => Number(timecreated) < since)
                : await this.readPage(row, 0, siteId, readingStrategy);

        return {
            sent: { userId, texts: [this.toHtml(row.content)] },
            found: comments.map((comment) => ({
                id: Number(comment.id),
                time: Number(comment.timecreated),
                userId: comment.userid,
                texts: [comment.content],
                answer: [comment],
            })),
        };
    }

    /** Reads the comments that the site has on an item, page by page, until one passes the test. */
    private async readComments(
        item: CoreCommentsItem,
        siteId: string,
        test: (comment: CoreCommentsComment) => boolean,
    ): Promise<{ comments: CoreCommentsComment[]; isFound: boolean }> {
        const all: CoreCommentsComment[] = [];
        for (let number = 0; number < SEARCHED_PAGES; number++) {
            const { comments, count } = await this.readPage(item, number, siteId, CoreSitesReadingStrategy.OnlyNetwork);
            all.push(...comments);
            // The whole page is kept even if its first comment passes, so the result may hold
            // comments beyond the one sought.
            if (comments.some(test)) {
                return { comments: all, isFound: true };
            }
            // With a count of 25 and pages of 10, the totals 10 and 20 go on and 25 ends the loop.
            // If the site tells no count, only an empty page or the page limit ends it.
            if (!comments.length || all.length >= (count ?? Infinity)) {
                break;
            }
        }

        return { comments: all, isFound: false };
    }

    private readPage(
        { contextlevel, instanceid, component, itemid, area }: CoreCommentsItem,
        page: number,
        siteId: string,
        readingStrategy: CoreSitesReadingStrategy,
    ): Promise<CoreCommentsPage> {
        return this.provider.getComments(contextlevel, instanceid, component, itemid, area, page, siteId, readingStrategy);
    }

    /** Puts a comment that the site has taken on the first page that is stored. */
    private async enterComment(
        row: CoreCommentsOfflineComment,
        { answer, siteId, change }: CoreOutboxStoredAnswers<CoreCommentsComment[]>,
    ): Promise<void> {
        // Read beforehand, because the callback of `change` works synchronously. It serves to
        // recognise the first page among the stored ones; if none is stored, nothing is added.
        const first = await this.readPage(row, 0, siteId, CoreSitesReadingStrategy.OnlyCache).catch(() => undefined);
        const idsOf = ({ comments }: CoreCommentsPage) => comments.map(({ id }) => id).join();
        // All pages are stored under one key.
        change<CoreCommentsPage>(this.getCacheKey(row), (page) => {
            const isNew = ({ id }: CoreCommentsComment) => !page.comments.some((known) => Number(known.id) === Number(id));
            // Pages are told apart by their ids. With stored pages 9,8,7 and 6,5,4, an answer with
            // id 10 goes on top of the first and leaves the second as it is. A comment that the
            // page has already is not added twice.
            const added = first && idsOf(page) === idsOf(first) ? (answer ?? []).filter(isNew) : [];
            page.comments.unshift(...added);
            // Grows by what was really added, so an unknown count stays unknown and a repeated
            // answer counts once.
            if (page.count !== undefined) {
                page.count += added.length;
            }
        });
    }
}

/**
 * Changes the given page in place, as callers pass it from within a change of stored data.
 */
function dropComments(page: CoreCommentsPage, ids: readonly number[]): void {
    const left = page.comments.filter(({ id }) => !ids.includes(Number(id)));
    if (page.count !== undefined) {
        // Lowered by what this page loses, not by the number of ids: a count of 12 and a page with
        // 5, 6 and 7 become 11 and 5, 7 when 6 and 99 are dropped. This must happen before
        // `comments` is replaced, or the difference would be 0.
        page.count -= page.comments.length - left.length;
    }
    page.comments = left;
}

export class CoreCommentsSync extends makeSingleton(CoreCommentsSyncProvider) {}
