import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

import { CoreLoginInitPage } from './pages/init/init';
import { CoreLoginSitePage } from './pages/site/site';

const PAGES = {
    // What a new user sees first is a part of the first load.
    CoreLoginInitPage: () => Promise.resolve(CoreLoginInitPage),
    CoreLoginSitePage: () => Promise.resolve(CoreLoginSitePage),
    CoreLoginSitesPage: () => import('./pages/sites/sites').then((m) => m.CoreLoginSitesPage),
    CoreLoginCredentialsPage: () => import('./pages/credentials/credentials').then((m) => m.CoreLoginCredentialsPage),
    CoreLoginReconnectPage: () => import('./pages/reconnect/reconnect').then((m) => m.CoreLoginReconnectPage),
    CoreLoginEmailSignupPage: () => import('./pages/email-signup/email-signup').then((m) => m.CoreLoginEmailSignupPage),
    CoreLoginSitePolicyPage: () => import('./pages/site-policy/site-policy').then((m) => m.CoreLoginSitePolicyPage),
    CoreLoginForgottenPasswordPage: () =>
        import('./pages/forgotten-password/forgotten-password').then((m) => m.CoreLoginForgottenPasswordPage),
    CoreLoginChangePasswordPage: () =>
        import('./pages/change-password/change-password').then((m) => m.CoreLoginChangePasswordPage),
    CoreLoginSiteHelpPage: () => import('./pages/site-help/site-help').then((m) => m.CoreLoginSiteHelpPage),
    CoreLoginSiteOnboardingPage: () =>
        import('./pages/site-onboarding/site-onboarding').then((m) => m.CoreLoginSiteOnboardingPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class CoreLoginModule {
    constructor() {
        inject(CorePages).register(PAGES);
    }
}
