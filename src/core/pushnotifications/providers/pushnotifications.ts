import { inject, Service } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { TranslateService } from '@ngx-translate/core';
import { Subscription } from 'rxjs';

import { CoreConfigConstants } from '@configconstants';
import { DeviceLocalNotification } from '@device/local-notifications';
import { DevicePush, DevicePushEvents, DevicePushOptions } from '@device/push';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreInitDelegate } from '@providers/init';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreConstants } from '@singletons/constants';

import { CorePushNotificationsAnalytics } from './analytics';
import { CorePushNotificationsBadges, CorePushNotificationsCount } from './badges';
import { CorePushNotificationsDelegate, CorePushNotificationsNotificationData } from './delegate';
import { CorePushNotificationsDevice, CorePushNotificationsSiteRegistration } from './site-registration';

const CHANNEL = 'PushPluginChannel';

/** Receives what sites push to the device, keeps the counts of unread things, and tells sites where to push to. */
@Service()
export class CorePushNotificationsProvider {
    /** Its local notifications are stored with it. */
    static readonly COMPONENT = 'CorePushNotificationsProvider';

    private readonly analytics = inject(CorePushNotificationsAnalytics);
    private readonly app = inject(CoreAppProvider);
    private readonly badges = inject(CorePushNotificationsBadges);
    private readonly config = inject(CoreConfigProvider);
    private readonly delegate = inject(CorePushNotificationsDelegate);
    private readonly init = inject(CoreInitDelegate);
    private readonly localNotifications = inject(CoreLocalNotificationsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePushNotificationsProvider');
    private readonly push = inject(DevicePush);
    private readonly registration = inject(CorePushNotificationsSiteRegistration);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private pushID?: string;
    private subscriptions = new Subscription();

    constructor() {
        void inject(Platform)
            .ready()
            .then(() => {
                void this.createDefaultChannel();
                this.translate.onLangChange.subscribe(() => void this.createDefaultChannel());
            });
    }

    // Pushes.

    /** Asks the push service for pushes. Asking again, as after a change of the sound, takes the place of what was before. */
    async registerDevice(): Promise<void> {
        const registration = this.push.init(await this.getOptions());
        this.subscriptions.unsubscribe();
        this.subscriptions = new Subscription();
        this.subscriptions.add(registration.on('notification').subscribe((push) => void this.onMessageReceived(push)));
        this.subscriptions.add(
            registration.on('registration').subscribe(({ registrationId }) => {
                this.pushID = registrationId;
                if (this.sites.isLoggedIn()) {
                    this.registerDeviceOnBrelvo().catch((error) => this.logger.warn("Can't register device", error));
                }
            }),
        );
        this.subscriptions.add(registration.on('error').subscribe((error) => this.logger.warn('Error with Push plugin', error)));
    }

    async getOptions(): Promise<DevicePushOptions> {
        const sound =
            !this.localNotifications.canDisableSound() ||
            !!(await this.config.get<number>(CoreConstants.SETTINGS_NOTIFICATION_SOUND, 1));

        return {
            android: { sound, icon: 'smallicon', iconColor: CoreConfigConstants.notificoncolor },
            ios: { alert: 'true', badge: true, sound },
            windows: { sound },
        };
    }

    /** Names the channel of Android's settings in the user's language. */
    async createDefaultChannel(): Promise<void> {
        if (!this.app.isAndroid()) {
            return;
        }
        await this.push
            .createChannel({ id: CHANNEL, description: this.translate.instant('core.misc'), importance: 4 })
            .catch((error) => this.logger.error('Error changing push channel name', error));
    }

    /** Shows a push that comes while the app is in front, and opens one that was tapped. */
    async onMessageReceived(push?: DevicePushEvents['notification']): Promise<void> {
        const data = (push?.additionalData ?? {}) as CorePushNotificationsNotificationData;
        // What people write to each other does not belong into a log.
        const { site: siteId, name, brelvocomponent, savedmessageid, id } = data;
        this.logger.debug('Received a notification', { siteId, name, brelvocomponent, id: savedmessageid ?? id });

        try {
            data.site = (await this.findSite(data))?.getId();
        } catch {
            // It is for an account that is not on this device.
            return;
        }
        if (typeof data.customdata === 'string') {
            data.customdata = this.textUtils.parseJSON<Record<string, unknown>>(data.customdata, {});
        }

        if (!this.utils.isTrueOrOne(data['foreground'])) {
            return this.notificationClicked(data);
        }
        if (this.localNotifications.isAvailable()) {
            this.localNotifications
                .schedule(this.getLocalNotification(push!, data), CorePushNotificationsProvider.COMPONENT, data.site ?? '', true)
                .catch((error) => this.logger.warn('A push could not be shown', error));
        }
        await this.init.ready();
        this.delegate.received(Object.assign(data, { title: push?.title, message: push?.message }));
    }

    /** Opens what a notification is about, once the app has started. */
    async notificationClicked(data: CorePushNotificationsNotificationData): Promise<void> {
        await this.init.ready();
        await this.delegate.clicked(data);
    }

    getPushId(): string | undefined {
        return this.pushID;
    }

    // This device, as sites know it.

    getRegisterData(): CorePushNotificationsDevice {
        return this.registration.getDevice(this.pushID ?? '');
    }

    canRegisterOnBrelvo(): boolean {
        return !!this.pushID;
    }

    /** @param forceUnregister Whether to start afresh on the site, whatever it was told before. */
    async registerDeviceOnBrelvo(siteId?: string, forceUnregister?: boolean): Promise<void> {
        if (!this.canRegisterOnBrelvo()) {
            throw undefined;
        }
        await this.registration.register(this.getRegisterData(), siteId, forceUnregister);
    }

    unregisterDeviceOnBrelvo(site?: CoreSite): Promise<void> {
        return this.registration.unregister(this.getRegisterData(), site);
    }

    /** Tries again what sites could not be told when their accounts were deleted. */
    retryUnregisters(siteId?: string): Promise<void> {
        return this.registration.retryUnregisters(this.getRegisterData(), siteId);
    }

    // Counts of unread things.

    getAddonBadge(siteId?: string, addon?: string): Promise<CorePushNotificationsCount> {
        return this.badges.get(siteId || this.sites.getCurrentSiteId(), addon);
    }

    /** Stores how much of a feature is unread in an account: a number, or a capped one such as "20+". */
    async updateAddonCounter(addon: string, count: CorePushNotificationsCount, siteId?: string): Promise<void> {
        siteId ||= this.sites.getCurrentSiteId();
        await this.badges.save(count, siteId, addon);
        await this.badges.updateSite(siteId);
    }

    getSiteCounter(siteId: string): Promise<CorePushNotificationsCount> {
        return this.badges.get(siteId);
    }

    /** Counts anew what is unread in an account, which need not be open. Never fails. */
    async recount(siteId: string): Promise<void> {
        await this.delegate.recount(siteId);
        // Features store their counts without waiting for that.
        await this.badges.updateSite(siteId).catch(() => undefined);
    }

    cleanSiteCounters(siteId: string): Promise<void> {
        return this.badges.clean(siteId);
    }

    // Statistics.

    logEvent(name: string, data: Record<string, unknown>, filter?: boolean): Promise<void> {
        return this.analytics.log(name, data, filter);
    }

    enableAnalytics(enable: boolean): Promise<void> {
        return this.analytics.enable(enable);
    }

    /**
     * Notes for the statistics that the user looked at something. Never fails.
     *
     * @param wsName The function that tells the site of it.
     * @param data More about the view.
     */
    logViewEvent(
        itemId: number | string | undefined,
        itemName: string | undefined,
        itemCategory: string | undefined,
        wsName: string,
        data?: Record<string, unknown>,
        siteId?: string,
    ): Promise<void> {
        const item = { item_id: itemId, item_name: itemName, item_category: itemCategory };

        return this.logEvent('view_item', this.describeView(item, wsName, data, siteId));
    }

    /** The same for a list of things. */
    logViewListEvent(
        itemCategory: string | undefined,
        wsName: string,
        data?: Record<string, unknown>,
        siteId?: string,
    ): Promise<void> {
        return this.logEvent('view_item_list', this.describeView({ item_category: itemCategory }, wsName, data, siteId));
    }

    private describeView(
        item: Record<string, unknown>,
        wsName: string,
        data: Record<string, unknown> = {},
        siteId = this.sites.getCurrentSiteId(),
    ): Record<string, unknown> {
        return {
            ...this.utils.prefixKeys(data, 'brelvo'),
            brelvoaction: wsName,
            brelvositeid: siteId,
            ...Object.fromEntries(Object.entries(item).filter(([, value]) => value)),
        };
    }

    /** The account that a push is for; nothing for one that is for no account. Fails when the account is not on this device. */
    private async findSite({ site, siteurl, usertoid }: CorePushNotificationsNotificationData): Promise<CoreSite | undefined> {
        if (site) {
            const named = await this.sites.getSite(site).catch(() => undefined);
            // Sites name accounts by the user's name, which may be new, or may have been that of somebody else.
            if (named && (!usertoid || named.getUserId() === Number(usertoid))) {
                return named;
            }
            if (!siteurl || !usertoid) {
                throw undefined;
            }
        }
        if (typeof siteurl !== 'string' || !siteurl) {
            return undefined;
        }
        if (!usertoid) {
            return this.sites.getSiteByUrl(siteurl);
        }
        // Several users of one site may share the device.
        const accounts = (await this.sites.getSites()).filter((account) => account.siteUrl === siteurl);
        for (const { id } of accounts) {
            const account = await this.sites.getSite(id);
            if (account.getUserId() === Number(usertoid)) {
                return account;
            }
        }
        throw undefined;
    }

    private getLocalNotification(
        { title, message = '', image }: DevicePushEvents['notification'],
        data: CorePushNotificationsNotificationData,
    ): DeviceLocalNotification {
        const notification: DeviceLocalNotification = {
            id: Number(data['notId']) || 1,
            title,
            text: message,
            channel: CHANNEL,
            data,
        };
        if (!this.app.isAndroid() || !this.utils.isTrueOrOne(data['extrafeatures'])) {
            return notification;
        }

        const text = (field: string): string | undefined => (data[field] ? String(data[field]) : undefined);
        const isMessage = this.utils.isFalseOrZero(data.notif);
        const person = Number(data['conversationtype']) === 2 ? (text('userfromfullname') ?? '') : '';

        return {
            ...notification,
            icon: image,
            iconType: text('image-type'),
            summary: text('summaryText'),
            ...(data['picture'] ? { attachments: [String(data['picture'])] } : {}),
            ...(isMessage ? { text: [{ message, person }] } : {}),
        };
    }
}
