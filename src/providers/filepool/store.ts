import { inject, Service } from '@angular/core';

import { SQLiteDB } from '@classes/sqlitedb';
import { CoreError } from '@classes/error';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { fixComponentId } from './identity';
import { CoreFilepoolComponentId, CoreFilepoolComponentLink, CoreFilepoolFileEntry, CoreFilepoolLinksRecord } from './records';
import { FILE_UPDATE_UNKNOWN_WHERE_CLAUSE, FILES_TABLE, filepoolSchema, LINKS_TABLE } from './tables';

/** The folder of an account's folder that holds its files. */
const POOL_FOLDER = 'filepool';

/** Some databases take no more values in one statement. */
const MAX_FILES_OF_A_LOOK = 900;

interface Look {
    fileIds: Set<string>;
    found: Promise<Map<string, CoreFilepoolFileEntry>>;
}

/** What the pool knows of the files of each account: where they are, how old they are, and who uses them. */
@Service()
export class CoreFilepoolStore {
    private readonly sites = inject(CoreSitesProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    /** Looks into the accounts' databases that are about to begin. */
    private readonly looks = new Map<string, Look>();

    constructor() {
        void this.sites.registerSiteSchema(filepoolSchema);
    }

    getDb(siteId: string): Promise<SQLiteDB> {
        // An empty id would stand for whichever account is current.
        return siteId ? this.sites.getSiteDb(siteId) : Promise.reject(new CoreError());
    }

    // ---- Files.

    async hasFileInPool(siteId: string, fileId: string): Promise<CoreFilepoolFileEntry> {
        return (await this.getDb(siteId)).getRecord<CoreFilepoolFileEntry>(FILES_TABLE, { fileId });
    }

    /** Whoever asks at the same time, as for each file of a list, is answered by one look. */
    async findFile(siteId: string, fileId: string): Promise<CoreFilepoolFileEntry | undefined> {
        let look = this.looks.get(siteId);
        if (!look || look.fileIds.size >= MAX_FILES_OF_A_LOOK) {
            const fileIds = new Set<string>();
            look = { fileIds, found: this.lookFor(siteId, fileIds).catch(() => new Map()) };
            this.looks.set(siteId, look);
        }
        look.fileIds.add(fileId);

        return (await look.found).get(fileId);
    }

    private async lookFor(siteId: string, fileIds: Set<string>): Promise<Map<string, CoreFilepoolFileEntry>> {
        const db = await this.getDb(siteId).finally(() => {
            if (this.looks.get(siteId)?.fileIds === fileIds) {
                this.looks.delete(siteId);
            }
        });
        const entries = await db.getRecordsList<CoreFilepoolFileEntry>(FILES_TABLE, 'fileId', [...fileIds]);

        return new Map(entries.map((entry) => [entry.fileId, entry]));
    }

    async addFileToPool(
        siteId: string,
        fileId: string,
        data: Omit<CoreFilepoolFileEntry, 'fileId'>,
        links: CoreFilepoolComponentLink[] = [],
    ): Promise<void> {
        const db = await this.getDb(siteId);
        await db.executeBatch([
            db.getSqlInsertQuery<CoreFilepoolFileEntry>(FILES_TABLE, { ...data, fileId }),
            ...this.getLinkRows(fileId, links).map((row) => db.getSqlInsertQuery(LINKS_TABLE, row)),
        ]);
    }

    isFileOutdated(entry: CoreFilepoolFileEntry, revision = 0, timemodified = 0): boolean {
        // Pictures of texts come without a time. They are as new as their download.
        const storedTime = entry.timemodified || entry.downloadTime / 1000;

        return !!entry.stale || revision > (entry.revision ?? 0) || timemodified > storedTime;
    }

    /** All places where the file is. */
    getPaths({ path, copies }: Pick<CoreFilepoolFileEntry, 'path' | 'copies'>): string[] {
        return [path, ...this.text.parseJSON<string[]>(copies || '[]', [])];
    }

    getFilepoolFolderPath(siteId: string): string {
        return `${this.files.getSiteFolder(siteId)}/${POOL_FOLDER}`;
    }

    /** Where the pool puts a file that nobody wants in a place of its own. */
    buildFilePath(siteId: string, fileId: string, extension = ''): string {
        return `${this.getFilepoolFolderPath(siteId)}/${fileId}${extension && `.${extension}`}`;
    }

    /** The same, with the extension that the file has if it is there. */
    async getFilePath(siteId: string, fileId: string): Promise<string> {
        return this.buildFilePath(siteId, fileId, (await this.findFile(siteId, fileId))?.extension ?? '');
    }

    async forgetFile(siteId: string, fileId: string): Promise<void> {
        await (
            await this.getDb(siteId)
        ).executeBatch([
            [`DELETE FROM ${FILES_TABLE} WHERE fileId = ?`, [fileId]],
            [`DELETE FROM ${LINKS_TABLE} WHERE fileId = ?`, [fileId]],
        ]);
    }

    async clearFilepool(siteId: string): Promise<void> {
        await (await this.getDb(siteId)).executeBatch([`DELETE FROM ${FILES_TABLE}`, `DELETE FROM ${LINKS_TABLE}`]);
    }

    async invalidateFile(siteId: string, fileId: string): Promise<void> {
        await (await this.getDb(siteId)).updateRecords(FILES_TABLE, { stale: 1 }, { fileId });
    }

    async invalidateAllFiles(siteId: string, onlyUnknown: boolean): Promise<void> {
        const where = onlyUnknown ? FILE_UPDATE_UNKNOWN_WHERE_CLAUSE : '';
        await (await this.getDb(siteId)).updateRecordsWhere(FILES_TABLE, { stale: 1 }, where);
    }

    async invalidateFilesByComponent(
        siteId: string,
        component: string,
        componentId: CoreFilepoolComponentId | undefined,
        onlyUnknown: boolean,
    ): Promise<void> {
        await (
            await this.getDb(siteId)
        ).updateRecordsWhere(
            FILES_TABLE,
            { stale: 1 },
            `fileId IN (SELECT fileId FROM ${LINKS_TABLE} WHERE component = ? AND componentId = ?)` +
                (onlyUnknown ? ` AND (${FILE_UPDATE_UNKNOWN_WHERE_CLAUSE})` : ''),
            [component, fixComponentId(componentId)],
        );
    }

    // ---- Who uses them.

    createComponentLinks(component?: string, componentId?: CoreFilepoolComponentId): CoreFilepoolComponentLink[] {
        return component ? [{ component, componentId: fixComponentId(componentId) }] : [];
    }

    async addFileLinks(siteId: string, fileId: string, links: CoreFilepoolComponentLink[]): Promise<void> {
        if (links.length) {
            await (await this.getDb(siteId)).insertRecords(LINKS_TABLE, this.getLinkRows(fileId, links));
        }
    }

    private getLinkRows(fileId: string, links: CoreFilepoolComponentLink[]): CoreFilepoolLinksRecord[] {
        return links.map(({ component, componentId }) => ({ fileId, component, componentId: fixComponentId(componentId) }));
    }

    async getFileLinks(siteId: string, fileId: string): Promise<CoreFilepoolLinksRecord[]> {
        return (await this.getDb(siteId)).getRecords(LINKS_TABLE, { fileId });
    }

    async getComponentFiles(
        siteId: string,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CoreFilepoolLinksRecord[]> {
        return (await this.getDb(siteId)).getRecords(LINKS_TABLE, { component, componentId: fixComponentId(componentId) });
    }

    /** The files of a component that the pool holds. */
    async getFilesByComponent(
        siteId: string,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CoreFilepoolFileEntry[]> {
        return (await this.getDb(siteId)).getRecordsSelect(
            FILES_TABLE,
            `fileId IN (SELECT fileId FROM ${LINKS_TABLE} WHERE component = ? AND componentId = ?)`,
            [component, fixComponentId(componentId)],
        );
    }
}
