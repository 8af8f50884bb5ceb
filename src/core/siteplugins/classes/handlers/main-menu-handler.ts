import type { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';

import { CoreSitePluginsBaseHandler } from './base-handler';
import { getPluginPageParams } from './plugin-page';

/** An entry of the More page. Tabs are left to what the app brings. */
export class CoreSitePluginsMainMenuHandler extends CoreSitePluginsBaseHandler implements CoreMainMenuHandler {
    readonly priority = this.origin.schema.priority ?? 0;

    getDisplayData(): CoreMainMenuHandlerData {
        const { title, schema } = this.origin;

        return {
            title,
            icon: schema.displaydata?.icon ?? '',
            class: schema.displaydata?.class,
            page: 'CoreSitePluginsPluginPage',
            pageParams: getPluginPageParams(this.origin),
            onlyInMore: true,
        };
    }
}
