import { Directive, inject, input } from '@angular/core';

import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUrlUtilsProvider } from '@providers/utils/url';

import { AddonNotificationsRecord } from '../../providers/records';

/** Opens what a notification of the list is about, as a tap on its push does. */
@Directive()
export abstract class AddonNotificationsOpening {
    readonly notification = input.required<AddonNotificationsRecord>();

    private readonly delegate = inject(CorePushNotificationsDelegate);
    private readonly nav = inject(NavController, { optional: true }) ?? undefined;
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly urls = inject(CoreUrlUtilsProvider);

    /** Whether it is about something that can be opened. */
    leadsOn(): boolean {
        const { contexturl, customdata } = this.notification();

        return [customdata?.['appurl'], contexturl].some((url) => typeof url === 'string' && this.urls.isHttpURL(url));
    }

    open(): void {
        const notification = this.notification();
        void this.delegate.open({ ...notification, name: notification.eventtype, site: this.siteId }, this.nav);
    }
}
