import { inject, Service } from '@angular/core';

import { CoreAppSchema } from '@classes/schemas';
import { SQLiteDBValue } from '@classes/sqlitedb';
import { CoreConstants } from '@singletons/constants';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreAppProvider } from './app';

interface ConfigRecord {
    name: string;
    value: SQLiteDBValue;
}

/** Lasting settings that belong to no account. Flags are stored as 1 and 0, structures as JSON text. */
@Service()
export class CoreConfigProvider {
    static readonly TABLE_NAME = 'core_config';

    private static readonly SCHEMA: CoreAppSchema = {
        name: 'CoreConfigProvider',
        version: 1,
        tables: [
            {
                name: CoreConfigProvider.TABLE_NAME,
                columns: [{ name: 'name', type: 'TEXT', unique: true, notNull: true }, { name: 'value' }],
            },
        ],
    };

    private readonly app = inject(CoreAppProvider);
    private readonly appDB = this.app.getDB();
    private readonly dbReady = this.app.createTablesFromSchema(CoreConfigProvider.SCHEMA).catch(() => undefined);

    /** Fails when there is no such setting, unless a default is given. */
    async get<T = SQLiteDBValue>(name: string, defaultValue?: T): Promise<T> {
        try {
            await this.dbReady;
            const { value } = await this.appDB.getRecord<ConfigRecord>(CoreConfigProvider.TABLE_NAME, { name });

            return value as T;
        } catch (error) {
            if (defaultValue !== undefined) {
                return defaultValue;
            }
            throw error;
        }
    }

    /** Whether a setting is stored. Unlike `get` with a default, it tells a setting that is missing from one that cannot be read. */
    async has(name: string): Promise<boolean> {
        await this.dbReady;

        return (await this.appDB.countRecords(CoreConfigProvider.TABLE_NAME, { name })) > 0;
    }

    /**
     * Whether synchronisation waits for Wi-Fi; not unless the user said so. The switch in the settings and the scheduler both ask
     * here, so that the one shows what the other does.
     */
    async isSyncOnlyOnWifi(): Promise<boolean> {
        return !!(await this.get<number>(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 0));
    }

    async set(name: string, value: number | string): Promise<void> {
        await this.dbReady;
        await this.appDB.insertRecord(CoreConfigProvider.TABLE_NAME, { name, value });
    }

    async delete(name: string): Promise<void> {
        await this.dbReady;
        await this.appDB.deleteRecords(CoreConfigProvider.TABLE_NAME, { name });
    }
}

export class CoreConfig extends makeSingleton(CoreConfigProvider) {}
