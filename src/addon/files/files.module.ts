import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';

import { AddonFilesProvider } from './providers/files';
import { AddonFilesHelperProvider } from './providers/files-helper';
import { AddonFilesMainMenuHandler } from './providers/mainmenu-handler';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_FILES_PROVIDERS = [AddonFilesProvider, AddonFilesHelperProvider] as const;

const PAGES = {
    AddonFilesListPage: () => import('./pages/list/list').then((m) => m.AddonFilesListPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class AddonFilesModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreMainMenuDelegate).registerHandler(inject(AddonFilesMainMenuHandler));
    }
}
