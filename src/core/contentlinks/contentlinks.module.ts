import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

@NgModule()
export class CoreContentLinksModule {
    constructor() {
        inject(CorePages).register({
            CoreContentLinksChooseSitePage: () =>
                import('./pages/choose-site/choose-site').then((m) => m.CoreContentLinksChooseSitePage),
        });
    }
}
