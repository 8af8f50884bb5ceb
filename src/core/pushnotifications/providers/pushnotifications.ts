import { Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

/** Receives what sites push to the device, and passes on what users look at where statistics are allowed. */
@Service()
export class CorePushNotificationsProvider {
    /**
     * Notes for the statistics that the user looked at something. Never fails.
     *
     * @param wsName The function that tells the site of it.
     * @param data More about the view.
     */
    async logViewEvent(
        _itemId: number | string | undefined,
        _itemName: string | undefined,
        _itemCategory: string | undefined,
        _wsName: string,
        _data?: Record<string, unknown>,
        _siteId?: string,
    ): Promise<void> {
        // No edition has statistics yet.
    }
}

export class CorePushNotifications extends makeSingleton(CorePushNotificationsProvider) {}
