import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError, CoreErrorRecord } from '@classes/error';
import { CoreOutbox, CoreOutboxOptions } from './outbox';
import { CoreAppProvider } from '../app';
import { CoreLoggerProvider } from '../logger';
import { CoreSitesProvider } from '../sites';
import { CoreSyncProvider } from '../sync';
import { CoreTextUtilsProvider } from '../utils/text';
import { CoreTimeUtilsProvider } from '../utils/time';
import { CoreUtilsProvider } from '../utils/utils';
import { CoreWaitingWork } from './waiting-work';

/** Why an item was not synchronised: it is being edited. */
export class CoreSyncBlockedError extends CoreError {}

/** What came of synchronising an item. */
export interface CoreSyncResult {
    /** Translated texts for the user. */
    warnings: string[];
    /** Whether something reached the site, or was refused by it. */
    updated: boolean;
    /** Whether something was left for next time because it was being edited. */
    remains?: boolean;
}

/** What came of synchronising several items. */
export const combineResults = (results: readonly CoreSyncResult[]): CoreSyncResult => ({
    warnings: results.flatMap(({ warnings }) => warnings),
    updated: results.some(({ updated }) => updated),
    remains: results.some(({ remains }) => remains),
});

/** Keeps an item to its editor: nothing of it is sent meanwhile. */
export interface CoreSyncEditing {
    /** Completes when nothing of the item is on its way any more. Load the item only then. */
    ready: Promise<void>;
    /**
     * Stops what is done to send it, for people who want to change it: files that go up, which may take minutes, and questions to a silent
     * site. It begins anew when the item is sent again. Completes when nothing of the item is on its way any more.
     */
    stopUploads(): Promise<unknown>;
    /** Lets the item go. */
    end(): void;
}

/**
 * Base of the services that send what was done offline. One synchronisation of an item runs at a time; whoever asks meanwhile gets
 * the result of that one. Without a site id, operations are about the current account.
 */
export abstract class CoreSyncBaseProvider<Result = CoreSyncResult> {
    protected readonly sitesProvider = inject(CoreSitesProvider);
    protected readonly appProvider = inject(CoreAppProvider);
    protected readonly syncProvider = inject(CoreSyncProvider);
    protected readonly textUtils = inject(CoreTextUtilsProvider);
    protected readonly timeUtils = inject(CoreTimeUtilsProvider);
    protected readonly utils = inject(CoreUtilsProvider);
    protected readonly translate = inject(TranslateService);
    protected readonly logger;

    /** How old the last synchronisation of an item must be for the next automatic one, in milliseconds. */
    readonly syncInterval = 300000;

    /** Synchronisations under way, by account and item. */
    protected readonly syncPromises = new Map<string, Map<string, Promise<Result>>>();
    /** When items were synchronised, of those for which a full device has no room for that. */
    private readonly unstoredTimes = new Map<string, number>();

    protected readonly outboxes: CoreOutbox<never>[] = [];
    private readonly waitingWork = inject(CoreWaitingWork);
    private editingCount = 0;

    /**
     * @param component Name of the service, under which the times and warnings of its items are stored.
     * @param itemComponent Component of the feature, under which its screens keep items from being sent.
     */
    protected constructor(
        readonly component: string,
        readonly itemComponent = component,
    ) {
        this.logger = inject(CoreLoggerProvider).getInstance(component);
    }

    /**
     * Whether an error means that the site refused what was sent, so that it can never be sent: it is dropped, and the user is told.
     * After any other failure the work is kept and sent again later.
     */
    isRefusal(error: unknown): boolean {
        // Whose access ended, or is switched off, is told in the site's language. It says nothing about the work.
        const isAccess = (error as Partial<CoreErrorRecord> | undefined)?.errorcode === 'accessexception';

        return !isAccess && this.utils.isWebServiceError(error);
    }

    /**
     * Whether the site refused the work itself. A user whose access has ended is refused everything, by whatever code the site has for
     * that: then the work waits for them to be let in again. To be asked before anything is dropped.
     */
    async isRefusalOfWork(error: unknown, siteId: string): Promise<boolean> {
        return this.isRefusal(error) && (await this.sitesProvider.getSite(siteId)).letsIn();
    }

    /** Has the site delete something. That it is gone already, perhaps by another device, is no reason to complain. */
    protected async deleteUnlessGone(remove: () => Promise<unknown>, isGone: () => Promise<unknown>): Promise<void> {
        try {
            await remove();
        } catch (error) {
            if (!this.isRefusal(error) || !(await isGone())) {
                throw error;
            }
        }
    }

    isSyncing(id: string | number, siteId?: string): boolean {
        return !!this.getOngoingSync(id, siteId);
    }

    getOngoingSync(id: string | number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<Result> | undefined {
        return this.syncPromises.get(siteId)?.get(this.getUniqueSyncId(id));
    }

    addOngoingSync(
        id: string | number,
        promise: Promise<Result>,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<Result> {
        const ongoing = this.syncPromises.get(siteId) ?? new Map<string, Promise<Result>>();
        const key = this.getUniqueSyncId(id);
        const tracked = promise.finally(() => ongoing.get(key) === tracked && ongoing.delete(key));

        this.syncPromises.set(siteId, ongoing);
        ongoing.set(key, tracked);

        return tracked;
    }

    /** Completes when no synchronisation of the item is under way, with the result of the one that was. Never fails. */
    async waitForSync(id: string | number, siteId?: string): Promise<Result | undefined> {
        return this.getOngoingSync(id, siteId)?.catch(() => undefined);
    }

    /**
     * Runs one synchronisation of an item, unless one is under way or the item is being edited, and stores its time.
     *
     * @param label The feature's name, for the message that the item is being edited.
     */
    runSync(id: string | number, label: string, work: () => Promise<Result>, siteId?: string): Promise<Result> {
        const account = siteId ?? this.sitesProvider.getCurrentSiteId();
        const ongoing = this.getOngoingSync(id, account);
        if (ongoing) {
            return ongoing;
        }

        if (this.syncProvider.isBlocked(this.itemComponent, id, account)) {
            this.logger.debug(`Cannot sync '${id}' because it is blocked.`);

            return Promise.reject(new CoreSyncBlockedError(this.translate.instant('core.errorsyncblocked', { $a: label })));
        }

        const run = async () => {
            this.logger.debug(`Try to sync '${id}' in site '${account}'.`);
            const result = await work();
            if (!(result as Partial<CoreSyncResult> | undefined)?.remains) {
                await this.setSyncTime(id, account);
            }

            return result;
        };

        return this.addOngoingSync(id, run(), account);
    }

    /**
     * Takes an item for editing. Call this when its editor opens, wait until it is ready, and end it when the editor is gone. What was
     * sent without an answer is settled by then, if the site can be asked.
     */
    startEditing(id: string | number, siteId = this.sitesProvider.getCurrentSiteId(), settles = true): CoreSyncEditing {
        const operation = `editing-${++this.editingCount}`;
        this.syncProvider.blockOperation(this.itemComponent, id, operation, siteId);

        const underWay = Promise.all([
            this.waitForSync(id, siteId),
            ...this.outboxes.map((outbox) => outbox.waitForItem(id, siteId)),
        ]);

        const settle = () => (settles ? Promise.all(this.outboxes.map((outbox) => outbox.settleItem(id, siteId))) : undefined);

        return {
            ready: underWay.then(settle).then(() => undefined),
            stopUploads: () => Promise.all([underWay, ...this.outboxes.map((outbox) => outbox.stopUploads(id, siteId))]),
            end: () => {
                this.syncProvider.unblockOperation(this.itemComponent, id, operation, siteId);
                void this.sendLeft(id, siteId);
            },
        };
    }

    /**
     * Waits until an item is ready, for people who can do nothing else meanwhile: so nothing of it is uploaded any more. Fails, and lets it
     * go, when it is on its way to a silent site: nobody knows yet what will become of it.
     */
    async waitUntilReady(editing: CoreSyncEditing, siteId: string): Promise<void> {
        const site = await this.sitesProvider.getSite(siteId);
        if (await site.outlasts(editing.stopUploads())) {
            editing.end();
            throw new CoreError(this.translate.instant('core.serverconnection'));
        }
        // A silent site settles nothing, and that keeps nobody waiting.
        await editing.ready;
    }

    /** Runs a function for one account or for every account that is logged in. */
    async syncOnSites<Args extends unknown[]>(
        syncFunctionLog: string,
        syncFunction: (siteId: string, ...args: Args) => Promise<unknown>,
        params: Args,
        siteId?: string,
    ): Promise<void> {
        if (!this.appProvider.isOnline()) {
            this.logger.debug(`Cannot sync '${syncFunctionLog}' because device is offline.`);
            throw undefined;
        }

        this.logger.debug(`Try to sync '${syncFunctionLog}' in ${siteId ? `site '${siteId}'` : 'all sites'}.`);
        const siteIds = siteId ? [siteId] : await this.sitesProvider.getLoggedInSitesIds();

        await this.utils.allPromises(siteIds.map((id) => syncFunction(id, ...params)));
    }

    /** Time of the item's last synchronisation in milliseconds, 0 if there was none. */
    async getSyncTime(id: string | number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<number> {
        const record = await this.syncProvider.getSyncRecord(this.component, id, siteId).catch(() => undefined);

        return Math.max(record?.time ?? 0, this.unstoredTimes.get(`${siteId}#${id}`) ?? 0);
    }

    /** Never fails. */
    async setSyncTime(id: string | number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<void> {
        const time = Date.now();
        try {
            await this.syncProvider.updateSyncRecord(this.component, id, { time }, siteId);
        } catch {
            this.unstoredTimes.set(`${siteId}#${id}`, time);
        }
    }

    /** Whether something waits to be sent, or the last time was long enough ago. */
    async isSyncNeeded(id: string | number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<boolean> {
        const waiting = await Promise.all(this.outboxes.map((outbox) => outbox.getItemRows(id, siteId)));
        const age = Date.now() - (await this.getSyncTime(id, siteId));

        // A time in the future comes from a clock that was set back since.
        return waiting.some(({ length }) => length) || age > this.syncInterval || age < 0;
    }

    /** The names of the features with work in an account that waits, and that people would miss. */
    async findWaiting(siteId: string): Promise<string[]> {
        const labels = await Promise.all(this.outboxes.map((outbox) => outbox.findWaiting(siteId)));

        return labels.filter((label) => label !== undefined);
    }

    /** Whether any of that can be sent: what people have only begun, or the site has refused, cannot. */
    async canSend(siteId: string): Promise<boolean> {
        return (await Promise.all(this.outboxes.map((outbox) => outbox.canSend(siteId)))).some(Boolean);
    }

    /** Sends all that waits in an account. A feature whose work has to go in steps takes them here. */
    async syncWaiting(siteId: string): Promise<void> {
        await this.utils.allPromises(this.outboxes.map((outbox) => outbox.syncSite(siteId)));
    }

    async getSyncWarnings(id: string | number, siteId?: string): Promise<string[]> {
        const record = await this.syncProvider.getSyncRecord(this.component, id, siteId).catch(() => undefined);

        return this.textUtils.parseJSON<string[]>(record?.warnings || '[]', []);
    }

    setSyncWarnings(id: string | number, warnings: string[], siteId?: string): Promise<void> {
        return this.syncProvider.updateSyncRecord(this.component, id, { warnings: JSON.stringify(warnings) }, siteId);
    }

    async getReadableSyncTime(id: string | number, siteId?: string): Promise<string> {
        return this.getReadableTimeFromTimestamp(await this.getSyncTime(id, siteId));
    }

    /** @param timestamp Milliseconds; 0 for never. */
    getReadableTimeFromTimestamp(timestamp: number): string {
        return timestamp ? this.timeUtils.userDate(timestamp) : this.translate.instant('core.never');
    }

    /** Adds the text that tells the user that the site refused something, once. */
    addOfflineDataDeletedWarning(warnings: string[], component: string, name: string, error: string): void {
        const warning = this.getOfflineDataDeletedWarning(component, name, error);

        if (!warnings.includes(warning)) {
            warnings.push(warning);
        }
    }

    getOfflineDataDeletedWarning(component: string, name: string, error: string): string {
        return this.translate.instant('core.warningofflinedatadeleted', { component, name, error });
    }

    /** Makes the outbox of one of the feature's tables. `CoreWaitingWork` empties it from then on. */
    protected createOutbox<Row extends object, Answer = unknown>(
        options: CoreOutboxOptions<Row, Answer>,
    ): CoreOutbox<Row, Answer> {
        const outbox = new CoreOutbox<Row, Answer>(this as unknown as CoreSyncBaseProvider, options);
        this.outboxes.push(outbox as unknown as CoreOutbox<never>);
        this.waitingWork.add(this as unknown as CoreSyncBaseProvider);

        return outbox;
    }

    /** What could not leave while the item was being edited must not wait for the next reason to send something. */
    private async sendLeft(id: string | number, siteId: string): Promise<void> {
        const rows = await Promise.all(this.outboxes.map((outbox) => outbox.getItemRows(id, siteId))).catch(() => []);
        if (rows.flat().length) {
            this.waitingWork.sendLater(siteId);
        }
    }

    protected getUniqueSyncId(id: string | number): string {
        return String(id);
    }
}
