import { inject, Service } from '@angular/core';

import { CorePlatformHelperProvider } from '@core/platform/providers/platform-helper';
import { CoreMainMenuDelegate, CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreAppProvider } from '@providers/app';
import type { CoreCronHandler } from '@providers/cron';
import { CoreEventsProvider } from '@providers/events';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { whenSettled } from '@singletons/idle';

import { AddonMessagesProvider } from './messages';
import { AddonMessagesNewMessages } from './new-messages';

/** What an account has to answer, as far as its site has told. */
interface Counts {
    unread?: number;
    /** Whether more may be unread. */
    orMore?: boolean;
    contactRequests?: number;
}

/** The tab of the messages, with the number of unread conversations and of people who ask to become a contact. */
@Service()
export class AddonMessagesMainMenuHandler implements CoreMainMenuHandler, CoreCronHandler {
    readonly name = 'AddonMessages';
    readonly priority = 800;

    private readonly app = inject(CoreAppProvider);
    private readonly platformHelper = inject(CorePlatformHelperProvider);
    private readonly localNotifications = inject(CoreLocalNotificationsProvider);
    private readonly menuDelegate = inject(CoreMainMenuDelegate);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly newMessages = inject(AddonMessagesNewMessages);
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    private readonly counts = new Map<string, Counts>();
    /** The account whose counts are on their way. */
    private countedSiteId?: string;
    /** The menu is always given this one record. */
    private readonly displayData: CoreMainMenuHandlerData = {
        icon: 'chatbubbles',
        title: 'addon.messages.messages',
        page: 'AddonMessagesIndexPage',
        class: 'addon-messages-handler',
        showBadge: true,
        badge: '',
        loading: true,
    };

    constructor() {
        const events = inject(CoreEventsProvider);
        const pushDelegate = inject(CorePushNotificationsDelegate);

        events.on(
            AddonMessagesProvider.UNREAD_CONVERSATION_COUNTS_EVENT,
            ({ siteId, favourites, individual, group, self, orMore }) =>
                this.note(siteId, { unread: favourites + individual + group + self, orMore }),
        );
        events.on(AddonMessagesProvider.CONTACT_REQUESTS_COUNT_EVENT, ({ siteId, count }) =>
            this.note(siteId, { contactRequests: count }),
        );
        events.on(AddonMessagesProvider.READ_CHANGED_EVENT, ({ siteId }) => void this.refreshBadge(siteId, true));
        events.on(CoreEventsProvider.LOGOUT, () => Object.assign(this.displayData, { badge: '', loading: true }));
        pushDelegate.on('receive').subscribe(({ notif, name, site }) => {
            if ((this.utils.isFalseOrZero(notif) || name === 'messagecontactrequests') && this.sites.isCurrentSite(site)) {
                void this.refreshBadge(site);
            }
        });
        pushDelegate.unannounced.subscribe(() => void this.refreshBadge());
        const recount = (siteId: string) => this.refreshBadge(siteId);
        pushDelegate.registerCounterHandler(this.name, recount);
        this.localNotifications.registerObserver(
            'trigger',
            AddonMessagesProvider.PUSH_SIMULATION_COMPONENT,
            ({ siteId }) => void recount(siteId),
        );
    }

    isEnabled(): Promise<boolean> {
        return this.messages.isPluginEnabled();
    }

    getDisplayData(): CoreMainMenuHandlerData {
        const hasConversations = this.messages.isGroupMessagingEnabled();
        this.displayData.page = hasConversations ? 'AddonMessagesGroupConversationsPage' : 'AddonMessagesIndexPage';
        if (this.displayData.loading && !this.sites.isCurrentSite(this.countedSiteId)) {
            const siteId = this.sites.getCurrentSiteId();
            this.countedSiteId = siteId;
            void whenSettled().then(() => this.refreshBadge(siteId));
        }

        return this.displayData;
    }

    /** Counts anew what waits in an account. Never fails: while the site does not tell, what it said last still counts. */
    async refreshBadge(siteId = this.sites.getCurrentSiteId(), unreadOnly = false): Promise<void> {
        if (!siteId) {
            return;
        }
        this.countedSiteId = siteId;
        const hasRequests = !unreadOnly && (await this.messages.isGroupMessagingEnabledInSite(siteId).catch(() => false));
        await Promise.allSettled([
            this.messages.refreshUnreadConversationCounts(siteId),
            hasRequests && this.messages.refreshContactRequestsCount(siteId),
        ]);
        this.countedSiteId = this.countedSiteId === siteId ? undefined : this.countedSiteId;
        await this.updateBadge(siteId);
    }

    /** Shows the count of an account, if it is the current one, on the tab. */
    async updateBadge(siteId: string): Promise<void> {
        const { unread = 0, orMore, contactRequests = 0 } = this.counts.get(siteId) ?? {};
        const total = unread + contactRequests;
        // Nothing was heard of the site since the app started.
        const badge = this.counts.has(siteId)
            ? `${total || ''}${total && orMore ? '+' : ''}`
            : String((await this.pushNotifications.getAddonBadge(siteId, this.name).catch(() => 0)) || '');
        if (this.sites.isCurrentSite(siteId)) {
            Object.assign(this.displayData, { badge, loading: false });
            if (this.menuDelegate.areHandlersLoaded()) {
                this.menuDelegate.updateData();
            }
        }
    }

    getInterval(): number {
        if (this.app.isDesktop()) {
            return 60000;
        }

        return this.countsCheaply() ? 300000 : 600000;
    }

    /** A few numbers cost nothing worth waiting for Wi-Fi; lists do. */
    isSync(): boolean {
        return this.app.isDesktop() || !this.countsCheaply();
    }

    /** Starts the work, and does not wait for it. */
    async execute(siteId?: string): Promise<void> {
        // After a login the menu counts too.
        if ((!siteId || this.sites.isCurrentSite(siteId)) && !this.sites.isCurrentSite(this.countedSiteId)) {
            void this.refreshBadge();
        }
        if (this.app.isDesktop() && this.localNotifications.isAvailable()) {
            const { PUSH_SIMULATION_COMPONENT } = AddonMessagesProvider;
            const { fetchMessages, getTitleAndText } = this.newMessages;
            void this.utils.ignoreErrors(
                this.platformHelper.checkNewNotifications(PUSH_SIMULATION_COMPONENT, fetchMessages, getTitleAndText, siteId),
            );
        }
    }

    private note(siteId: string, counts: Counts): void {
        const all = { ...this.counts.get(siteId), ...counts };
        this.counts.set(siteId, all);
        const total = (all.unread ?? 0) + (all.contactRequests ?? 0);
        void this.utils.ignoreErrors(this.pushNotifications.updateAddonCounter(this.name, total, siteId));
        void this.updateBadge(siteId);
    }

    private countsCheaply(): boolean {
        return this.messages.isGroupMessagingEnabled() || this.messages.isMessageCountEnabled();
    }
}
