import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

@NgModule()
export class CoreMainMenuModule {
    constructor() {
        inject(CorePages).register({
            CoreMainMenuPage: () => import('./pages/menu/menu').then((m) => m.CoreMainMenuPage),
            CoreMainMenuMorePage: () => import('./pages/more/more').then((m) => m.CoreMainMenuMorePage),
        });
    }
}
