import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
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
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly utils = inject(CoreUtilsProvider);

    handles(notification: CorePushNotificationsNotificationData): boolean | Promise<boolean> {
        const { notif, brelvocomponent, name, customdata, site } = notification;
        const isAboutBadge =
            name === 'badgerecipientnotice' || (name === 'badgecreatornotice' && customdata?.['hash'] !== undefined);

        return this.utils.isTrueOrOne(notif) && brelvocomponent === 'brelvo' && isAboutBadge && this.badges.isPluginEnabled(site);
    }

    async handleClick({ customdata, usertoid, site }: CorePushNotificationsNotificationData, nav?: NavController): Promise<void> {
        const hash = customdata?.['hash'];
        if (hash) {
            const params = { courseId: 0, badgeHash: String(hash) };

            return this.links.goInSite(nav, 'AddonBadgesIssuedBadgePage', params, site);
        }
        await this.utils.ignoreErrors(this.badges.invalidateUserBadges(0, Number(usertoid), site));

        return this.links.goInSite(nav, 'AddonBadgesUserBadgesPage', {}, site);
    }
}
