import { CoreAppSchema, CoreSiteSchema } from '@classes/schemas';

export const QUEUE_TABLE = 'filepool_files_queue';
export const FILES_TABLE = 'filepool_files';
export const LINKS_TABLE = 'filepool_files_links';
export const PACKAGES_TABLE = 'filepool_packages';

/** Files that nothing tells when they change: neither a revision nor a time is known of them. */
export const FILE_UPDATE_UNKNOWN_WHERE_CLAUSE = 'IFNULL(revision, 0) = 0 AND IFNULL(timemodified, 0) = 0';

/** In the app's own database: the queue serves all accounts. */
export const queueSchema: CoreAppSchema = {
    name: 'CoreFilepoolProvider',
    version: 1,
    tables: [
        {
            name: QUEUE_TABLE,
            columns: [
                { name: 'siteId', type: 'TEXT', notNull: true },
                { name: 'fileId', type: 'TEXT', notNull: true },
                { name: 'url', type: 'TEXT', notNull: true },
                { name: 'priority', type: 'INTEGER', notNull: true },
                { name: 'revision', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'isexternalfile', type: 'INTEGER' },
                { name: 'repositorytype', type: 'TEXT' },
                { name: 'path', type: 'TEXT' },
                { name: 'copies', type: 'TEXT' },
                { name: 'links', type: 'TEXT', notNull: true },
                { name: 'added', type: 'INTEGER', notNull: true },
            ],
            primaryKeys: ['siteId', 'fileId'],
        },
    ],
};

export const filepoolSchema: CoreSiteSchema = {
    name: 'CoreFilepoolProvider',
    version: 1,
    tables: [
        {
            name: FILES_TABLE,
            columns: [
                { name: 'fileId', type: 'TEXT', primaryKey: true, notNull: true },
                { name: 'url', type: 'TEXT', notNull: true },
                { name: 'revision', type: 'INTEGER' },
                { name: 'timemodified', type: 'INTEGER' },
                { name: 'stale', type: 'INTEGER', notNull: true },
                { name: 'downloadTime', type: 'INTEGER', notNull: true },
                { name: 'isexternalfile', type: 'INTEGER', notNull: true },
                { name: 'repositorytype', type: 'TEXT' },
                { name: 'path', type: 'TEXT', notNull: true },
                { name: 'extension', type: 'TEXT' },
                { name: 'copies', type: 'TEXT' },
                { name: 'size', type: 'INTEGER' },
            ],
        },
        {
            name: LINKS_TABLE,
            columns: [
                { name: 'fileId', type: 'TEXT', notNull: true },
                { name: 'component', type: 'TEXT', notNull: true },
                // Without a type, 7 stays a number and "a7" a text.
                { name: 'componentId', notNull: true },
            ],
            primaryKeys: ['component', 'componentId', 'fileId'],
        },
        {
            name: PACKAGES_TABLE,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true, notNull: true },
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'componentId', notNull: true },
                { name: 'status', type: 'TEXT', notNull: true },
                { name: 'previous', type: 'TEXT' },
                { name: 'updated', type: 'INTEGER', notNull: true },
                { name: 'downloadTime', type: 'INTEGER' },
                { name: 'previousDownloadTime', type: 'INTEGER' },
                { name: 'extra', type: 'TEXT' },
            ],
        },
    ],
    migrate: (db) => db.execute(`CREATE INDEX IF NOT EXISTS ${LINKS_TABLE}_file ON ${LINKS_TABLE} (fileId)`),
};
