import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';

import { CoreSiteHomeIndexLinkHandler } from './providers/index-link-handler';
import { CoreSiteHomeProvider } from './providers/sitehome';

const PAGES = {
    CoreSiteHomeIndexPage: () => import('./pages/index/index').then((m) => m.CoreSiteHomeIndexPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_SITEHOME_PROVIDERS = [CoreSiteHomeProvider] as const;

@NgModule()
export class CoreSiteHomeModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreSiteHomeIndexLinkHandler));
    }
}
