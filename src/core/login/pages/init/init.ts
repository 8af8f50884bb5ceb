import { ChangeDetectionStrategy, Component, inject, OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { NavController } from '@app/nav/nav-controller';
import { CorePages } from '@app/pages';
import { CoreConstants } from '@core/constants';
import { DeviceSplashScreen } from '@device/splash-screen';
import { CoreAppProvider } from '@providers/app';
import type { CoreRedirectData } from '@providers/app/redirect';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';

import { CoreLoginHelperProvider } from '../../providers/helper';

/** How long before the start a page may have been asked for, in milliseconds. */
const REDIRECT_TIME = 20000;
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
    private readonly init = inject(CoreInitDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly splashScreen = inject(DeviceSplashScreen);
    private readonly loginHelper = inject(CoreLoginHelperProvider);

    async ngOnInit(): Promise<void> {
        this.preloadFirstScreens();
        try {
            await this.init.ready();
            if (!(await this.followRedirect())) {
                await this.openFirstScreen();
            }
        } finally {
            setTimeout(() => this.splashScreen.hide(), SPLASH_DELAY);
        }
    }

    /** What comes after this page is fetched while the stored accounts are being read. */
    private preloadFirstScreens(): void {
        for (const page of ['CoreMainMenuPage', 'CoreCoursesDashboardPage', 'CoreLoginSitesPage', 'CoreLoginSitePage']) {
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
            await this.loginHelper.goToNoSitePage(this.nav, page, params);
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
        await (this.sites.isLoggedIn() ? this.loginHelper.goToSiteInitialPage() : this.nav.setRoot('CoreLoginSitesPage'));
    }
}
