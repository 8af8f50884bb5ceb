import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSite, CoreSitePublicConfig } from '../site';
import { CoreConfigConstants } from '@configconstants';
import { CoreConstants } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSitesFactoryProvider } from '@providers/sites-factory';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError, CoreWSProvider } from '@providers/ws';

import { isPrivate, mayLead } from './identity';
import { CoreSiteCheckResult, CoreSiteLoginError, CoreSiteUserTokenResult, NOT_ENCRYPTED } from './records';

/** How long to wait for a site that may keep the app out, in milliseconds. */
const ANSWER_TIME = 10000;

/** What /login/token.php answers. */
interface TokenAnswer {
    token?: string;
    privatetoken?: string;
    error?: string;
    errorcode?: string;
}

/** Finds out whether an address is a site that the app can use, and asks it for tokens. */
@Service()
export class CoreSiteCheck {
    private readonly app = inject(CoreAppProvider);
    private readonly silence = inject(CoreSiteSilence);
    private readonly ws = inject(CoreWSProvider);
    private readonly factory = inject(CoreSitesFactoryProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    /** The web service of each address that was checked. */
    private readonly services = new Map<string, string>();

    async checkSite(siteUrl: string, protocol = 'https://'): Promise<CoreSiteCheckResult> {
        // Phones begin with a capital, and not every site tells how it writes its address, by which its files are known.
        // There are pages on every host that lead on to wherever their parameters say.
        const address = siteUrl.replace(/[?#].*$/s, '');
        const url = this.urlUtils.formatURL(address).replace(/^https?:\/\/[^/]+/, (host) => host.toLowerCase());
        if (!this.urlUtils.isHttpURL(url) || !URL.canParse(url)) {
            throw this.failure('core.login.invalidsite');
        }
        this.checkOnline();

        let firstError: unknown;
        try {
            return this.warn(await this.checkSiteWithProtocol(url, protocol), url, protocol);
        } catch (error) {
            firstError = this.unlessCritical(error);
        }

        try {
            const other = protocol === 'https://' ? 'http://' : 'https://';

            return this.warn(await this.checkSiteWithProtocol(url, other), url, other);
        } catch (error) {
            const secondError = this.unlessCritical(error);

            throw this.chooseFailure([firstError, secondError]) ?? this.failure('core.cannotconnecttrouble');
        }
    }

    async checkSiteWithProtocol(siteUrl: string, protocol: string): Promise<CoreSiteCheckResult> {
        const url = await this.findAddress(siteUrl.replace(/^https?:\/\//i, protocol));
        const site = this.factory.makeSite(undefined, url);

        const extended = await site.checkLocalMobilePlugin().catch((error) => {
            throw new CoreSiteLoginError(this.getMessage(error) ?? this.translate.instant('core.unexpectederror'), {
                critical: true,
            });
        });
        const service = extended.service || CoreConfigConstants.wsservice;
        const isBrowserLogin =
            extended.code === CoreConstants.LOGIN_SSO_CODE || extended.code === CoreConstants.LOGIN_SSO_INAPP_CODE;
        const config = extended.coreSupported || !isBrowserLogin ? await this.readPublicConfig(site) : undefined;
        if (config) {
            this.checkConfig(config);
        }

        // The site may just have told its real address, which is the one that callers use from now on.
        this.services.set(url, service);
        this.services.set(site.getURL(), service);

        return {
            siteUrl: site.getURL(),
            code: extended.code || Number(config?.typeoflogin ?? 0),
            warning: extended.warning,
            service,
            config,
        };
    }

    /** Fails with a `CoreSiteLoginError` unless something that looks like a site answers. */
    async siteExists(siteUrl: string): Promise<void> {
        let answer: TokenAnswer | null;
        try {
            answer = await this.postToTokenPage(siteUrl, { appsitecheck: 1 });
        } catch (error) {
            const reason = isOverloaded(error)
                ? 'core.login.siteanswerserror'
                : (await isKeptFromApp(`${siteUrl}/login/token.php`, error))
                  ? 'core.login.sitekeepsappout'
                  : undefined;

            throw new CoreSiteLoginError(this.translate.instant('core.cannotconnecttrouble'), {
                reason: reason && this.translate.instant(reason),
            });
        }

        if (answer === null) {
            throw this.failure('core.cannotconnect', { $a: CoreSite.MINIMUM_BRELVO_VERSION });
        }
        if (answer.errorcode === 'enablewsdescription' || answer.errorcode === 'requirecorrectaccess') {
            throw new CoreSiteLoginError(answer.error ?? '', { errorcode: answer.errorcode });
        }
        if (answer.error === 'Web services must be enabled in Advanced features.') {
            throw new CoreSiteLoginError(answer.error, { errorcode: 'enablewsdescription' });
        }
    }

    async getUserToken(
        siteUrl: string,
        username: string,
        password: string,
        service = this.determineService(siteUrl),
        isRetry = false,
    ): Promise<CoreSiteUserTokenResult> {
        this.checkOnline();

        const asking = this.silence.ask(siteUrl, true, () => this.postToTokenPage(siteUrl, { username, password, service }));
        // Whoever logs in again is told why it takes long.
        void this.silence.outlasts(siteUrl, asking);
        const answer = await asking.catch(() => null);
        if (!answer) {
            throw this.failure('core.cannotconnecttrouble');
        }
        if (answer.token) {
            return { token: answer.token, siteUrl, privateToken: answer.privatetoken };
        }
        if (!answer.error) {
            throw this.failure('core.login.invalidaccount');
        }
        if (answer.errorcode === 'requirecorrectaccess' && !isRetry) {
            return this.getUserToken(this.urlUtils.addOrRemoveWWW(siteUrl), username, password, service, true);
        }
        if (answer.errorcode === 'missingparam' && (await this.utils.checkRedirect(`${siteUrl}/login/token.php`))) {
            throw this.failure('core.login.sitehasredirect');
        }

        throw new CoreSiteLoginError(answer.error, { errorcode: answer.errorcode });
    }

    determineService(siteUrl: string): string {
        const withScheme = (scheme: string) => this.services.get(siteUrl.replace(/^https?:\/\//i, scheme));

        return withScheme('http://') ?? withScheme('https://') ?? CoreConfigConstants.wsservice;
    }

    /** The address that answers: as given, or with "www." added or removed. */
    private async findAddress(siteUrl: string): Promise<string> {
        const failures: CoreSiteLoginError[] = [];
        for (const url of [siteUrl, this.urlUtils.addOrRemoveWWW(siteUrl)]) {
            try {
                await this.siteExists(url);

                return url;
            } catch (error) {
                const failure = error as CoreSiteLoginError;
                if (failure.errorcode === 'enablewsdescription') {
                    throw new CoreSiteLoginError(failure.error, { errorcode: failure.errorcode, critical: true });
                }
                failures.push(failure);
            }
        }

        throw this.chooseFailure(failures) ?? failures[1];
    }

    /** The first with a message; of those that say the same, one that knows why. */
    private chooseFailure<T>(failures: T[]): T | undefined {
        const first = failures.find((failure) => this.getMessage(failure));

        return (
            failures.find(
                (failure) => (failure as CoreSiteLoginError).reason && this.getMessage(failure) === this.getMessage(first),
            ) ?? first
        );
    }

    /** Gives nothing when the site does not have such a configuration. */
    private async readPublicConfig(site: CoreSite): Promise<CoreSitePublicConfig | undefined> {
        try {
            return await site.getPublicConfig();
        } catch (error) {
            const { available, errorcode } = error as CoreWSError;
            if (available !== 1) {
                // Without it, nobody knows whether a name and a password are what the site asks for.
                if (available === 0 && (await isKeptFromApp(`${site.getURL()}/lib/ajax/service-nologin.php`))) {
                    throw new CoreSiteLoginError(this.translate.instant('core.cannotconnecttrouble'), {
                        critical: true,
                        reason: this.translate.instant('core.login.sitekeepsappout'),
                    });
                }

                return undefined;
            }

            // The site has the function, and the function failed: most likely a redirect dropped what was sent.
            const isRedirect = errorcode === 'codingerror' && (await this.utils.checkRedirect(site.getURL()));
            const message =
                errorcode === 'codingerror'
                    ? this.translate.instant(isRedirect ? 'core.login.sitehasredirect' : 'core.cannotconnecttrouble')
                    : (this.getMessage(error) ?? '');

            throw new CoreSiteLoginError(message, { errorcode, critical: true });
        }
    }

    private checkConfig(config: CoreSitePublicConfig): void {
        if (!config.enablewebservices) {
            throw this.failure('core.login.webservicesnotenabled', undefined, true);
        }
        if (!config.enablemobilewebservice) {
            throw this.failure('core.login.mobileservicesnotenabled', undefined, true);
        }
        if (config.maintenanceenabled) {
            const message = this.translate.instant('core.sitemaintenance') + (config.maintenancemessage ?? '');
            throw new CoreSiteLoginError(message, { critical: true });
        }
    }

    private async postToTokenPage(siteUrl: string, data: Record<string, unknown>): Promise<TokenAnswer | null> {
        const response = await this.ws.sendHTTPRequest<TokenAnswer | null>(`${siteUrl}/login/token.php`, {
            method: 'post',
            data,
        });

        return response.body;
    }

    private checkOnline(): void {
        if (!this.app.isOnline()) {
            throw this.failure('core.networkerrormsg');
        }
    }

    /** This warning goes first: whoever listens in could make the site send another one, or lead the app to one of their own. */
    private warn(result: CoreSiteCheckResult, url: string, protocol: string): CoreSiteCheckResult {
        const asked = url.replace(/^https?:\/\//i, protocol);
        const isSafe = isPrivate(result.siteUrl) && mayLead(asked, result.siteUrl);

        return isSafe ? result : { ...result, warning: NOT_ENCRYPTED };
    }

    private unlessCritical(error: unknown): unknown {
        if (error instanceof CoreSiteLoginError && error.critical) {
            throw error;
        }

        return error;
    }

    private getMessage(error: unknown): string | undefined {
        return this.textUtils.getErrorMessageFromError(error) || undefined;
    }

    private failure(key: string, params?: object, critical = false): CoreSiteLoginError {
        return new CoreSiteLoginError(this.translate.instant(key, params), { critical });
    }
}

/**
 * Whether something answers at an address, but does not let pages of other hosts, such as the browser edition, read what it says.
 *
 * @param error How a request to it failed.
 */
async function isKeptFromApp(url: string, error: unknown = { status: 0 }): Promise<boolean> {
    if ((error as { status?: number } | undefined)?.status !== 0 || URL.parse(url)?.origin === location.origin) {
        return false;
    }
    const signal = AbortSignal.timeout(ANSWER_TIME);
    const canRead = fetch(url, { credentials: 'omit', signal });
    const isThere = fetch(url, { mode: 'no-cors', credentials: 'omit', signal });
    const [reading, reaching] = await Promise.allSettled([canRead, isThere]);

    return reading.status === 'rejected' && reaching.status === 'fulfilled';
}

/** Whether something answered, and said that it cannot do its work now. */
function isOverloaded(error: unknown): boolean {
    const status = Number((error as { status?: number } | undefined)?.status);

    return status >= 500 || status === 429;
}
