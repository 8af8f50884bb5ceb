import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { CorePushNotificationsBadges, CorePushNotificationsCount } from './badges';

/** What scripts of sites find in `CorePushNotificationsProvider` besides its own operations. */
@Service()
export class CorePushNotificationsProviderForScripts {
    private readonly badges = inject(CorePushNotificationsBadges);
    private readonly sites = inject(CoreSitesProvider);

    saveAddonBadge<Count extends CorePushNotificationsCount>(count: Count, siteId?: string, addon?: string): Promise<Count> {
        return this.badges.save(count, siteId || this.sites.getCurrentSiteId(), addon);
    }

    updateSiteCounter(siteId: string): Promise<CorePushNotificationsCount> {
        return this.badges.updateSite(siteId);
    }

    updateAppCounter(): Promise<number> {
        return this.badges.updateApp();
    }
}
