import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

import { AddonMessagesProvider } from './providers/messages';
import { AddonMessagesOfflineProvider } from './providers/messages-offline';
import { AddonMessagesSyncProvider } from './providers/messages-sync';

const PAGES = {
    AddonMessagesDiscussionPage: () => import('./pages/discussion/discussion').then((m) => m.AddonMessagesDiscussionPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The services that scripts of sites may use. */
export const ADDON_MESSAGES_PROVIDERS = [AddonMessagesProvider, AddonMessagesOfflineProvider, AddonMessagesSyncProvider] as const;

@NgModule()
export class AddonMessagesModule {
    constructor() {
        inject(CorePages).register(PAGES);
        // What waits is sent from the start, also if nobody looks at messages.
        inject(AddonMessagesSyncProvider);
    }
}
