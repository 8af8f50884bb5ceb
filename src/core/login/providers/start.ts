import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreConfigConstants } from '@configconstants';
import { DeviceInAppBrowser } from '@device/in-app-browser';
import { DeviceSplashScreen } from '@device/splash-screen';
import { CoreAppProvider } from '@providers/app';
import { CoreFeatures } from '@providers/features';
import { CoreCustomURLs } from '@providers/links';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDialogs } from '@providers/utils/dom-dialogs';
import { onIdle, whenSettled } from '@singletons/idle';

import { CoreLoginNavigation } from './navigation';

/** How long the first screen of a new user is left in peace, in milliseconds. The features are needed once there is an account. */
const FEATURES_DELAY = 4000;
/** Lets the first real screen be drawn before the splash screen goes. */
const SPLASH_DELAY = 100;

/** Opens the first screen of the app. */
@Service()
export class CoreLoginStart {
    private readonly app = inject(CoreAppProvider);
    private readonly features = inject(CoreFeatures);
    private readonly dialogs = inject(CoreDialogs);
    private readonly sites = inject(CoreSitesProvider);
    private readonly splashScreen = inject(DeviceSplashScreen);
    private readonly translate = inject(TranslateService);
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly customURLs = inject(CoreCustomURLs);
    private readonly navigation = inject(CoreLoginNavigation);

    /** Completes when an answer to a sign-on that opened the app has led to wherever it does. Never fails. */
    answered: Promise<unknown> = Promise.resolve();

    /** A new user's first screen needs nothing that is stored. Everyone else waits on a page that finds out where to go. */
    async begin(): Promise<void> {
        // Before anything else could begin another sign-on, for which it would not count.
        const answer = this.browser.takeAnswer();
        if (answer) {
            void this.features.load();
            this.answered = this.customURLs.openCustomURL(CoreConfigConstants.customurlscheme + answer).catch(() => undefined);
            await this.app.getRootNavController().setRoot('CoreLoginInitPage');
            // There may be something to ask.
            this.hideSplashScreen();
        } else if (this.sites.mayHaveSites() || this.app.getRedirect().siteId || !(await this.welcomeNewUser())) {
            await this.app.getRootNavController().setRoot('CoreLoginInitPage');
        }
    }

    hideSplashScreen(): void {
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
        try {
            // Without its texts the screen would show their keys.
            await this.translate.getAsync('core.loading').catch(() => undefined);
            await this.navigation.goToAddSite(true);
        } finally {
            this.hideSplashScreen();
        }
        setTimeout(() => onIdle(() => void this.features.load()), FEATURES_DELAY);

        return !(await hasSites);
    }
}
