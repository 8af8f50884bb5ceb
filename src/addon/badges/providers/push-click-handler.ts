import { inject, Service } from '@angular/core';

import { CoreRouter } from '@core/mainmenu/providers/router';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonBadgesProvider } from './badges';

/** Opens the badge that a notification is about. */
@Service()
export class AddonBadgesPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonBadgesPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreUserDelegate_AddonBadges';

    private readonly badges = inject(AddonBadgesProvider);
    private readonly router = inject(CoreRouter);
    private readonly utils = inject(CoreUtilsProvider);

    handles(notification: CorePushNotificationsNotificationData): boolean | Promise<boolean> {
        const { notif, brelvocomponent, name, customdata, site } = notification;
        const isAboutBadge =
            name === 'badgerecipientnotice' || (name === 'badgecreatornotice' && customdata?.['hash'] !== undefined);

        return this.utils.isTrueOrOne(notif) && brelvocomponent === 'brelvo' && isAboutBadge && this.badges.isPluginEnabled(site);
    }

    async handleClick({ customdata, usertoid, site }: CorePushNotificationsNotificationData): Promise<void> {
        const hash = customdata?.['hash'];
        if (hash) {
            const params = { courseId: 0, badgeHash: String(hash) };

            return this.router.goTo({ siteId: site, page: 'AddonBadgesIssuedBadgePage', params });
        }
        await this.utils.ignoreErrors(this.badges.invalidateUserBadges(0, Number(usertoid), site));

        return this.router.goTo({ siteId: site, page: 'AddonBadgesUserBadgesPage' });
    }
}
