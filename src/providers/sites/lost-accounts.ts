import { inject, Service } from '@angular/core';

import { SQLiteDB } from '@classes/sqlitedb';
import { DeviceDatabases } from '@device/databases';
import { CoreDbProvider } from '@providers/db';
import { CoreLoggerProvider } from '@providers/logger';

import { CoreSite, CoreSiteInfo } from '../site';
import { CoreStoredSite } from './records';

/** Under this name an account's database says whose it is. */
const IDENTITY = 'CoreAccountIdentity';

type AccountIdentity = Pick<CoreStoredSite, 'siteUrl' | 'info' | 'firstUrl'>;

/**
 * Finds accounts again whose list was damaged: each has a database of its own, with all that the user did offline. Tokens are not
 * among what is found, so the user logs in again.
 */
@Service()
export class CoreLostAccounts {
    private readonly databases = inject(DeviceDatabases);
    private readonly dbProvider = inject(CoreDbProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitesProvider');

    /** Writes into an account's database whose it is. */
    async noteIdentity(db: SQLiteDB, { siteUrl, info, firstUrl }: AccountIdentity): Promise<void> {
        const value = JSON.stringify({ siteUrl, info: withoutKey(info), firstUrl } satisfies AccountIdentity);
        const [noted] = await db.getRecords<{ value: string }>(CoreSite.CONFIG_TABLE, { name: IDENTITY });
        if (noted?.value !== value) {
            await db.insertRecord(CoreSite.CONFIG_TABLE, { name: IDENTITY, value });
        }
    }

    /** The accounts that have a database, but are not among these. */
    async find(known: readonly string[]): Promise<CoreStoredSite[]> {
        const ids = (await this.databases.list())
            .filter((name) => name.startsWith(CoreSite.DB_PREFIX))
            .map((name) => name.slice(CoreSite.DB_PREFIX.length))
            .filter((id) => !known.includes(id));

        return (await Promise.all(ids.map((id) => this.read(id)))).filter((account) => !!account);
    }

    private async read(id: string): Promise<CoreStoredSite | undefined> {
        try {
            const db = this.dbProvider.getDB(CoreSite.DB_PREFIX + id);
            const { value } = await db.getRecord<{ value: string }>(CoreSite.CONFIG_TABLE, { name: IDENTITY });
            const { siteUrl, info, firstUrl } = JSON.parse(value) as AccountIdentity;

            return { id, siteUrl, info, firstUrl, token: '', privateToken: '', loggedOut: true };
        } catch (error) {
            this.logger.error(`Nothing tells whose the database of ${id} is`, error);

            return undefined;
        }
    }
}

function withoutKey(info?: CoreSiteInfo): CoreSiteInfo | undefined {
    if (!info) {
        return undefined;
    }
    const { userprivateaccesskey, functionsByName, ...rest } = info;

    return rest;
}
