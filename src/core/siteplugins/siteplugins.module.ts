import { inject, NgModule } from '@angular/core';

import { CoreSitePluginsHelperProvider } from './providers/siteplugins-helper';

@NgModule()
export class CoreSitePluginsModule {
    constructor() {
        // It listens for logins from now on.
        inject(CoreSitePluginsHelperProvider);
    }
}
