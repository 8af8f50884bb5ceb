import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreNoRoomError } from '@classes/error';
import { CorePromiseDefer } from '@classes/promise-defer';
import { CoreTurns } from '@classes/turns';
import { DeviceFileTransferError } from '@device/file-transfer';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreInitDelegate } from '@providers/init';
import { CoreLoggerProvider } from '@providers/logger';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { promiseWorks } from '@providers/utils/promises';
import { leaveContext } from '@singletons/async-context';

import { CoreFilepoolDownloads } from './downloads';
import { isSameLink } from './identity';
import { CoreFilepoolNotices } from './notices';
import { CoreFilepoolComponentLink, CoreFilepoolProgressListener, CoreFilepoolQueueEntry } from './records';
import { CoreFilepoolStore } from './store';
import { QUEUE_TABLE, queueSchema } from './tables';

/** A file as it stands in the queue's table: structures are JSON, and what is not known is absent. */
interface QueueRow {
    siteId: string;
    fileId: string;
    url: string;
    priority: number;
    revision?: number | null;
    timemodified?: number | null;
    isexternalfile: number;
    repositorytype?: string | null;
    path?: string | null;
    copies?: string | null;
    links: string;
    added: number;
}

interface QueueDeferred extends CorePromiseDefer {
    onProgress?: CoreFilepoolProgressListener;
}

/**
 * How many files are treated at a time. Only one of them is on its way; meanwhile the one before it is noted down, and the next
 * one looked up.
 */
const MAX_TREATED = 3;

/**
 * How many come at once when somebody waits for some of them. Browsers have six connections to a site, and without one nothing else gets
 * through, such as the next question of an exam.
 */
const MAX_ON_THEIR_WAY = 4;

/** How often a file that stands still is tried again. */
const MAX_STALLS = 2;

/** Fails what was about to begin when there is no network any more. */
const NOT_STARTED = Symbol('not started');

/**
 * Files that are downloaded one after another, for all accounts, the most important first. The table keeps what is left of those that
 * people have asked for, for the next start; while the app runs, the list in memory counts, so that what is asked for twice is put
 * together at once.
 */
@Service()
export class CoreFilepoolQueue {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly store = inject(CoreFilepoolStore);
    private readonly downloads = inject(CoreFilepoolDownloads);
    private readonly notices = inject(CoreFilepoolNotices);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFilepoolProvider');

    private readonly appDB = this.app.getDB();
    private readonly entries = new Map<string, CoreFilepoolQueueEntry>();
    private readonly queueDeferreds = new Map<string, QueueDeferred>();
    /** Rows that are about to be written. */
    private readonly unsaved = new Map<string, QueueRow>();
    private readonly treated = new Set<string>();
    /** Whose files somebody has opened and waits for, by account: they go first, the last ones before the others, beside what is on its way. */
    private readonly opened = new Set<string>();
    /** Whether the queue stopped before its end, until something gives it a new chance. */
    private isPaused = false;
    private readonly turns = new CoreTurns();
    /** How often the transfers of a site, or of one file, stood still since something last arrived. */
    private readonly stalls = new Map<string, number>();

    /** Completes when it is known what an earlier run of the app left. Never fails. */
    readonly dbReady = this.load();

    constructor() {
        const pluginFiles = inject(CorePluginFileDelegate);
        // Some files can only be used after their handlers had them, and those are known once somebody is logged in.
        void Promise.all([inject(CoreInitDelegate).ready(), pluginFiles.handlersInitPromise, this.dbReady]).then(() =>
            this.checkQueueProcessing(),
        );
        inject(DeviceNetwork)
            .onConnect()
            .subscribe(() => this.checkQueueProcessing());
    }

    /** Completes when the file was downloaded. What is asked for a file that is queued already is added to it. */
    async add(entry: CoreFilepoolQueueEntry, onProgress?: CoreFilepoolProgressListener): Promise<void> {
        await this.dbReady;
        const key = getKey(entry);
        const queued = this.entries.get(key);
        const newLinks = queued
            ? entry.links.filter((link) => !queued.links.some((other) => isSameLink(link, other)))
            : entry.links;
        this.entries.set(key, queued ? merge(queued, entry, newLinks) : entry);

        const { promise } = this.getQueueDeferred(key, onProgress);
        this.save(this.entries.get(key)!);
        if (!queued || newLinks.length) {
            this.notices.notifyFileDownloading(entry.siteId, entry.fileId, newLinks);
        }
        this.checkQueueProcessing();

        return promise;
    }

    /** Has nothing come any more that only a deleted component, or its account, has wanted. */
    forget(siteId: string, owner?: CoreFilepoolComponentLink): void {
        for (const [key, entry] of this.entries) {
            const links = owner ? entry.links.filter((link) => !isSameLink(link, owner)) : [];
            if (entry.siteId !== siteId || (owner && links.length === entry.links.length)) {
                continue;
            }
            if (links.length) {
                this.entries.set(key, { ...entry, links });
                this.save({ ...entry, links });
            } else {
                this.fail(entry, new CoreCanceledError());
            }
        }
    }

    /** Fetches the files of a component before all others, also those that are queued later, until a download has ended. */
    hurry(siteId: string, link: CoreFilepoolComponentLink, download: Promise<unknown>): void {
        const opened = getLinkKey(siteId, link);
        this.opened.delete(opened);
        this.opened.add(opened);
        void promiseWorks(download).then(() => this.opened.delete(opened));
        for (const key of this.treated) {
            const entry = this.entries.get(key);
            if (entry && this.getUrgency(entry)) {
                this.downloads.hurry(siteId, entry.fileId);
            }
        }
        this.processQueue();
    }

    /** Is the greater the later somebody has opened what the file belongs to, and 0 if nobody waits for it. */
    private getUrgency({ siteId, links }: CoreFilepoolQueueEntry): number {
        if (!this.opened.size) {
            return 0;
        }
        const keys = links.map((link) => getLinkKey(siteId, link));

        return [...this.opened].findLastIndex((key) => keys.includes(key)) + 1;
    }

    async hasFileInQueue(siteId: string, fileId: string): Promise<CoreFilepoolQueueEntry | undefined> {
        await this.dbReady;

        return this.entries.get(getKey({ siteId, fileId }));
    }

    /** Whether the pool holds the file as it is wanted, so that there is nothing to download. */
    async isStored(entry: CoreFilepoolQueueEntry, path?: string): Promise<boolean> {
        const stored = entry.isexternalfile ? undefined : await this.store.findFile(entry.siteId, entry.fileId);
        if (!stored || this.store.isFileOutdated(stored, entry.revision, entry.timemodified)) {
            return false;
        }
        const wanted = path ?? stored.path;

        return this.store.getPaths(stored).includes(wanted) && promiseWorks(this.files.getFile(wanted));
    }

    /** Goes on if there is anything left to do, and a network. */
    checkQueueProcessing(): void {
        this.isPaused = false;
        this.processQueue();
    }

    private processQueue(): void {
        while (!this.isPaused && this.files.isAvailable() && this.app.isOnline()) {
            const next = this.getMostImportant();
            if (!next || !this.hasPlaceFor(next)) {
                return;
            }
            const key = getKey(next);
            this.treated.add(key);
            // Whoever has asked for one file does not stand for all that come after it.
            void leaveContext(() => this.processQueueItem(next)).then((canGoOn) => {
                this.treated.delete(key);
                this.isPaused ||= !canGoOn;
                this.processQueue();
            });
        }
    }

    private hasPlaceFor(next: CoreFilepoolQueueEntry): boolean {
        const treated = [...this.treated].map((key) => {
            const entry = this.entries.get(key);

            return entry ? this.getUrgency(entry) : 0;
        });
        if (treated.length < MAX_TREATED) {
            return true;
        }
        const urgency = this.getUrgency(next);
        const hurried = treated.filter((other) => other > 0).length;
        const onTheirWay = hurried + Number(hurried < treated.length);
        const asUrgent = treated.filter((other) => other >= urgency).length;

        // What somebody opens next needs a place too.
        return urgency > 0 && onTheirWay < MAX_ON_THEIR_WAY && asUrgent < 2;
    }

    private getMostImportant(): CoreFilepoolQueueEntry | undefined {
        let next: CoreFilepoolQueueEntry | undefined;
        // They stand in the order in which they were added.
        for (const [key, entry] of this.entries) {
            if (!this.treated.has(key) && (!next || this.goesBefore(entry, next))) {
                next = entry;
            }
        }

        return next;
    }

    /** What stood still makes way: first for other sites, then for other files. */
    private goesBefore(one: CoreFilepoolQueueEntry, other: CoreFilepoolQueueEntry): boolean {
        const difference =
            this.countStalls(one.siteId) - this.countStalls(other.siteId) ||
            this.countStalls(getKey(one)) - this.countStalls(getKey(other)) ||
            this.getUrgency(other) - this.getUrgency(one) ||
            other.priority - one.priority;

        return difference < 0;
    }

    private countStalls(key: string): number {
        return this.stalls.get(key) ?? 0;
    }

    /** Completes with whether the queue can go on. */
    private async processQueueItem({ siteId, fileId }: CoreFilepoolQueueEntry): Promise<boolean> {
        const key = getKey({ siteId, fileId });
        let entry = this.entries.get(key)!;
        let linked: CoreFilepoolComponentLink[] | undefined;
        try {
            // More may be asked of the file while it is on its way.
            for (let treated; treated !== entry; entry = this.entries.get(key) ?? entry) {
                treated = entry;
                for (const path of entry.paths.length ? entry.paths : [undefined]) {
                    if (!(await this.isStored(entry, path))) {
                        await this.download(entry, path);
                        linked = entry.links;
                    }
                }
            }
        } catch (error) {
            if (error === NOT_STARTED || !this.app.isOnline()) {
                return false;
            }
            if (error instanceof CoreCanceledError) {
                // If anybody else wants it, or the same again, it is still to come.
                return true;
            }
            if (error instanceof DeviceFileTransferError && error.isStalled && this.countStalls(key) < MAX_STALLS) {
                [siteId, key].forEach((name) => this.stalls.set(name, this.countStalls(name) + 1));

                return true;
            }

            return this.fail(this.entries.get(key) ?? entry, error);
        }

        const deferred = this.takeOut(key);
        this.stalls.delete(siteId);
        if (entry.links !== linked) {
            await this.store
                .addFileLinks(siteId, fileId, entry.links)
                .catch((error) => this.logger.error('It could not be stored who uses a file', error));
        }
        deferred?.resolve();
        // Also when it came by another way: all were told that it is being downloaded.
        this.notices.notifyFileDownloaded(siteId, fileId, entry.links);

        return true;
    }

    private async download(entry: CoreFilepoolQueueEntry, path?: string): Promise<void> {
        const { siteId, fileId } = entry;
        const url = await this.downloads.getUrlToFetch(siteId, entry.url);
        if (this.entries.get(getKey(entry)) !== entry) {
            // Somebody else wants it by now, or nobody does.
            throw new CoreCanceledError();
        }
        await this.downloads.downloadForPoolByUrl({
            siteId,
            fileId,
            url,
            options: entry,
            links: entry.links,
            path,
            schedule: this.getUrgency(entry)
                ? undefined
                : (transfer) =>
                      this.turns.run('transfer', () => (this.app.isOnline() ? transfer() : Promise.reject(NOT_STARTED))),
            onProgress: (progress) => this.queueDeferreds.get(getKey(entry))?.onProgress?.(progress),
        });
    }

    /**
     * Tells everyone, and gives whether the queue can go on. A transfer that was stopped is tried again when it does; all else
     * would only fail again.
     */
    private fail(entry: CoreFilepoolQueueEntry, error: unknown): boolean {
        const key = getKey(entry);
        const isStopped = error instanceof DeviceFileTransferError && error.code === DeviceFileTransferError.ABORT_ERR;
        const deferred = this.takeOut(key, isStopped);
        deferred?.reject(this.getReason(error));
        this.notices.notifyFileDownloadError(entry.siteId, entry.fileId, entry.links);

        return !isStopped;
    }

    /** What the user is told. */
    private getReason(error: unknown): unknown {
        const isForRoom = error instanceof DeviceFileTransferError && error.isForRoom;

        return isForRoom ? new CoreNoRoomError(this.translate.instant('core.course.insufficientavailablequota')) : error;
    }

    /** Takes a file off the list, and gives what its callers wait for. */
    private takeOut(key: string, keepsEntry = false): QueueDeferred | undefined {
        const entry = this.entries.get(key);
        this.stalls.delete(key);
        if (entry && !keepsEntry) {
            this.entries.delete(key);
            this.unsaved.delete(key);
            this.appDB
                .deleteRecords(QUEUE_TABLE, { siteId: entry.siteId, fileId: entry.fileId })
                .catch((error) => this.logger.error('A file could not be taken off the stored queue', error));
        }
        const deferred = this.queueDeferreds.get(key);
        this.queueDeferreds.delete(key);

        return deferred;
    }

    private getQueueDeferred(key: string, onProgress?: CoreFilepoolProgressListener): QueueDeferred {
        const deferred: QueueDeferred = this.queueDeferreds.get(key) ?? Promise.withResolvers<void>();
        this.queueDeferreds.set(key, deferred);
        deferred.onProgress = onProgress ?? deferred.onProgress;

        return deferred;
    }

    private async load(): Promise<void> {
        try {
            await this.app.createTablesFromSchema(queueSchema);
            const rows = await this.appDB.getRecords<QueueRow>(QUEUE_TABLE, undefined, 'added, rowid');
            for (const row of rows) {
                this.entries.set(getKey(row), this.readRow(row));
            }
        } catch (error) {
            this.logger.error('The stored queue could not be read', error);
        }
    }

    private save({ paths: [path, ...copies], links, isexternalfile, isUnasked, ...entry }: CoreFilepoolQueueEntry): void {
        if (isUnasked) {
            return;
        }
        const row: QueueRow = {
            ...entry,
            isexternalfile: isexternalfile ? 1 : 0,
            path,
            copies: copies.length ? JSON.stringify(copies) : undefined,
            links: JSON.stringify(links),
        };
        // Files mostly come in lists.
        if (!this.unsaved.size) {
            queueMicrotask(() => {
                this.appDB
                    .insertRecords(QUEUE_TABLE, [...this.unsaved.values()])
                    .catch((error) => this.logger.error('Files are queued only until the app ends', error));
                this.unsaved.clear();
            });
        }
        this.unsaved.set(getKey(row), row);
    }

    private readRow({ path, copies, links, ...row }: QueueRow): CoreFilepoolQueueEntry {
        return {
            ...row,
            revision: row.revision || undefined,
            timemodified: row.timemodified || undefined,
            isexternalfile: !!row.isexternalfile,
            repositorytype: row.repositorytype || undefined,
            paths: path ? this.store.getPaths({ path, copies }) : [],
            links: this.text.parseJSON<CoreFilepoolComponentLink[]>(links, []),
        };
    }
}

function getKey({ siteId, fileId }: Pick<CoreFilepoolQueueEntry, 'siteId' | 'fileId'>): string {
    return `${siteId}/${fileId}`;
}

function getLinkKey(siteId: string, { component, componentId }: CoreFilepoolComponentLink): string {
    return `${siteId}/${component}#${componentId}`;
}

/** What both want of the same file. */
function merge(
    queued: CoreFilepoolQueueEntry,
    added: CoreFilepoolQueueEntry,
    newLinks: CoreFilepoolComponentLink[],
): CoreFilepoolQueueEntry {
    return {
        ...queued,
        url: added.url,
        priority: Math.max(queued.priority, added.priority),
        revision: Math.max(queued.revision ?? 0, added.revision ?? 0),
        timemodified: Math.max(queued.timemodified ?? 0, added.timemodified ?? 0),
        isexternalfile: queued.isexternalfile || added.isexternalfile,
        repositorytype: added.repositorytype ?? queued.repositorytype,
        paths: [...new Set([...queued.paths, ...added.paths])],
        links: [...queued.links, ...newLinks],
        isUnasked: queued.isUnasked && added.isUnasked,
    };
}
