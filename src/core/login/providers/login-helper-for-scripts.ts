import { inject, Service } from '@angular/core';

import type { NavController, NavOptions, NavParams } from '@navigation/nav-controller';
import { pageNamed } from '@navigation/pages';
import { CoreRouter, fromPage, OPEN_COURSE } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import type { CoreSiteIdentityProvider } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreConstants } from '@singletons/constants';

import * as constants from '../constants';
import { CoreLoginErrors } from './login-errors';
import { CoreLoginNavigation } from './navigation';
import { CoreLoginPasswords } from './passwords';
import { CoreLoginSession } from './session';
import { CoreLoginSignOn } from './sign-on';
import * as settings from './site-settings';

/** What scripts ask the services that do the work. The rest of these is the app's alone. */
const OPERATIONS = new Set([
    'acceptSitePolicy',
    'canRequestPasswordReset',
    'checkLogout',
    'forgottenPasswordClicked',
    'getErrorMessages',
    'getOAuthIdFromParams',
    'getSitePolicy',
    'goToAddSite',
    'goToNoSitePage',
    'handleSSOLoginAuthentication',
    'isSSOEmbeddedBrowser',
    'isSSOLoginNeeded',
    'isSiteLoggedOut',
    'isSiteUrlAllowed',
    'openChangePassword',
    'openForgottenPassword',
    'openInAppForEdit',
    'passwordChangeForced',
    'requestPasswordReset',
    'sessionExpired',
    'shouldShowSSOConfirm',
    'showNotConfirmedModal',
    'sitePolicyNotAgreed',
    'treatUserTokenError',
    'validateBrowserSSOLogin',
]);

/**
 * All of the login as scripts of sites know it: one service. What is not here they find in the services that do the work, which the
 * app itself asks.
 */
@Service()
export class CoreLoginHelperProvider {
    static readonly OPEN_COURSE = OPEN_COURSE;
    static readonly ONBOARDING_DONE = constants.ONBOARDING_DONE;
    static readonly FAQ_QRCODE_IMAGE_HTML = constants.FAQ_QRCODE_IMAGE_HTML;
    static readonly FAQ_URL_IMAGE_HTML = constants.FAQ_URL_IMAGE_HTML;

    private readonly app = inject(CoreAppProvider);
    private readonly router = inject(CoreRouter);
    private readonly session = inject(CoreLoginSession);
    private readonly signOn = inject(CoreLoginSignOn);
    private readonly sites = inject(CoreSitesProvider);

    constructor() {
        const parts = [CoreLoginNavigation, CoreLoginSession, CoreLoginSignOn, CoreLoginErrors, CoreLoginPasswords] as const;
        for (const part of parts) {
            const service = inject<Record<string, () => unknown>>(part as never);
            for (const name of Object.getOwnPropertyNames(part.prototype).filter((operation) => OPERATIONS.has(operation))) {
                // What hands services to scripts cannot stand before a fixed property.
                Object.defineProperty(this, name, { configurable: true, value: service[name].bind(service) });
            }
        }
        for (const [name, value] of Object.entries(settings).filter(([operation]) => !(operation in this))) {
            Object.defineProperty(this, name, { configurable: true, value });
        }
    }

    get waitingForBrowser(): boolean {
        return this.session.waitingForBrowser;
    }

    set waitingForBrowser(waiting: boolean) {
        this.session.waitingForBrowser = waiting;
    }

    /** Opens the current site's first screen, or a page inside it. */
    goToSiteInitialPage(
        _nav?: NavController,
        page?: string,
        params?: NavParams,
        options?: NavOptions,
        url?: string,
    ): Promise<void> {
        return this.router.enter(url ? { url } : fromPage(page, params), options);
    }

    openMainMenu(nav?: NavController, page?: string, params?: NavParams, options?: NavOptions, url?: string): Promise<void> {
        return this.goToSiteInitialPage(nav, page, params, options, url);
    }

    async loadSiteAndPage(page: string, params: NavParams, siteId: string): Promise<void> {
        await (siteId === CoreConstants.NO_SITE_ID
            ? this.app.getRootNavController().setRoot(pageNamed(page), params)
            : this.router.changeAccount({ siteId, page, params }));
    }

    loadPageInMainMenu(page: string, params?: NavParams): Promise<void> {
        return this.router.show({ page, params });
    }

    /** No page opens the main menu of the account. */
    redirect(page: string, params?: NavParams, siteId?: string): Promise<void> {
        return this.router.goTo({ siteId, page: pageNamed(page), params });
    }

    confirmAndOpenBrowserForSSOLogin(
        siteUrl: string,
        code: number,
        service?: string,
        launchUrl?: string,
        urlToOpen?: string,
    ): Promise<void> {
        return this.signOn.confirmAndOpenBrowserForSSOLogin(siteUrl, code, service, launchUrl, { url: urlToOpen });
    }

    openBrowserForSSOLogin(
        siteUrl: string,
        code: number,
        service?: string,
        launchUrl?: string,
        pageName?: string,
        pageParams?: NavParams,
    ): Promise<void> {
        return this.signOn.openBrowserForSSOLogin(siteUrl, code, service, launchUrl, fromPage(pageName, pageParams));
    }

    openBrowserForOAuthLogin(
        siteUrl: string,
        provider?: CoreSiteIdentityProvider,
        launchUrl?: string,
        pageName?: string,
        pageParams?: NavParams,
    ): Promise<boolean> {
        return this.signOn.openBrowserForOAuthLogin(siteUrl, provider, launchUrl, fromPage(pageName, pageParams));
    }

    prepareForSSOLogin(
        siteUrl: string,
        service?: string,
        launchUrl?: string,
        pageName?: string,
        pageParams?: NavParams,
        ssoUrlParams?: Record<string, unknown>,
    ): Promise<string> {
        return this.signOn.prepareForSSOLogin(siteUrl, service, launchUrl, fromPage(pageName, pageParams), ssoUrlParams);
    }

    getLogoutLabel(site = this.sites.getCurrentSite()): string {
        return settings.getLogoutLabel(site);
    }

    isFixedUrlSet(): boolean {
        return !!settings.getFixedSiteUrl();
    }

    hasSeveralFixedSites(): boolean {
        return settings.getSeveralFixedSites().length > 0;
    }
}
