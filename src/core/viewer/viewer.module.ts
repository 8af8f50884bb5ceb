import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

const PAGES = {
    CoreViewerIframePage: () => import('./pages/iframe/iframe').then((m) => m.CoreViewerIframePage),
    CoreViewerImagePage: () => import('./pages/image/image').then((m) => m.CoreViewerImagePage),
    CoreViewerTextPage: () => import('./pages/text/text').then((m) => m.CoreViewerTextPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class CoreViewerModule {
    constructor() {
        inject(CorePages).register(PAGES);
    }
}
