import { inject, Service } from '@angular/core';

import { CoreAppSchema } from '@classes/schemas';
import { CoreQueueRunner } from '@classes/queue-runner';
import { CoreAppProvider } from '@providers/app';

export const SITES_TABLE = 'notification_sites';
export const COMPONENTS_TABLE = 'notification_components';
export const TRIGGERED_TABLE = 'notifications_triggered';

const codeTable = (name: string) => ({
    name,
    columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'code', type: 'INTEGER', notNull: true },
    ],
});

const schema: CoreAppSchema = {
    name: 'CoreLocalNotificationsProvider',
    version: 1,
    tables: [
        codeTable(SITES_TABLE),
        codeTable(COMPONENTS_TABLE),
        {
            name: TRIGGERED_TABLE,
            columns: [
                { name: 'id', type: 'INTEGER', primaryKey: true },
                { name: 'at', type: 'INTEGER', notNull: true },
            ],
        },
    ],
};

interface CodeRecord {
    id: string;
    code: number;
}

/** Ids of notifications must fit into 31 bits: so many for the component and for the item, the others for the account. */
const COMPONENT_BITS = 4;
const ITEM_BITS = 17;
const SITE_BITS = 31 - COMPONENT_BITS - ITEM_BITS;

/** Hands out the lasting numbers from which the ids of notifications are made. */
@Service()
export class CoreLocalNotificationCodes {
    private readonly app = inject(CoreAppProvider);
    readonly db = this.app.getDB();
    readonly dbReady = this.app.createTablesFromSchema(schema).catch(() => undefined);

    private readonly codes = new Map<string, number>();
    /** One at a time, so that no code is given twice. */
    private readonly requests = new CoreQueueRunner(1);

    /** The same id for the same item, also after a restart. */
    async getUniqueId(id: number, component: string, siteId: string): Promise<number> {
        const [site, componentCode] = await Promise.all([
            this.requestCode(SITES_TABLE, siteId),
            this.requestCode(COMPONENTS_TABLE, component),
        ]);

        // Accounts count from 1: the lowest ids are for pushes, which come with small numbers of their own.
        return [
            { value: site + 1, bits: SITE_BITS },
            { value: componentCode, bits: COMPONENT_BITS },
            { value: id, bits: ITEM_BITS },
        ].reduce((unique, { value, bits }) => unique * 2 ** bits + (value % 2 ** bits), 0);
    }

    requestCode(table: string, id: string): Promise<number> {
        return this.requests.run(`${table}#${id}`, () => this.getCode(table, id));
    }

    async getCode(table: string, id: string): Promise<number> {
        await this.dbReady;
        const key = `${table}#${id}`;
        const code = this.codes.get(key) ?? (await this.readOrCreateCode(table, id));
        this.codes.set(key, code);

        return code;
    }

    /** Lets a component keep its code under a new name. */
    async rename(oldName: string, newName: string): Promise<void> {
        await this.dbReady;
        await this.db.updateRecords(COMPONENTS_TABLE, { id: newName }, { id: oldName });
        this.codes.delete(`${COMPONENTS_TABLE}#${oldName}`);
    }

    private async readOrCreateCode(table: string, id: string): Promise<number> {
        const [known] = await this.db.getRecords<CodeRecord>(table, { id });
        if (known) {
            return known.code;
        }

        const [highest] = await this.db.getRecords<CodeRecord>(table, undefined, 'code DESC', '*', 0, 1);
        const code = highest ? highest.code + 1 : 0;
        await this.db.insertRecord(table, { id, code });

        return code;
    }
}
