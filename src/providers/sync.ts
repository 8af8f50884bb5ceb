import { inject, Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

import { CoreEventsProvider } from './events';
import { CoreFileProvider, FileEntry } from './file';
import { CoreSitesProvider } from './sites';
import { CoreRefusedWork, CoreSyncRecord, outboxSchema, REFUSED_WORK_TABLE, SYNC_TABLE, syncSchema } from './sync/tables';

export type { CoreRefusedWork, CoreSyncRecord } from './sync/tables';

/** Where work that the site refused is shown: with its item, or with the activity around it. */
export type CoreRefusedWorkPlace = { itemId: string | number } | { activityId: string | number };

/** Data of `CoreSyncProvider.REFUSED_WORK`. */
export interface CoreRefusedWorkEventData {
    siteId: string;
    component: string;
}

declare module './events' {
    interface CoreEventsData {
        [CoreSyncProvider.REFUSED_WORK]: CoreRefusedWorkEventData;
    }
}

/** What is said together: the same may keep several items of an activity waiting. */
export function groupRefusedWork(works: readonly CoreRefusedWork[]): CoreRefusedWork[][] {
    const getReason = ({ id, isheld, component, activityid, warning }: CoreRefusedWork) =>
        isheld ? JSON.stringify([component, activityid, warning]) : id;

    return [...Map.groupBy(works, getReason).values()];
}

/** Knows which items must not be sent now, when each was last synchronised, and what sites refused. */
@Service()
export class CoreSyncProvider {
    /** Fired for an account when the list of its refused work has changed. */
    static readonly REFUSED_WORK = 'core_sync_refused_work';

    private readonly sites = inject(CoreSitesProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly files = inject(CoreFileProvider);
    /** Names of the operations that block, by account and item. */
    private readonly blocks = new Map<string, Map<string, Set<string>>>();

    constructor() {
        void this.sites.registerSiteSchema(syncSchema);
        void this.sites.registerSiteSchema(outboxSchema);

        this.events.on(CoreEventsProvider.LOGOUT, ({ siteId }) => this.clearAllBlocks(siteId));
    }

    /** Keeps an item from being sent until the same operation lets it go. */
    blockOperation(component: string, id: string | number, operation = '-', siteId = this.sites.getCurrentSiteId()): void {
        const items = this.blocks.get(siteId) ?? new Map<string, Set<string>>();
        const key = this.getUniqueSyncBlockId(component, id);

        this.blocks.set(siteId, items);
        items.set(key, (items.get(key) ?? new Set()).add(operation));
    }

    unblockOperation(component: string, id: string | number, operation = '-', siteId = this.sites.getCurrentSiteId()): void {
        this.blocks.get(siteId)?.get(this.getUniqueSyncBlockId(component, id))?.delete(operation);
    }

    isBlocked(component: string, id: string | number, siteId = this.sites.getCurrentSiteId()): boolean {
        return !!this.blocks.get(siteId)?.get(this.getUniqueSyncBlockId(component, id))?.size;
    }

    clearBlocks(component: string, id: string | number, siteId = this.sites.getCurrentSiteId()): void {
        this.blocks.get(siteId)?.delete(this.getUniqueSyncBlockId(component, id));
    }

    /** Frees all items of an account or, without one, of all accounts. */
    clearAllBlocks(siteId?: string): void {
        if (siteId) {
            this.blocks.delete(siteId);
        } else {
            this.blocks.clear();
        }
    }

    getUniqueSyncBlockId(component: string, id: string | number): string {
        return `${component}#${id}`;
    }

    /** Fails when the item was never synchronised. */
    async getSyncRecord(component: string, id: string | number, siteId?: string): Promise<CoreSyncRecord> {
        const db = await this.sites.getSiteDb(siteId);

        return db.getRecord<CoreSyncRecord>(SYNC_TABLE, { component, id: String(id) });
    }

    /** Sets some fields of the item's record and leaves the others as they are. */
    async updateSyncRecord(
        component: string,
        id: string | number,
        data: Pick<CoreSyncRecord, 'time'> | Pick<CoreSyncRecord, 'warnings'>,
        siteId?: string,
    ): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const [[field, value]] = Object.entries(data);

        await db.execute(
            `INSERT INTO ${SYNC_TABLE} (component, id, ${field}) VALUES (?, ?, ?) ` +
                `ON CONFLICT (component, id) DO UPDATE SET ${field} = excluded.${field}`,
            [component, String(id), value],
        );
    }

    /** What the site refused of an item or an activity, the oldest first. */
    async getRefusedWork(component: string, place: CoreRefusedWorkPlace, siteId?: string): Promise<CoreRefusedWork[]> {
        const db = await this.sites.getSiteDb(siteId);
        const condition = 'itemId' in place ? { itemid: String(place.itemId) } : { activityid: String(place.activityId) };

        return db.getRecords<CoreRefusedWork>(REFUSED_WORK_TABLE, { component, ...condition }, 'id');
    }

    /** All that the site refused of an account, the oldest first. What it belongs to may be gone. */
    async getAllRefusedWork(siteId?: string): Promise<CoreRefusedWork[]> {
        const db = await this.sites.getSiteDb(siteId);

        return db.getRecords<CoreRefusedWork>(REFUSED_WORK_TABLE, {}, 'id');
    }

    /** Whether texts or files of a feature are nowhere but among refused work. */
    async hasRefusedWork(component: string, siteId: string): Promise<boolean> {
        const db = await this.sites.getSiteDb(siteId);
        const works = await db.getRecords<CoreRefusedWork>(REFUSED_WORK_TABLE, { component });
        const kept = await Promise.all(
            works.map(async (work) => !!work.text || (await this.getRefusedFiles(work, siteId)).length > 0),
        );

        return kept.some(Boolean);
    }

    /**
     * Tells the user something about work that was sent, in the place of refused work, until they dismiss it.
     *
     * @param work With what they wrote, and the folder of their files, if any of it did not arrive; `isHeld` if it still waits.
     */
    async addNotice(
        {
            component,
            itemId,
            activityId,
            warning,
            text = '',
            folder,
            isHeld = false,
        }: Record<'itemId' | 'activityId', string | number> &
            Pick<CoreRefusedWork, 'component' | 'warning'> & { text?: string; folder?: string; isHeld?: boolean },
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const place = { itemid: String(itemId), activityid: String(activityId) };
        const notice = { component, ...place, warning, text, time: Date.now(), isheld: Number(isHeld) };
        await db.insertRecord(REFUSED_WORK_TABLE, notice);
        if (folder) {
            await this.keepRefusedFiles(notice, folder, siteId);
        }

        this.events.trigger(CoreSyncProvider.REFUSED_WORK, { component }, siteId);
    }

    /** Forgets refused work that the user has seen. */
    async removeRefusedWork({ id, component }: CoreRefusedWork, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.deleteRecords(REFUSED_WORK_TABLE, { id });
        await this.files.removeDir(this.getRefusedFolder(id, siteId)).catch(() => undefined);

        this.events.trigger(CoreSyncProvider.REFUSED_WORK, { component }, siteId);
    }

    /** Takes the files of refused work out of the folder in which they waited, which new work may need. */
    async keepRefusedFiles(work: Omit<CoreRefusedWork, 'id'>, folder: string, siteId: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const [{ id }] = await db.getRecords<CoreRefusedWork>(REFUSED_WORK_TABLE, { ...work }, 'id DESC');
        // Most work has no files.
        await this.files.moveDir(folder, this.getRefusedFolder(id, siteId)).catch(() => undefined);
    }

    /** The files that the user had added to refused work. */
    async getRefusedFiles({ id }: CoreRefusedWork, siteId = this.sites.getCurrentSiteId()): Promise<FileEntry[]> {
        return this.files.getFilesBelow(this.getRefusedFolder(id, siteId)).catch(() => []);
    }

    private getRefusedFolder(id: number, siteId: string): string {
        return `${this.files.getSiteFolder(siteId)}/refused/${id}`;
    }
}

export class CoreSync extends makeSingleton(CoreSyncProvider) {}
