import { ChangeDetectionStrategy, Component, DestroyRef, inject, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { CorePages, pageNamed } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';
import { CoreRouter, fromPage } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import type { CoreRedirectData } from '@providers/app/redirect';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { injectLazy } from '@singletons/lazy-service';

import { CoreLoginNavigation } from '../../providers/navigation';
import { CoreLoginSession } from '../../providers/session';
import { CoreLoginStart } from '../../providers/start';

/** How long before the start a page may have been asked for, in milliseconds. */
const REDIRECT_TIME = 20000;
/** From when on a start shows a sign of waiting, in milliseconds. */
const LONG_START = 600;

/** On screen while the stored accounts are being read, behind the splash screen. It decides what the first real screen is. */
@Component({
    selector: 'page-core-login-init',
    templateUrl: './init.html',
    styleUrl: './init.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonContent, IonSpinner, TranslatePipe],
})
export class CoreLoginInitPage implements OnInit {
    /** Until a start takes long, the logo that stands behind the app is enough, and costs nothing. */
    protected readonly hasOwnLogo = signal(!document.documentElement.classList.contains('core-starting'));

    private readonly destroyRef = inject(DestroyRef);
    private readonly nav = inject(NavController);
    private readonly pages = inject(CorePages);
    private readonly app = inject(CoreAppProvider);
    private readonly init = inject(CoreInitDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly session = inject(CoreLoginSession);
    private readonly questions = injectLazy(() => import('../../providers/questions').then((m) => m.CoreLoginQuestions));
    private readonly router = inject(CoreRouter);
    private readonly start = inject(CoreLoginStart);

    constructor() {
        const timer = setTimeout(() => this.hasOwnLogo.set(true), LONG_START);
        this.destroyRef.onDestroy(() => clearTimeout(timer));
    }

    async ngOnInit(): Promise<void> {
        try {
            this.preloadFirstScreens();
            await this.init.ready();
            await this.start.answered;
            if (!this.destroyRef.destroyed && !(await this.followRedirect())) {
                await this.openFirstScreen();
            }
        } finally {
            this.start.hideSplashScreen();
        }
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

    private async openRedirect({ siteId = '', page = '', params }: CoreRedirectData): Promise<boolean> {
        // A browser may have brought somebody else too, to no page in particular.
        const isOther = !this.sites.isCurrentSite(siteId) || !page;
        if (siteId === CoreConstants.NO_SITE_ID) {
            await this.navigation.goToNoSitePage(this.nav, pageNamed(page), params);
        } else if ((await this.router.openAccount({ ...fromPage(page, params), siteId }, { animate: false })) && isOther) {
            await this.tellWhoIsLoggedIn();
        }

        // An account whose session has ended is asked for its login already.
        return true;
    }

    private async openFirstScreen(): Promise<void> {
        if (this.session.isSiteLoggedOut()) {
            await this.sites.logout();
        }
        if (this.sites.isLoggedIn()) {
            await this.router.enter();
            if (this.sites.hasRestoredOther) {
                // Somebody may have found the tab of a classmate.
                await this.tellWhoIsLoggedIn();
            }
        } else if (await this.sites.checkForSites().catch(() => true)) {
            await this.nav.setRoot('CoreLoginSitesPage');
        } else {
            await this.navigation.goToAddSite(true);
        }
    }

    private async tellWhoIsLoggedIn(): Promise<void> {
        (await this.questions()).tellWhoIsLoggedIn(false);
    }
}
