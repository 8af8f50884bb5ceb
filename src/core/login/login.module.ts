import { inject, NgModule } from '@angular/core';

import { CorePages } from '@app/pages';
import { CoreCronDelegate } from '@providers/cron';

import { CoreLoginSitesPage } from './pages/sites/sites';
import { CoreLoginCronHandler } from './providers/cron-handler';

@NgModule()
export class CoreLoginModule {
    constructor() {
        inject(CorePages).register({
            CoreLoginInitPage: () => import('./pages/init/init').then((m) => m.CoreLoginInitPage),
            // Where everything ends when no account is left, so it must open without a network too.
            CoreLoginSitesPage: () => Promise.resolve(CoreLoginSitesPage),
            CoreLoginSitePage: () => import('./pages/site/site').then((m) => m.CoreLoginSitePage),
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
        });
        inject(CoreCronDelegate).register(inject(CoreLoginCronHandler));
    }
}
