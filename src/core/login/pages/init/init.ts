import { ChangeDetectionStrategy, Component, inject, OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { CorePages, pageNamed } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';
import { DeviceSplashScreen } from '@device/splash-screen';
import { CoreAppProvider } from '@providers/app';
import type { CoreRedirectData } from '@providers/app/redirect';
import { CoreFeatures } from '@providers/features';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDialogs } from '@providers/utils/dom-dialogs';
import { onIdle, whenSettled } from '@singletons/idle';

import { CoreLoginHelperProvider } from '../../providers/login-helper';

/** How long before the start a page may have been asked for, in milliseconds. */
const REDIRECT_TIME = 20000;
/** How long the first screen of a new user is left in peace, in milliseconds. The features are needed once there is an account. */
const FEATURES_DELAY = 4000;
/** Lets the first real screen be drawn before the splash screen goes. */
const SPLASH_DELAY = 100;

/** On screen while the app starts, behind the splash screen. It decides what the first real screen is. */
@Component({
    selector: 'page-core-login-init',
    templateUrl: './init.html',
    styleUrl: './init.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonContent, IonSpinner, TranslatePipe],
})
export class CoreLoginInitPage implements OnInit {
    private readonly nav = inject(NavController);
    private readonly pages = inject(CorePages);
    private readonly app = inject(CoreAppProvider);
    private readonly features = inject(CoreFeatures);
    private readonly dialogs = inject(CoreDialogs);
    private readonly init = inject(CoreInitDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly splashScreen = inject(DeviceSplashScreen);
    private readonly translate = inject(TranslateService);
    private readonly loginHelper = inject(CoreLoginHelperProvider);

    async ngOnInit(): Promise<void> {
        try {
            if (!this.sites.mayHaveSites() && !this.app.getRedirect().siteId && (await this.welcomeNewUser())) {
                return;
            }
            this.preloadFirstScreens();
            await this.init.ready();
            if (!(await this.followRedirect())) {
                await this.openFirstScreen();
            }
        } finally {
            this.hideSplashScreen();
        }
    }

    private hideSplashScreen(): void {
        setTimeout(() => this.splashScreen.hide(), SPLASH_DELAY);
        // Not before a new user's first screen stands, and has been left in peace for a while.
        void this.features.loaded
            .then(() => whenSettled())
            .then(() => this.dialogs.prepare())
            .catch(() => undefined);
    }

    /** Lets the user begin with a first account before the database is open. Gives false when there are accounts after all. */
    private async welcomeNewUser(): Promise<boolean> {
        // Asked first, so that an account that the user adds now does not count.
        const hasSites = this.sites.checkForSites().catch(() => false);
        // Without its texts the screen would show their keys.
        await this.translate.getAsync('core.loading').catch(() => undefined);
        await this.loginHelper.goToAddSite(true);
        this.hideSplashScreen();
        setTimeout(() => onIdle(() => void this.features.load()), FEATURES_DELAY);

        return !(await hasSites);
    }

    /** What comes after this page is fetched while the stored accounts are being read. */
    private preloadFirstScreens(): void {
        for (const page of ['CoreMainMenuPage', 'CoreCoursesDashboardPage']) {
            this.pages.load(page).catch(() => undefined);
        }
    }

    /** Opens the page that the app was started again for. */
    private async followRedirect(): Promise<boolean> {
        const redirect = this.app.getRedirect();
        if (!redirect.siteId) {
            return false;
        }

        this.app.storeRedirect('', '', '');
        const isRecent = !!redirect.timemodified && Date.now() - redirect.timemodified < REDIRECT_TIME;

        return isRecent && (await this.openRedirect(redirect).catch(() => false));
    }

    private async openRedirect({ siteId = '', page = '', params = {} }: CoreRedirectData): Promise<boolean> {
        if (siteId === CoreConstants.NO_SITE_ID) {
            await this.loginHelper.goToNoSitePage(this.nav, pageNamed(page), params);
        } else if (await this.sites.loadSite(siteId, page, params)) {
            await this.loginHelper.goToSiteInitialPage(this.nav, page, params, { animate: false });
        }

        // An account whose session has ended is asked for its login already.
        return true;
    }

    private async openFirstScreen(): Promise<void> {
        if (this.loginHelper.isSiteLoggedOut()) {
            await this.sites.logout();
        }
        if (this.sites.isLoggedIn()) {
            await this.loginHelper.goToSiteInitialPage();
        } else if (await this.sites.checkForSites().catch(() => true)) {
            await this.nav.setRoot('CoreLoginSitesPage');
        } else {
            await this.loginHelper.goToAddSite(true);
        }
    }
}
