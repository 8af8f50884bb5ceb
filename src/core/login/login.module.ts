import { inject, NgModule } from '@angular/core';

import { CorePages } from '@app/pages';

@NgModule()
export class CoreLoginModule {
    constructor() {
        inject(CorePages).register({
            CoreLoginInitPage: () => import('./pages/init/init').then((m) => m.CoreLoginInitPage),
        });
    }
}
