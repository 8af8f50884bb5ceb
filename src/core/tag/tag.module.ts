import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CorePages } from '@navigation/pages';

import { CoreTagAreaDelegate } from './providers/area-delegate';
import { CoreTagIndexLinkHandler } from './providers/index-link-handler';
import { CoreTagMainMenuHandler } from './providers/mainmenu-handler';
import { CoreTagSearchLinkHandler } from './providers/search-link-handler';
import { CoreTagProvider } from './providers/tag';
import { CoreTagHelperProvider } from './providers/tag-helper';

const PAGES = {
    CoreTagIndexAreaPage: () => import('./pages/index-area/index-area').then((m) => m.CoreTagIndexAreaPage),
    CoreTagIndexPage: () => import('./pages/index/index').then((m) => m.CoreTagIndexPage),
    CoreTagSearchPage: () => import('./pages/search/search').then((m) => m.CoreTagSearchPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_TAG_PROVIDERS = [CoreTagProvider, CoreTagHelperProvider, CoreTagAreaDelegate] as const;

@NgModule()
export class CoreTagModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreMainMenuDelegate).registerHandler(inject(CoreTagMainMenuHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreTagIndexLinkHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(CoreTagSearchLinkHandler));
    }
}
