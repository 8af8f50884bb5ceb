import { inject, Service } from '@angular/core';

import { CoreCronHandler } from '@providers/cron';

import { CorePushNotificationsProvider } from './pushnotifications';

/** Tells a site of this device again when the user synchronises its account. By itself the app does so at login. */
@Service()
export class CorePushNotificationsRegisterCronHandler implements CoreCronHandler {
    readonly name = 'CorePushNotificationsRegisterCronHandler';

    private readonly pushNotifications = inject(CorePushNotificationsProvider);

    async execute(siteId?: string): Promise<void> {
        if (siteId && this.pushNotifications.canRegisterOnBrelvo()) {
            await this.pushNotifications.registerDeviceOnBrelvo(siteId, true);
        }
    }

    getInterval(): number {
        return 86400000;
    }

    isSync(): boolean {
        return false;
    }

    canManualSync(): boolean {
        return true;
    }
}

/** Takes the device away from sites that could not be reached when their accounts were deleted. */
@Service()
export class CorePushNotificationsUnregisterCronHandler implements CoreCronHandler {
    readonly name = 'CorePushNotificationsUnregisterCronHandler';

    private readonly pushNotifications = inject(CorePushNotificationsProvider);

    execute(siteId?: string): Promise<void> {
        return this.pushNotifications.retryUnregisters(siteId);
    }

    getInterval(): number {
        return 300000;
    }
}
