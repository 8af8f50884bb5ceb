import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';

import { AddonModPageHelperProvider } from './providers/page-helper';
import { AddonModPageLinkHandler } from './providers/link-handler';
import { AddonModPageListLinkHandler } from './providers/list-link-handler';
import { AddonModPageModuleHandler } from './providers/module-handler';
import { AddonModPageProvider } from './providers/page';
import { AddonModPagePluginFileHandler } from './providers/pluginfile-handler';
import { AddonModPagePrefetchHandler } from './providers/prefetch-handler';

const PAGES = {
    AddonModPageIndexPage: () => import('@core/course/pages/module-index/module-index').then((m) => m.CoreCourseModuleIndexPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The services that scripts of sites may use. */
export const ADDON_MOD_PAGE_PROVIDERS = [AddonModPageProvider, AddonModPageHelperProvider] as const;

@NgModule()
export class AddonModPageModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreCourseModuleDelegate).registerHandler(inject(AddonModPageModuleHandler));
        inject(CoreCourseModulePrefetchDelegate).registerHandler(inject(AddonModPagePrefetchHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(AddonModPageLinkHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(AddonModPageListLinkHandler));
        inject(CorePluginFileDelegate).registerHandler(inject(AddonModPagePluginFileHandler));
    }
}
