import { inject, Service } from '@angular/core';

import { CoreMainMenuDelegate, CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreEventsProvider } from '@providers/events';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { whenSettled } from '@singletons/idle';

import { AddonNotificationsProvider } from './notifications';

/** The tab of the notifications, with the number of those that are unread. */
@Service()
export class AddonNotificationsMainMenuHandler implements CoreMainMenuHandler {
    readonly name = 'AddonNotifications';
    readonly priority = 700;

    private readonly menuDelegate = inject(CoreMainMenuDelegate);
    private readonly notifications = inject(AddonNotificationsProvider);
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** The menu is always given this one record. */
    private readonly displayData: CoreMainMenuHandlerData = {
        icon: 'notifications',
        title: 'addon.notifications.notifications',
        page: 'AddonNotificationsListPage',
        class: 'addon-notifications-handler',
        showBadge: true,
        badge: '',
        loading: true,
    };
    /** The last count that was begun for the tab: what an earlier one finds is old. */
    private count?: symbol;

    constructor() {
        const events = inject(CoreEventsProvider);
        const pushDelegate = inject(CorePushNotificationsDelegate);

        events.onMultiple(
            [AddonNotificationsProvider.READ_CHANGED_EVENT, AddonNotificationsProvider.READ_CRON_EVENT],
            ({ siteId }) => void this.updateBadge(siteId),
        );
        events.on(CoreEventsProvider.LOGOUT, () => {
            this.count = undefined;
            Object.assign(this.displayData, { badge: '', loading: true });
        });
        pushDelegate.on('receive').subscribe(({ notif, site }) => {
            if (this.utils.isTrueOrOne(notif) && this.sites.isCurrentSite(site)) {
                void this.updateBadge(site);
            }
        });
        const recount = (siteId: string) => this.updateBadge(siteId);
        pushDelegate.registerCounterHandler(this.name, recount);
        inject(CoreLocalNotificationsProvider).registerObserver(
            'trigger',
            AddonNotificationsProvider.PUSH_SIMULATION_COMPONENT,
            ({ siteId }) => void recount(siteId),
        );
    }

    isEnabled(): boolean {
        return true;
    }

    getDisplayData(): CoreMainMenuHandlerData {
        const siteId = this.sites.getCurrentSiteId();
        if (this.displayData.loading && !this.count && siteId) {
            const count = (this.count = Symbol());
            void whenSettled().then(() => (this.count === count ? this.updateBadge(siteId) : undefined));
        }

        return this.displayData;
    }

    /** Counts what is unread in an account. Only the current one's count stands on the tab. Never fails. */
    async updateBadge(siteId = this.sites.getCurrentSiteId()): Promise<void> {
        if (!siteId) {
            return;
        }
        const count = Symbol();
        if (this.sites.isCurrentSite(siteId)) {
            this.count = count;
        }

        const show = (unread: number | string) => {
            if (this.count === count && this.sites.isCurrentSite(siteId)) {
                Object.assign(this.displayData, {
                    badge: Number.parseInt(String(unread), 10) > 0 ? String(unread) : '',
                    loading: false,
                });
                if (this.menuDelegate.areHandlersLoaded()) {
                    this.menuDelegate.updateData();
                }
            }
        };
        const counting = this.getUnreadCount(siteId);
        if (this.displayData.loading && (await this.sites.getCurrentSite()?.outlasts(counting))) {
            show(await this.pushNotifications.getAddonBadge(siteId, this.name));
        }
        show(await counting);
    }

    /** While the site does not tell, what it said last still counts. */
    private async getUnreadCount(siteId: string): Promise<number | string> {
        try {
            const unread = await this.notifications.getUnreadNotificationsCount(undefined, siteId);
            void this.utils.ignoreErrors(this.pushNotifications.updateAddonCounter(this.name, unread, siteId));

            return unread;
        } catch {
            return this.pushNotifications.getAddonBadge(siteId, this.name);
        }
    }
}
