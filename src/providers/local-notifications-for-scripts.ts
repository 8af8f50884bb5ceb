import { inject, Service } from '@angular/core';

import type { CoreLocalNotification } from './local-notifications';
import { CoreLocalNotificationCodes } from './local-notifications/codes';
import { CoreLocalNotificationPopover } from './local-notifications/popover';

/** What scripts of sites find in `CoreLocalNotificationsProvider` besides its own operations. */
@Service()
export class CoreLocalNotificationsProviderForScripts {
    private readonly popover = inject(CoreLocalNotificationPopover);
    private readonly codes = inject(CoreLocalNotificationCodes);

    /** Shows a notification inside the app, for some seconds. */
    showNotificationPopover(notification: CoreLocalNotification): void {
        void this.popover.show(notification);
    }

    updateComponentName(oldName: string, newName: string): Promise<void> {
        return this.codes.rename(oldName, newName);
    }
}
