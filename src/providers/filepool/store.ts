import { inject, Service } from '@angular/core';

import { executeTogether } from '@classes/joint-statements';
import { SQLiteDB, SQLiteDBConditions, SQLiteDBValue } from '@classes/sqlitedb';
import { CoreError } from '@classes/error';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { fixComponentId } from './identity';
import { CoreFilepoolComponentId, CoreFilepoolComponentLink, CoreFilepoolFileEntry, CoreFilepoolLinksRecord } from './records';
import { CoreFilepoolRowFinder } from './row-finder';
import { getStoredSizes } from './stored-sizes';
import { FILE_UPDATE_UNKNOWN_WHERE_CLAUSE, FILES_TABLE, filepoolSchema, LINKS_TABLE } from './tables';

/** The folder of an account's folder that holds its files. */
const POOL_FOLDER = 'filepool';

/** What the pool knows of the files of each account: where they are, how old they are, and who uses them. */
@Service()
export class CoreFilepoolStore {
    private readonly sites = inject(CoreSitesProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly finder = new CoreFilepoolRowFinder<CoreFilepoolFileEntry>(
        (siteId) => this.getDb(siteId),
        FILES_TABLE,
        'fileId',
    );

    constructor() {
        void this.sites.registerSiteSchema(filepoolSchema);
    }

    getDb(siteId: string): Promise<SQLiteDB> {
        // An empty id would stand for whichever account is current.
        return siteId ? this.sites.getSiteDb(siteId) : Promise.reject(new CoreError());
    }

    // ---- Files.

    /** Fails when the pool does not hold the file. */
    async hasFileInPool(siteId: string, fileId: string): Promise<CoreFilepoolFileEntry> {
        return (await this.getDb(siteId)).getRecord<CoreFilepoolFileEntry>(FILES_TABLE, { fileId });
    }

    findFile(siteId: string, fileId: string): Promise<CoreFilepoolFileEntry | undefined> {
        return this.finder.find(siteId, fileId);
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

    /** Whether a file with a new revision is still the one that is stored, by all that the site tells of it. */
    isUnchanged(
        entry: CoreFilepoolFileEntry,
        { revision, timemodified, filesize }: { revision: number; timemodified: number; filesize: number },
    ): boolean {
        const isSameTime = entry.timemodified ? timemodified === entry.timemodified : timemodified <= entry.downloadTime / 1000;

        return (
            !entry.stale &&
            revision > (entry.revision ?? 0) &&
            isSameTime &&
            entry.size === filesize * this.getPaths(entry).length
        );
    }

    /** All places where the file is. */
    getPaths({ path, copies }: Pick<CoreFilepoolFileEntry, 'path' | 'copies'>): string[] {
        return [path, ...this.text.parseJSON<string[]>(copies || '[]', [])];
    }

    getFilepoolFolderPath(siteId: string): string {
        return `${this.files.getSiteFolder(siteId)}/${POOL_FOLDER}`;
    }

    /** In bytes. An account without files has no folder. */
    async getTotalSize(siteId: string): Promise<number> {
        const known = await getStoredSizes(await this.getDb(siteId));

        return this.files.getDirectorySize(this.getFilepoolFolderPath(siteId), known).catch(() => 0);
    }

    async deleteFolder(siteId: string): Promise<void> {
        const folder = this.getFilepoolFolderPath(siteId);
        await this.files.removeDir(folder).catch(async (error) => {
            if (await this.getTotalSize(siteId)) {
                throw error;
            }
        });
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
        await executeTogether(await this.getDb(siteId), [
            [`DELETE FROM ${FILES_TABLE} WHERE fileId = ?`, [fileId]],
            [`DELETE FROM ${LINKS_TABLE} WHERE fileId = ?`, [fileId]],
        ]);
    }

    async clearFilepool(siteId: string): Promise<void> {
        await executeTogether(await this.getDb(siteId), [`DELETE FROM ${FILES_TABLE}`, `DELETE FROM ${LINKS_TABLE}`]);
    }

    async invalidateFile(siteId: string, fileId: string): Promise<void> {
        await (await this.getDb(siteId)).updateRecords(FILES_TABLE, { stale: 1 }, { fileId });
    }

    async setRevisions(siteId: string, files: readonly { fileId: string; revision: number }[]): Promise<void> {
        const sql = `UPDATE ${FILES_TABLE} SET revision = ? WHERE fileId = ?`;
        await (await this.getDb(siteId)).executeBatch(files.map(({ fileId, revision }) => [sql, [revision, fileId]]));
    }

    /** Notes that the copy of a file is as the site has it now. */
    async confirmFile(siteId: string, fileId: string): Promise<void> {
        await (await this.getDb(siteId)).updateRecords(FILES_TABLE, { stale: 0, downloadTime: Date.now() }, { fileId });
    }

    /**
     * Has files fetched again when they are needed next.
     *
     * @param onlyUnknown Whether to leave out those that would show that they changed.
     */
    async invalidateAllFiles(siteId: string, onlyUnknown = true): Promise<void> {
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
            const db = await this.getDb(siteId);
            await executeTogether(
                db,
                this.getLinkRows(fileId, links).map((row) => db.getSqlInsertQuery(LINKS_TABLE, row)),
            );
        }
    }

    async removeFileLink(siteId: string, { fileId, component, componentId }: CoreFilepoolLinksRecord): Promise<void> {
        await (await this.getDb(siteId)).deleteRecords(LINKS_TABLE, { fileId, component, componentId });
    }

    private getLinkRows(fileId: string, links: CoreFilepoolComponentLink[]): CoreFilepoolLinksRecord[] {
        return links.map(({ component, componentId }) => ({ fileId, component, componentId: fixComponentId(componentId) }));
    }

    async getFileLinks(siteId: string, fileId: string): Promise<CoreFilepoolLinksRecord[]> {
        return this.getLinks(siteId, { fileId });
    }

    async getComponentFiles(
        siteId: string,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CoreFilepoolLinksRecord[]> {
        return this.getLinks(siteId, { component, componentId: fixComponentId(componentId) });
    }

    private async getLinks(siteId: string, conditions: SQLiteDBConditions): Promise<CoreFilepoolLinksRecord[]> {
        const [where, params] = (await this.getDb(siteId)).whereClause(conditions);

        return this.read(siteId, `SELECT * FROM ${LINKS_TABLE} WHERE ${where}`, params);
    }

    /** For what is asked of each activity of a course, or of each of its files. */
    private async read<Row>(siteId: string, sql: string, params: SQLiteDBValue[]): Promise<Row[]> {
        const [{ rows }] = await executeTogether(await this.getDb(siteId), [[sql, params]]);

        return Array.from({ length: rows.length }, (_, index) => rows.item(index) as Row);
    }

    /** Who uses the files that several use. */
    async getSharedLinks(siteId: string): Promise<CoreFilepoolLinksRecord[]> {
        return (await this.getDb(siteId)).getRecordsSelect(
            LINKS_TABLE,
            `fileId IN (SELECT fileId FROM ${LINKS_TABLE} GROUP BY fileId HAVING COUNT(*) > 1)`,
        );
    }

    /** The files of a component that the pool holds. */
    async getFilesByComponent(
        siteId: string,
        component: string,
        componentId?: CoreFilepoolComponentId,
    ): Promise<CoreFilepoolFileEntry[]> {
        const ids = `SELECT fileId FROM ${LINKS_TABLE} WHERE component = ? AND componentId = ?`;

        return this.read(siteId, `SELECT * FROM ${FILES_TABLE} WHERE fileId IN (${ids})`, [
            component,
            fixComponentId(componentId),
        ]);
    }
}
