import { inject, Service } from '@angular/core';

import { CorePlatformHelperProvider } from '@core/platform/providers/platform-helper';
import type { CorePlatformItemTexts } from '@core/platform/providers/new-items';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CoreAppProvider } from '@providers/app';
import type { CoreCronHandler } from '@providers/cron';
import { CoreEventsProvider } from '@providers/events';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonNotificationsProvider } from './notifications';
import { AddonNotificationsHelperProvider } from './notifications-helper';
import { removeRules } from './plain-text';
import { AddonNotificationsRecord } from './records';

/** Has the unread ones counted again and, on the desktop, which gets no pushes, looks for new ones. */
@Service()
export class AddonNotificationsCronHandler implements CoreCronHandler {
    readonly name = 'AddonNotificationsCronHandler';

    private readonly app = inject(CoreAppProvider);
    private readonly platformHelper = inject(CorePlatformHelperProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly helper = inject(AddonNotificationsHelperProvider);
    private readonly localNotifications = inject(CoreLocalNotificationsProvider);
    private readonly notifications = inject(AddonNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly texts = inject(CoreTextUtilsProvider);

    constructor() {
        inject(CorePushNotificationsDelegate).unannounced.subscribe(() => this.tellToLook());
    }

    getInterval(): number {
        return this.app.isDesktop() ? 60000 : 600000;
    }

    /** One number costs nothing worth waiting for Wi-Fi; lists do. */
    isSync(): boolean {
        return !this.notifications.isPreciseNotificationCountEnabled() || this.app.isDesktop();
    }

    canManualSync(): boolean {
        return true;
    }

    /** Starts the work, and does not wait for it. */
    async execute(siteId?: string): Promise<void> {
        this.tellToLook(siteId);
        if (this.app.isDesktop() && this.localNotifications.isAvailable()) {
            this.platformHelper
                .checkNewNotifications(
                    AddonNotificationsProvider.PUSH_SIMULATION_COMPONENT,
                    (id) => this.fetchNotifications(id),
                    (notification) => this.getTitleAndText(notification),
                    siteId,
                )
                .catch(() => undefined);
        }
    }

    /** The newest ones that nobody has read yet, on this device or elsewhere. */
    async fetchNotifications(siteId: string): Promise<AddonNotificationsRecord[]> {
        const { notifications } = await this.helper.getNotifications([], undefined, true, false, true, siteId);

        return notifications.filter(({ read }) => !read);
    }

    async getTitleAndText(notification: AddonNotificationsRecord): Promise<CorePlatformItemTexts> {
        const { component, mobiletext, subject, userfromfullname } = notification;
        const text = removeRules(mobiletext);

        return {
            title: this.texts.readName(subject) || userfromfullname || '',
            // Forums put names into theirs as pages have them; what others send may be what anybody typed.
            text: component === 'mod_forum' ? this.texts.decodeHTMLEntities(text) : text,
        };
    }

    private tellToLook(siteId = this.sites.getCurrentSiteId()): void {
        if (this.sites.isCurrentSite(siteId)) {
            this.events.trigger(AddonNotificationsProvider.READ_CRON_EVENT, {}, siteId);
        }
    }
}
