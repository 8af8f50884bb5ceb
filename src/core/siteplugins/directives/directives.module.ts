import { CoreSitePluginsCallWSDirective } from './call-ws';
import { CoreSitePluginsCallWSNewContentDirective } from './call-ws-new-content';
import { CoreSitePluginsCallWSOnLoadDirective } from './call-ws-on-load';
import { CoreSitePluginsNewContentDirective } from './new-content';

/** What only templates of plug-ins use. */
export const CoreSitePluginsDirectivesModule = [
    CoreSitePluginsCallWSDirective,
    CoreSitePluginsCallWSNewContentDirective,
    CoreSitePluginsCallWSOnLoadDirective,
    CoreSitePluginsNewContentDirective,
] as const;
