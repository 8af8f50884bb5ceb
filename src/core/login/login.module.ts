import { inject, NgModule } from '@angular/core';

import { CorePages } from '@app/pages';

import { CoreLoginSitesPage } from './pages/sites/sites';

@NgModule()
export class CoreLoginModule {
    constructor() {
        inject(CorePages).register({
            CoreLoginInitPage: () => import('./pages/init/init').then((m) => m.CoreLoginInitPage),
            // Where everything ends when no account is left, so it must open without a network too.
            CoreLoginSitesPage: () => Promise.resolve(CoreLoginSitesPage),
            CoreLoginSitePage: () => import('./pages/site/site').then((m) => m.CoreLoginSitePage),
            CoreLoginCredentialsPage: () => import('./pages/credentials/credentials').then((m) => m.CoreLoginCredentialsPage),
            CoreLoginSiteHelpPage: () => import('./pages/site-help/site-help').then((m) => m.CoreLoginSiteHelpPage),
            CoreLoginSiteOnboardingPage: () =>
                import('./pages/site-onboarding/site-onboarding').then((m) => m.CoreLoginSiteOnboardingPage),
        });
    }
}
