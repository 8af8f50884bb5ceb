import { inject, NgModule } from '@angular/core';

import { CoreSitePluginsKindsProvider } from '@core/siteplugins/providers/kinds';

/** Lets plug-ins of sites extend assignments, quizzes, workshops and notifications. */
@NgModule()
export class AddonSitePluginsModule {
    constructor() {
        inject(CoreSitePluginsKindsProvider).register(() => import('./handlers/kinds').then((m) => m.ADDON_SITE_PLUGINS_KINDS));
    }
}
