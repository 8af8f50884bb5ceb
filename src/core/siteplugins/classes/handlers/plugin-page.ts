import type { CorePageParams } from '@navigation/pages';

import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';

/** What `CoreSitePluginsPluginPage` needs to show the screen of a handler. */
export function getPluginPageParams(
    { title, plugin, schema, initResult }: CoreSitePluginsHandlerOrigin,
    args?: Record<string, unknown>,
): CorePageParams<'CoreSitePluginsPluginPage'> {
    return { title, component: plugin.component, method: schema.method, args, initResult, ptrEnabled: schema.ptrenabled };
}
