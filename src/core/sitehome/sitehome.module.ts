import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';

import { CoreSiteHomeIndexLinkHandler } from './providers/index-link-handler';
import { CoreSiteHomeProvider } from './providers/sitehome';

/** The services that scripts of sites may use. */
export const CORE_SITEHOME_PROVIDERS = [CoreSiteHomeProvider] as const;

@NgModule()
export class CoreSiteHomeModule {
    constructor() {
        inject(CorePages).register({
            CoreSiteHomeIndexPage: () => import('./pages/index/index').then((m) => m.CoreSiteHomeIndexPage),
        });
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreSiteHomeIndexLinkHandler));
    }
}
