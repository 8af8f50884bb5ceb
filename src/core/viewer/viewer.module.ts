import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

const PAGES = {
    CoreViewerFilmPage: () => import('./pages/film/film').then((m) => m.CoreViewerFilmPage),
    CoreViewerIframePage: () => import('./pages/iframe/iframe').then((m) => m.CoreViewerIframePage),
    CoreViewerImagePage: () => import('./pages/image/image').then((m) => m.CoreViewerImagePage),
    CoreViewerQRScannerPage: () => import('./pages/qr-scanner/qr-scanner').then((m) => m.CoreViewerQRScannerPage),
    CoreViewerTextAreaPage: () => import('./pages/text-area/text-area').then((m) => m.CoreViewerTextAreaPage),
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
