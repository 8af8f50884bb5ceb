import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CorePages } from '@navigation/pages';

import { CoreSitePluginsModuleLinkHandler } from './providers/module-link-handler';
import { CoreSitePluginsHelperProvider } from './providers/siteplugins-helper';

const PAGES = {
    CoreSitePluginsPluginPage: () => import('./pages/plugin/plugin').then((m) => m.CoreSitePluginsPluginPage),
    CoreSitePluginsModuleIndexPage: () =>
        import('./pages/module-index/module-index').then((m) => m.CoreSitePluginsModuleIndexPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class CoreSitePluginsModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreSitePluginsModuleLinkHandler));
        // It listens for logins from now on.
        inject(CoreSitePluginsHelperProvider);
    }
}
