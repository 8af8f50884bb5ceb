import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePages } from '@navigation/pages';
import type { CorePagesOf } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonModChatProvider } from './providers/chat';
import { AddonModChatPrefetchHandler } from './providers/chat-download';

const PAGES = {
    AddonModChatChatPage: () => import('./pages/chat/chat').then((m) => m.AddonModChatChatPage),
    AddonModChatUsersPage: () => import('./pages/users/users').then((m) => m.AddonModChatUsersPage),
    AddonModChatSessionsPage: () => import('./pages/sessions/sessions').then((m) => m.AddonModChatSessionsPage),
    AddonModChatSessionMessagesPage: () =>
        import('./pages/session-messages/session-messages').then((m) => m.AddonModChatSessionMessagesPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_CHAT_PROVIDERS = [AddonModChatProvider] as const;

@NgModule()
export class AddonModChatModule {
    constructor() {
        const chat = inject(AddonModChatProvider);
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'chat',
            name: 'AddonModChat',
            component: () => import('./components/index/index').then((m) => m.AddonModChatIndexComponent),
            features: [CoreConstants.FEATURE_GROUPS, CoreConstants.FEATURE_GROUPINGS, CoreConstants.FEATURE_GRADE_OUTCOMES],
            fillRow: (row) => {
                row.showDownloadButton = false;
                chat.areSessionsAvailable().then(
                    (areAvailable) => (row.showDownloadButton = areAvailable),
                    () => undefined,
                );
            },
            download: AddonModChatPrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'c' },
        });
    }
}
