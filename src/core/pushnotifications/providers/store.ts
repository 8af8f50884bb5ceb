import { inject, Service } from '@angular/core';

import type { CoreAppSchema } from '@classes/schemas';
import { CoreAppProvider } from '@providers/app';

export const BADGE_TABLE = 'addon_pushnotifications_badge';
export const PENDING_UNREGISTER_TABLE = 'addon_pushnotifications_pending_unregister';

const schema: CoreAppSchema = {
    name: 'CorePushNotificationsProvider',
    version: 1,
    tables: [
        {
            name: BADGE_TABLE,
            columns: [
                { name: 'siteid', type: 'TEXT' },
                { name: 'addon', type: 'TEXT' },
                { name: 'number', type: 'INTEGER' },
            ],
            primaryKeys: ['siteid', 'addon'],
        },
        {
            name: PENDING_UNREGISTER_TABLE,
            columns: [
                { name: 'siteid', type: 'TEXT', primaryKey: true },
                { name: 'siteurl', type: 'TEXT' },
                { name: 'token', type: 'TEXT' },
                { name: 'info', type: 'TEXT' },
            ],
        },
    ],
};

/** What the app's own database keeps about pushes of all accounts. */
@Service()
export class CorePushNotificationsStore {
    private readonly app = inject(CoreAppProvider);
    readonly db = this.app.getDB();
    readonly ready = this.app.createTablesFromSchema(schema).catch(() => undefined);
}
