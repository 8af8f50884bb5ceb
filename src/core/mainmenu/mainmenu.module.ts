import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

const PAGES = {
    CoreMainMenuPage: () => import('./pages/menu/menu').then((m) => m.CoreMainMenuPage),
    CoreMainMenuMorePage: () => import('./pages/more/more').then((m) => m.CoreMainMenuMorePage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class CoreMainMenuModule {
    constructor() {
        inject(CorePages).register(PAGES);
    }
}
