import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import SparkMD5 from 'spark-md5';

import type { CoreSiteIdentityProvider } from '@providers/site';
import { CoreError } from '@classes/error';
import { CoreConfigConstants } from '@configconstants';
import { CoreDestination, fromPage, toPage } from '@core/mainmenu/providers/router';
import { CoreConstants } from '@singletons/constants';
import { DeviceBackButton } from '@device/back-button';
import { DeviceInAppBrowser } from '@device/in-app-browser';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreFeatures } from '@providers/features';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { getProviderId } from './site-settings';

/** What a checked answer to a browser sign-on gives. */
export interface CoreLoginSSOData {
    siteUrl: string;
    token: string;
    privateToken?: string;
    /** What was recorded when the sign-on began. */
    pageName?: string;
    pageParams?: Record<string, unknown>;
    ssoUrlParams?: Record<string, unknown>;
    /** The account whose session it was to renew. */
    siteId?: string;
}

/** What is recorded when a sign-on begins. */
interface LaunchData {
    siteUrl: string;
    /** A secret number that the site signs its answer with. */
    passport: number;
    pageName: string;
    pageParams: Record<string, unknown>;
    ssoUrlParams: Record<string, unknown>;
    siteId?: string;
    service: string;
    launchUrl: string;
}

const BROWSER_LAUNCH = '/local/mobile/launch.php';
const PROVIDER_LAUNCH = '/admin/tool/mobile/launch.php';

/** Logs in on a site's own pages in a browser. */
@Service()
export class CoreLoginSignOn {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreLoginHelper');
    private readonly app = inject(CoreAppProvider);
    private readonly config = inject(CoreConfigProvider);
    private readonly features = inject(CoreFeatures);
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly backButton = inject(DeviceBackButton);
    private isOpened = false;
    /** The sign-on that was answered last. */
    private answered?: LaunchData;

    /** Whether a browser was opened for a login since this was last asked. */
    takeOpened(): boolean {
        const { isOpened } = this;
        this.isOpened = false;

        return isOpened;
    }

    isSSOLoginNeeded(code: number): boolean {
        return code === CoreConstants.LOGIN_SSO_CODE || code === CoreConstants.LOGIN_SSO_INAPP_CODE;
    }

    /** The desktop app on Linux gets no URLs of its own scheme, so there the page must be watched. */
    isSSOEmbeddedBrowser(code: number): boolean {
        return this.app.isLinux() || code === CoreConstants.LOGIN_SSO_INAPP_CODE;
    }

    shouldShowSSOConfirm(code: number): boolean {
        const { skipssoconfirmation } = CoreConfigConstants;

        return !this.isSSOEmbeddedBrowser(code) && (!skipssoconfirmation || skipssoconfirmation === 'false');
    }

    async confirmAndOpenBrowserForSSOLogin(
        siteUrl: string,
        code: number,
        service?: string,
        launchUrl?: string,
        destination?: CoreDestination,
    ): Promise<void> {
        if (this.shouldShowSSOConfirm(code)) {
            try {
                await this.domUtils.showConfirm(this.translate.instant('core.login.logininsiterequired'));
            } catch {
                return;
            }
        }
        await this.openBrowserForSSOLogin(siteUrl, code, service, launchUrl, destination);
    }

    /** @param destination Where the user gets then. With an account it is its session that is to be renewed. */
    async openBrowserForSSOLogin(
        siteUrl: string,
        code: number,
        service?: string,
        launchUrl?: string,
        destination?: CoreDestination,
    ): Promise<void> {
        const url = await this.prepareForSSOLogin(siteUrl, service, launchUrl, destination);
        this.open(url, this.isSSOEmbeddedBrowser(code));
    }

    async openBrowserForOAuthLogin(
        siteUrl: string,
        provider?: CoreSiteIdentityProvider,
        launchUrl?: string,
        destination?: CoreDestination,
    ): Promise<boolean> {
        const oauthsso = provider?.url && getProviderId(provider.url);
        if (!oauthsso) {
            return false;
        }

        const url = await this.prepareForSSOLogin(
            siteUrl,
            this.sites.determineService(siteUrl),
            launchUrl || siteUrl + PROVIDER_LAUNCH,
            destination,
            { oauthsso },
        );
        this.open(url, this.app.isLinux());

        return true;
    }

    /** Records a sign-on and gives the address where it begins. An answer is only ever taken for what was recorded last. */
    async prepareForSSOLogin(
        siteUrl: string,
        service: string = CoreConfigConstants.wsextservice,
        launchUrl = siteUrl + BROWSER_LAUNCH,
        destination: CoreDestination = {},
        ssoUrlParams: Record<string, unknown> = {},
    ): Promise<string> {
        // Nothing can be done with the answer without them, and it may come within a second.
        void this.features.load();
        const passport = drawPassport();
        const [pageName, pageParams] = toPage(destination);
        const { siteId } = destination;
        const data: LaunchData = { siteUrl, passport, pageName, pageParams, ssoUrlParams, siteId, service, launchUrl };
        // Once the browser is open the app may be closed, and its answer would be refused.
        await this.config.set(CoreConstants.LOGIN_LAUNCH_DATA, JSON.stringify(data));

        const url = `${launchUrl}?service=${service}&passport=${passport}&urlscheme=${this.browser.getReturnScheme()}`;

        return this.urlUtils.addParamsToUrl(url, ssoUrlParams);
    }

    async validateBrowserSSOLogin(answer: string): Promise<CoreLoginSSOData> {
        const [signature, token, privateToken] = answer.split(':::');
        const stored = await this.config.get<string>(CoreConstants.LOGIN_LAUNCH_DATA, '');
        // One launch allows one attempt, whatever comes of it.
        await this.config.delete(CoreConstants.LOGIN_LAUNCH_DATA).catch(() => undefined);

        const launch = this.textUtils.parseJSON<LaunchData | undefined>(stored, undefined);
        const siteUrl = launch && findSignedUrl(launch, signature);
        if (!launch || !siteUrl || !token) {
            this.logger.debug('Invalid signature in the URL that answers a sign-on');
            throw new CoreError(this.translate.instant('core.login.signonnotexpected'));
        }
        this.logger.debug('Signature validated');
        this.answered = launch;
        const { pageName, pageParams, ssoUrlParams, siteId } = launch;

        return { siteUrl, token, privateToken, pageName, pageParams, ssoUrlParams, siteId };
    }

    getOAuthIdFromParams(params?: Record<string, unknown>): number | undefined {
        return params?.['oauthsso'] ? Number(params['oauthsso']) : undefined;
    }

    async handleSSOLoginAuthentication(siteUrl: string, token: string, privateToken?: string, oauthId?: number): Promise<void> {
        await this.sites.newSite(siteUrl, token, privateToken, true, oauthId);
    }

    /** Begins the sign-on anew that was answered last. */
    async repeat(): Promise<void> {
        const { siteUrl, service, launchUrl, pageName, pageParams, ssoUrlParams, siteId } = this.answered!;
        const destination = fromPage(pageName, pageParams, siteId);
        this.open(await this.prepareForSSOLogin(siteUrl, service, launchUrl, destination, ssoUrlParams), false);
    }

    private open(url: string, embedded: boolean): void {
        this.isOpened = true;
        if (this.browser.leaveForSignOn(url)) {
            return;
        }
        if (embedded) {
            this.utils.openInApp(url, {
                clearsessioncache: 'yes',
                closebuttoncaption: this.translate.instant('core.login.cancel'),
            });

            return;
        }
        this.utils.openInBrowser(url);
        if (this.app.isAndroid()) {
            // The answer opens the app again.
            this.backButton.leaveApp();
        }
    }
}

/** From 0 to below 1000. Whoever could guess it could forge an answer. */
function drawPassport(): number {
    const [high, low] = crypto.getRandomValues(new Uint32Array(2));

    return ((high >>> 5) * 2 ** 26 + (low >>> 6)) * (1000 / 2 ** 53);
}

/** The variant of the address that the site has signed: some know themselves under the other scheme. */
function findSignedUrl({ siteUrl, passport }: LaunchData, signature: string): string | undefined {
    const other = siteUrl.includes('https://') ? siteUrl.replace('https://', 'http://') : siteUrl.replace('http://', 'https://');

    return [siteUrl, other].find((url) => SparkMD5.hash(url + passport) === signature);
}
