import { inject, Service } from '@angular/core';

import type { CoreSiteSchema } from '@classes/schemas';
import { CoreTurns } from '@classes/turns';
import { CoreAppProvider } from '@providers/app';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreConstants } from '@singletons/constants';

const TABLE = 'core_emulator_last_received_notification';

/** Something that a site would push to a phone: a notification or a message. */
export interface CorePlatformItem {
    id: number;
    /** Seconds. */
    timecreated: number;
    name?: string;
    eventtype?: string;
}

export interface CorePlatformLastItem {
    component: string;
    id: number;
    timecreated: number;
}

export interface CorePlatformItemTexts {
    title: string;
    text: string;
}

/** What a feature adds to the check: its newest items, newest first, and how to present one. */
export type CorePlatformFetchItems<Item> = (siteId: string) => Promise<Item[]>;
export type CorePlatformDescribeItem<Item> = (item: Item) => Promise<CorePlatformItemTexts>;

const siteSchema: CoreSiteSchema = {
    name: 'CorePlatformHelperProvider',
    version: 1,
    tables: [
        {
            name: TABLE,
            columns: [
                { name: 'component', type: 'TEXT' },
                { name: 'id', type: 'INTEGER' },
                { name: 'timecreated', type: 'INTEGER' },
            ],
            primaryKeys: ['component'],
        },
    ],
};

/** Finds what is new on the sites for the desktop app, which gets no pushes. Others reach it through `CorePlatformHelperProvider`. */
@Service()
export class CorePlatformNewItems {
    private readonly app = inject(CoreAppProvider);
    private readonly localNotifications = inject(CoreLocalNotificationsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePlatformHelper');
    private readonly sites = inject(CoreSitesProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    /** A check may begin while the last one still waits for the site. Only one of them may find an item new. */
    private readonly turns = new CoreTurns();

    constructor() {
        void this.sites.registerSiteSchema(siteSchema).catch(() => undefined);
    }

    async check<Item extends CorePlatformItem>(
        component: string,
        fetchItems: CorePlatformFetchItems<Item>,
        describe: CorePlatformDescribeItem<Item>,
        siteId?: string,
    ): Promise<void> {
        if (!this.app.isDesktop() || !this.localNotifications.isAvailable()) {
            return;
        }
        if (!this.app.isOnline()) {
            this.logger.debug('Cannot check push notifications because device is offline.');
            throw undefined;
        }
        // The others have no token to ask with.
        const siteIds = siteId ? [siteId] : await this.sites.getLoggedInSitesIds();
        await Promise.all(
            siteIds.map((id) => this.turns.run(`${component} ${id}`, () => this.checkSite(component, fetchItems, describe, id))),
        );
    }

    async getLast(component: string, siteId?: string): Promise<CorePlatformLastItem | false> {
        try {
            return await (await this.sites.getSiteDb(siteId)).getRecord<CorePlatformLastItem>(TABLE, { component });
        } catch {
            return false;
        }
    }

    /** Without an item it notes that there was none, so that the next one counts as new. */
    async storeLast(component: string, item: CorePlatformItem | undefined, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.insertRecord(TABLE, { component, id: item?.id ?? -1, timecreated: item?.timecreated ?? 0 });
    }

    /** The feature itself notes the newest item too, whenever it reads a list to show it. */
    private async checkSite<Item extends CorePlatformItem>(
        component: string,
        fetchItems: CorePlatformFetchItems<Item>,
        describe: CorePlatformDescribeItem<Item>,
        siteId: string,
    ): Promise<void> {
        const last = await this.getLast(component, siteId);
        const [newest] = await fetchItems(siteId);
        if (
            !last ||
            !newest ||
            newest.id === last.id ||
            newest.timecreated <= last.timecreated ||
            this.time.timestamp() - newest.timecreated > CoreConstants.SECONDS_DAY
        ) {
            return;
        }

        await this.storeLast(component, newest, siteId);
        const { title, text } = await describe(newest);
        const data = { ...(newest as object), site: siteId, name: newest.name || newest.eventtype };
        await this.localNotifications.schedule({ id: 1, title, text, data }, component, siteId);
    }
}
