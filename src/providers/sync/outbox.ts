import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import type { SQLiteDBStatement } from '@classes/sqlitedb';
import { DeviceDatabases } from '@device/databases';
import { DeviceLastingStorage } from '@device/lasting-storage';

import type { CoreOutboxCandidates, CoreOutboxQuestion } from './arrival';
import type { CoreSyncBaseProvider, CoreSyncResult } from './base-sync';
import { DescribeRow, OutboxCourier, OutboxDelivery, OutboxUnsure } from './outbox-courier';
import type { CoreOfflineTable } from './offline-table';
import { CoreHeldWork, CoreHeldWorkPlace } from './held-work';
import { OutboxRows } from './outbox-rows';
import { CoreAppProvider } from '../app';
import type { CoreSiteChange } from '../site/concerned';
import { patienceEnd } from '../site/requests';
import { CoreEventName, CoreEventsProvider } from '../events';
import { CoreLoggerProvider } from '../logger';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '../sites';
import { CoreSyncProvider } from '../sync';
import { CoreDomUtils } from '../utils/dom';
import { describeError } from '../utils/secrets';
import { CoreUtilsProvider } from '../utils/utils';
import { CoreWSError } from '../ws';
import { uploadsEnd } from '../ws/transfers';
import { CoreWorkUnderWay } from './under-way';
import { CoreWaitingWork } from './waiting-work';

/** How long people wait while something is sent, in milliseconds, before it counts as sent later. */
const SUBMIT_PATIENCE = 10000;

/** The same while it is stored, which takes a moment even on old phones. */
const STORE_PATIENCE = 15000;

/** What the user is told when the site refuses a row. */
export interface CoreOutboxDescription {
    /** What the row belongs to, such as the name of the forum. */
    name: string;
    /** The item with which the user is told, if that is more exact than the one that is sent as a whole. */
    itemId?: string | number;
    /** What the user wrote, as HTML, to be kept at hand. */
    text?: string;
    /** The folder of the files that the user added, to be kept at hand like the text. */
    folder?: string;
    /** Brings the files into that folder, once the row is gone: one that stays needs them where they are. Never fails. */
    gatherFiles?(): Promise<void>;
    /** Writes the whole warning, where the usual one does not fit. */
    getWarning?(error: string): string;
}

/** What a feature is given to send a row with. */
export interface CoreOutboxSending<Row> {
    /** The account that the row belongs to, which need not be the current one. */
    siteId: string;
    /** All rows of the parcel. */
    rows: Row[];
    /** Options for reads that must ask the site itself, such as whether it has changed meanwhile. */
    fresh: { siteId: string; readingStrategy: CoreSitesReadingStrategy };
    /** Whether the site took an earlier version of this very row, so that a change found there may be the user's own. */
    wasTaken: boolean;
    /** Whether the user waits for just this version of the row, having seen what the site has. */
    isAwaited: boolean;
    /** Takes a step that comes before the call, such as an upload, or gives what it gave when the call after it failed last time. */
    once<T>(name: string, step: () => Promise<T>): Promise<T>;
    /** Says that the site took the parcel but refused one row of it. */
    refuse(row: Row, error: unknown): void;
}

/** The stored answers of the account whose row the site has taken. */
export interface CoreOutboxStoredAnswers<Answer = unknown> {
    siteId: string;
    /** What the site said to the row. Absent when its answer got lost. */
    answer?: Answer;
    /** Changes, in place, every answer that is stored under a cache key. */
    change<T>(cacheKey: string, change: (answer: T) => void): void;
}

/** What a feature says about the work that it keeps in one of its tables. */
export interface CoreOutboxOptions<Row extends object, Answer = unknown> {
    /** The feature's translated name. */
    getLabel(): string;
    table: CoreOfflineTable<Row>;

    /** The item that a row belongs to. It is edited, and synchronised, as one. */
    getItemId(row: Row): string | number;

    /** The activity, among those of its type, that the item is a part of; the item itself when absent. */
    getActivityId?(row: Row): string | number;

    /**
     * Where a row makes something new, if each try would be an item of its own: the forum of a discussion, for example. Where nothing can
     * be stored, a second try is known by it.
     */
    getPlaceId?(row: Row): string | number;

    /**
     * Sends a row, and completes when the site has taken it. It fails with what the site said when the site refuses it, and with
     * an error of `CoreWSError.refused` when there is another reason why it can never be sent, such as a newer
     * version on the site. It must not write the row.
     */
    send(row: Row, sending: CoreOutboxSending<Row>): Promise<Answer>;

    /** What of a row the steps of `once` go by, if not all of it: a later version that is the same in this has no need to repeat them. */
    getContent?(row: Row): unknown;

    /**
     * The same for a row of which the site has an earlier version: makes this of it. It may be asked again with the same row. For rows
     * that make something new and can be changed while they wait. All of it changes, also for whom it is. Where the site offers no way, the
     * earlier version is deleted if it can be: this gives "deleted", and the row goes as something new. Otherwise it fails with
     * `CoreWSError.refused`.
     *
     * @param earlier What the site answered to the earlier version, as JSON keeps it.
     */
    amend?(row: Row, earlier: Answer, sending: CoreOutboxSending<Row>): Promise<Answer | 'deleted'>;

    /**
     * What to tell the user of a row that the site refuses. Absent for work that nobody would miss, such as a note of a view; gives
     * nothing for a row of that kind among others.
     */
    describe?(row: Row, siteId: string): CoreOutboxDescription | undefined | Promise<CoreOutboxDescription | undefined>;

    /**
     * Reads again what a row has changed on the site, where the next correction begins with that. While it cannot be read the row stays in
     * its table, so that its form shows it, but it is not sent again. What the site refuses to tell now it will not tell later.
     *
     * @param answer What the site said to the row; absent when that got lost.
     * @return What `updateStored` is told in its place, if anything.
     */
    readBack?(row: Row, siteId: string, answer?: Answer): Promise<Answer | void>;

    /**
     * Enters a row that the site has taken into the answers that are stored, so that it shows without a connection too. This happens
     * in the moment in which the row leaves its table; the answers are old from then on.
     */
    updateStored?(row: Row, stored: CoreOutboxStoredAnswers<Answer>): void | Promise<void>;

    /** What a row that the site has taken changes there, besides what `updateStored` enters. The answers that tell of it become old. */
    getChange?(row: Row, siteId: string): CoreSiteChange | undefined | Promise<CoreSiteChange | undefined>;

    /**
     * Whether a row is on the site already. It is asked, of the network, when a row was being sent and the answer got lost, since
     * sending it again would do harm. This is for rows that bring about a state. A site that refuses to tell has not got the row. What the
     * site answered is not known then, so `Answer` must allow for that.
     *
     * "partly" means that something is left to do, but that the site has changed by it: what is found there is the user's own.
     *
     * @param wasTaken Whether the site has an earlier version of the row, which may look the same: of files only name and size are known.
     */
    hasArrived?(row: Row, siteId: string, wasTaken: boolean): Promise<boolean | 'partly'>;

    /**
     * The same for rows that make something new, which would be there twice: lists what the site has in the row's place, beside what the
     * row would be there. Whether it is one of these, the outbox decides: see `CoreOutboxEntry`. Gives nothing for rows of the table that
     * bring about a state; `hasArrived` is asked about them.
     *
     * It is also asked, of what is stored, before a row is sent: what is known by then can't be the row. Where the site's answer to a row
     * does not name what it made of it, it should ask the network then, too.
     */
    findOnSite?(row: Row, options: CoreOutboxQuestion): Promise<CoreOutboxCandidates<Answer> | undefined>;

    /** The id of what the site made of a row, as `findOnSite` gives it. By default the answer is that id, or has it. */
    getEntryId?(answer: Answer, row: Row): number | string | undefined;

    /** Rows with the same text go in one call. If the site refuses it as a whole, each is sent alone. */
    getParcelId?(row: Row): string;

    /**
     * If given, rows go one after another in this order, and so do the items of an activity. In its item, a row that must wait makes
     * those after it wait.
     */
    compare?(a: Row, b: Row): number;

    /**
     * Names a row where those after it can do without it. What the site keeps waiting again and again is passed over by them then, and the
     * word about it stands under this id in place of that of the item.
     */
    getStuckId?(row: Row): string | number;

    /**
     * Removes what belongs to a row outside its table, such as files, once the row is gone.
     *
     * @param isGivenUp Whether the user took it back.
     */
    cleanUp?(row: Row, siteId: string, isGivenUp?: boolean): Promise<unknown>;

    /** Makes the app read again what has changed on the site. */
    refresh?(rows: Row[], siteId: string): Promise<unknown>;

    /** Event that tells open screens what an automatic synchronisation did. */
    event?: CoreEventName;
    /** What that event says besides the result and the `activityId`: the ids that its listeners know the item by. */
    getEventData?(row: Row, siteId: string): object;
    /** What results say besides, and the event with them: what the site made of the rows. */
    getResultData?(outcome: Pick<CoreOutboxResult<Row, Answer>, 'taken' | 'refused'>): object;
}

/** The draft of what a row holds, on the screen where it was written. */
export interface CoreOutboxDraft {
    /** Removes it in the moment in which the row is stored: from then on the row holds what was written. */
    removal: readonly SQLiteDBStatement[];
    /** Keeps it again, before a row goes that the site refuses while the user waits. Never fails. */
    restore(): Promise<void>;
}

/** A row for which the user waits. */
interface Submission<Row, Answer> {
    /** Its account and parcel. */
    id: string;
    row: Row;
    /** Whether the user still waits. */
    isWaiting: () => boolean;
    draft?: CoreOutboxDraft;
    /** What waited in its place before. */
    earlier?: Row;
    /** What came of the latest delivery, whoever started it. */
    outcome?: OutboxDelivery<Row, Answer>;
}

/** Whether a failure is a mistake of the app, rather than of the connection or the site. */
function isAppFault(error: unknown): boolean {
    return [TypeError, ReferenceError, RangeError, SyntaxError].some((type) => error instanceof type);
}

/** What came of sending rows. */
export interface CoreOutboxResult<Row, Answer = unknown> extends CoreSyncResult {
    remains: boolean;
    /** What the site has now, and what it said to it. */
    taken: { row: Row; answer?: Answer }[];
    /** What it does not take, with what the user is told. */
    refused: { row: Row; warning?: string }[];
    /** Rows that were left alone because their item is being edited. */
    blocked: Row[];
    /** Why rows could not be sent now. They are kept. */
    failures: unknown[];
}

/** A row that is being edited. */
export interface CoreOutboxEditing<Row> {
    /** As it is once nothing of its item is on its way any more. */
    row: Promise<Row | undefined>;
    /** As it is to be shown until then. */
    shown: Promise<Row | undefined>;
    /** Stops what is done to send it, as that of `CoreSyncEditing`. */
    stopUploads(): Promise<unknown>;
    /** Lets the item go. */
    end(): void;
}

/** What came of sending a row while the user waits. */
export type CoreOutboxSubmission<Answer> = { sent: true; answer: Answer } | { sent: false };

/**
 * Work that waits in one of a feature's tables until the site has taken it.
 *
 * A row leaves the table only when the site took, or refused, that very row: one that was changed meanwhile stays. Before a row is
 * sent that is noted, so that nothing is lost, and as little as possible sent twice, when the app is stopped at any moment.
 */
export class CoreOutbox<Row extends object, Answer = unknown> {
    private readonly sites = inject(CoreSitesProvider);
    private readonly databases = inject(DeviceDatabases);
    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly storage = inject(DeviceLastingStorage);
    private readonly syncProvider = inject(CoreSyncProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);

    private readonly heldWork = inject(CoreHeldWork);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly waitingWork = inject(CoreWaitingWork);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreOutbox');

    private readonly submissions = new Set<Submission<Row, Answer>>();

    /** What was sent without being stored, and without an answer, by its place. Whoever tries again must not say it twice. */
    private readonly unsure = new Map<string, OutboxUnsure<Row>>();

    /** Parcels on their way, by account and parcel. */
    private readonly deliveries = new Map<
        string,
        { items: string[]; promise: Promise<OutboxDelivery<Row, Answer>>; uploads: AbortController }
    >();

    constructor(
        private readonly owner: CoreSyncBaseProvider,
        private readonly options: CoreOutboxOptions<Row, Answer>,
    ) {}

    /** The name of the feature if something waits that people would miss, or was refused and not yet copied elsewhere. */
    async findWaiting(siteId: string): Promise<string | undefined> {
        const isMissed =
            !!this.options.describe &&
            ((await this.canSend(siteId)) || (await this.syncProvider.hasRefusedWork(this.owner.itemComponent, siteId)));

        return isMissed ? this.options.getLabel() : undefined;
    }

    /** Whether any of that can still go to the site. */
    async canSend(siteId: string): Promise<boolean> {
        return !!this.options.describe && (await (await this.openRows(siteId)).getAll()).length > 0;
    }

    /** The rows of an item that wait. */
    async getItemRows(itemId: string | number, siteId?: string): Promise<Row[]> {
        const rows = await (await this.openRows(siteId)).getAll();

        return rows.filter((row) => String(this.options.getItemId(row)) === String(itemId));
    }

    /**
     * Takes a waiting row for editing: nothing of its item is sent meanwhile, and its files stop going up. `row` gives it as it is once
     * nothing is on its way any more, and nothing if the site has it by then. That is asked when its answer got lost.
     *
     * @param isShown Whether people may only want to look at it. What is on its way goes on then, until `stopUploads`.
     */
    edit(row: Row, siteId: string, isShown = false): CoreOutboxEditing<Row> {
        const itemId = this.options.getItemId(row);
        const isUnderWay = this.getUnderWay(itemId, siteId).length > 0 || this.owner.isSyncing(itemId, siteId);
        const { end, ready, stopUploads } = this.owner.startEditing(itemId, siteId);
        const find = async () => (await this.openRows(siteId)).getCurrent(row);
        const read = async () => {
            if (!isShown) {
                await stopUploads();
            }
            await ready;

            return find();
        };
        const left = read();

        return { row: left, shown: isShown && isUnderWay ? find() : left, stopUploads, end };
    }

    /**
     * Gives up a row that waits, with all that belongs to it. Gives whether the site has nothing of it. Fails, and leaves the row, when it
     * was sent without an answer and the site cannot be asked: "deleted" must be true.
     *
     * @param isReplaced Whether the caller sends the opposite if this gives false, so that it does not matter what the site has.
     */
    async withdraw(row: Row, siteId = this.sites.getCurrentSiteId(), isReplaced = false): Promise<boolean> {
        const editing = this.owner.startEditing(this.options.getItemId(row), siteId, false);
        try {
            await this.owner.waitUntilReady(editing, siteId);
            const rows = await this.openRows(siteId);
            const waiting = await rows.getCurrent(row);
            if (!waiting) {
                return false;
            }
            const courier = this.getCourier(rows, siteId);
            const fate = await this.inTime(siteId, 'unknown', (isWanted) => courier.settle(waiting, isWanted));
            if (fate === 'unknown' && !isReplaced) {
                throw new CoreError(this.translate.instant('core.serverconnection'));
            }
            if (fate === 'arrived') {
                await this.noteHeld([row], [], siteId);
                this.announceTaken(row, siteId);

                return false;
            }

            const isGone = await courier.withdraw(waiting);
            await this.noteHeld([row], [], siteId);

            return isGone && fate === 'absent';
        } finally {
            editing.end();
        }
    }

    /** The same for people who are told that something is deleted: fails when the site has it. */
    async discard(row: Row | undefined, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        if (!row || !(await this.withdraw(row, siteId))) {
            throw CoreWSError.refused(this.translate.instant('core.alreadysent'));
        }
    }

    /**
     * Asks the site what became of the rows of an item that were sent without an answer, before somebody changes them. Never fails: what
     * cannot be asked now is settled when it is sent again.
     */
    async settleItem(itemId: string | number, siteId: string): Promise<void> {
        if (!this.app.isOnline()) {
            return;
        }
        try {
            const rows = await this.getItemRows(itemId, siteId);
            const courier = this.getCourier(await this.openRows(siteId), siteId);
            const fates = await this.inTime(siteId, [], (isWanted) =>
                Promise.all(rows.map((row) => courier.settle(row, isWanted))),
            );
            if (fates.includes('arrived')) {
                const arrived = rows.filter((_row, index) => fates[index] === 'arrived');
                await this.noteHeld(arrived, [], siteId);
                this.announceTaken(arrived[0], siteId);
            }
        } catch (error) {
            this.logger.error(`Cannot settle rows of ${this.options.table.name}`, describeError(error));
        }
    }

    /** The items of an activity of which something waits. */
    async getActivityItems(activityId: string | number, siteId?: string): Promise<(string | number)[]> {
        const rows = this.inOrder(await (await this.openRows(siteId)).getAll());
        const items = rows.filter((row) => this.getActivityId(row) === String(activityId)).map(this.options.getItemId);

        return [...new Set(items)];
    }

    /**
     * Stores a row and sends it at once, while the user waits. Without a connection it stays, to be sent later. If the site refuses
     * it, it is dropped and this fails with what the site said. Where nothing can or may be stored, it is sent all the same, or this
     * fails.
     *
     * @param isWaiting Whether the user still waits, for screens that can be left meanwhile: what is refused later is kept for them.
     * @param draft For texts of which a draft is kept, so that what was sent does not come back as one.
     */
    async submit(
        row: Row,
        siteId = this.sites.getCurrentSiteId(),
        isWaiting = (): boolean => true,
        draft?: CoreOutboxDraft,
    ): Promise<CoreOutboxSubmission<Answer>> {
        const rows = await this.openRows(siteId);
        // Asked before the row takes its place, and not waited for: a device may keep silent.
        const earlier = rows.getCurrent(row).catch(() => undefined);
        if (!(await this.storeInTime(row, rows, siteId, draft))) {
            return { sent: true, answer: await this.sendUnstored(row, rows, siteId) };
        }
        if (!this.app.isOnline()) {
            this.storage.ask();

            return { sent: false };
        }

        const submission: Submission<Row, Answer> = {
            id: this.getDeliveryId(row, siteId),
            row,
            isWaiting,
            draft,
            earlier: await earlier,
        };
        this.submissions.add(submission);
        const sending = this.sendSubmitted(row, siteId, submission).finally(() => this.submissions.delete(submission));
        const site = await this.sites.getSite(siteId);
        if (!(await site.outlasts(sending, SUBMIT_PATIENCE))) {
            return sending;
        }

        // It goes on, and screens hear by the event what comes of it.
        submission.isWaiting = () => false;
        void sending
            .then(async (submitted) => {
                if (submitted.sent) {
                    await this.options.refresh?.([row], siteId).catch(() => undefined);
                    this.announceTaken(row, siteId, submitted.answer);
                }
            })
            .catch(() => undefined);

        return { sent: false };
    }

    /** Sends what waits of an item, for a screen. It fails when the site is silent; then the event tells what comes of it. */
    async sync(itemId: string | number, siteId = this.sites.getCurrentSiteId()): Promise<CoreSyncResult> {
        const [row] = await this.getItemRows(itemId, siteId);
        const syncing = this.runSync(itemId, siteId);
        const site = await this.sites.getSite(siteId);
        if (!row || !(await site.outlasts(syncing))) {
            return syncing;
        }

        void syncing.then(
            (result) => result.updated && this.announce(row, result, siteId),
            () => undefined,
        );
        throw new CoreError(this.translate.instant('core.serverconnection'));
    }

    /** The same for all items of an activity. */
    async syncActivity(activityId: string | number, siteId?: string): Promise<CoreSyncResult[]> {
        const items = await this.getActivityItems(activityId, siteId);

        return Promise.all(this.takeInOrder(items, (itemId) => this.sync(itemId, siteId)));
    }

    /** The same, if something waits or the last time was long enough ago. */
    async syncIfNeeded(itemId: string | number, siteId = this.sites.getCurrentSiteId()): Promise<CoreSyncResult | undefined> {
        return (await this.owner.isSyncNeeded(itemId, siteId)) ? this.sync(itemId, siteId) : undefined;
    }

    /** Sends what waits in one account, or in every account that is logged in. */
    syncAll(siteId?: string): Promise<void> {
        return this.owner.syncOnSites(this.options.table.name, (id) => this.syncSite(id), [], siteId);
    }

    /** Sends what waits in an account, and tells open screens about each item. */
    async syncSite(siteId: string): Promise<void> {
        const table = await this.openRows(siteId);
        await this.getCourier(table, siteId).cleanUpLeftovers((row) => this.isBeingEdited(row, siteId));

        const rows = this.inOrder(await table.getAll());
        const items = Map.groupBy(rows, (row) => String(this.options.getItemId(row)));
        const activities = Map.groupBy(items, ([, [row]]) => this.getActivityId(row));
        const send = async ([itemId, [row]]: [string, Row[]]): Promise<void> => {
            if (this.isBeingEdited(row, siteId)) {
                return;
            }

            const result = await this.runSync(itemId, siteId);
            if (result.updated) {
                this.announce(row, result, siteId);
            }
        };

        await this.utils.allPromises([...activities.values()].flatMap((ofActivity) => this.takeInOrder(ofActivity, send)));
    }

    /**
     * Sends rows of any items, for features that combine several outboxes in one synchronisation. It does not fail when rows cannot
     * be sent: see `failures` of the result.
     */
    async sendRows(rows: Row[], siteId: string): Promise<CoreOutboxResult<Row, Answer>> {
        const result: CoreOutboxResult<Row, Answer> = {
            warnings: [],
            updated: false,
            remains: false,
            taken: [],
            refused: [],
            blocked: [],
            failures: [],
        };
        if (!rows.length) {
            return result;
        }
        if (!this.app.isOnline()) {
            const error = this.translate.instant('core.networkerrormsg');

            return { ...result, remains: true, failures: [error] };
        }

        const parcels = [...Map.groupBy(this.inOrder(rows), (row) => this.getDeliveryId(row, siteId)).values()];
        if (this.options.compare) {
            const isStuck = ([row]: Row[]) => this.isStuck(row, siteId);
            const countWaiting = () => result.failures.length + result.blocked.length;
            for (const parcel of parcels.toSorted((a, b) => Number(isStuck(a)) - Number(isStuck(b)))) {
                const before = countWaiting();
                await this.sendParcel(parcel, siteId, result);
                if (countWaiting() > before) {
                    result.remains = true;
                    if (!isStuck(parcel)) {
                        break;
                    }
                }
            }
        } else {
            await Promise.all(parcels.map((parcel) => this.sendParcel(parcel, siteId, result)));
        }

        if (result.updated) {
            await this.options.refresh?.(rows, siteId).catch(() => undefined);
        }

        return result;
    }

    /** Completes when nothing of an item is on its way. */
    async waitForItem(itemId: string | number, siteId: string): Promise<void> {
        await Promise.all(this.getUnderWay(itemId, siteId).map(({ promise }) => promise));
    }

    /**
     * Ends the uploads of an item that is being edited, and its questions to a silent site: until a request leaves that changes something,
     * the site has nothing of it. Waits for all else.
     */
    async stopUploads(itemId: string | number, siteId: string): Promise<void> {
        const $a = this.options.getLabel();
        // Whoever sent a row may be waiting behind a synchronisation, and begins when that ends.
        const find = () =>
            this.syncProvider.isBlocked(this.owner.itemComponent, itemId, siteId) ? this.getUnderWay(itemId, siteId) : [];
        for (let underWay = find(); underWay.length; underWay = find()) {
            const reason = new CoreError(this.translate.instant('core.errorsyncblocked', { $a }));
            underWay.forEach(({ uploads }) => uploads.abort(reason));
            await Promise.all(underWay.map(({ promise }) => promise));
        }
    }

    private getUnderWay(itemId: string | number, siteId: string) {
        const item = this.getItemKey(itemId, siteId);

        return [...this.deliveries.values()].filter(({ items }) => items.includes(item));
    }

    /** Waits for what the site says, unless it keeps silent. Nothing may come of the work that goes on then. */
    private async inTime<T>(siteId: string, otherwise: T, ask: (isWanted: () => boolean) => Promise<T>): Promise<T> {
        let isWanted = true;
        const asking = ask(() => isWanted);
        const site = await this.sites.getSite(siteId);
        if (!(await site.outlasts(asking))) {
            return asking;
        }
        isWanted = false;
        asking.catch(() => undefined);

        return otherwise;
    }

    private sendUnstored(row: Row, rows: OutboxRows<Row>, siteId: string): Promise<Answer> {
        const place = this.getItemKey((this.options.getPlaceId ?? this.options.getItemId)(row), siteId);

        return this.getCourier(rows, siteId).deliverUnstored(row, this.unsure.get(place), (unsure) => {
            if (unsure) {
                this.unsure.set(place, unsure);
            } else {
                this.unsure.delete(place);
            }
        });
    }

    private inOrder(rows: Row[]): Row[] {
        return this.options.compare ? rows.toSorted(this.options.compare) : rows;
    }

    /** Where order counts, an item waits for those of its activity that come before it, whatever comes of them. */
    private takeInOrder<Item, Result>(items: Item[], take: (item: Item) => Promise<Result>): Promise<Result>[] {
        let previous: Promise<unknown> = Promise.resolve();

        return items.map((item) => {
            const result = this.options.compare ? previous.then(() => take(item)) : take(item);
            previous = result.catch(() => undefined);

            return result;
        });
    }

    /** The same as `store`, but fails when the device does not answer, so that nobody is kept in front of a loading sign. */
    private async storeInTime(row: Row, rows: OutboxRows<Row>, siteId: string, draft?: CoreOutboxDraft): Promise<boolean> {
        const storing = this.store(row, rows, siteId, draft);
        let timer: ReturnType<typeof setTimeout> | undefined;
        const isSilent = await Promise.race([
            storing.then(
                () => false,
                () => false,
            ),
            new Promise<boolean>((resolve) => (timer = setTimeout(() => resolve(true), STORE_PATIENCE))),
        ]);
        clearTimeout(timer);
        if (!isSilent) {
            return storing;
        }
        // The user is told that it was not kept, and may write it again.
        void storing
            .then(async (isStored) => {
                if (isStored) {
                    await rows.withdraw(row);
                    await draft?.restore();
                }
            })
            .catch(() => undefined);
        throw new CoreError(this.translate.instant('core.errorstoragesilent'));
    }

    /** Gives whether the row is stored. On a full device that may fail; it must, if there is no connection either. */
    private async store(row: Row, rows: OutboxRows<Row>, siteId: string, draft?: CoreOutboxDraft): Promise<boolean> {
        const site = await this.sites.getSite(siteId);
        // An older version in the table would be sent after this one, so that must make place.
        const isReplacing = async (): Promise<boolean> => !!(await rows.getCurrent(row));
        if (site.isOfflineDisabled() && !(await isReplacing())) {
            return false;
        }
        try {
            await rows.put(row, draft?.removal);

            return true;
        } catch (error) {
            this.logger.error(`Cannot store a row of ${this.options.table.name}`, describeError(error));
            if (!this.app.isOnline() || (await isReplacing())) {
                throw error;
            }

            return false;
        }
    }

    /** Sends a row for which the user waits. An older version may be on its way, and must arrive first, like rows before it. */
    private async sendSubmitted(
        row: Row,
        siteId: string,
        submission: Submission<Row, Answer>,
    ): Promise<CoreOutboxSubmission<Answer>> {
        if (!(await this.sendEarlier(row, siteId))) {
            this.waitingWork.sendLater(siteId);

            return { sent: false };
        }

        const { id } = submission;
        for (let underWay = this.deliveries.get(id); underWay; underWay = this.deliveries.get(id)) {
            await underWay.promise;
        }

        // It may be gone already, with another delivery.
        const own = await this.deliver([row], siteId);
        const { taken, refused, failures, answer } = submission.outcome ?? own;
        const rows = await this.openRows(siteId);
        const refusal = refused.find((other) => rows.isSameRow(other.row, row));
        if (refusal) {
            if (submission.earlier && !refusal.wasTaken) {
                await rows.restore(submission.earlier, row);
            }
            throw refusal.error;
        }
        // An earlier version that was taken says nothing of this one.
        if (taken.some((other) => rows.isSameRow(other, row)) && !(await rows.holds(row))) {
            return { sent: true, answer: answer as Answer };
        }

        this.waitingWork.sendLater(siteId);
        if (failures.some(isAppFault)) {
            // No connection will mend that, so people must not rely on it.
            void CoreDomUtils.instance.showErrorModal('core.errornotsentfault', true);
        }

        return { sent: false };
    }

    /** Sends the rows of the item that go before a row. Gives whether it need not wait for any of them, be it for an editor to close. */
    private async sendEarlier(row: Row, siteId: string): Promise<boolean> {
        const { compare, getItemId } = this.options;
        const goesBefore = (other: Row) => compare!(other, row) < 0 && !this.isStuck(other, siteId);
        const earlier = compare && (await this.getItemRows(getItemId(row), siteId)).filter(goesBefore);

        return !earlier?.length || !(await this.sendRows(earlier, siteId)).remains;
    }

    private runSync(itemId: string | number, siteId: string): Promise<CoreSyncResult> {
        return this.owner.runSync(itemId, this.options.getLabel(), () => this.sendItem(itemId, siteId), siteId);
    }

    private async sendItem(itemId: string | number, siteId: string): Promise<CoreSyncResult> {
        const rows = await this.getItemRows(itemId, siteId);
        const { warnings, updated, remains, failures, ...outcome } = await this.sendRows(rows, siteId);
        const result = { warnings, updated, remains, ...this.options.getResultData?.(outcome) };

        if (failures.length) {
            if (result.updated) {
                // Whoever asked learns of the failure only, so this is how the screens hear of what did get through.
                this.announce(rows[0], result, siteId);
            }
            throw failures[0];
        }

        return result;
    }

    /** Sends one parcel, or joins whoever is sending it, and adds what came of it to a result. */
    private async sendParcel(parcel: Row[], siteId: string, result: CoreOutboxResult<Row, Answer>): Promise<void> {
        const blocked = parcel.filter((row) => this.isBeingEdited(row, siteId));
        const rows = parcel.filter((row) => !blocked.includes(row));

        result.blocked.push(...blocked);
        result.remains ||= blocked.length > 0;
        if (!rows.length) {
            return;
        }

        const underWay = this.deliveries.get(this.getDeliveryId(rows[0], siteId))?.promise;
        const delivery = await (underWay ?? this.deliver(rows, siteId));

        result.updated ||= delivery.hasSettled || delivery.taken.length > 0 || delivery.refused.length > 0;
        result.remains ||= delivery.remains;
        result.failures.push(...delivery.failures);
        result.taken.push(...delivery.taken.map((row) => ({ row, answer: delivery.answer })));
        result.refused.push(...delivery.refused);
        for (const { warning } of delivery.refused) {
            if (warning && !result.warnings.includes(warning)) {
                result.warnings.push(warning);
            }
        }
    }

    /** Counts as being on its way from this very turn on, so that an editor that is opened now waits for it. */
    private deliver(rows: Row[], siteId: string): Promise<OutboxDelivery<Row, Answer>> {
        const id = this.getDeliveryId(rows[0], siteId);
        const items = rows.map((row) => this.getItemKey(this.options.getItemId(row), siteId));
        const getSubmissions = () => [...this.submissions].filter((submission) => submission.id === id);
        // Who waits gets a refusal right now, so there is nothing to keep for later.
        const describe: DescribeRow<Row> = async (row) => {
            const ofRow = getSubmissions().filter((submission) => this.getKey(submission.row) === this.getKey(row));
            const waiting = ofRow.filter(({ isWaiting }) => isWaiting());
            await Promise.all(waiting.map(({ draft }) => draft?.restore()));

            return waiting.length ? undefined : this.options.describe?.(row, siteId);
        };

        const places = rows.flatMap((row) => [this.options.getItemId(row), this.getActivityId(row)]);
        // Nobody reads anywhere that the rest waits.
        const endNote = this.options.describe && this.underWay.begin(this.owner.itemComponent, places, siteId);
        const uploads = new AbortController();
        const { signal } = uploads;
        const stopped = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
        stopped.catch(() => undefined);
        const send = async (): Promise<OutboxDelivery<Row, Answer>> => {
            const table = await this.openRows(siteId);
            const isAwaited = (row: Row) =>
                getSubmissions().some((submission) => submission.isWaiting() && table.isSameVersion(submission.row, row));

            return patienceEnd.run(stopped, () =>
                uploadsEnd.run(signal, () => this.getCourier(table, siteId, isAwaited).deliver(rows, describe)),
            );
        };

        const promise = this.databases
            .keepDuring(send)
            .catch((error): OutboxDelivery<Row, Answer> => ({
                taken: [],
                hasSettled: false,
                refused: [],
                failures: [error],
                remains: true,
            }))
            .then(async (delivery) => {
                await this.noteHeld([...delivery.taken, ...delivery.refused.map(({ row }) => row)], [], siteId);
                if (delivery.failures.length) {
                    await this.noteHeld(rows, delivery.failures, siteId);
                }
                if (delivery.taken.length || delivery.refused.length || delivery.failures.length) {
                    getSubmissions().forEach((submission) => (submission.outcome = delivery));
                }
                endNote?.(!delivery.remains && !delivery.failures.length);

                return delivery;
            })
            .finally(() => this.deliveries.delete(id));
        this.deliveries.set(id, { items, promise, uploads });

        return promise;
    }

    /** Tells people when a site keeps rows waiting again and again, and no longer once they are gone. */
    private async noteHeld(rows: Row[], failures: unknown[], siteId: string): Promise<void> {
        if (!this.options.describe) {
            return;
        }
        const places = new Map(rows.map((row) => this.getHeldPlace(row)).map((place) => [place.itemId, place]));
        for (const place of places.values()) {
            await this.utils.ignoreErrors(
                failures.length
                    ? this.heldWork.hold(place, this.options.getLabel(), failures[0], siteId)
                    : this.heldWork.release(place, siteId),
            );
        }
    }

    private getHeldPlace(row: Row): CoreHeldWorkPlace {
        const { getItemId, getStuckId = getItemId } = this.options;

        return { component: this.owner.itemComponent, itemId: getStuckId(row), activityId: this.getActivityId(row) };
    }

    /** Whether others need not wait for a row any more. */
    private isStuck(row: Row, siteId: string): boolean {
        return !!this.options.getStuckId && this.heldWork.isStuck(this.getHeldPlace(row), siteId);
    }

    private announceTaken(row: Row, siteId: string, answer?: Answer): void {
        const made = this.options.getResultData?.({ taken: [{ row, answer }], refused: [] });
        this.announce(row, { warnings: [], updated: true, ...made }, siteId);
    }

    private announce(row: Row, result: CoreSyncResult, siteId: string): void {
        if (this.options.event) {
            const data = { ...result, activityId: this.getActivityId(row), ...this.options.getEventData?.(row, siteId) };
            this.events.trigger(this.options.event, data, siteId);
        }
    }

    private getActivityId(row: Row): string {
        return String((this.options.getActivityId ?? this.options.getItemId)(row));
    }

    private async openRows(siteId?: string): Promise<OutboxRows<Row>> {
        return new OutboxRows<Row>(await this.sites.getSiteDb(siteId), this.options.table);
    }

    private getCourier(table: OutboxRows<Row>, siteId: string, isAwaited?: (row: Row) => boolean): OutboxCourier<Row, Answer> {
        return new OutboxCourier(this.owner, this.options, table, siteId, this.logger, isAwaited);
    }

    private isBeingEdited(row: Row, siteId: string): boolean {
        return this.syncProvider.isBlocked(this.owner.itemComponent, this.options.getItemId(row), siteId);
    }

    private getItemKey(itemId: string | number, siteId: string): string {
        return `${siteId}#${itemId}`;
    }

    private getDeliveryId(row: Row, siteId: string): string {
        return `${siteId}#${this.options.getParcelId?.(row) ?? this.getKey(row)}`;
    }

    private getKey(row: Row): string {
        return JSON.stringify(this.options.table.key.map((column) => row[column]));
    }
}
