import { inject } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import type { CoreOfflineTable } from '@providers/sync/offline-table';
import type { CoreOutboxSending } from '@providers/sync/outbox';

import type {
    CoreAttachment,
    CoreFileDescription,
    CoreFileLimits,
    CoreFileUploaderOfflineFiles,
} from '../providers/fileuploader';
import { CoreFileUploaderProvider } from '../providers/fileuploader';

/** A row that brings files. */
export interface CoreRowWithFiles {
    /** Declared as `files: json<CoreFileUploaderOfflineFiles>()`. */
    files: CoreFileUploaderOfflineFiles;
}

/**
 * The files that the rows of an outbox bring. Each row has a folder of its own, which goes with it. To be made in a field of the
 * service that owns the table.
 */
export class CoreOutboxFiles<Row extends CoreRowWithFiles> {
    private readonly files = inject(CoreFileProvider);
    private readonly uploader = inject(CoreFileUploaderProvider);

    /**
     * @param component Component of the feature.
     * @param getComponentId What the feature stores its files under, such as the id of the module.
     */
    constructor(
        private readonly table: CoreOfflineTable<Row>,
        private readonly component: string,
        private readonly getComponentId: (row: Row) => string | number,
    ) {}

    /** Where the files of the device wait. */
    getFolder(row: Pick<Row, keyof Row>, siteId: string): string {
        const name = this.table.key.map((column) => encodeURIComponent(String(row[column]))).join('_');

        return `${this.files.getSiteFolder(siteId)}/offline/${this.table.name}/${name}`;
    }

    /** Stores the files of a form, and gives the row that has them. */
    async store(row: Omit<Row, 'files'>, files: CoreAttachment[], siteId: string): Promise<Row> {
        const stored = await this.uploader.storeFilesToUpload(this.getFolder(row as Row, siteId), files);

        return { ...row, files: stored } as Row;
    }

    /** The files of a row that waits, as screens and forms list them. */
    async read(row: Row, siteId: string): Promise<CoreAttachment[]> {
        const files = await this.uploader.getStoredFilesFromOfflineFilesObject(row.files, this.getFolder(row, siteId));

        return this.uploader.markOfflineFiles(files);
    }

    /** What a site would tell of them. */
    describe(row: Row, siteId: string): Promise<CoreFileDescription[]> {
        return this.uploader.describeStoredFiles(row.files, this.getFolder(row, siteId));
    }

    /**
     * Brings the files of a row to the site while it is sent. Gives the draft area that holds them.
     *
     * @param limits What the site takes there now. Files of the device that are too much are refused with their row.
     */
    async upload(
        row: Row,
        { siteId, once }: Pick<CoreOutboxSending<Row>, 'siteId' | 'once'>,
        limits: CoreFileLimits = {},
    ): Promise<number> {
        const folder = this.getFolder(row, siteId);
        if (row.files.offline) {
            await this.uploader.checkLimits(row.files, folder, limits, siteId);
        }

        return once('files', () =>
            this.uploader.uploadStoredFiles(row.files, folder, this.component, this.getComponentId(row), siteId),
        );
    }

    /** Removes the files of a row that is gone. */
    remove(row: Row, siteId: string): Promise<void> {
        return this.uploader.removeStoredFiles(this.getFolder(row, siteId));
    }
}
