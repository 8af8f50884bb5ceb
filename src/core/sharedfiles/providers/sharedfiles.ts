import { inject, Service } from '@angular/core';
import SparkMD5 from 'spark-md5';

import type { CoreAppSchema } from '@classes/schemas';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider, DeviceEntry, FileEntry } from '@providers/file';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

const COMPARED_AT_ONCE = 1048576;

/**
 * Keeps the files that other programs hand over: first in the inbox, then with the account that gets them. One that was taken out
 * of the inbox is marked, so that nobody is asked about it twice in one run of the app.
 */
@Service()
export class CoreSharedFilesProvider {
    static readonly SHARED_FILES_FOLDER = 'sharedfiles';
    static readonly SHARED_FILES_TABLE = 'shared_files';
    /** On some systems it is the system that fills it. */
    static readonly INBOX_FOLDER = 'Inbox';

    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSharedFilesProvider');
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    private readonly schema: CoreAppSchema = {
        name: 'CoreSharedFilesProvider',
        version: 1,
        tables: [
            {
                name: CoreSharedFilesProvider.SHARED_FILES_TABLE,
                columns: [{ name: 'id', type: 'TEXT', primaryKey: true }],
            },
        ],
    };
    private readonly appDB = this.app.getDB();
    /** What an earlier run did not bring to an end is offered again. */
    private readonly dbReady = this.app
        .createTablesFromSchema(this.schema)
        .then(() => this.forgetTreated())
        .catch(() => undefined);

    /** Puts a file into the inbox. One that waits there already is offered again. */
    async addToInbox(file: File): Promise<void> {
        const folder = CoreSharedFilesProvider.INBOX_FOLDER;
        const waiting = (await this.getInboxFiles().catch(() => [])).find(({ name }) => name === file.name);
        // One that is just being stored may be gone by now.
        const content = await waiting?.file().catch(() => undefined);
        if (waiting && content && (await hasSameContent(file, content))) {
            await this.unmarkAsTreated(this.getFileId(waiting));

            return;
        }
        const name = await this.getFreeName(folder, file.name);
        await this.files.writeFileDataInFile(file, this.text.concatenatePaths(folder, name));
    }

    /** Takes a file out of the inbox that nobody was asked about yet. Fails with nothing when there is none. */
    async checkIOSNewFiles(): Promise<FileEntry> {
        for (const entry of await this.getInboxFiles()) {
            const id = this.getFileId(entry);
            if (!(await this.utils.promiseWorks(this.isFileTreated(id)))) {
                await this.markAsTreated(id);

                return entry;
            }
        }
        throw undefined;
    }

    async deleteInboxFile(entry: FileEntry): Promise<void> {
        await this.files.removeFileByFileEntry(entry).catch(() => undefined);
        try {
            await this.unmarkAsTreated(this.getFileId(entry));
        } catch (error) {
            this.logger.debug('Error unmarking the file as treated', error);
            throw error;
        }
    }

    getFileId({ name }: { name: string }): string {
        return SparkMD5.hash(name);
    }

    /**
     * Never fails.
     *
     * @param path A folder inside that of the account.
     * @param mimetypes Leaves out what is known to be of another type.
     */
    async getSiteSharedFiles(siteId?: string, path?: string, mimetypes?: string[]): Promise<DeviceEntry[]> {
        const folder = this.text.concatenatePaths(this.getSiteSharedFilesDirPath(siteId), path ?? '');
        const entries = await this.files.getDirectoryContents(folder).catch(() => []);

        return entries.filter(({ isFile, name }) => {
            const type = this.mimetypes.getMimeType(this.mimetypes.getFileExtension(name));

            return !mimetypes || !isFile || !type || mimetypes.includes(type);
        });
    }

    getSiteSharedFilesDirPath(siteId?: string): string {
        const siteFolder = this.files.getSiteFolder(siteId || this.sites.getCurrentSiteId());

        return `${siteFolder}/${CoreSharedFilesProvider.SHARED_FILES_FOLDER}`;
    }

    /** Fails when it is not. */
    async isFileTreated(fileId: string): Promise<{ id: string }> {
        await this.dbReady;

        return this.appDB.getRecord(CoreSharedFilesProvider.SHARED_FILES_TABLE, { id: fileId });
    }

    async markAsTreated(fileId: string): Promise<void> {
        await this.dbReady;
        await this.appDB.insertRecord(CoreSharedFilesProvider.SHARED_FILES_TABLE, { id: fileId });
    }

    async unmarkAsTreated(fileId: string): Promise<void> {
        await this.dbReady;
        await this.appDB.deleteRecords(CoreSharedFilesProvider.SHARED_FILES_TABLE, { id: fileId });
    }

    private async forgetTreated(): Promise<void> {
        if (await this.appDB.countRecords(CoreSharedFilesProvider.SHARED_FILES_TABLE)) {
            await this.appDB.deleteRecords(CoreSharedFilesProvider.SHARED_FILES_TABLE);
        }
    }

    /** The name itself if it is free and can stand in a folder, or else one like it. */
    async getFreeName(folder: string, name: string): Promise<string> {
        const freeName = await this.files.getUniqueNameInFolder(folder, name);

        return freeName.toLowerCase() === name.toLowerCase() ? name : freeName;
    }

    /** Moves a file into the folder of an account, over one of the same name. */
    async storeFileInSite(entry: FileEntry, newName?: string, siteId?: string): Promise<FileEntry> {
        siteId = siteId || this.sites.getCurrentSiteId();
        if (!entry || !siteId) {
            throw undefined;
        }

        const name = newName || entry.name;
        const folder = this.getSiteSharedFilesDirPath(siteId);
        const stored = await this.files.moveFile(entry.toURL(), this.text.concatenatePaths(folder, name));
        this.events.trigger(CoreEventsProvider.FILE_SHARED, { siteId, name });

        return stored;
    }

    private async getInboxFiles(): Promise<FileEntry[]> {
        const entries = await this.files.getDirectoryContents(CoreSharedFilesProvider.INBOX_FOLDER);

        return entries.filter((entry) => entry.isFile);
    }
}

async function hasSameContent(a: Blob, b: Blob): Promise<boolean> {
    for (let start = 0; a.size === b.size && start < a.size; start += COMPARED_AT_ONCE) {
        const [one, other] = await Promise.all(
            [a, b].map(async (blob) => new Uint8Array(await blob.slice(start, start + COMPARED_AT_ONCE).arrayBuffer())),
        );
        if (one.some((byte, index) => byte !== other[index])) {
            return false;
        }
    }

    return a.size === b.size;
}
