import { inject } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import { CoreOfflineTable } from '@providers/sync/offline-table';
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

/** Where rows keep their files that have no such column. */
export interface CoreRowFilesPlace<Row extends object> {
    /** Inside the folder of the account, and of this row alone. */
    getFolder(row: Row): string;
    /** Nothing for a row without files. */
    getFiles(row: Row): CoreFileUploaderOfflineFiles | undefined;
    setFiles(row: Row, files: CoreFileUploaderOfflineFiles): Row;
}

/**
 * The files that the rows of an outbox bring. Each row has a folder of its own, which goes with it. To be made in a field of the
 * service that owns the table.
 */
export class CoreOutboxFiles<Row extends object> {
    private readonly files = inject(CoreFileProvider);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly place: CoreRowFilesPlace<Row>;

    /**
     * @param place The table, whose rows have a column `files`, or where others keep them.
     * @param component Component of the feature.
     * @param getComponentId What the feature stores its files under, such as the id of the module.
     */
    constructor(
        place: CoreOfflineTable<Row & CoreRowWithFiles> | CoreRowFilesPlace<Row>,
        private readonly component: string,
        private readonly getComponentId: (row: Row) => string | number,
    ) {
        this.place = place instanceof CoreOfflineTable ? toPlace(place) : place;
    }

    /** Where the files of the device wait. */
    getFolder(row: Row, siteId: string): string {
        return `${this.files.getSiteFolder(siteId)}/${this.place.getFolder(row)}`;
    }

    /** Stores the files of a form, and gives the row that has them. */
    async store<Own extends Row = Row>(row: Omit<Own, 'files'>, files: CoreAttachment[], siteId: string): Promise<Own> {
        const stored = await this.uploader.storeFilesToUpload(this.getFolder(row as Own, siteId), files);

        return this.place.setFiles(row as Own, stored) as Own;
    }

    /** The files of a row that waits, as screens and forms list them. */
    async read(row: Row, siteId: string): Promise<CoreAttachment[]> {
        const files = await this.uploader.getStoredFilesFromOfflineFilesObject(
            this.place.getFiles(row),
            this.getFolder(row, siteId),
        );

        return this.uploader.markOfflineFiles(files);
    }

    /** What a site would tell of them. */
    async describe(row: Row): Promise<CoreFileDescription[]> {
        const files = this.place.getFiles(row);

        return files ? this.uploader.describeStoredFiles(files) : [];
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
        const files = this.place.getFiles(row) ?? { online: [], offline: 0 };
        if (files.offline) {
            await this.uploader.checkLimits(files, folder, limits, siteId);
        }

        return once('files', () =>
            this.uploader.uploadStoredFiles(files, folder, this.component, this.getComponentId(row), siteId),
        );
    }

    /** Removes the files of a row that is gone. */
    remove(row: Row, siteId: string): Promise<void> {
        return this.uploader.removeStoredFiles(this.getFolder(row, siteId));
    }
}

const toPlace = <Row extends CoreRowWithFiles>({ key, name }: CoreOfflineTable<Row>): CoreRowFilesPlace<Row> => ({
    getFolder: (row) => `offline/${name}/${key.map((column) => encodeURIComponent(String(row[column]))).join('_')}`,
    getFiles: ({ files }) => files,
    setFiles: (row, files) => ({ ...row, files }),
});
