import { inject, NgModule } from '@angular/core';

import { AddonMessagesProvider } from './providers/messages';
import { AddonMessagesOfflineProvider } from './providers/messages-offline';
import { AddonMessagesSyncProvider } from './providers/messages-sync';

/** The services that scripts of sites may use. */
export const ADDON_MESSAGES_PROVIDERS = [AddonMessagesProvider, AddonMessagesOfflineProvider, AddonMessagesSyncProvider] as const;

@NgModule()
export class AddonMessagesModule {
    constructor() {
        // What waits is sent from the start, also if nobody looks at messages.
        inject(AddonMessagesSyncProvider);
    }
}
