import { inject, Service } from '@angular/core';

import { AddonNotificationsProvider } from './notifications';
import { AddonNotificationsPage, AddonNotificationsRecord } from './records';

/** Reads one list of notifications part by part, also from sites that have one for the read and one for the others. */
@Service()
export class AddonNotificationsHelperProvider {
    private readonly notificationsProvider = inject(AddonNotificationsProvider);

    /**
     * Gives the part after those notifications that are loaded.
     *
     * @param toDisplay Whether people will see the notifications, so that they are no news any more.
     * @param forceCache Whether to take what is stored, however old it is.
     * @param ignoreCache Whether to ask the site, or fail.
     */
    async getNotifications(
        notifications: readonly AddonNotificationsRecord[] = [],
        limit: number = AddonNotificationsProvider.LIST_LIMIT,
        toDisplay = true,
        forceCache = false,
        ignoreCache = false,
        siteId?: string,
    ): Promise<AddonNotificationsPage> {
        const options = [toDisplay, forceCache, ignoreCache, siteId] as const;
        if (await this.notificationsProvider.isPopupAvailable(siteId)) {
            return this.notificationsProvider.getPopupNotifications(notifications.length, limit, ...options);
        }

        const known = new Set(notifications.map(({ key }) => key));
        const isNew = ({ key }: AddonNotificationsRecord): boolean => !known.has(key) && !!known.add(key);
        // Those that were marked since stand in the other list now.
        const unreadCount = notifications.filter(({ read, isMarkedRead }) => !read && !isMarkedRead).length;
        const page = (await this.notificationsProvider.getUnreadNotifications(unreadCount, limit, ...options)).filter(isNew);
        if (page.length >= limit) {
            return { notifications: page, canLoadMore: true };
        }

        // Marked ones may stand anywhere in the list of the read, and move the others on: what comes twice is left out.
        let offset = notifications.filter(({ read }) => read).length;
        for (;;) {
            const missing = limit - page.length;
            let more: AddonNotificationsRecord[];
            try {
                more = await this.notificationsProvider.getReadNotifications(offset, missing, ...options);
            } catch (error) {
                if (!page.length) {
                    throw error;
                }

                // Whoever asks for more tries again.
                return { notifications: page, canLoadMore: true };
            }
            page.push(...more.filter(isNew));
            offset += more.length;
            if (more.length < missing || page.length >= limit) {
                return { notifications: page, canLoadMore: page.length >= limit };
            }
        }
    }
}
