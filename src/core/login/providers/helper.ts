import { Service } from '@angular/core';

import type { NavController } from '@app/nav/nav-controller';
import type { CoreSite } from '@classes/site';
import { CoreEventSessionExpiredData } from '@providers/events';
import { makeSingleton } from '@singletons/core.singletons';

/** What a checked answer to a browser sign-on gives. */
export interface CoreLoginSSOData {
    siteUrl: string;
    token: string;
    privateToken?: string;
    /** What was recorded when the sign-on began. */
    pageName?: string;
    pageParams?: Record<string, unknown>;
    ssoUrlParams?: Record<string, unknown>;
}

/** Takes the user through the screens of logging in. */
@Service()
export class CoreLoginHelperProvider {
    /** Whether a browser was opened for the user to log in or to edit something there. */
    waitingForBrowser = false;

    sessionExpired(_data: CoreEventSessionExpiredData): Promise<void> {
        throw new Error('Not built yet.');
    }

    passwordChangeForced(_siteId?: string): void {
        throw new Error('Not built yet.');
    }

    sitePolicyNotAgreed(_siteId?: string): void {
        throw new Error('Not built yet.');
    }

    openInAppForEdit(_siteId: string, _path: string, _alertMessage?: string, _invalidateCache?: boolean): Promise<void> {
        throw new Error('Not built yet.');
    }

    checkLogout(): void {
        throw new Error('Not built yet.');
    }

    /** Checks the decoded answer to a browser sign-on against what was recorded when it began. */
    validateBrowserSSOLogin(_answer: string): Promise<CoreLoginSSOData> {
        throw new Error('Not built yet.');
    }

    /** @param code The site's type of login. */
    isSSOLoginNeeded(_code: number): boolean {
        throw new Error('Not built yet.');
    }

    confirmAndOpenBrowserForSSOLogin(_siteUrl: string, _code: number, _service?: string, _launchUrl?: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    /** The identity provider that a sign-on went through. */
    getOAuthIdFromParams(_params?: Record<string, unknown>): number | undefined {
        throw new Error('Not built yet.');
    }

    treatUserTokenError(_siteUrl: string, _error: unknown, _username?: string, _password?: string): void {
        throw new Error('Not built yet.');
    }

    goToNoSitePage(_navCtrl: NavController | undefined, _page: string, _params?: Record<string, unknown>): Promise<void> {
        throw new Error('Not built yet.');
    }

    /** Key of the text that stands for leaving the site. */
    getLogoutLabel(_site?: CoreSite): string {
        return 'core.mainmenu.logout';
    }

    /** Opens a page in an account, changing accounts or logging in first where that is needed. No page opens its main menu. */
    redirect(_page: string, _params: Record<string, unknown>, _siteId: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    /** Opens a page inside the main menu of the current site. */
    loadPageInMainMenu(_page: string, _params?: Record<string, unknown>): Promise<void> {
        throw new Error('Not built yet.');
    }

    /** Opens the current site's first screen, or a page inside it. */
    goToSiteInitialPage(_navCtrl?: NavController, _page?: string, _params?: Record<string, unknown>): Promise<void> {
        throw new Error('Not built yet.');
    }
}

export class CoreLoginHelper extends makeSingleton(CoreLoginHelperProvider) {}
