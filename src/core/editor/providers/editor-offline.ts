import { inject, Service } from '@angular/core';

import { CoreSiteSchema } from '@classes/schemas';
import { SQLiteDB, SQLiteDBStatement } from '@classes/sqlitedb';
import { CoreTurns } from '@classes/turns';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreEditorLastWords } from '../classes/last-words';

const DRAFT_TABLE = 'editor_draft';

/** Ends the id of the element under which a draft is put aside. */
const ASIDE = '#aside';

/** Stands between texts that were put aside one after the other. */
export const ASIDE_SEPARATOR = '\n<hr>\n';

/** Begins what a draft keeps of the site's text if it was begun before that, and the user has gone on with it all the same. */
const OLDER = '<!--older-->';

/** The id under which a form keeps what is chosen beside its texts. */
export const CHOICES_ID = 'choices';

/** Begins the ids under which a form keeps what was added to its files: paths with a sign, as the keys of an object. */
export const FILES_ID = 'files';
export const ADDED_FILE = '+';

/** What tells the drafts of an account apart. */
export interface CoreEditorDraftPrimaryData {
    contextlevel: string;
    contextinstanceid: number;
    elementid: string;
    /** JSON text with sorted keys. */
    extraparams: string;
}

/** A text that was not sent yet. */
export interface CoreEditorDraft extends CoreEditorDraftPrimaryData {
    /** Empty when there is no draft. */
    drafttext: string;
    /** The open editor that the draft belongs to. */
    pageinstance: string;
    /** Milliseconds, as `timemodified`. */
    timecreated: number;
    timemodified: number;
    /** What stood on the site when the draft was begun. */
    originalcontent?: string | null;
}

export type CoreEditorExtraParams = Record<string, unknown>;

const schema: CoreSiteSchema = {
    name: 'CoreEditorProvider',
    version: 1,
    tables: [
        {
            name: DRAFT_TABLE,
            columns: [
                { name: 'contextlevel', type: 'TEXT' },
                { name: 'contextinstanceid', type: 'INTEGER' },
                { name: 'elementid', type: 'TEXT' },
                { name: 'extraparams', type: 'TEXT' },
                { name: 'drafttext', type: 'TEXT', notNull: true },
                { name: 'pageinstance', type: 'TEXT', notNull: true },
                { name: 'timecreated', type: 'INTEGER', notNull: true },
                { name: 'timemodified', type: 'INTEGER', notNull: true },
                { name: 'originalcontent', type: 'TEXT' },
            ],
            primaryKeys: ['contextlevel', 'contextinstanceid', 'elementid', 'extraparams'],
        },
    ],
};

/** Keeps what is being written in each field, and lets one open editor at a time write it. */
@Service()
export class CoreEditorOfflineProvider {
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreEditorProvider');
    /** An editor may open while the last one is still storing what it held, and a form be sent while its text is being stored. */
    private readonly turns = new CoreTurns();
    private readonly lastWords = new CoreEditorLastWords();

    constructor() {
        void this.sites.registerSiteSchema(schema);
        inject(CoreEventsProvider).on(CoreEventsProvider.SITE_DELETED, (site) =>
            this.lastWords.forget((name) => !!site && name.startsWith(getName(site.siteId))),
        );
    }

    /** Fails when there is none. */
    async getDraft(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams?: CoreEditorExtraParams,
        siteId?: string,
    ): Promise<CoreEditorDraft> {
        const key = this.fixDraftPrimaryData(contextLevel, contextInstanceId, elementId, extraParams);
        const draft = await this.findDraft(await this.sites.getSiteDb(siteId), key);
        if (!draft) {
            throw new Error('There is no such draft.');
        }

        return draft;
    }

    /** Fails when another editor has been opened for the same draft since. */
    async saveDraft(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams: CoreEditorExtraParams | undefined,
        pageInstance: string,
        draftText?: string | null,
        originalContent?: string | null,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const key = this.fixDraftPrimaryData(contextLevel, contextInstanceId, elementId, extraParams);

        const store = async (db: SQLiteDB): Promise<void> => {
            const entry = await this.findDraft(db, key);
            if (entry && entry.pageinstance !== pageInstance) {
                this.logger.warn(
                    'Discarding draft because of pageinstance. ' +
                        `Context '${contextLevel}' '${contextInstanceId}', element '${elementId}'`,
                );

                throw undefined;
            }

            await db.insertRecord(DRAFT_TABLE, createDraft(key, pageInstance, draftText, originalContent, entry));
        };
        const words = { pageInstance, text: draftText ?? '', originalContent };
        await this.lastWords.hold(getName(siteId, key), words, () => this.inTurn(key, siteId, store));
    }

    /**
     * Hands the draft to an editor that opens. It comes back empty if it was begun with another text than the site has now, and waits
     * in `getAside`.
     */
    async resumeDraft(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams: CoreEditorExtraParams | undefined,
        pageInstance: string,
        originalContent?: string | null,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreEditorDraft | undefined> {
        const key = this.fixDraftPrimaryData(contextLevel, contextInstanceId, elementId, extraParams);

        return this.inTurn(key, siteId, async (db) => {
            const stored = await this.findDraft(db, key);
            const name = getName(siteId, key);
            const entry = stored && this.addLastWords(stored, siteId);
            if (!entry) {
                this.lastWords.drop(name);
                await db.insertRecord(DRAFT_TABLE, createDraft(key, pageInstance, '', originalContent));

                return undefined;
            }

            const draft = { ...entry, pageinstance: pageInstance, timemodified: Date.now() };
            if (originalContent && originalContent !== entry.originalcontent) {
                const isUntouched =
                    !entry.drafttext ||
                    [entry.originalcontent, originalContent].some((text) => isSameText(entry.drafttext, text));
                const isSameStart = isSameText(originalContent, entry.originalcontent);
                if (!isUntouched && !isSameStart) {
                    await this.putAside(db, key, entry.drafttext);
                }
                const isKept = isSameStart && !isUntouched;
                draft.originalcontent = isKept ? entry.originalcontent : originalContent;
                draft.drafttext = isKept ? entry.drafttext : '';
            }
            await this.utils.ignoreErrors(db.insertRecord(DRAFT_TABLE, draft).then(() => this.lastWords.drop(name)));

            return draft;
        });
    }

    /** What was written before the text changed on the site. It stays until the user has decided, whatever becomes of the draft. */
    async getAside(key: CoreEditorDraftPrimaryData, siteId = this.sites.getCurrentSiteId()): Promise<string> {
        return this.inTurn(key, siteId, async (db) => (await this.findDraft(db, toAside(key)))?.drafttext ?? '');
    }

    /** Replaces it. Without a text it is forgotten. */
    async setAside(key: CoreEditorDraftPrimaryData, text: string, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        await this.inTurn<unknown>(key, siteId, (db) =>
            text
                ? db.insertRecord(DRAFT_TABLE, createDraft(toAside(key), '', text))
                : db.deleteRecords(DRAFT_TABLE, toAside(key)),
        );
    }

    async deleteDraft(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams?: CoreEditorExtraParams,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const key = this.fixDraftPrimaryData(contextLevel, contextInstanceId, elementId, extraParams);
        await this.inTurn(key, siteId, (db) => db.deleteRecords(DRAFT_TABLE, { ...key }));
    }

    /** The same as a part of a larger transaction, for who stores the text elsewhere. */
    getRemoval(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams?: CoreEditorExtraParams,
    ): SQLiteDBStatement {
        const key = this.fixDraftPrimaryData(contextLevel, contextInstanceId, elementId, extraParams);
        const conditions = Object.keys(key).map((column) => `${column} = ?`);

        return [`DELETE FROM ${DRAFT_TABLE} WHERE ${conditions.join(' AND ')}`, Object.values(key)];
    }

    fixDraftPrimaryData(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams: CoreEditorExtraParams = {},
    ): CoreEditorDraftPrimaryData {
        return {
            contextlevel: contextLevel,
            contextinstanceid: contextInstanceId,
            elementid: elementId,
            extraparams: this.utils.sortAndStringify(extraParams),
        };
    }

    private async putAside(db: SQLiteDB, key: CoreEditorDraftPrimaryData, text: string): Promise<void> {
        const earlier = await this.findDraft(db, toAside(key));
        await db.insertRecord(DRAFT_TABLE, createDraft(toAside(key), '', joinAsides(earlier?.drafttext, text)));
    }

    /** Whether anything was begun that is not sent. */
    async hasAny(siteId: string): Promise<boolean> {
        const drafts = await (await this.sites.getSiteDb(siteId)).getRecords<CoreEditorDraft>(DRAFT_TABLE);

        return drafts.some(isBegun);
    }

    /**
     * What was written in all fields of a form, unless it says the same as in the beginning.
     *
     * @param cmId Where forms of several activities have the same parameters.
     */
    async findBegun(
        extraParams: CoreEditorExtraParams,
        siteId = this.sites.getCurrentSiteId(),
        cmId?: number,
    ): Promise<{ text: string; forget(): Promise<unknown> }> {
        const conditions = this.getConditions(extraParams, cmId);
        const db = await this.sites.getSiteDb(siteId);
        const drafts = await db.getRecords<CoreEditorDraft>(DRAFT_TABLE, conditions);
        const texts = drafts
            .map((draft) => this.addLastWords(draft, siteId))
            .filter((draft) => !holdsFiles(draft) && isBegun(draft))
            .map(({ drafttext }) => drafttext)
            // Titles come first.
            .sort((a, b) => a.length - b.length);

        return {
            text: texts.join('<br>'),
            forget: async () => drafts.length && db.deleteRecords(DRAFT_TABLE, conditions),
        };
    }

    /** The files that were added to forms which are neither sent nor given up. */
    async findFilePaths(siteId: string, extraParams?: CoreEditorExtraParams, cmId?: number): Promise<string[]> {
        const conditions = extraParams && this.getConditions(extraParams, cmId);
        const drafts = await (await this.sites.getSiteDb(siteId)).getRecords<CoreEditorDraft>(DRAFT_TABLE, conditions);

        return drafts.filter(holdsFiles).flatMap((draft) => readFilePaths(this.addLastWords(draft, siteId)));
    }

    private getConditions(extraParams: CoreEditorExtraParams, cmId?: number): Partial<CoreEditorDraftPrimaryData> {
        const extraparams = this.utils.sortAndStringify(extraParams);

        return cmId ? { contextlevel: 'module', contextinstanceid: cmId, extraparams } : { extraparams };
    }

    /** Without a draft they were sent, and with another editor's there is something newer. */
    private addLastWords(draft: CoreEditorDraft, siteId: string): CoreEditorDraft {
        const { contextlevel, contextinstanceid, elementid, extraparams, pageinstance } = draft;
        const key = { contextlevel, contextinstanceid, elementid, extraparams };
        const words = this.lastWords.find(getName(siteId, key));

        return words?.pageInstance === pageinstance
            ? createDraft(key, pageinstance, words.text, words.originalContent, draft)
            : draft;
    }

    private inTurn<T>(key: CoreEditorDraftPrimaryData, siteId: string, work: (db: SQLiteDB) => Promise<T>): Promise<T> {
        return this.turns.run(getName(siteId, key), async () => work(await this.sites.getSiteDb(siteId)));
    }

    /** Fails only when nobody can tell: a draft that could not be read must not be replaced by an empty one. */
    private async findDraft(db: SQLiteDB, key: CoreEditorDraftPrimaryData): Promise<CoreEditorDraft | undefined> {
        return (await db.getRecords<CoreEditorDraft>(DRAFT_TABLE, { ...key }))[0];
    }
}

function toAside({ contextlevel, contextinstanceid, elementid, extraparams }: CoreEditorDraftPrimaryData) {
    return { contextlevel, contextinstanceid, elementid: `${elementid}${ASIDE}`, extraparams };
}

/** An empty text is that of a field which was only opened, and never comes back: there is nothing in it to lose. */
function isBegun(draft: CoreEditorDraft): boolean {
    const { elementid, drafttext, originalcontent } = draft;
    if (holdsFiles(draft)) {
        return readFilePaths(draft).length > 0;
    }

    return elementid !== CHOICES_ID && !!drafttext && !isSameText(drafttext, originalcontent);
}

const holdsFiles = ({ elementid }: CoreEditorDraft): boolean => /^files(_|$)/.test(elementid);

function readFilePaths({ drafttext }: CoreEditorDraft): string[] {
    return Object.keys(JSON.parse(drafttext || '{}') as object)
        .filter((name) => name.startsWith(ADDED_FILE))
        .map((name) => name.slice(ADDED_FILE.length));
}

/** What was put aside earlier stays above it. */
export function joinAsides(earlier: string | undefined, text: string): string {
    return earlier && !text.includes(earlier) ? `${earlier}${ASIDE_SEPARATOR}${text}` : text;
}

/** Whether a draft was begun before the text of the site that it keeps. */
export const isOlderThan = (original?: string | null): boolean => !!original?.startsWith(OLDER);

/** Notes that of a draft, or the opposite. Where the site has no text there is nothing newer. */
export const turnOlder = (original?: string | null): string | null | undefined =>
    isOlderThan(original) ? original!.slice(OLDER.length) : original && `${OLDER}${original}`;

/** Whether two texts of a site say the same, however each is written. */
export function isSameText(one?: string | null, other?: string | null): boolean {
    return one === other || normalise(one) === normalise(other);
}

/** Whether a text of a site is another one, or that written on. */
export function beginsWith(text: string | undefined, start: string): boolean {
    return normalise(text).startsWith(normalise(start).replace(/(?:\s|<\/\w+>)+$/, ''));
}

function normalise(html?: string | null): string {
    const box = document.implementation.createHTMLDocument('').createElement('div');
    box.innerHTML = (html ?? '').replace(OLDER, '');

    return box.innerHTML.replace(/(?:\s|&nbsp;)+/g, ' ').trim();
}

/** Without a key, what the names of all drafts of an account begin with. */
function getName(siteId: string, key?: CoreEditorDraftPrimaryData): string {
    return `${siteId}:${key ? JSON.stringify(key) : ''}`;
}

function createDraft(
    key: CoreEditorDraftPrimaryData,
    pageInstance: string,
    text?: string | null,
    originalContent?: string | null,
    previous?: CoreEditorDraft,
): CoreEditorDraft {
    const now = Date.now();

    return {
        ...key,
        drafttext: text?.trim() ?? '',
        pageinstance: pageInstance,
        timecreated: previous?.timecreated ?? now,
        timemodified: now,
        originalcontent: originalContent || previous?.originalcontent || null,
    };
}
