import { inject } from '@angular/core';

import { CoreTurns } from '@classes/turns';
import type { CoreEventSiteData } from '@providers/events';
import type { CoreSiteChange } from '@providers/site/concerned';
import { combineResults, CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';
import { CoreOutbox, CoreOutboxOptions } from '@providers/sync/outbox';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseLogHelperProvider } from '@core/course/providers/log-helper';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreEditorBegunChanges } from '@core/editor/providers/begun-changes';
import type { CoreEditorExtraParams } from '@core/editor/providers/editor-offline';
import type { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';

declare module '@providers/events' {
    interface CoreEventsData {
        /** What an automatic synchronisation did in an activity. */
        [synced: `addon_mod_${string}_autom_synced`]: CoreEventSiteData & CoreSyncResult & { activityId: string };
    }
}

/** What an activity says of a table with work that waits to be sent. */
export type CoreCourseActivityOutboxOptions<Row extends object, Answer> = Omit<
    CoreOutboxOptions<Row, Answer>,
    'event' | 'getLabel'
> &
    Required<Pick<CoreOutboxOptions<Row, Answer>, 'getActivityId'>> & {
        /** The files of its rows, a `CoreOutboxFiles`: they go with the row, or stay at hand if the site refuses it. */
        files?: { getFolder(row: Row, siteId: string): string; remove(row: Row, siteId: string): Promise<unknown> };

        /**
         * What tells the drafts of a waiting row apart from all others, if its form cannot open again once it was sent. What the user had
         * begun to change stands beside the activity then.
         */
        getDraft?(row: Row): CoreEditorExtraParams | undefined;
    };

/**
 * Base of the services that send what was done offline in an activity. Its screen and its registration name the service. What
 * waits in its outboxes goes with the first connection; the screen and a download send that of their activity themselves.
 */
export abstract class CoreCourseActivitySyncBaseProvider<
    Result extends CoreSyncResult = CoreSyncResult,
> extends CoreSyncBaseProvider<Result> {
    private readonly begunChanges = inject(CoreEditorBegunChanges);
    private readonly downloads = new CoreTurns();
    /** Of the synchronisations under way, those that `sendDirectly` stands for. */
    private readonly direct = new WeakSet<Promise<Result>>();
    protected readonly courseProvider = inject(CoreCourseProvider);
    protected readonly logHelper = inject(CoreCourseLogHelperProvider);
    protected readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    /** Set where people rate each other's work. Ratings wait for themselves, yet belong to the activity. */
    protected readonly ratings?: Pick<CoreRatingSyncProvider, 'outbox'>;

    /**
     * @param component Name of the service.
     * @param itemComponent Component of the activity.
     * @param modName Type of the activity, such as "choice".
     */
    protected constructor(
        component: string,
        itemComponent: string,
        readonly modName: string,
    ) {
        super(component, itemComponent);
    }

    /** Tells screens what an automatic synchronisation did. Its data has the `activityId`. */
    get event(): `addon_mod_${string}_autom_synced` {
        return `addon_mod_${this.modName}_autom_synced`;
    }

    /** Whether anything of an activity waits. */
    async hasOfflineWork(activityId: number, siteId?: string): Promise<boolean> {
        const items = await this.askOutboxes(activityId, (outbox, id) => outbox.getActivityItems(id, siteId), siteId);

        return items.length > 0;
    }

    override async findWaiting(siteId: string): Promise<string[]> {
        const names = await super.findWaiting(siteId);

        return (await this.hasOtherWork(siteId)) ? [...names, this.courseProvider.translateModuleName(this.modName)] : names;
    }

    /**
     * Does what goes to the site past the outbox, while people wait. It counts as the synchronisation of their activity: whoever comes back to
     * it hears first what came of that, and what waits there goes after it.
     */
    sendDirectly<T>(activityId: number, siteId: string, send: () => Promise<T>): Promise<T> {
        const sending = send();
        const result = Promise.all([sending, this.waitForSync(activityId, siteId)]).then(() => ({ warnings: [], updated: true }));
        const ongoing = this.addOngoingSync(activityId, result as Promise<CoreSyncResult> as Promise<Result>, siteId);
        ongoing.catch(() => undefined);
        this.direct.add(ongoing);

        return sending;
    }

    override runSync(id: string | number, label: string, work: () => Promise<Result>, siteId?: string): Promise<Result> {
        const ongoing = this.getOngoingSync(id, siteId);
        if (!ongoing || !this.direct.has(ongoing)) {
            return super.runSync(id, label, work, siteId);
        }
        const run = () => this.runSync(id, label, work, siteId);

        return ongoing.then(run, run);
    }

    /** Sends what waits of an activity: first that it was viewed, then the user's work. */
    async syncActivity(activityId: number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<CoreSyncResult> {
        return combineResults(await this.syncItems(activityId, siteId));
    }

    protected async syncItems(activityId: number, siteId: string): Promise<CoreSyncResult[]> {
        await this.logHelper.syncIfNeeded(this.itemComponent, activityId, siteId);

        return this.askOutboxes(activityId, (outbox, id) => outbox.syncActivity(id, siteId), siteId);
    }

    /** @param ask Is given the id that the activity has in an outbox: ratings go by its module. */
    private async askOutboxes<T>(
        activityId: number,
        ask: (outbox: Pick<CoreOutbox<never>, 'getActivityItems' | 'syncActivity'>, id: number) => Promise<T[]>,
        siteId?: string,
    ): Promise<T[]> {
        const askRatings = async ({ outbox }: Pick<CoreRatingSyncProvider, 'outbox'>): Promise<T[]> => {
            const module = await this.courseProvider.findModuleInfo(activityId, this.modName, siteId);

            return module ? ask(outbox, module.id) : [];
        };
        const own = this.outboxes.map((outbox) => ask(outbox, activityId));

        return (await Promise.all([...own, this.ratings ? askRatings(this.ratings) : []])).flat();
    }

    /** Sends what waits in one account, or in every account that is logged in. */
    syncAll(siteId?: string): Promise<void> {
        return this.syncOnSites(this.modName, (id) => this.syncWaiting(id), [], siteId);
    }

    /**
     * Downloads a module again after the user's own work changed it on the site, unless files changed too: then it shows as
     * outdated.
     *
     * @param regex Kinds of changes after which nothing is downloaded.
     */
    async prefetchAfterUpdate(
        module: CoreCourseModuleData,
        courseId: number,
        regex = /^.*files$/,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<void> {
        const { updates = [] } = await this.prefetchDelegate.getModuleUpdates(module, courseId, true, siteId);
        const isOnlyData = updates.length > 0 && !updates.some(({ name }) => regex.test(name));
        // Another account's copy shows as outdated until it is current again.
        if (isOnlyData && this.sitesProvider.isCurrentSite(siteId)) {
            await this.prefetchDelegate.getPrefetchHandlerFor(module, siteId)?.download(module, courseId, undefined, siteId);
        }
    }

    /** The name of an activity in a warning. The activity may be gone, and nobody must lose what they wrote for want of its name. */
    protected async getActivityName(activityId: number, siteId: string): Promise<string> {
        const info = await this.courseProvider.findModuleInfo(activityId, this.modName, siteId);

        return info?.name ?? this.translate.instant('core.notavailable');
    }

    /** Whether an account has work that is in no outbox, and that people would miss if the account was deleted. */
    protected async hasOtherWork(_siteId: string): Promise<boolean> {
        return false;
    }

    /** Makes the outbox of one of the activity's tables. What was sent from it brings a downloaded copy up to date. */
    protected createActivityOutbox<Row extends object, Answer = unknown>({
        files,
        getDraft,
        ...options
    }: CoreCourseActivityOutboxOptions<Row, Answer>): CoreOutbox<Row, Answer> {
        const { describe, cleanUp } = options;
        // Work may complete an activity, open others, or take back what was done; grades too.
        const getChange: NonNullable<CoreOutboxOptions<Row, Answer>['getChange']> =
            options.getChange ??
            ((row, siteId) =>
                this.findChange(Number(options.getActivityId(row)), (row as { courseid?: number }).courseid, siteId));

        return this.createOutbox<Row, Answer>({
            ...options,
            ...(files && {
                describe:
                    describe &&
                    (async (row, siteId) => {
                        const description = await describe(row, siteId);

                        return description && { folder: files.getFolder(row, siteId), ...description };
                    }),
            }),
            cleanUp: async (row, siteId, isGivenUp) => {
                const draft = getDraft?.(row);
                if (draft) {
                    const place = { itemId: options.getItemId(row), activityId: options.getActivityId(row) };
                    await this.begunChanges.keep(draft, { component: this.itemComponent, ...place }, siteId, isGivenUp);
                }
                await cleanUp?.(row, siteId);
                await files?.remove(row, siteId);
            },
            getLabel: () => this.courseProvider.translateModuleName(this.modName),
            // Scripts of sites know an activity by such an id, as "quizId".
            getEventData: (row, siteId) => ({
                [`${this.modName}Id`]: Number(options.getActivityId(row)),
                ...options.getEventData?.(row, siteId),
            }),
            getChange,
            event: this.event,
            refresh: async (rows, siteId) => {
                // What the site refuses was often overtaken there.
                const site = await this.sitesProvider.getSite(siteId);
                const changes = await Promise.all(rows.map((row) => getChange(row, siteId)));
                const keys = new Set(changes.flatMap((change) => change?.cacheKeys ?? []));
                await Promise.all([...keys].map((key) => site.invalidateWsCacheForKeyStartingWith(key)));
                await options.refresh?.(rows, siteId);
                new Set(rows.map((row) => Number(options.getActivityId(row)))).forEach((id) => this.refreshDownload(id, siteId));
            },
        });
    }

    /** What work in an activity changes on the site, as far as the device knows. */
    protected async findChange(activityId: number, courseId: number | undefined, siteId: string): Promise<CoreSiteChange> {
        const find = () => this.courseProvider.findStoredModuleInfo(activityId, this.modName, siteId);

        return {
            courseId: courseId || (await find())?.course || 0,
            cacheKeys: [`${this.itemComponent}:about:${activityId}:`],
        };
    }

    /**
     * Brings a downloaded copy up to date after something of the activity was sent. Nobody waits for it, least of all what is to be sent
     * next: it may hold films.
     */
    protected refreshDownload(activityId: number, siteId: string): void {
        // A download that runs may have read the activity before this was sent.
        this.downloads.run(`${siteId}/${activityId}`, () => this.downloadAgain(activityId, siteId)).catch(() => undefined);
    }

    private async downloadAgain(activityId: number, siteId: string): Promise<void> {
        const { id, course } = await this.courseProvider.getModuleBasicInfoByInstance(activityId, this.modName, siteId);
        // The short record lacks the address by which packages are found.
        const module = await this.courseProvider.getModule(id, course, undefined, undefined, undefined, siteId);
        await this.prefetchAfterUpdate(module, course, undefined, siteId);
    }
}
