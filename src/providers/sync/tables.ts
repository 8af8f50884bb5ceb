import { CoreSiteSchema } from '@classes/schemas';

export const SYNC_TABLE = 'sync';
export const OUTBOX_NOTES_TABLE = 'outbox_notes';
export const OUTBOX_CLAIMS_TABLE = 'outbox_claims';
export const REFUSED_WORK_TABLE = 'refused_work';

/** The last synchronisation of an item. */
export interface CoreSyncRecord {
    component: string;
    id: string;
    /** Milliseconds. */
    time?: number | null;
    /** JSON text of a list of texts. */
    warnings?: string | null;
}

/** How far an outbox has come with a row. */
export interface CoreOutboxNoteRecord {
    /** The row's table and key. */
    id: string;
    state: CoreOutboxNoteState;
    /** 1 once the site has taken any version of the row. */
    taken: number;
    /** JSON text of the row as it was sent, or is to be. */
    content: string;
    /** JSON text of what was uploaded for that content. */
    uploads: string;
    /** The newest that stood in the row's place on the site before the row was first sent; nothing if nobody looked. */
    newest: number | null;
    /** By the site's clock, in seconds: what has this content there was made then or later. Nothing as long as it has not left. */
    departed?: number | null;
    /** By the device's clock, in seconds: when it left last. */
    leftat?: number | null;
    /** JSON text of what the site answered to an earlier version, which a later one has to change. */
    answer?: string | null;
}

/** Something on the site that a row has turned out to be, so that it can be no other. */
export interface CoreOutboxClaimRecord {
    /** The name of the row's table. */
    origin: string;
    entry: number;
    /** Milliseconds. */
    time: number;
}

export type CoreOutboxNoteState =
    /** The request that takes it to the site has left, and nobody knows whether it arrived. */
    | 'sent'
    /** The site has taken it, and what it changed there is still to be read. */
    | 'taken'
    /** It waits: it was changed while it was being sent, or only what belongs to it was uploaded. */
    | 'changed'
    /** The row is gone, but what belongs to it may still be there. */
    | 'gone';

/** Work that the site refused, kept until the user has seen it. */
export interface CoreRefusedWork {
    id: number;
    component: string;
    itemid: string;
    activityid: string;
    warning: string;
    /** What the user wrote, as HTML. */
    text: string;
    /** Milliseconds. */
    time: number;
    /** 1 if the work still waits, so that this is to go with it. */
    isheld?: number | null;
}

export const syncSchema: CoreSiteSchema = {
    name: 'CoreSyncProvider',
    version: 1,
    tables: [
        {
            name: SYNC_TABLE,
            columns: [
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'id', type: 'TEXT', notNull: true },
                { name: 'time', type: 'INTEGER' },
                { name: 'warnings', type: 'TEXT' },
            ],
            primaryKeys: ['component', 'id'],
        },
    ],
};

export const outboxSchema: CoreSiteSchema = {
    name: 'CoreOutbox',
    version: 1,
    tables: [
        {
            name: OUTBOX_NOTES_TABLE,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'state', type: 'TEXT', notNull: true },
                { name: 'taken', type: 'INTEGER', notNull: true },
                { name: 'content', type: 'TEXT', notNull: true },
                { name: 'uploads', type: 'TEXT', notNull: true },
                { name: 'newest', type: 'INTEGER' },
                { name: 'departed', type: 'INTEGER' },
                { name: 'leftat', type: 'INTEGER' },
                { name: 'answer', type: 'TEXT' },
            ],
        },
        {
            name: OUTBOX_CLAIMS_TABLE,
            columns: [
                { name: 'origin', type: 'TEXT', notNull: true },
                { name: 'entry', type: 'INTEGER', notNull: true },
                { name: 'time', type: 'INTEGER', notNull: true },
            ],
            primaryKeys: ['origin', 'entry'],
        },
        {
            name: REFUSED_WORK_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
                { name: 'component', type: 'TEXT', notNull: true },
                { name: 'itemid', type: 'TEXT', notNull: true },
                { name: 'activityid', type: 'TEXT', notNull: true },
                { name: 'warning', type: 'TEXT', notNull: true },
                { name: 'text', type: 'TEXT', notNull: true },
                { name: 'time', type: 'INTEGER', notNull: true },
                { name: 'isheld', type: 'INTEGER' },
            ],
        },
    ],
};
