import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserOfflineProvider } from './offline';
import { CoreUserPreferenceChange } from './records';

/** Reads and changes preferences of the user, also without a network. Features reach it through `CoreUserProvider`. */
@Service()
export class CoreUserPreferences {
    private readonly app = inject(CoreAppProvider);
    private readonly offline = inject(CoreUserOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /** The last change of each preference, by account and name. */
    private readonly changes = new Map<string, symbol>();

    async get(name: string, siteId = this.sites.getCurrentSiteId()): Promise<string | null> {
        const readRow = () => this.offline.getPreference(name, siteId).catch(() => undefined);
        const row = await readRow();
        if (row && !this.app.isOnline()) {
            return row.value;
        }
        const onlineValue = await this.getOnline(name, siteId);
        if (row && row.value !== row.onlinevalue && row.onlinevalue === onlineValue) {
            return row.value;
        }
        const latest = await readRow();
        if (latest && latest.value !== row?.value) {
            // Changed by the user while the site was asked, who has not heard of that yet.
            return latest.value;
        }
        await this.offline.setPreference(name, onlineValue, onlineValue, siteId);

        return onlineValue;
    }

    /** Fails when the site refused the change, and when it was not reached, although the change is kept then and sent later. */
    async set(name: string, value: string | number | null, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const key = `${siteId}:${name}`;
        const change = Symbol();
        this.changes.set(key, change);
        const isLatest = () => this.changes.get(key) === change;

        if (!this.app.isOnline()) {
            return this.keep(name, value, siteId);
        }
        try {
            await this.update([{ type: name, value }], undefined, undefined, siteId);
        } catch (error) {
            // What the site refused would be refused again.
            if (isLatest() && !this.utils.isWebServiceError(error)) {
                await this.keep(name, value, siteId);
            }
            throw error;
        }
        // A change made meanwhile stays: it is on its way, or waits.
        const shown = isLatest() ? value : (await this.offline.getPreference(name, siteId)).value;
        await this.offline.setPreference(name, shown, value, siteId);
        await this.forget(name, siteId);
    }

    async getOnline(name: string, siteId?: string): Promise<string | null> {
        const site = await this.sites.getSite(siteId);
        const { preferences } = await site.read<{ preferences: { name: string; value: string | null }[] }>(
            'core_user_get_user_preferences',
            { name },
            { cacheKey: getCacheKey(name), updateFrequency: CoreSite.FREQUENCY_SOMETIMES, shape: { preferences: [] } },
        );

        return preferences[0]?.value ?? null;
    }

    async invalidate(name: string, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(getCacheKey(name));
    }

    async update(
        preferences: readonly CoreUserPreferenceChange[],
        disableNotifications?: boolean,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write(
            'core_user_update_user_preferences',
            {
                userid: userId || site.getUserId(),
                preferences,
                ...(disableNotifications === undefined ? {} : { emailstop: disableNotifications ? 1 : 0 }),
            },
            { responseExpected: false },
        );
    }

    /** Stores a change that waits to be sent. */
    private async keep(name: string, value: string | number | null, siteId: string): Promise<void> {
        await this.offline.setPreference(name, value, undefined, siteId);
        await this.forget(name, siteId);
    }

    private async forget(name: string, siteId: string): Promise<void> {
        await this.utils.ignoreErrors(this.invalidate(name, siteId));
    }
}

function getCacheKey(name: string): string {
    return `bvUser:preference:${name}`;
}
