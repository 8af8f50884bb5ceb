import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreQueueRunner } from '@classes/queue-runner';
import type { SQLiteDB, SQLiteDBStatement } from '@classes/sqlitedb';
import type { FileEntry } from '@device/files';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';

import { PackedPackage } from '../../../player/archive';
import { CoreH5PStoredContent, prepareContent } from '../classes/content';
import { copyPacked } from '../classes/folder-archive';
import { CoreH5PLibraryData, libraryToString } from '../classes/libraries';
import { readPackage } from '../classes/validator';

/** A library that is kept for all packages of an account. */
export interface CoreH5PStoredLibrary extends CoreH5PLibraryData {
    /** The file that holds it, and the folder in there. */
    archive: string;
    folder: string;
}

interface LibraryRow {
    name: string;
    data: string;
    semantics: string | null;
}

interface ContentRow {
    /** That of the package in the pool. */
    name: string;
    /** Tells the package that this was made of from a newer one under the same name. */
    stamp: string;
    data: string;
}

const LIBRARIES = 'h5p_libraries';
const CONTENTS = 'h5p_content';

/**
 * Keeps what it takes to play downloaded packages without the site. Packages stay packed, in the pool; the libraries that they brought
 * are kept once for all of them, each in its newest patch. What belongs together is written in one transaction, after the files that
 * it names, so that there is the old content or the new one whenever the app is stopped.
 */
@Service()
export class CoreH5PStorage {
    private readonly sites = inject(CoreSitesProvider);
    private readonly files = inject(CoreFileProvider);
    /** Two packages may bring the same library. */
    private readonly queue = new CoreQueueRunner();

    constructor() {
        const text = (name: string, primaryKey = false) => ({ name, type: 'TEXT', primaryKey });
        void this.sites.registerSiteSchema({
            name: 'CoreH5PProvider',
            version: 1,
            tables: [
                { name: LIBRARIES, columns: [text('name', true), text('data'), text('semantics')] },
                { name: CONTENTS, columns: [text('name', true), text('stamp'), text('data')] },
            ],
        });
    }

    /** Makes a package ready that the pool has downloaded. Fails when it cannot be played here. */
    save(file: FileEntry, siteId: string): Promise<void> {
        return this.queue.run(file.fullPath, () => this.deploy(file, siteId));
    }

    /** A package of the pool as it plays. If it was never made ready, or a library has changed since, that is done now. */
    async open(entry: FileEntry, siteId: string): Promise<{ archive: PackedPackage; content: CoreH5PStoredContent }> {
        const file = await entry.file();
        let content = await this.findContent(entry, file, siteId);
        if (!content) {
            await this.save(entry, siteId);
            content = await this.findContent(entry, file, siteId);
        }
        if (!content) {
            throw new CoreError('The package changes while it is opened.');
        }

        return { archive: await PackedPackage.open(file), content };
    }

    /** Those libraries by name, without what only matters while a package is made ready. Fails when the files of one are gone. */
    async openLibraries(names: readonly string[], siteId: string): Promise<Map<string, [CoreH5PStoredLibrary, PackedPackage]>> {
        const db = await this.sites.getSiteDb(siteId);
        const [where, params] = db.whereClauseList('name', names);
        const rows = await db.getRecordsSelect<LibraryRow>(LIBRARIES, where, params, '', 'name, data');
        const archives = new Map<string, Promise<PackedPackage>>();
        const open = async (path: string) => PackedPackage.open(await (await this.files.getFile(path)).file());

        return new Map(
            await Promise.all(
                rows.map(async ({ name, data }) => {
                    const library = JSON.parse(data) as CoreH5PStoredLibrary;
                    const path = `${this.getFolder(siteId)}/${library.archive}`;
                    const archive = archives.get(path) ?? open(path);
                    archives.set(path, archive);

                    return [name, [library, await archive]] satisfies [string, [CoreH5PStoredLibrary, PackedPackage]];
                }),
            ),
        );
    }

    /** Forgets a package that the pool has deleted. Its libraries stay for others. */
    async deleteContent(path: string, siteId: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.deleteRecords(CONTENTS, { name: this.files.getFileAndDirectoryFromPath(path).name });
    }

    /** Has all packages made ready again when they are played next, with all that they bring. */
    async deleteAll(siteId: string): Promise<void> {
        await this.queue.run(`${siteId}:delete`, async () => {
            const db = await this.sites.getSiteDb(siteId);
            await db.executeBatch([`DELETE FROM ${CONTENTS}`, `DELETE FROM ${LIBRARIES}`]);
            await this.files.removeDir(this.getFolder(siteId)).catch(() => undefined);
        });
    }

    private async deploy(entry: FileEntry, siteId: string): Promise<void> {
        const file = await entry.file();
        const archive = await PackedPackage.open(file);
        const [data, db] = await Promise.all([readPackage(archive), this.sites.getSiteDb(siteId)]);
        const folder = this.getFolder(siteId);
        const existing = await this.files.getDirectoryContents(folder).catch(() => []);
        const stored = await this.getLibraries(db, new Set(existing.map(({ name }) => name)));

        const newer = new Map<string, CoreH5PStoredLibrary>();
        const name = `${Date.now()}.zip`;
        for (const [libraryFolder, library] of data.libraries) {
            const id = libraryToString(library, true);
            const patch = (newer.get(id) ?? stored.get(id))?.patchVersion ?? -1;
            if (library.patchVersion > patch) {
                newer.set(id, { ...library, archive: name, folder: libraryFolder });
            }
        }
        const content = await prepareContent(data, new Map([...stored, ...newer]));
        if (newer.size) {
            const folders = new Set([...newer.values()].map((library) => library.folder));
            const isWanted = (one: { name: string }) => folders.has(one.name.split('/')[0]);
            await this.files.writeFile(`${folder}/${name}`, copyPacked(file, archive.entries.values(), isWanted));
        }

        const row = { name: entry.name, stamp: getStamp(file), data: JSON.stringify(content) };
        const isReplaced = [...newer.keys()].some((id) => stored.has(id));
        await db.executeBatch([
            ...[...newer].map(([id, { semantics, ...library }]): SQLiteDBStatement =>
                db.getSqlInsertQuery(LIBRARIES, {
                    name: id,
                    data: JSON.stringify(library),
                    semantics: JSON.stringify(semantics ?? null),
                }),
            ),
            // What they need of the newer libraries may be another thing.
            ...(isReplaced ? [`DELETE FROM ${CONTENTS}`] : []),
            db.getSqlInsertQuery(CONTENTS, row),
        ]);

        // What this package has replaced may still be playing: it goes next time.
        const used = new Set([...stored.values()].map((library) => library.archive));
        await Promise.allSettled(existing.filter((one) => !used.has(one.name)).map((one) => one.remove()));
    }

    /** Those whose files are there. */
    private async getLibraries(db: SQLiteDB, files: ReadonlySet<string>): Promise<Map<string, CoreH5PStoredLibrary>> {
        const rows = await db.getAllRecords<LibraryRow>(LIBRARIES);
        const libraries = rows.map(({ name, data, semantics }) => {
            const library = { ...JSON.parse(data), semantics: JSON.parse(semantics ?? 'null') } as CoreH5PStoredLibrary;

            return [name, library] as const;
        });

        return new Map(libraries.filter(([, { archive }]) => files.has(archive)));
    }

    private async findContent({ name }: FileEntry, file: File, siteId: string): Promise<CoreH5PStoredContent | undefined> {
        const db = await this.sites.getSiteDb(siteId);
        const [row] = await db.getRecords<ContentRow>(CONTENTS, { name });

        return row?.stamp === getStamp(file) ? (JSON.parse(row.data) as CoreH5PStoredContent) : undefined;
    }

    private getFolder(siteId: string): string {
        return `${this.files.getSiteFolder(siteId)}/h5p`;
    }
}

const getStamp = ({ size, lastModified }: File): string => `${size}-${lastModified}`;
