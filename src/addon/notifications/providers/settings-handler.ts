import { inject, Service } from '@angular/core';

import type { CoreSettingsHandler, CoreSettingsHandlerData } from '@core/settings/providers/delegate';
import { CoreAppProvider } from '@providers/app';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';

import { AddonNotificationsProvider } from './notifications';

/** Leads from an account's preferences to what the user wants to be told. */
@Service()
export class AddonNotificationsSettingsHandler implements CoreSettingsHandler {
    readonly name = 'AddonNotifications';
    readonly priority = 500;

    private readonly app = inject(CoreAppProvider);
    private readonly localNotifications = inject(CoreLocalNotificationsProvider);
    private readonly notifications = inject(AddonNotificationsProvider);

    isEnabled(): boolean {
        return (
            this.notifications.isNotificationPreferencesEnabled() ||
            (this.localNotifications.isAvailable() && !this.app.isDesktop())
        );
    }

    getDisplayData(): CoreSettingsHandlerData {
        return {
            icon: 'notifications',
            title: 'addon.notifications.notifications',
            page: 'AddonNotificationsSettingsPage',
            class: 'addon-notifications-settings-handler',
        };
    }
}
