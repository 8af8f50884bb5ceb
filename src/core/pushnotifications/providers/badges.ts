import { inject, Service } from '@angular/core';

import { DeviceBadge } from '@device/badge';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';

import { CorePushNotificationsDelegate } from './delegate';
import { BADGE_TABLE, CorePushNotificationsStore } from './store';

/** A number, or a capped one such as "20+". */
export type CorePushNotificationsCount = number | string;

/** Stands for the sum of all features of an account. */
export const SITE_TOTAL = 'site';

const toNumber = (count: CorePushNotificationsCount): number => Number.parseInt(String(count), 10) || 0;

/** Keeps the counts of unread things of all accounts, and their sum on the app's icon. */
@Service()
export class CorePushNotificationsBadges {
    private readonly app = inject(CoreAppProvider);
    private readonly badge = inject(DeviceBadge);
    private readonly delegate = inject(CorePushNotificationsDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly store = inject(CorePushNotificationsStore);

    /** 0 when nothing is stored, or it cannot be read. */
    async get(siteId: string, addon = SITE_TOTAL): Promise<CorePushNotificationsCount> {
        await this.store.ready;

        return this.store.db
            .getRecord<{ number: CorePushNotificationsCount }>(BADGE_TABLE, { siteid: siteId, addon })
            .then(({ number }) => number || 0)
            .catch(() => 0);
    }

    async save<Count extends CorePushNotificationsCount>(count: Count, siteId: string, addon = SITE_TOTAL): Promise<Count> {
        await this.store.ready;
        await this.store.db.insertRecord(BADGE_TABLE, { siteid: siteId, addon, number: count });

        return count;
    }

    /** Adds up the features of an account. Nobody could read what waits in one that the site has switched off. */
    async updateSite(siteId: string): Promise<CorePushNotificationsCount> {
        const site = await this.sites.getSite(siteId);
        const names = Object.keys(this.delegate.getCounterHandlers()).filter(
            (name) => !site.isFeatureDisabled(`CoreMainMenuDelegate_${name}`),
        );
        const counts = await Promise.all(names.map((name) => this.get(siteId, name)));
        const sum = counts.reduce<number>((total, count) => total + toNumber(count), 0);
        const isCapped = counts.some((count) => !/^\d+$/.test(String(count)));
        const total = await this.save(isCapped && sum > 0 ? `${sum}+` : sum, siteId);
        await this.updateApp();

        return total;
    }

    /** Adds up the accounts. A browser's page has no icon to show the sum on. */
    async updateApp(): Promise<number> {
        const siteIds = await this.sites.getSitesIds();
        const counts = await Promise.all(siteIds.map((siteId) => this.get(siteId)));
        const total = counts.reduce<number>((sum, count) => sum + toNumber(count), 0);
        if (this.app.isMobile() || this.app.isDesktop()) {
            await this.badge.set(total);
        }

        return total;
    }

    async clean(siteId: string): Promise<void> {
        await this.store.ready;
        try {
            await this.store.db.deleteRecords(BADGE_TABLE, { siteid: siteId });
        } finally {
            void this.updateApp().catch(() => undefined);
        }
    }
}
