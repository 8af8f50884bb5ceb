import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';

import { CoreExamplesWritingProvider } from './providers/writing';

const PAGES = {
    CoreExamplesIndexPage: () => import('./pages/index/index').then((m) => m.CoreExamplesIndexPage),
    CoreExamplesTabsPage: () => import('./pages/tabs/tabs').then((m) => m.CoreExamplesTabsPage),
    CoreExamplesTextsPage: () => import('./pages/texts/texts').then((m) => m.CoreExamplesTextsPage),
    CoreExamplesFormsPage: () => import('./pages/forms/forms').then((m) => m.CoreExamplesFormsPage),
    CoreExamplesWritingPage: () => import('./pages/writing/writing').then((m) => m.CoreExamplesWritingPage),
    CoreExamplesPeoplePage: () => import('./pages/people/people').then((m) => m.CoreExamplesPeoplePage),
    CoreExamplesStackPage: () => import('./pages/stack/stack').then((m) => m.CoreExamplesStackPage),
    CoreExamplesNumbersPage: () => import('./pages/numbers/numbers').then((m) => m.CoreExamplesNumbersPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** Pages that show every shared part of the interface at work, for whoever builds screens. Only the demo edition has them. */
@NgModule()
export class CoreExamplesModule {
    constructor() {
        inject(CorePages).register(PAGES);
        // Its work may wait to be sent since an earlier run of the app.
        inject(CoreExamplesWritingProvider);
        inject(CoreMainMenuDelegate).registerHandler({
            name: 'CoreExamples',
            priority: 0,
            isEnabled: () => true,
            getDisplayData: () => ({
                icon: 'color-palette-outline',
                title: 'core.examples.title',
                page: 'CoreExamplesIndexPage',
                onlyInMore: true,
            }),
        });
    }
}
