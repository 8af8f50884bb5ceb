import { inject, Service } from '@angular/core';

import { CoreModals } from '@navigation/modals';
import type { NavController } from '@navigation/nav-controller';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsDelegate,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonNotificationsProvider } from './notifications';

/** Opens the notifications that no other feature opens: by their links, or in the list. */
@Service()
export class AddonNotificationsPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonNotificationsPushClickHandler';
    readonly priority = 0;
    readonly featureName = 'CoreMainMenuDelegate_AddonNotifications';

    private readonly events = inject(CoreEventsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly notifications = inject(AddonNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly modals = inject(CoreModals);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        // Whichever feature opens it, it is read.
        inject(CorePushNotificationsDelegate)
            .on('click')
            .subscribe((notification) => void this.utils.ignoreErrors(this.markRead(notification)));
    }

    handles({ brelvocomponent, notif }: CorePushNotificationsNotificationData): boolean {
        return !brelvocomponent || this.utils.isTrueOrOne(notif);
    }

    async handleClick(notification: CorePushNotificationsNotificationData, nav?: NavController): Promise<void> {
        const { customdata, contexturl, site } = notification;
        const { extendedtext, appurl, appurlopenin } = customdata ?? {};
        if (extendedtext) {
            const options = { displayCopyButton: true, modalOptions: { fullscreen: true } };

            // Pushes have a title, what the desktop finds in the list has a subject.
            return this.modals.viewText(
                String(notification.title ?? notification['subject'] ?? ''),
                String(extendedtext),
                options,
            );
        }
        if (appurl && (await this.openAppUrl(String(appurl), appurlopenin, site, nav))) {
            return;
        }
        if (contexturl && (await this.openLink(contexturl, site, nav))) {
            return;
        }
        if (nav) {
            // The app has no screen for it, and the list is where it was tapped.
            const url = [appurl, contexturl].map(String).find((address) => this.urls.isHttpURL(address));
            await (url && this.sites.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(url));

            return;
        }

        await this.utils.ignoreErrors(this.notifications.invalidateNotificationsList(site));
        await this.links.goInSite(undefined, 'AddonNotificationsListPage', undefined, site);
    }

    private async markRead(notification: CorePushNotificationsNotificationData): Promise<void> {
        const { brelvocomponent, notif, savedmessageid, id, site } = notification;
        if (!brelvocomponent || !this.utils.isTrueOrOne(notif)) {
            return;
        }
        await this.notifications.markNotificationRead(Number(savedmessageid || id), site);
        // The stored list may be from before it came.
        await this.utils.ignoreErrors(this.notifications.invalidateNotificationsList(site));
        this.events.trigger(AddonNotificationsProvider.READ_CHANGED_EVENT, {}, site || this.sites.getCurrentSiteId());
    }

    /** Gives false when the address leads nowhere. */
    private async openAppUrl(url: string, openIn: unknown, siteId?: string, nav?: NavController): Promise<boolean> {
        if (openIn !== 'inapp' && openIn !== 'browser') {
            return this.openLink(url, siteId, nav, true);
        }
        // Any other scheme could start something on the device.
        if (!this.urls.isHttpURL(url)) {
            return false;
        }
        if (openIn === 'inapp') {
            this.utils.openInApp(url);
        } else {
            this.utils.openInBrowser(url);
        }

        return true;
    }

    /** Opens a link of the account that the notification is for, though others on the device may know the same address. */
    private async openLink(url: string, siteId?: string, nav?: NavController, checkRoot = false): Promise<boolean> {
        if (!siteId || this.sites.isCurrentSite(siteId)) {
            // Who taps it in the list is in the app already, so the front page of the site is what they want to see.
            return this.links.handleLink(url, undefined, nav, checkRoot, !!nav);
        }
        if (await this.links.handleLinkIn(siteId, url)) {
            return true;
        }
        const username = (await this.sites.getSite(siteId)).getInfo()?.username;

        return this.links.handleLink(url, username, undefined, checkRoot);
    }
}
