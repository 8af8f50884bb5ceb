import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

const PAGES = {
    CoreContentLinksChooseSitePage: () => import('./pages/choose-site/choose-site').then((m) => m.CoreContentLinksChooseSitePage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class CoreContentLinksModule {
    constructor() {
        inject(CorePages).register(PAGES);
    }
}
