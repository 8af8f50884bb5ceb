import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreSite } from '@providers/site';
import { CoreRouter, fromPage } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import { CoreEventSessionExpiredData, CoreEventsProvider } from '@providers/events';
import { CoreSiteCheckResult, CoreSitesProvider, NOT_ENCRYPTED } from '@providers/sites';
import { isPrivate } from '@providers/sites/identity';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSError, CoreWSProvider } from '@providers/ws';
import { promiseWorks, timeoutPromise } from '@providers/utils/promises';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreLoginNavigation } from './navigation';
import { CoreLoginSignOn } from './sign-on';
import { getProviderId, getValidIdentityProviders } from './site-settings';

/** How long a warning of the site check stays, in milliseconds. */
const WARNING_TIME = 4000;
/** For how many milliseconds people are kept from choosing another account while a site says nothing. */
const CHECK_PATIENCE = 10_000;

interface AgreeResponse {
    status: boolean;
    warnings?: { warningcode: string; message?: string }[];
}

/** Leads the user through what a site asks for while its account is in use: logging in again, a new password, the policy. */
@Service()
export class CoreLoginSession {
    /** Whether a browser was opened for the user to log in or to edit something there. The root component ends this. */
    waitingForBrowser = false;

    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly ws = inject(CoreWSProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly router = inject(CoreRouter);
    private readonly signOn = inject(CoreLoginSignOn);
    private siteChecked: Promise<unknown> = Promise.resolve();

    // Several requests fail alike and each tells of it: these keep one question, browser or page at a time.
    private isSSOConfirmShown = false;
    private isAskingWho = false;
    private isOpeningReconnect = false;
    /** When the user was last led on at the new address of a site. */
    private ledOnAt = -Infinity;
    private isOpenEditAlertShown = false;
    private isProfileOpen = false;
    private isCheckingProfile = false;

    constructor() {
        this.events.on(CoreEventsProvider.LOGOUT, () => (this.isProfileOpen = false));
    }

    async sessionExpired(data: CoreEventSessionExpiredData): Promise<void> {
        const site = this.sites.getCurrentSite();
        if (!site?.getURL() || (data?.siteId && !this.sites.isCurrentSite(data.siteId))) {
            return;
        }

        if (data?.pageName) {
            this.router.want(fromPage(data.pageName, data.params, site.getId()));
        }
        const token = site.getToken();
        const address = site.getURL();
        const expiredAt = performance.now();
        try {
            const answer = this.sites.checkSite(site.getURL());
            this.siteChecked = answer.catch(() => undefined);
            const check = await answer;
            if (!this.isStill(site, token)) {
                return;
            }
            if (check.warning) {
                void this.domUtils.showErrorModal(check.warning, true, WARNING_TIME);
            }
            const siteUrl = this.findAddress(site, check);
            if (siteUrl !== address && (await this.follow(site, siteUrl))) {
                // Its old address had lost the token on the way.
                if (expiredAt > this.ledOnAt) {
                    this.ledOnAt = performance.now();
                    await this.router.enter();
                }

                return;
            }
            await this.logInAgain(site, { ...check, siteUrl });
        } catch (error) {
            if (this.sites.getCurrentSite() !== site) {
                return;
            }
            // Nobody else tells of it: what has failed counts as treated.
            void this.domUtils.showErrorModalDefault(error, 'core.networkerrormsg', true);
            if (site.isLoggedOut()) {
                await this.sites.logout();
            }
        }
    }

    /** Completes when the site whose session ended last has said how to log in again, or says nothing. Never fails. */
    async whenSiteChecked(): Promise<void> {
        await promiseWorks(timeoutPromise(this.siteChecked, CHECK_PATIENCE));
    }

    /** Leaves a reconnect page whose user went to log in with a browser and came back without. Others just fetch a password. */
    checkLogout(): void {
        if (
            this.signOn.takeOpened() &&
            !this.isAnswered() &&
            this.sites.getCurrentSite()?.isLoggedOut() &&
            this.isShown('CoreLoginReconnectPage')
        ) {
            void this.sites.logout();
        }
    }

    /**
     * Asks nothing else until it is known whether the user is the one whom a browser has brought, however long they think about it.
     */
    async waitForUser(asked: Promise<boolean>): Promise<boolean> {
        this.isAskingWho = true;
        try {
            const isUser = await asked;
            // Others are in the browser again.
            this.waitingForBrowser = !isUser;

            return isUser;
        } finally {
            this.isAskingWho = false;
        }
    }

    /** Whether the current account must log in again; if so, the user is asked to. */
    isSiteLoggedOut(pageName?: string, params?: Record<string, unknown>): boolean {
        const site = this.sites.getCurrentSite();
        if (!site?.isLoggedOut()) {
            return false;
        }
        this.events.trigger(CoreEventsProvider.SESSION_EXPIRED, { pageName, params }, site.getId());

        return true;
    }

    passwordChangeForced(siteId?: string): void {
        if (this.sites.isCurrentSite(siteId)) {
            void this.show('CoreLoginChangePasswordPage', { siteId });
        }
    }

    async profileNotComplete(siteId: string): Promise<void> {
        if (this.sites.isCurrentSite(siteId)) {
            await this.openInAppForEdit(siteId, '/user/edit.php', 'core.usernotfullysetup');
            this.isProfileOpen ||= this.waitingForBrowser;
        }
    }

    sitePolicyNotAgreed(siteId = this.sites.getCurrentSiteId()): void {
        if (this.sites.isCurrentSite(siteId) && this.sites.wsAvailableInCurrentSite('core_user_agree_site_policy')) {
            void this.show('CoreLoginSitePolicyPage', { siteId });
        }
    }

    /** Leads on whoever comes back from the site's page of their profile, if they have filled it in. */
    async checkProfile(): Promise<void> {
        const site = this.sites.getCurrentSite();
        if (!site || !this.isProfileOpen || this.isCheckingProfile) {
            return;
        }
        this.isCheckingProfile = true;
        // Not by the site's own `read`, which leads people there when it is refused: they are left in peace until they try something.
        const error = await this.ws
            .call(
                'core_user_get_users_by_field',
                { field: 'id', values: [site.getUserId()] },
                { siteUrl: site.getURL(), wsToken: site.getToken() },
            )
            .then(
                () => undefined,
                (reason: Partial<CoreWSError>) => reason,
            )
            .finally(() => (this.isCheckingProfile = false));
        // Without a connection nobody knows yet.
        const isAnswered = !error || (!!error.errorcode && error.errorcode !== 'usernotfullysetup');
        // The policy may have come already, which would ask whoever is led away from it, and leads on itself.
        if (isAnswered && this.sites.getCurrentSite() === site && !this.isShown('CoreLoginSitePolicyPage')) {
            await this.goOn();
        }
    }

    /** Leads on whoever has done what the site wanted, and asks it again for all that it has refused until then. */
    async goOn(): Promise<void> {
        this.isProfileOpen = false;
        const nav = this.app.getRootNavController();
        const page = nav.active();
        const siteId = this.sites.getCurrentSiteId();
        await this.sites
            .getCurrentSite()
            ?.invalidateWsCache()
            .catch(() => undefined);
        // Features that asked the site before count as switched off until it is heard of again.
        void this.sites.updateSiteInfo(siteId).catch(() => undefined);
        this.events.trigger(CoreEventsProvider.USER_ADMITTED, {}, siteId);
        // What the site wants next may have come meanwhile, and leads on itself.
        if (nav.active() === page) {
            await this.router.enter();
        }
    }

    /** The address of the policy. Fails with nothing when there is none, and with an error while the site cannot tell. */
    async getSitePolicy(siteId?: string): Promise<string> {
        const site = await this.sites.getSite(siteId);
        // It may have been changed just now, which is why the user is asked.
        const policy = await site.getConfig('sitepolicy', true).catch(async (reason?: Partial<CoreWSError>) => {
            if (reason && !reason.errorcode) {
                throw reason;
            }
            const settings = await this.ws
                .callAjax<{ sitepolicy?: string }>('auth_email_get_signup_settings', {}, { siteUrl: site.getURL() })
                .catch((error) => (this.utils.isWebServiceError(error) ? undefined : Promise.reject(error)));

            return settings?.sitepolicy;
        });

        return policy || Promise.reject();
    }

    async acceptSitePolicy(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const { status, warnings = [] } = await site.write<AgreeResponse>('core_user_agree_site_policy');
        if (!status && !warnings.some(({ warningcode }) => warningcode === 'alreadyagreed')) {
            throw warnings[0];
        }
    }

    /** Opens a page of the current site where the user has something to do, and says why. */
    async openInAppForEdit(siteId: string, path: string, alertMessage?: string, invalidateCache = false): Promise<void> {
        const site = this.sites.getCurrentSite();
        if (!site?.getURL() || !this.sites.isCurrentSite(siteId) || this.isOpenEditAlertShown || this.waitingForBrowser) {
            return;
        }

        this.isOpenEditAlertShown = true;
        try {
            if (invalidateCache) {
                void site.invalidateWsCache().catch(() => undefined);
            }
            const message =
                alertMessage && `${this.translate.instant(alertMessage)}<br>${this.translate.instant('core.redirectingtosite')}`;
            if (await site.openInAppWithAutoLogin(site.getURL() + path, undefined, message)) {
                this.waitingForBrowser = true;
            }
        } finally {
            this.isOpenEditAlertShown = false;
        }
    }

    /** Where the user may log in again: wherever the site has led, unless others could have led there. */
    private findAddress(site: CoreSite, { siteUrl, warning }: CoreSiteCheckResult): string {
        if (warning !== NOT_ENCRYPTED) {
            return siteUrl;
        }
        if (isPrivate(site.getURL())) {
            throw CoreWSError.notReached(this.translate.instant('core.cannotconnecttrouble'));
        }

        return site.getURL();
    }

    /** Gives whether the session goes on at the new address. Fails when nobody there could say. */
    private async follow(site: CoreSite, siteUrl: string): Promise<boolean> {
        try {
            return await this.sites.followSite(site.getId(), siteUrl);
        } catch (error) {
            if ((error as Partial<CoreWSError> | undefined)?.errorcode) {
                return false;
            }
            throw error;
        }
    }

    private async logInAgain(site: CoreSite, check: CoreSiteCheckResult): Promise<void> {
        const { siteUrl, code, service, config } = check;
        if (this.signOn.isSSOLoginNeeded(code)) {
            // The place is that on screen when the user goes to log in.
            return this.logInWithBrowser(site, this.signOn.shouldShowSSOConfirm(code), () =>
                this.signOn.openBrowserForSSOLogin(siteUrl, code, service, config?.launchurl, this.router.getPlace()),
            );
        }

        const provider = site.isOAuth()
            ? getValidIdentityProviders(config).find(({ url }) => Number(getProviderId(url)) === Number(site.getOAuthId()))
            : undefined;
        if (provider) {
            return this.logInWithBrowser(site, true, async () => {
                await this.signOn.openBrowserForOAuthLogin(siteUrl, provider, config?.launchurl, this.router.getPlace());
            });
        }

        await this.openReconnect(site, check);
    }

    private async logInWithBrowser(site: CoreSite, mustAsk: boolean, open: () => Promise<void>): Promise<void> {
        if (this.isAnswered() || this.isSSOConfirmShown || this.waitingForBrowser) {
            return;
        }

        this.isSSOConfirmShown = true;
        const token = site.getToken();
        const login = Promise.withResolvers<void>();
        const observer = this.events.on(CoreEventsProvider.LOGIN, () => login.resolve());
        try {
            const key = site.isLoggedOut() ? 'core.login.loggedoutssodescription' : 'core.login.reconnectssodescription';
            const options = { closeAfter: login.promise };
            const isWanted =
                !mustAsk ||
                (await promiseWorks(
                    this.domUtils.showConfirm(this.translate.instant(key), undefined, undefined, undefined, options),
                ));
            if (!this.isStill(site, token)) {
                // The browser that was opened before has brought the login after all.
                return;
            }
            if (isWanted) {
                this.waitingForBrowser = true;
                await open();
            } else if (await this.navigation.canLeaveAccount()) {
                await this.sites.logout();
            }
        } finally {
            observer.off();
            this.isSSOConfirmShown = false;
        }
    }

    /** Whether a browser has brought a login that is not open yet. */
    private isAnswered(): boolean {
        return this.isAskingWho || this.app.isSSOAuthenticationOngoing();
    }

    /** Whether the user has neither left the account nor logged in again. */
    private isStill(site: CoreSite, token: string): boolean {
        return this.sites.getCurrentSite() === site && site.getToken() === token;
    }

    /** Asks for the password, over the screen that the user was on, so that nothing there is lost. */
    private async openReconnect(site: CoreSite, check: CoreSiteCheckResult): Promise<void> {
        const info = site.getInfo();
        if (!info?.username || this.isOpeningReconnect || this.isShown('CoreLoginReconnectPage')) {
            return;
        }

        this.isOpeningReconnect = true;
        const token = site.getToken();
        try {
            const nav = this.app.getRootNavController();
            const params = {
                infoSiteUrl: info.siteurl,
                siteUrl: check.siteUrl,
                siteId: site.getId(),
                siteConfig: check.config,
            };
            await (this.router.hasMainMenu()
                ? nav.push('CoreLoginReconnectPage', params)
                : nav.setRoot('CoreLoginReconnectPage', params));
            if (!this.isStill(site, token)) {
                // A link has brought a login while the page was coming in.
                await nav.remove('CoreLoginReconnectPage');
            }
        } finally {
            this.isOpeningReconnect = false;
        }
    }

    private isShown(page: string): boolean {
        return this.app.getRootNavController().active()?.name === page;
    }

    /** Above the main menu where there is one, so that nothing is lost that the user was writing there. */
    private async show(
        page: 'CoreLoginChangePasswordPage' | 'CoreLoginSitePolicyPage',
        params: { siteId?: string },
    ): Promise<void> {
        const nav = this.app.getRootNavController();
        // The main menu may still be coming in, with the page that the user wants to go to.
        await nav.settled();
        if (!this.isShown(page) && this.sites.isCurrentSite(params.siteId)) {
            await (this.router.hasMainMenu() ? nav.push(page, params) : nav.setRoot(page, params));
        }
    }
}
