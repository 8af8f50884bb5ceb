import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { NavController, NavOptions, NavParams } from '@navigation/nav-controller';
import type { CorePage, CorePageParams } from '@navigation/pages';
import type { CoreSite, CoreSiteIdentityProvider, CoreSitePublicConfig } from '@providers/site';
import type { CoreInputErrorsMessages } from '@components/input-errors/input-errors';
import { CoreConfigConstants } from '@configconstants';
import { CoreRouter, fromPage, OPEN_COURSE } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import type { CoreEventSessionExpiredData } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks, timeoutPromise } from '@providers/utils/promises';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError, CoreWSProvider } from '@providers/ws';
import { CoreConstants } from '@singletons/constants';
import { makeSingleton } from '@singletons/core.singletons';
import { CoreUrl } from '@singletons/url';

import type { CoreFixedSite } from '../../../config/types';
import { CoreLoginErrors } from './login-errors';
import { CoreLoginNavigation } from './navigation';
import { CoreLoginSession } from './session';
import { CoreLoginSignOn, CoreLoginSSOData } from './sign-on';
import * as settings from './site-settings';

export type { CoreInputErrorsMessages } from '@components/input-errors/input-errors';
export type { CoreLoginSSOData } from './sign-on';
export type { CoreLoginProfileField, CoreLoginSignupCategory } from './site-settings';

/** For how many milliseconds people are kept from choosing another account while a site says nothing. */
const CHECK_PATIENCE = 10_000;
/** For how many milliseconds people are told who they are. */
const TOLD_TIME = 5000;

/** What a site answers to a request for a new password. */
export interface CoreLoginPasswordResetResponse {
    status: string;
    notice?: string;
    warnings?: { item?: string; warningcode: string; message: string }[];
}

/** Takes the user through the screens of logging in, and back to where they were. */
@Service()
export class CoreLoginHelperProvider {
    /** Opened like a page, it opens the course in its parameters. */
    static readonly OPEN_COURSE = OPEN_COURSE;
    /** The setting that says that the welcome was seen. */
    static readonly ONBOARDING_DONE = 'onboarding_done';
    static readonly FAQ_QRCODE_IMAGE_HTML = '<img src="assets/img/login/where-is-qr-code.svg" alt="" class="core-faq-image">';
    static readonly FAQ_URL_IMAGE_HTML = '<img src="assets/img/login/where-is-address.svg" alt="" class="core-faq-image">';

    private readonly app = inject(CoreAppProvider);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly router = inject(CoreRouter);
    private readonly signOn = inject(CoreLoginSignOn);
    private readonly session = inject(CoreLoginSession);
    private readonly errors = inject(CoreLoginErrors);
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly ws = inject(CoreWSProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

    /** Whether a browser was opened for the user to log in or to edit something there. */
    get waitingForBrowser(): boolean {
        return this.session.waitingForBrowser;
    }

    set waitingForBrowser(waiting: boolean) {
        this.session.waitingForBrowser = waiting;
    }

    // Screens.

    /** Opens the screen where a site is chosen, or the login to the only one that this edition has. */
    goToAddSite(setRoot?: boolean, showKeyboard?: boolean): Promise<void> {
        return this.navigation.goToAddSite(setRoot, showKeyboard);
    }

    /** Opens a page that belongs to no account, with a sensible way back. */
    goToNoSitePage<Page extends CorePage>(
        navCtrl: NavController | undefined,
        page: Page,
        params?: CorePageParams<Page>,
    ): Promise<void> {
        return this.navigation.goToNoSitePage(navCtrl, page, params);
    }

    /** Opens the current site's first screen, or a page inside it. */
    goToSiteInitialPage(
        _navCtrl?: NavController,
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

    /** Makes an account current and opens a page in it. */
    async loadSiteAndPage<Page extends CorePage>(page: Page, params: CorePageParams<Page>, siteId: string): Promise<void> {
        await (siteId === CoreConstants.NO_SITE_ID
            ? this.app.getRootNavController().setRoot(page, params)
            : this.router.changeAccount({ siteId, page, params }));
    }

    /** Opens a page inside the main menu of the current site, as soon as that is open. */
    loadPageInMainMenu<Page extends CorePage>(page: Page, params?: CorePageParams<Page>): Promise<void> {
        return this.router.show({ page, params });
    }

    /** Opens a page in an account, changing accounts or logging in first where that is needed. No page opens its main menu. */
    redirect<Page extends CorePage>(page: Page | '', params?: CorePageParams<Page>, siteId?: string): Promise<void> {
        return this.router.goTo({ siteId, page: page || undefined, params });
    }

    canLeaveAccount(): Promise<boolean> {
        return this.navigation.canLeaveAccount();
    }

    // What a site asks for while its account is in use.

    sessionExpired(data: CoreEventSessionExpiredData): Promise<void> {
        return this.session.sessionExpired(data);
    }

    /** Completes when the site whose session ended last has said how to log in again, or says nothing. Never fails. */
    async whenSiteChecked(): Promise<void> {
        await promiseWorks(timeoutPromise(this.session.siteChecked, CHECK_PATIENCE));
    }

    passwordChangeForced(siteId?: string): void {
        this.session.passwordChangeForced(siteId);
    }

    sitePolicyNotAgreed(siteId?: string): void {
        this.session.sitePolicyNotAgreed(siteId);
    }

    profileNotComplete(siteId: string): Promise<void> {
        return this.session.profileNotComplete(siteId);
    }

    /** Leads on whoever has done what the site wanted before it tells anything. */
    goOn(): Promise<void> {
        return this.session.goOn();
    }

    getSitePolicy(siteId?: string): Promise<string> {
        return this.session.getSitePolicy(siteId);
    }

    acceptSitePolicy(siteId?: string): Promise<void> {
        return this.session.acceptSitePolicy(siteId);
    }

    openInAppForEdit(siteId: string, path: string, alertMessage?: string, invalidateCache?: boolean): Promise<void> {
        return this.session.openInAppForEdit(siteId, path, alertMessage, invalidateCache);
    }

    /** Logs an account out whose user went to log in again with a browser and came back without. */
    checkLogout(): void {
        this.session.checkLogout();
    }

    /** Leads on whoever comes back from filling in a profile that the site found incomplete. */
    checkProfile(): Promise<void> {
        return this.session.checkProfile();
    }

    /** Whether the current account must log in again; if so, the user is asked to. */
    isSiteLoggedOut(pageName?: string, params?: NavParams): boolean {
        return this.session.isSiteLoggedOut(pageName, params);
    }

    // Logging in on the site's own pages.

    /** @param code The site's type of login. */
    isSSOLoginNeeded(code: number): boolean {
        return this.signOn.isSSOLoginNeeded(code);
    }

    isSSOEmbeddedBrowser(code: number): boolean {
        return this.signOn.isSSOEmbeddedBrowser(code);
    }

    shouldShowSSOConfirm(code: number): boolean {
        return this.signOn.shouldShowSSOConfirm(code);
    }

    /** @param urlToOpen A link of the site to open once the user is in. */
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

    /** Gives false when the provider cannot be used. */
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

    /** Checks the decoded answer to a browser sign-on against what was recorded when it began. */
    validateBrowserSSOLogin(answer: string): Promise<CoreLoginSSOData> {
        return this.signOn.validateBrowserSSOLogin(answer);
    }

    /** Whether the user is the one whose account a browser has brought. Others are led to log in as themselves. */
    isUser(fullName: string): Promise<boolean> {
        return this.session.isUser(fullName);
    }

    /** The identity provider that a sign-on went through. */
    getOAuthIdFromParams(params?: Record<string, unknown>): number | undefined {
        return this.signOn.getOAuthIdFromParams(params);
    }

    handleSSOLoginAuthentication(siteUrl: string, token: string, privateToken?: string, oauthId?: number): Promise<void> {
        return this.signOn.handleSSOLoginAuthentication(siteUrl, token, privateToken, oauthId);
    }

    /**
     * For users who may take themselves for somebody else: their browser, or their old name, had another account.
     *
     * @param isLikely Whether it is worth a question. On a device of one person it hardly ever happens.
     */
    tellWhoIsLoggedIn(isLikely = true): void {
        const $a = this.sites.getCurrentSite()?.getInfo()?.fullname ?? '';
        const text = this.translate.instant('core.login.nowloggedinas', { $a });
        if (!isLikely) {
            this.domUtils.showToast(text, false, TOLD_TIME, '', false);

            return;
        }
        void this.domUtils.showAlert(this.translate.instant('core.notice'), this.textUtils.toAlertText(text));
    }

    // Errors.

    /** Shows what a failed login means for the user. */
    treatUserTokenError(siteUrl: string, error: unknown, username?: string, password?: string): void {
        this.errors.treat(siteUrl, error, username, password);
    }

    showNotConfirmedModal(siteUrl: string, email?: string, username?: string, password?: string): Promise<void> {
        return this.errors.showNotConfirmedModal(siteUrl, email, username, password);
    }

    openChangePassword(siteUrl: string, message: string): Promise<void> {
        return this.errors.openChangePassword(siteUrl, message);
    }

    getErrorMessages(
        required?: string,
        email?: string,
        pattern?: string,
        url?: string,
        minlength?: string,
        maxlength?: string,
        min?: string,
        max?: string,
    ): CoreInputErrorsMessages {
        const keys = { required, requiredTrue: required, email, pattern, url, minlength, maxlength, min, max };

        return Object.fromEntries(
            Object.entries(keys).flatMap(([name, key]) => (key ? [[name, this.translate.instant(key) as string]] : [])),
        );
    }

    // Forgotten passwords.

    async forgottenPasswordClicked(
        navCtrl: NavController,
        siteUrl: string,
        username?: string,
        siteConfig?: CoreSitePublicConfig,
    ): Promise<void> {
        if (siteConfig?.forgottenpasswordurl) {
            this.utils.openInApp(siteConfig.forgottenpasswordurl);

            return;
        }

        const modal = this.domUtils.showModalLoading();
        try {
            if (await this.canRequestPasswordReset(siteUrl)) {
                await navCtrl.push('CoreLoginForgottenPasswordPage', { siteUrl, username });
            } else {
                this.openForgottenPassword(siteUrl);
            }
        } finally {
            void modal.dismiss();
        }
    }

    async canRequestPasswordReset(siteUrl: string): Promise<boolean> {
        try {
            await this.requestPasswordReset(siteUrl);

            return true;
        } catch (error) {
            const { available, errorcode } = (error ?? {}) as Partial<CoreWSError>;

            return available === 1 || (!!errorcode && errorcode !== 'invalidrecord');
        }
    }

    requestPasswordReset(siteUrl: string, username?: string, email?: string): Promise<CoreLoginPasswordResetResponse> {
        const data = { ...(username && { username }), ...(email && { email }) };

        return this.ws.callAjax('core_auth_request_password_reset', data, { siteUrl });
    }

    openForgottenPassword(siteUrl: string): void {
        this.utils.openInApp(`${siteUrl}/login/forgot_password.php`);
    }

    // What sites say about logging in.

    getLogoUrl(config?: CoreSitePublicConfig): string | undefined {
        return settings.getLogoUrl(config);
    }

    /** Key of the text that stands for leaving the site: where that ends the session, it says so. */
    getLogoutLabel(site: CoreSite | undefined = this.sites.getCurrentSite()): string {
        return `core.mainmenu.${site?.endsOnLeaving() ? 'logout' : 'changesite'}`;
    }

    getDisabledFeatures(config?: CoreSitePublicConfig): string {
        return settings.getDisabledFeatures(config);
    }

    isFeatureDisabled(feature: string, config?: CoreSitePublicConfig, disabledFeatures?: string): boolean {
        return settings.isFeatureDisabled(feature, config, disabledFeatures);
    }

    isEmailSignupDisabled(config?: CoreSitePublicConfig, disabledFeatures?: string): boolean {
        return settings.isFeatureDisabled('CoreLoginEmailSignup', config, disabledFeatures);
    }

    isForgottenPasswordDisabled(config?: CoreSitePublicConfig, disabledFeatures?: string): boolean {
        return settings.isFeatureDisabled('NoDelegate_ForgottenPassword', config, disabledFeatures);
    }

    getValidIdentityProviders(config?: CoreSitePublicConfig, disabledFeatures?: string): CoreSiteIdentityProvider[] {
        return settings.getValidIdentityProviders(config, disabledFeatures);
    }

    formatProfileFieldsForSignup(fields?: readonly settings.CoreLoginProfileField[]): settings.CoreLoginSignupCategory[] {
        return settings.formatProfileFieldsForSignup(fields);
    }

    // The sites of this edition.

    isFixedUrlSet(): boolean {
        return !!settings.getFixedSiteUrl();
    }

    hasSeveralFixedSites(): boolean {
        return settings.getSeveralFixedSites().length > 0;
    }

    getFixedSites(): string | CoreFixedSite[] | undefined {
        return settings.getFixedSites();
    }

    /** Whether this edition lets the user connect to a site. */
    async isSiteUrlAllowed(siteUrl: string): Promise<boolean> {
        const fixedUrl = settings.getFixedSiteUrl();
        const ownUrls = fixedUrl ? [fixedUrl] : settings.getSeveralFixedSites().map(({ url }) => url);
        const { multisitesdisplay, onlyallowlistedsites } = CoreConfigConstants;
        if (!ownUrls.length && (multisitesdisplay !== 'sitefinder' || !onlyallowlistedsites)) {
            return true;
        }
        const urls = ownUrls.length
            ? ownUrls
            : (await this.sites.findSites(siteUrl.replace(/^https?:\/\/|\.\w{2,3}\/?$/g, ''))).map(({ url }) => url);

        return urls.some((url) => CoreUrl.sameDomainAndPath(siteUrl, url));
    }
}

export class CoreLoginHelper extends makeSingleton(CoreLoginHelperProvider) {}
