import type { AddonMessageOutputHandler, AddonMessageOutputHandlerData } from '@addon/messageoutput/providers/delegate';
import { CoreSitePluginsBaseHandler } from '@core/siteplugins/classes/handlers/base-handler';
import { getPluginPageParams } from '@core/siteplugins/classes/handlers/plugin-page';

/** The settings of a way that notifications take. */
export class CoreSitePluginsMessageOutputHandler extends CoreSitePluginsBaseHandler implements AddonMessageOutputHandler {
    readonly processorName = this.origin.key;

    getDisplayData(): AddonMessageOutputHandlerData {
        const { title, schema } = this.origin;

        return {
            priority: schema.priority ?? 0,
            label: title,
            icon: schema.displaydata?.icon ?? '',
            page: 'CoreSitePluginsPluginPage',
            pageParams: getPluginPageParams(this.origin),
        };
    }
}
