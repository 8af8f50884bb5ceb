import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreConstants } from '@singletons/constants';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreRouter, fromPage } from '@core/mainmenu/providers/router';
import { CoreLoginErrors } from './login-errors';
import { CoreLoginNavigation } from './navigation';
import { CoreLoginQuestions } from './questions';
import { CoreLoginSession } from './session';
import { CoreLoginSignOn } from './sign-on';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { makeSingleton } from '@singletons/core.singletons';
import { CUSTOM_URL_SCHEME, isCustomURL, startsWith } from '@singletons/custom-url';

import { CoreAppProvider } from '@providers/app';
import { CoreInitDelegate } from '@providers/init';
import { CoreLoggerProvider } from '@providers/logger';
import type { CoreSite } from '@providers/site';
import { CoreBrowserLogins } from '@providers/site/browser-logins';
import { CoreSitesProvider } from '@providers/sites';
import { isSameSite, mayLead } from '@providers/sites/identity';
import { CoreSiteCheckResult, CoreStoredSite } from '@providers/sites/records';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { maskSecrets } from '@providers/utils/secrets';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** What a custom URL carries. */
export interface CoreCustomURLData {
    /** With its scheme whenever that is known. */
    siteUrl: string;
    username?: string;
    token?: string;
    privateToken?: string;
    /** What to open inside the site. */
    redirect?: string;
    /** Whether it carries a token. */
    isAuthenticationURL?: boolean;
    /** Whether it is the answer to a sign-on that this app began in a browser. */
    isSSOToken?: boolean;
    /** The screen that was to be opened when the sign-on began. */
    pageName?: string;
    pageParams?: Record<string, unknown>;
    /** What was recorded about the identity provider when the sign-on began. */
    ssoUrlParams?: Record<string, unknown>;
    /** The account whose session the sign-on was to renew. */
    siteId?: string;
}

/** Why a launch could not be acted on. */
export class CoreCustomURLSchemesHandleError {
    constructor(
        /** A text, an error, or nothing when the URL makes no sense. */
        readonly error?: unknown,
        /** What was read from the URL, when reading got that far. */
        readonly data?: CoreCustomURLData,
    ) {}
}

const LINK_SCHEME = `${CUSTOM_URL_SCHEME}link=`;
const TOKEN_SCHEME = `${CUSTOM_URL_SCHEME}token=`;
const WARNING_TIME = 4000;

/** Acts on the URLs of the app's own scheme: from the system, the in-app browser, or a scanned code. */
@Service()
export class CoreCustomURLSchemesProvider {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreCustomURLSchemesProvider');
    private readonly app = inject(CoreAppProvider);
    private readonly init = inject(CoreInitDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly browserLogins = inject(CoreBrowserLogins);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly loginErrors = inject(CoreLoginErrors);
    private readonly session = inject(CoreLoginSession);
    private readonly router = inject(CoreRouter);
    private readonly signOn = inject(CoreLoginSignOn);
    private readonly questions = inject(CoreLoginQuestions);
    private readonly linksDelegate = inject(CoreContentLinksDelegate);
    private readonly linksHelper = inject(CoreContentLinksHelperProvider);
    private readonly sitePlugins = inject(CoreSitePluginsLoading);

    isCustomURL(url: string): boolean {
        return isCustomURL(url);
    }

    isCustomURLToken(url: string): boolean {
        return startsWith(url, TOKEN_SCHEME);
    }

    isCustomURLLink(url: string): boolean {
        return startsWith(url, LINK_SCHEME);
    }

    removeCustomURLScheme(url: string): string {
        return withoutStart(url, CUSTOM_URL_SCHEME);
    }

    removeCustomURLLinkScheme(url: string): string {
        return withoutStart(url, LINK_SCHEME);
    }

    removeCustomURLTokenScheme(url: string): string {
        return withoutStart(url, TOKEN_SCHEME);
    }

    /** Fails with a `CoreCustomURLSchemesHandleError`. */
    async handleCustomURL(url: string): Promise<void> {
        if (!this.isCustomURL(url)) {
            throw new CoreCustomURLSchemesHandleError();
        }
        if (this.isCustomURLToken(url)) {
            return this.handleSSOAnswer(url);
        }

        await this.init.ready();
        const data = await this.read(async () => {
            const read = await (this.isCustomURLLink(url) ? this.getCustomURLLinkData(url) : this.getCustomURLData(url));
            await this.requireAllowed(read);

            return read;
        });
        await this.actOn(data, async () => {
            const token = this.sites.getCurrentSite()?.getToken();
            const siteId = await this.createSiteIfNeeded(data);
            if (siteId && this.sites.isCurrentSite(siteId) && this.sites.getCurrentSite()?.getToken() !== token) {
                // Its session may have ended, and then the app still asks for the password.
                await this.sites.login(siteId);
                await this.router.enter();
            }
            const siteIds = siteId ? [siteId] : await this.findSiteIds(data.siteUrl, data.username);
            if (!siteIds.length) {
                return this.addSite(data);
            }
            const site = await this.sites.getSite(siteIds[0]);
            const isAgreed = !!siteId || (!!data.username && (await this.confirmChoice(site)));
            if (!data.redirect) {
                return this.linksHelper.handleRootURL(site, false, true, siteIds);
            }
            const link = this.toLink(data.redirect, site.getURL());
            const isHandled = isAgreed
                ? await this.linksHelper.handleLinkIn(site.getId(), link)
                : await this.linksHelper.handleLink(link, data.username);
            if (!isHandled) {
                void this.domUtils.showErrorModal('core.contentlinks.errornoactions', true);
            }
        });
    }

    async getCustomURLData(url: string): Promise<CoreCustomURLData> {
        if (!this.isCustomURL(url)) {
            throw new CoreCustomURLSchemesHandleError();
        }
        this.logger.debug(`Treating custom URL scheme: ${url.replace(/([?&](?:token|privateToken)=)[^&#]*/gi, '$1')}`);

        const [address, username] = this.splitUsername(this.removeCustomURLScheme(url));
        const { token, privateToken, redirect } = this.urlUtils.extractUrlParams(address);
        let [siteUrl] = address.split('?');
        if (!/^https?:\/\//i.test(siteUrl)) {
            const [siteId] = await this.findSiteIds(siteUrl, username);
            siteUrl = siteId ? (await this.sites.getSite(siteId)).getURL() : siteUrl;
        }

        return { siteUrl, username, token, privateToken, redirect, isAuthenticationURL: !!token };
    }

    async getCustomURLLinkData(url: string): Promise<CoreCustomURLData> {
        if (!this.isCustomURLLink(url)) {
            throw new CoreCustomURLSchemesHandleError();
        }
        this.logger.debug(`Treating custom URL scheme with link param: ${maskSecrets(url)}`);

        const [link, username] = this.splitUsername(this.removeCustomURLLinkScheme(url));
        const { siteIds, site } = await this.sites.isStoredRootURL(link, username);
        if (site) {
            return { siteUrl: site.getURL(), username };
        }
        if (siteIds.length) {
            return { siteUrl: (await this.sites.getSite(siteIds[0])).getURL(), username, redirect: link };
        }

        const siteUrl = this.linksDelegate.getSiteUrl(link);

        return siteUrl ? { siteUrl, username, redirect: link } : { siteUrl: link, username };
    }

    /** Reads the answer to a sign-on. Marks a sign-on as being handled; whoever calls this ends the mark. */
    async getCustomURLTokenData(url: string): Promise<CoreCustomURLData> {
        if (!this.isCustomURLToken(url)) {
            throw new CoreCustomURLSchemesHandleError();
        }
        if (this.app.isSSOAuthenticationOngoing()) {
            throw new CoreCustomURLSchemesHandleError('Duplicated');
        }
        if (this.app.isDesktop()) {
            this.utils.closeInAppBrowser(true);
        }
        this.app.startSSOAuthentication();
        this.logger.debug('App launched by URL with an SSO');

        let answer: string;
        try {
            // Some systems add a slash to the URL, some sites a hash sign.
            answer = atob(this.removeCustomURLTokenScheme(url).replace(/\/?#?\/?$/, ''));
        } catch {
            this.logger.error('Error decoding parameter received for login SSO');

            throw new CoreCustomURLSchemesHandleError();
        }

        return { ...(await this.signOn.validateBrowserSSOLogin(answer)), isSSOToken: true, isAuthenticationURL: true };
    }

    /** Makes or renews the account that the token of a link belongs to, and gives its id. */
    async createSiteIfNeeded(data: CoreCustomURLData): Promise<string | undefined> {
        if (!data.token) {
            return undefined;
        }
        if (this.sites.getCurrentSite()?.getToken() === data.token) {
            return this.sites.getCurrentSiteId();
        }

        await this.questions.confirmSite(data.siteUrl);
        if (!/^https?:\/\//i.test(data.siteUrl)) {
            const { siteUrl, config } = await this.whileLoading(this.sites.checkSite(data.siteUrl));
            await this.questions.confirmSite(siteUrl, data.siteUrl);
            data.siteUrl = siteUrl;
            await this.sites.checkApplication(config);
        }
        // Whoever listens in on an open way could answer for the site there, and would take over its accounts.
        const safe = (await this.questions.findAccounts(data.siteUrl)).find((known) => !mayLead(known.siteUrl, data.siteUrl));
        data.siteUrl = safe?.siteUrl ?? data.siteUrl;
        const account = await this.whileLoading(this.sites.readAccount(data.siteUrl, data.token, data.privateToken));
        // Anyone can write such a link, also with the token of their own account.
        await this.questions.confirmAccount(account);

        return this.sites.addAccount(account, false);
    }

    /** Leads the user to a site that is not among the accounts. */
    async goToAddSite(data: CoreCustomURLData, check: CoreSiteCheckResult): Promise<void> {
        const current = this.sites.getCurrentSite();
        if (current && isSameSite(current.getURL(), check.siteUrl)) {
            await this.questions.confirmAccount({ siteUrl: check.siteUrl });
        } else if (current) {
            await this.domUtils.showConfirm(this.translate.instant('core.contentlinks.confirmurlothersite'));
        }
        await this.openLogin(data, check);
    }

    async openCustomURL(url: string): Promise<void> {
        await this.handleCustomURL(url).catch((error) => this.treatHandleCustomURLError(error));
    }

    /** Tells the user about a failure of `handleCustomURL`. */
    treatHandleCustomURLError({ error, data }: CoreCustomURLSchemesHandleError): void {
        if (error === 'Duplicated') {
            return;
        }

        if (error && data?.isSSOToken) {
            this.loginErrors.treatUserTokenError(data.siteUrl, error);
            // Who was only to renew a session may be in the middle of writing something.
            if (this.sites.getCurrentSite()?.isLoggedOut()) {
                void this.sites.logout();
            }
        } else {
            void this.domUtils.showErrorModalDefault(error, 'core.login.invalidsite', true);
        }
    }

    private async handleSSOAnswer(url: string): Promise<void> {
        const isOther = this.app.isSSOAuthenticationOngoing();
        try {
            const data = await this.read(() => this.getCustomURLTokenData(url));
            await this.actOn(data, async () => {
                await this.init.ready();
                const account = await this.whileLoading(
                    this.sites.readAccount(
                        data.siteUrl,
                        data.token!,
                        data.privateToken,
                        this.signOn.getOAuthIdFromParams(data.ssoUrlParams),
                        data.siteId,
                    ),
                );
                const isRenewal = account.id === data.siteId;
                // The first to log in on a device can hardly be taken for somebody else.
                const isFirst =
                    !data.siteId &&
                    !(await this.sites.hasSites()) &&
                    !(await this.browserLogins.findOther(data.siteUrl, '').catch(() => undefined));
                if (!isRenewal && !isFirst && !(await this.session.waitForUser(this.questions.isUser(account, data.siteId)))) {
                    return;
                }
                if (!(isRenewal && this.sites.isCurrentSite(account.id)) && !(await this.navigation.canLeaveAccount())) {
                    return;
                }
                await this.whileLoading(this.openAccount(account, data, isRenewal));
                if (isFirst) {
                    this.questions.tellWhoIsLoggedIn(false);
                }
            });
        } finally {
            if (!isOther) {
                this.app.finishSSOAuthentication();
            }
        }
    }

    /** Whoever shares a device could lead others into the wrong account. Gives whether there was something to ask. */
    private async confirmChoice(site: CoreSite): Promise<boolean> {
        const siteUrl = site.getURL();
        const isAsked = !this.sites.isCurrentSite(site.getId()) && (await this.questions.findAccounts(siteUrl)).length > 1;
        if (isAsked) {
            await this.questions.confirmAccount({ id: site.getId(), siteUrl, info: site.getInfo() });
        }

        return isAsked;
    }

    /** Leads to a site that is not among the accounts, or to another of its users. */
    private async addSite(data: CoreCustomURLData): Promise<void> {
        const isAgreed = await this.questions.confirmSite(data.siteUrl);
        const check = await this.whileLoading(this.sites.checkSite(data.siteUrl));
        const isAsked = (await this.questions.confirmSite(check.siteUrl, data.siteUrl)) || isAgreed;
        await (isAsked ? this.openLogin(data, check) : this.goToAddSite(data, check));
    }

    private async openLogin(data: CoreCustomURLData, check: CoreSiteCheckResult): Promise<void> {
        const isSSONeeded = this.signOn.isSSOLoginNeeded(check.code);
        const page = 'CoreLoginCredentialsPage';
        const params = {
            siteUrl: check.siteUrl,
            username: data.username,
            // The form may be open already, with the link that was tapped before.
            urlToOpen: data.redirect ? this.toLink(data.redirect, check.siteUrl) : '',
            siteConfig: check.config,
        };

        if (this.sites.isLoggedIn() && !isSSONeeded) {
            if (!(await this.navigation.canLeaveAccount())) {
                return;
            }
            const willReload = this.sitePlugins.hasSitePluginsLoaded;
            if (willReload) {
                this.app.storeRedirect(CoreConstants.NO_SITE_ID, page, params);
            }
            await this.sites.logout();
            if (willReload) {
                return;
            }
        }

        if (check.warning) {
            void this.domUtils.showErrorModal(check.warning, true, WARNING_TIME);
        }
        if (isSSONeeded) {
            void this.signOn.confirmAndOpenBrowserForSSOLogin(check.siteUrl, check.code, check.service, check.config?.launchurl, {
                url: params.urlToOpen,
            });
        } else {
            await this.navigation.goToNoSitePage(undefined, page, params);
        }
    }

    private async openAccount(
        account: CoreStoredSite,
        { siteUrl, siteId, pageName, pageParams }: CoreCustomURLData,
        isRenewal: boolean,
    ): Promise<void> {
        const isOtherOpen = this.sites.isLoggedIn() && !this.sites.isCurrentSite(account.id);
        await this.sites.addAccount(account, !isOtherOpen);
        await this.browserLogins.note(siteUrl, account.id).catch(() => undefined);
        // Work must not go on in the account of somebody else. Whoever is still in the app has kept their place.
        const isWanted = !siteId || (isRenewal && !this.router.hasMainMenu());
        const destination = { ...(isWanted && fromPage(pageName, pageParams)), siteId: account.id };
        await (isOtherOpen ? this.router.changeAccount(destination) : this.router.enter(destination));
    }

    private async whileLoading<T>(work: Promise<T>): Promise<T> {
        const modal = this.domUtils.showModalLoading();
        try {
            return await work;
        } finally {
            void modal.dismiss();
        }
    }

    /**
     * An edition for some sites is led to no other. Its failure tells no address, or screens would offer to log in there with a
     * password.
     */
    private async requireAllowed({ siteUrl, token, username }: CoreCustomURLData): Promise<void> {
        const { origin = '', pathname = '' } = URL.parse(this.urlUtils.formatURL(siteUrl)) ?? {};
        const url = origin + pathname;
        const isAllowed =
            (!token && (await this.findSiteIds(siteUrl, username)).length > 0) ||
            (!!url &&
                ((await this.navigation.isSiteUrlAllowed(url)) ||
                    (await this.navigation.isSiteUrlAllowed(this.urlUtils.addOrRemoveWWW(url)))));
        if (!isAllowed) {
            throw new CoreCustomURLSchemesHandleError(this.translate.instant('core.errorurlschemeinvalidsite'));
        }
    }

    private findSiteIds(siteUrl: string, username?: string): Promise<string[]> {
        // Without a scheme it would count as an address inside the current site.
        return this.sites.getSiteIdsFromUrl(this.urlUtils.formatURL(siteUrl), true, username);
    }

    private toLink(redirect: string, siteUrl: string): string {
        return this.urlUtils.isAbsoluteURL(redirect) ? redirect : this.textUtils.concatenatePaths(siteUrl, redirect);
    }

    /** Takes the user name off an address such as "student@https://school.example". */
    private splitUsername(address: string): [address: string, username: string | undefined] {
        const username = this.urlUtils.getUsernameFromUrl(address) || undefined;

        return [username ? address.replace(`${username}@`, '') : address, username];
    }

    private async read(reader: () => Promise<CoreCustomURLData>): Promise<CoreCustomURLData> {
        try {
            return await reader();
        } catch (error) {
            throw error instanceof CoreCustomURLSchemesHandleError ? error : new CoreCustomURLSchemesHandleError(error);
        }
    }

    private async actOn(data: CoreCustomURLData, action: () => Promise<unknown>): Promise<void> {
        try {
            await action();
        } catch (error) {
            throw new CoreCustomURLSchemesHandleError(error, data);
        }
    }
}

export class CoreCustomURLSchemes extends makeSingleton(CoreCustomURLSchemesProvider) {}

/** Schemes are written in any case. */
function withoutStart(url: string, start: string): string {
    return startsWith(url, start) ? url.slice(start.length) : url;
}
