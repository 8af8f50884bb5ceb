import { inject, Service } from '@angular/core';

import type { CoreSettingsHandler, CoreSettingsHandlerData } from '@core/settings/providers/delegate';

import { AddonMessagesProvider } from './messages';

/** Leads from an account's preferences to who may write to the user, and how they are told. */
@Service()
export class AddonMessagesSettingsHandler implements CoreSettingsHandler {
    readonly name = 'AddonMessages';
    readonly priority = 600;

    private readonly messages = inject(AddonMessagesProvider);

    async isEnabled(): Promise<boolean> {
        return this.messages.isMessagePreferencesEnabled() && (await this.messages.isPluginEnabled());
    }

    getDisplayData(): CoreSettingsHandlerData {
        return {
            icon: 'chatbubbles',
            title: 'addon.messages.messages',
            page: 'AddonMessagesSettingsPage',
            class: 'addon-messages-settings-handler',
        };
    }
}
