import { pageNamed } from '@navigation/pages';

import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';

export const PLUGIN_PAGE = pageNamed('CoreSitePluginsPluginPage');

/** What the page needs to show the screen of a handler. */
export function getPluginPageParams(
    { title, plugin, schema, initResult }: CoreSitePluginsHandlerOrigin,
    args?: Record<string, unknown>,
): Record<string, unknown> {
    return {
        title,
        component: plugin.component,
        method: schema.method,
        initResult,
        ptrEnabled: schema.ptrenabled,
        ...(args && { args }),
    };
}
