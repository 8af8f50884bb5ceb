import { inject, Service } from '@angular/core';

import { CoreAppSchema } from '@classes/schemas';
import { CoreSiteConfig, CoreSiteInfo } from '../site';
import { SQLiteDB } from '@classes/sqlitedb';
import { CoreAppProvider } from '@providers/app';
import { CoreLoggerProvider } from '@providers/logger';
import { DeviceCredentials } from '@device/credentials';
import { DeviceDatabases, isDeviceFull } from '@device/databases';
import { DeviceLocalStorage } from '@device/local-storage';
import { toDownload } from '@singletons/site-address';

import { CoreLostAccounts } from './lost-accounts';
import { CoreStoredSite } from './records';

export const SITES_TABLE = 'sites_2';
export const CURRENT_SITE_TABLE = 'current_site';
/**
 * Stands outside the database while there may be accounts in it. It holds the id of the last one on screen: the page begins to open
 * its database before the app is there.
 */
const ACCOUNTS_MARK = 'CoreHasAccounts';
/**
 * How the marks begin of accounts that somebody has left while the device had no room to note it in the database. The next start must
 * not be in them.
 */
const LEFT_MARK = 'CoreLeftAccount-';
/** Accounts that are gone, but whose database and files may still have to go. */
const DELETED_SITES_TABLE = 'deleted_sites';

interface CoreStoredSiteRow {
    id: string;
    siteUrl: string;
    token: string | null;
    info: string | null;
    privateToken: string | null;
    config: string | null;
    loggedOut: number | null;
    oauthId: number | null;
    firstUrl: string | null;
}

interface CoreCurrentSiteRow {
    id: number;
    siteId: string;
}

const schema: CoreAppSchema = {
    name: 'CoreSitesProvider',
    version: 2,
    tables: [
        {
            name: SITES_TABLE,
            columns: [
                { name: 'id', type: 'TEXT', primaryKey: true },
                { name: 'siteUrl', type: 'TEXT', notNull: true },
                { name: 'token', type: 'TEXT' },
                { name: 'info', type: 'TEXT' },
                { name: 'privateToken', type: 'TEXT' },
                { name: 'config', type: 'TEXT' },
                { name: 'loggedOut', type: 'INTEGER' },
                { name: 'oauthId', type: 'INTEGER' },
                { name: 'firstUrl', type: 'TEXT' },
            ],
        },
        {
            name: CURRENT_SITE_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'siteId', type: 'TEXT', notNull: true, unique: true },
            ],
        },
        { name: DELETED_SITES_TABLE, columns: [{ name: 'id', type: 'TEXT', primaryKey: true }] },
    ],
    migrate: moveOldAccounts,
};

/** Moves the accounts of older installations, all of them or none: what fails here runs again at the next start. */
async function moveOldAccounts(db: SQLiteDB, oldVersion: number): Promise<void> {
    if (oldVersion >= 2 || !(await db.countRecords('sqlite_master', { type: 'table', name: 'sites' }))) {
        return;
    }

    const accounts = await db.getAllRecords<CoreStoredSiteRow>('sites');
    await db.executeBatch([...accounts.map((account) => db.getSqlInsertQuery(SITES_TABLE, { ...account })), 'DROP TABLE sites']);
}

/** The accounts in the app's own database, with their secrets protected. */
@Service()
export class CoreSiteAccounts {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitesProvider');
    private readonly app = inject(CoreAppProvider);
    private readonly credentials = inject(DeviceCredentials);
    private readonly localStorage = inject(DeviceLocalStorage);
    private readonly databases = inject(DeviceDatabases);
    private readonly lostAccounts = inject(CoreLostAccounts);
    private readonly appDB = this.app.getDB();
    /** Always completes: without its tables every operation below fails in the database. */
    private readonly dbReady = this.app
        .createTablesFromSchema(schema)
        .then(() => this.restoreLost())
        .catch((error) => this.logger.error('The tables of the accounts are not ready', error));
    /** The hosts of their sites, for those who cannot wait for the database. Until it was read, any may be one. */
    private hosts?: string[];
    private readonly hostsReady = this.readHosts();

    /**
     * The address, or the one at which a site sends the same file to be saved: where the user has an account, a page that somebody handed
     * in would act in their name.
     */
    makeHarmless(url: string): string {
        return this.hosts?.includes(getHost(url)) === false ? url : toDownload(url);
    }

    /** Fails when there is no such account. */
    async get(id: string): Promise<CoreStoredSite> {
        await this.dbReady;

        return this.fromRow(await this.appDB.getRecord<CoreStoredSiteRow>(SITES_TABLE, { id }));
    }

    async getAll(): Promise<CoreStoredSite[]> {
        await this.dbReady;
        const rows = await this.appDB.getAllRecords<CoreStoredSiteRow>(SITES_TABLE);

        return Promise.all(rows.map((row) => this.fromRow(row)));
    }

    async getIds(conditions?: { loggedOut: number }): Promise<string[]> {
        await this.dbReady;
        const rows = await this.appDB.getRecords<{ id: string }>(SITES_TABLE, conditions, undefined, 'id');

        return rows.map(({ id }) => id);
    }

    /** The first account of exactly this address. Fails when there is none. */
    async getIdByUrl(siteUrl: string): Promise<string> {
        await this.dbReady;

        return (await this.appDB.getRecord<CoreStoredSiteRow>(SITES_TABLE, { siteUrl })).id;
    }

    async hasAny(): Promise<boolean> {
        await this.dbReady;

        return (await this.appDB.countRecords(SITES_TABLE)) > 0;
    }

    /** Does not ask the database, which another tab may have by now. */
    async hasSeveral(): Promise<boolean> {
        await this.hostsReady;

        return (this.hosts?.length ?? 0) > 1;
    }

    /** A guess that needs no database. It is wrong when the browser lost the mark, or would not take it. */
    mayHaveAny(): boolean {
        return this.localStorage.get(ACCOUNTS_MARK) !== null;
    }

    /** Lets the next start know at once whether there are accounts. */
    markAny(hasAny: boolean, siteId?: string): void {
        try {
            if (!hasAny) {
                this.localStorage.remove(ACCOUNTS_MARK);
            } else if (siteId || !this.localStorage.get(ACCOUNTS_MARK)) {
                this.localStorage.set(ACCOUNTS_MARK, siteId ?? '1');
            }
        } catch {
            // The next start is slower, or shows for a moment what is meant for new users.
        }
    }

    async save(account: CoreStoredSite): Promise<void> {
        this.markAny(true);
        await this.dbReady;
        await this.appDB.executeBatch([
            this.appDB.getSqlInsertQuery(SITES_TABLE, { id: account.id, ...(await this.toRow(account)) }),
            [`DELETE FROM ${DELETED_SITES_TABLE} WHERE id = ?`, [account.id]],
        ]);
        this.forgetLeft(account.id);
        await this.readHosts();
    }

    /** Changes the given fields, and keeps the others. */
    async update(id: string, changes: Partial<Omit<CoreStoredSite, 'id'>>): Promise<void> {
        await this.dbReady;
        try {
            await this.appDB.updateRecords(SITES_TABLE, await this.toRow(changes), { id });
        } catch (error) {
            if (!changes.loggedOut || !isDeviceFull(error) || !this.markLeft(id)) {
                throw error;
            }

            return;
        }
        if (changes.token !== undefined) {
            this.forgetLeft(id);
        }
        if (changes.siteUrl) {
            await this.readHosts();
        }
    }

    /** Takes an account off the lists at once, and notes that its database and files have to go. */
    async remove(id: string): Promise<void> {
        await this.dbReady;
        await this.appDB.executeBatch([
            [`INSERT OR REPLACE INTO ${DELETED_SITES_TABLE} (id) VALUES (?)`, [id]],
            [`DELETE FROM ${SITES_TABLE} WHERE id = ?`, [id]],
            [`DELETE FROM ${CURRENT_SITE_TABLE} WHERE siteId = ?`, [id]],
        ]);
        await this.readHosts();
    }

    /** The removed accounts of which something may be left on the device. */
    async getRemovedIds(): Promise<string[]> {
        await this.dbReady;

        return (await this.appDB.getAllRecords<{ id: string }>(DELETED_SITES_TABLE)).map(({ id }) => id);
    }

    /** Notes that what a new account leaves has to go if it is never saved. One on the list stays, with all that waits in it. */
    async markUnsaved(id: string): Promise<void> {
        await this.dbReady;
        await this.appDB.execute(
            `INSERT OR REPLACE INTO ${DELETED_SITES_TABLE} (id) SELECT ? WHERE NOT EXISTS (SELECT 1 FROM ${SITES_TABLE} WHERE id = ?)`,
            [id, id],
        );
    }

    async forgetRemoved(id: string): Promise<void> {
        await this.appDB.deleteRecords(DELETED_SITES_TABLE, { id });
    }

    /** Fails when no account is current. */
    async getCurrentId(): Promise<string> {
        await this.dbReady;

        return (await this.appDB.getRecord<CoreCurrentSiteRow>(CURRENT_SITE_TABLE, { id: 1 })).siteId;
    }

    async setCurrentId(siteId: string): Promise<void> {
        this.markAny(true, siteId);
        // The account that was open before is the current one already. Reading is quick at the start, and writing is not.
        if ((await this.getCurrentId().catch(() => undefined)) !== siteId) {
            await this.appDB.insertRecord(CURRENT_SITE_TABLE, { id: 1, siteId });
        }
    }

    async clearCurrentId(): Promise<void> {
        await this.dbReady;
        await this.appDB.deleteRecords(CURRENT_SITE_TABLE, { id: 1 });
    }

    private async readHosts(): Promise<void> {
        await this.dbReady;
        const rows = await this.appDB
            .getRecords<{ siteUrl: string }>(SITES_TABLE, undefined, undefined, 'siteUrl')
            .catch(() => undefined);
        this.hosts = rows?.map(({ siteUrl }) => getHost(siteUrl));
    }

    /** Damage to the app's own database costs the list of accounts, but not the accounts. */
    private async restoreLost(): Promise<void> {
        if (!this.databases.wasRescued(CoreAppProvider.DBNAME)) {
            return;
        }
        const known = await Promise.all(
            [SITES_TABLE, DELETED_SITES_TABLE].map((table) => this.appDB.getAllRecords<{ id: string }>(table)),
        );
        const found = await this.lostAccounts.find(known.flat().map(({ id }) => id));
        await this.appDB.insertRecords(
            SITES_TABLE,
            await Promise.all(found.map(async (account) => ({ id: account.id, ...(await this.toRow(account)) }))),
        );
    }

    private async toRow(account: Partial<CoreStoredSite>): Promise<Partial<CoreStoredSiteRow>> {
        const { siteUrl, token, info, privateToken, config, loggedOut, oauthId, firstUrl } = account;

        return {
            siteUrl,
            token: token && (await this.credentials.protect(token)),
            info: info && JSON.stringify(await this.protectInfo(info)),
            privateToken: privateToken && (await this.credentials.protect(privateToken)),
            config: config && JSON.stringify(config),
            loggedOut: loggedOut === undefined ? undefined : Number(loggedOut),
            oauthId,
            firstUrl,
        };
    }

    private async fromRow(row: CoreStoredSiteRow): Promise<CoreStoredSite> {
        const wasLeft = this.wasLeft(row.id);

        return {
            id: row.id,
            siteUrl: row.siteUrl,
            token: wasLeft ? '' : await this.reveal(row.token),
            info: await this.revealInfo(parseRecord<CoreSiteInfo>(row.info)),
            privateToken: await this.reveal(row.privateToken),
            config: parseRecord<CoreSiteConfig>(row.config),
            loggedOut: wasLeft || row.loggedOut === 1,
            oauthId: row.oauthId ?? undefined,
            firstUrl: row.firstUrl ?? undefined,
        };
    }

    private wasLeft(id: string): boolean {
        return this.localStorage.get(LEFT_MARK + id) !== null;
    }

    private markLeft(id: string): boolean {
        try {
            this.localStorage.set(LEFT_MARK + id, 'true');

            return true;
        } catch {
            return false;
        }
    }

    private forgetLeft(id: string): void {
        if (this.wasLeft(id)) {
            this.localStorage.remove(LEFT_MARK + id);
        }
    }

    private async protectInfo({ functionsByName, ...info }: CoreSiteInfo): Promise<CoreSiteInfo> {
        const key = info.userprivateaccesskey;

        return key ? { ...info, userprivateaccesskey: await this.credentials.protect(key) } : info;
    }

    private async revealInfo(info?: CoreSiteInfo): Promise<CoreSiteInfo | undefined> {
        const key = info?.userprivateaccesskey;

        return key ? { ...info, userprivateaccesskey: await this.reveal(key) } : info;
    }

    /** A device may lose its keys, as when its data were restored on another one: then the user logs in again, and loses nothing. */
    private async reveal(stored: string | null): Promise<string> {
        try {
            return stored ? await this.credentials.reveal(stored) : '';
        } catch {
            this.logger.error('A stored secret cannot be read any more');

            return '';
        }
    }
}

const getHost = (url: string): string => URL.parse(url)?.hostname.replace(/^www\./, '') ?? '';

function parseRecord<T extends object>(text: string | null): T | undefined {
    try {
        return (text && JSON.parse(text)) || undefined;
    } catch {
        return undefined;
    }
}
