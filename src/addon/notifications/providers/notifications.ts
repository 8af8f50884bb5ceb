import { inject, Service } from '@angular/core';

import { AddonMessagesProvider } from '@addon/messages/providers/messages';
import { CorePlatformHelperProvider } from '@core/platform/providers/platform-helper';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreAppProvider } from '@providers/app';
import { CoreEventSiteData } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import {
    AddonNotificationsPage,
    AddonNotificationsPreferences,
    AddonNotificationsRecord,
    AddonNotificationsSiteRecord,
} from './records';

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonNotificationsProvider.READ_CHANGED_EVENT]: CoreEventSiteData;
        [AddonNotificationsProvider.READ_CRON_EVENT]: CoreEventSiteData;
    }
}

const POPUP_LIST = 'message_popup_get_popup_notifications';
const POPUP_COUNT = 'message_popup_get_unread_popup_notification_count';
const MARK_READ = 'core_message_mark_notification_read';
const MARK_ALL_READ = 'core_message_mark_all_notifications_as_read';
const PREFERENCES = 'core_message_get_user_notification_preferences';

/** What the site told its users, as opposed to what these write to each other. */
@Service()
export class AddonNotificationsProvider {
    static readonly ROOT_CACHE_KEY = 'bvaNotifications:';
    /** How many notifications a part of a list has. */
    static readonly LIST_LIMIT = 20;
    /** Some notifications of an account were read, or marked so. */
    static readonly READ_CHANGED_EVENT = 'addon_notifications_read_changed';
    /** It is time to look again what is unread. */
    static readonly READ_CRON_EVENT = 'addon_notifications_read_cron';
    /** The desktop app's notifications of the system are stored with it. */
    static readonly PUSH_SIMULATION_COMPONENT = 'AddonNotificationsPushSimulation';

    private readonly app = inject(CoreAppProvider);
    private readonly platformHelper = inject(CorePlatformHelperProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonNotificationsProvider');
    private readonly messages = inject(AddonMessagesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly users = inject(CoreUserProvider);

    // Lists.

    /** Whether the site has one list of all notifications, rather than one of the read and one of the others. */
    async isPopupAvailable(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).wsAvailable(POPUP_LIST);
    }

    /**
     * @param limit 0 for the usual number.
     * @param toDisplay Whether people will see the notifications, so that they are no news any more.
     * @param forceCache Whether to take what is stored, however old it is.
     * @param ignoreCache Whether to ask the site, or fail.
     */
    async getPopupNotifications(
        offset: number,
        limit = 0,
        toDisplay = true,
        forceCache = false,
        ignoreCache = false,
        siteId?: string,
    ): Promise<AddonNotificationsPage> {
        limit ||= AddonNotificationsProvider.LIST_LIMIT;
        this.logger.debug(`Get popup notifications from ${offset}. Limit: ${limit}`);

        const site = await this.sites.getSite(siteId);
        const { notifications } = await site.read<{ notifications: AddonNotificationsSiteRecord[] }>(
            POPUP_LIST,
            // One more tells whether there is another part.
            { useridto: site.getUserId(), newestfirst: 1, offset, limit: limit + 1 },
            { ...this.getPreSets(forceCache, ignoreCache), shape: { notifications: [{ id: 0, timecreated: 0 }] } },
        );
        const page = notifications.slice(0, limit);
        if (toDisplay && offset === 0) {
            this.noteNewest(page[0], site.getId());
        }

        return {
            notifications: await this.formatNotificationsData(page, undefined, site.getId()),
            canLoadMore: notifications.length > limit,
        };
    }

    /** One half of the list of sites that have no common one. The parameters are those of `getPopupNotifications`. */
    async getNotifications(
        read: boolean,
        limitFrom: number,
        limitNumber = 0,
        toDisplay = true,
        forceCache = false,
        ignoreCache = false,
        siteId?: string,
    ): Promise<AddonNotificationsRecord[]> {
        const site = await this.sites.getSite(siteId);
        const preSets = this.getPreSets(forceCache, ignoreCache);
        const messages = await this.readHalf(
            site,
            read,
            limitFrom,
            limitNumber || AddonNotificationsProvider.LIST_LIMIT,
            preSets,
        );
        if (toDisplay && !read && limitFrom === 0) {
            this.noteNewest(messages[0], site.getId());
        }

        return this.formatNotificationsData(messages, read, site.getId());
    }

    getUnreadNotifications(
        limitFrom: number,
        limitNumber?: number,
        toDisplay?: boolean,
        forceCache?: boolean,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<AddonNotificationsRecord[]> {
        return this.getNotifications(false, limitFrom, limitNumber, toDisplay, forceCache, ignoreCache, siteId);
    }

    getReadNotifications(
        limitFrom: number,
        limitNumber?: number,
        toDisplay?: boolean,
        forceCache?: boolean,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<AddonNotificationsRecord[]> {
        return this.getNotifications(true, limitFrom, limitNumber, toDisplay, forceCache, ignoreCache, siteId);
    }

    async invalidateNotificationsList(siteId?: string): Promise<void> {
        await (await this.sites.getSite(siteId)).invalidateWsCacheForKey(this.getNotificationsCacheKey());
    }

    /**
     * Adds to the records what pushes have, the sender, and the text to show.
     *
     * @param read Whether they are read, where the records themselves do not tell.
     */
    async formatNotificationsData(
        notifications: readonly AddonNotificationsSiteRecord[],
        read?: boolean,
        siteId?: string,
    ): Promise<AddonNotificationsRecord[]> {
        const hasLastingIds = (await this.sites.getSite(siteId)).wsAvailable(MARK_READ);

        return Promise.all(
            notifications.map(async (notification) => {
                const { id, useridfrom, timecreated, subject, component, contexturl, fullmessagehtml } = notification;
                const { smallmessage = '', fullmessage = '' } = notification;
                const customdata = this.readCustomData(notification.customdata);
                const courseId =
                    Number(customdata?.['courseid']) || notification.courseid || findCourseId(`${fullmessagehtml} ${contexturl}`);
                const record: AddonNotificationsRecord = Object.assign(notification, {
                    key: hasLastingIds ? id : JSON.stringify([useridfrom, timecreated, subject, fullmessage]),
                    customdata,
                    mobiletext: component === 'mod_forum' ? smallmessage : fullmessage,
                    brelvocomponent: component,
                    notification: 1 as const,
                    notif: 1 as const,
                    userfromid: useridfrom,
                    ...(read === undefined ? {} : { read }),
                    ...(courseId ? { courseid: courseId } : {}),
                });

                return this.addSender(record, siteId);
            }),
        );
    }

    // What is unread.

    /** A number, or "20+" where the site cannot count. Fails when the site does not tell, so that nobody takes that for none. */
    async getUnreadNotificationsCount(userId?: number, siteId?: string): Promise<number | string> {
        const site = await this.sites.getSite(siteId);
        if (site.wsAvailable(POPUP_COUNT)) {
            return site.read<number>(
                POPUP_COUNT,
                { useridto: userId || site.getUserId() },
                { getFromCache: false, emergencyCache: false, saveToCache: false, typeExpected: 'number' },
            );
        }

        const limit = AddonNotificationsProvider.LIST_LIMIT;
        // Who sent them does not matter here, and may take a request each.
        const { length } = await this.readHalf(site, false, 0, limit + 1, this.getPreSets(false, false));

        return length > limit ? `${limit}+` : length;
    }

    isPreciseNotificationCountEnabled(): boolean {
        return this.sites.wsAvailableInCurrentSite(POPUP_COUNT);
    }

    async markNotificationRead(notificationId: number, siteId?: string): Promise<unknown> {
        const site = await this.sites.getSite(siteId);
        if (!site.wsAvailable(MARK_READ)) {
            return this.messages.markMessageRead(notificationId, site.getId());
        }

        return site.write(MARK_READ, { notificationid: notificationId, timeread: this.time.timestamp() });
    }

    isMarkAllNotificationsAsReadEnabled(): boolean {
        return this.sites.wsAvailableInCurrentSite(MARK_ALL_READ);
    }

    async markAllNotificationsAsRead(): Promise<unknown> {
        const site = await this.sites.getSite();

        return site.write<boolean>(MARK_ALL_READ, { useridto: site.getUserId() }, { typeExpected: 'boolean' });
    }

    /** Enters into the stored list that the site was told so, for whoever looks at it without a connection. */
    async storeAsRead(ids: ReadonlySet<number>, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.changeStored<{ notifications?: AddonNotificationsSiteRecord[] }>(
            this.getNotificationsCacheKey(),
            ({ notifications = [] }) =>
                notifications.filter(({ id }) => ids.has(id)).forEach((notification) => (notification.read = true)),
        );
    }

    // What the user wants to be told.

    isNotificationPreferencesEnabled(): boolean {
        return this.sites.wsAvailableInCurrentSite(PREFERENCES);
    }

    async getNotificationPreferences(
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonNotificationsPreferences> {
        this.logger.debug('Get notification preferences');
        const site = await this.sites.getSite(siteId);
        const { preferences } = await site.read<{ preferences: AddonNotificationsPreferences }>(
            PREFERENCES,
            {},
            {
                cacheKey: this.getNotificationPreferencesCacheKey(),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { preferences: { processors: [{ name: '' }], components: [{ notifications: [{ processors: [] }] }] } },
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );
        // Newer sites may know no such states any more. What they have in their place can be changed there.
        for (const kind of preferences.components.flatMap(({ notifications }) => notifications)) {
            kind.processors = kind.processors.filter(({ loggedin, loggedoff }) => loggedin && loggedoff);
        }

        return preferences;
    }

    /** Enters a change that the site took into what is stored, for whoever looks at it without a connection. */
    async changeStoredPreferences(change: (preferences: AddonNotificationsPreferences) => void, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.changeStored<{ preferences: AddonNotificationsPreferences }>(
            this.getNotificationPreferencesCacheKey(),
            ({ preferences }) => change(preferences),
        );
    }

    async invalidateNotificationPreferences(siteId?: string): Promise<void> {
        await (await this.sites.getSite(siteId)).invalidateWsCacheForKey(this.getNotificationPreferencesCacheKey());
    }

    /** All lists of an account share it, so that they grow old together. */
    protected getNotificationsCacheKey(): string {
        return `${AddonNotificationsProvider.ROOT_CACHE_KEY}list`;
    }

    protected getNotificationPreferencesCacheKey(): string {
        return `${AddonNotificationsProvider.ROOT_CACHE_KEY}notificationPreferences`;
    }

    private async readHalf(
        site: CoreSite,
        read: boolean,
        limitFrom: number,
        limitNumber: number,
        preSets: CoreSiteWSPreSets,
    ): Promise<AddonNotificationsSiteRecord[]> {
        this.logger.debug(`Get ${read ? 'read' : 'unread'} notifications from ${limitFrom}. Limit: ${limitNumber}`);
        const { messages } = await site.read<{ messages: AddonNotificationsSiteRecord[] }>(
            'core_message_get_messages',
            {
                useridto: site.getUserId(),
                useridfrom: 0,
                type: 'notifications',
                read: read ? 1 : 0,
                newestfirst: 1,
                limitfrom: limitFrom,
                limitnum: limitNumber,
            },
            { ...preSets, shape: { messages: [{ id: 0, timecreated: 0 }] } },
        );

        return messages;
    }

    private getPreSets(forceCache: boolean, ignoreCache: boolean): CoreSiteWSPreSets {
        return { cacheKey: this.getNotificationsCacheKey(), ...getCachePreSets(ignoreCache, forceCache) };
    }

    /** What was newest in a list that people see is no news for the desktop app any more. */
    private noteNewest(newest: AddonNotificationsSiteRecord | undefined, siteId: string): void {
        if (this.app.isDesktop()) {
            const component = AddonNotificationsProvider.PUSH_SIMULATION_COMPONENT;
            this.platformHelper.storeLastReceivedNotification(component, newest, siteId).catch(() => undefined);
        }
    }

    private readCustomData(data: AddonNotificationsSiteRecord['customdata']): Record<string, unknown> | undefined {
        const record: unknown = typeof data === 'string' ? this.textUtils.parseJSON<unknown>(data, {}) : data;

        return record && typeof record === 'object' ? (record as Record<string, unknown>) : undefined;
    }

    private async addSender(record: AddonNotificationsRecord, siteId?: string): Promise<AddonNotificationsRecord> {
        if (!record.useridfrom || record.useridfrom <= 0) {
            return record;
        }
        try {
            const sender = await this.users.getProfile(record.useridfrom, record.courseid, true, siteId);

            return Object.assign(record, { profileimageurlfrom: sender.profileimageurl, userfromfullname: sender.fullname });
        } catch {
            // It is shown without a picture.
            return record;
        }
    }
}

function findCourseId(text: string): number | undefined {
    const [, id] = /(?:course\/view|user\/index)\.php\?id=(\d+)/.exec(text) ?? [];

    return Number(id) || undefined;
}
