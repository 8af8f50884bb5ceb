import { Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

/** The plugins that the current site gives the app. */
@Service()
export class CoreSitePluginsProvider {
    /** Whether some are loaded. Logging out then reloads the app, since their code cannot be taken out. */
    hasSitePluginsLoaded = false;
}

export class CoreSitePlugins extends makeSingleton(CoreSitePluginsProvider) {}
