import type { CoreSettingsHandler, CoreSettingsHandlerData } from '@core/settings/providers/delegate';

import { CoreSitePluginsBaseHandler } from './base-handler';
import { getPluginPageParams } from './plugin-page';

/** An entry of the account's preferences. */
export class CoreSitePluginsSettingsHandler extends CoreSitePluginsBaseHandler implements CoreSettingsHandler {
    readonly priority = this.origin.schema.priority ?? 0;

    getDisplayData(): CoreSettingsHandlerData {
        const { title, schema } = this.origin;

        return {
            title,
            icon: schema.displaydata?.icon ?? '',
            class: schema.displaydata?.class,
            page: 'CoreSitePluginsPluginPage',
            params: getPluginPageParams(this.origin),
        };
    }
}
