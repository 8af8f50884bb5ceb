import { afterNextRender, ChangeDetectionStrategy, Component, computed, inject, viewChild } from '@angular/core';
import { IonApp } from '@ionic/angular/ion-app';
import { Platform } from '@ionic/angular/platform';

import { CoreDrawnEntries } from '@navigation/drawn-entries';
import { CoreNavComponent } from '@navigation/nav';
import { CoreStoreBannerComponent } from '@core/platform/components/store-banner/store-banner';
import { CoreStoreNoticeComponent } from '@core/platform/components/store-notice/store-notice';
import { CoreStoreAccess } from '@core/platform/providers/store-access';
import { CoreStoreHealth } from '@core/platform/providers/store-health';
import { CoreLoginSession } from '@core/login/providers/session';
import { CoreLoginStart } from '@core/login/providers/start';
import { DeviceKeyboard } from '@device/keyboard';
import { DeviceScreenOrientation } from '@device/screen-orientation';
import { CoreAppProvider } from '@providers/app';
import { CoreEventSiteData, CoreEventsProvider } from '@providers/events';
import { CoreFeatures } from '@providers/features';
import { CoreLangProvider } from '@providers/lang';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { isCustomURL } from '@singletons/custom-url';
import { keepTrying } from '@singletons/fetch-once';
import { whenIdle } from '@singletons/idle';
import { injectLazy } from '@singletons/lazy-service';

import { CoreModals } from '@navigation/modals';

import { leaveKeysToInputMethod } from './input-method';
import { outliveTranslation } from './translated-words';

/** The same launch may be delivered more than once. */
const LAUNCH_REPEAT_TIME = 3000;
const CLOSE_OVERLAY_PRIORITY = 2000;

/** The root of the screen: one stack of pages, and what concerns the app as a whole rather than a page. */
@Component({
    selector: 'core-app-root',
    template: `
        @defer (when !storeHealth.isKept() || storeHealth.isFull() || storeHealth.needsHomeScreen()) {
            <core-store-banner />
        }
        <ion-app><core-nav /></ion-app>
        @defer (when hasStoreNotice()) {
            <core-store-notice />
        }
    `,
    styles: `
        :host {
            display: flex;
            flex-direction: column;
            height: 100%;
            /* Held sideways, a phone has its camera beside the page. What stands at an edge need not know. */
            padding: 0 var(--core-edge-right) 0 var(--core-edge-left);
            --core-edge-left: var(--safe-area-inset-left, env(safe-area-inset-left));
            --core-edge-right: var(--safe-area-inset-right, env(safe-area-inset-right));
            --ion-safe-area-left: 0px;
            --ion-safe-area-right: 0px;
        }

        ion-app {
            position: relative;
            flex: 1;
            /* Not the layout: menus are placed in the window, also where a banner or the camera's edge stands beside the app. */
            contain: size style;
        }

        /* Then the banner is what keeps clear of the status bar. */
        core-store-banner:not(:empty) + ion-app {
            --ion-safe-area-top: 0px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonApp, CoreNavComponent, CoreStoreBannerComponent, CoreStoreNoticeComponent],
})
export class BrelvoMobileApp {
    protected readonly storeHealth = inject(CoreStoreHealth);
    protected readonly hasStoreNotice = computed(
        () => !['starting', 'here'].includes(this.storeAccess.state()) || !!this.storeHealth.rescue(),
    );

    private readonly appProvider = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly eventsProvider = inject(CoreEventsProvider);
    private readonly features = inject(CoreFeatures);
    private readonly langProvider = inject(CoreLangProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AppComponent');
    private readonly session = inject(CoreLoginSession);
    private readonly modals = inject(CoreModals);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly storeAccess = inject(CoreStoreAccess);
    private readonly urlSchemes = injectLazy(() =>
        import('@core/login/providers/urlschemes').then((m) => m.CoreCustomURLSchemesProvider),
    );
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly nav = viewChild.required(CoreNavComponent);
    private readonly lastUrls = new Map<string, number>();
    private lastInAppUrl?: string;

    constructor() {
        const platform = inject(Platform);
        const orientation = inject(DeviceScreenOrientation);

        window.handleOpenURL = (url) => this.handleOpenURL(url);
        const start = inject(CoreLoginStart);
        afterNextRender(() => {
            this.appProvider.setRootNavController(this.nav().controller);
            void start.begin();
        });
        const keyboard = inject(DeviceKeyboard);
        void platform.ready().then(() => {
            this.appProvider.setStatusBarColor();
            keyboard.hideFormAccessoryBar(false);
        });
        this.markDesktop();
        inject(CoreDrawnEntries).start();
        void this.leadFocus();
        leaveKeysToInputMethod();
        outliveTranslation();
        this.appProvider.registerBackButtonAction(() => this.modals.closeTopOverlay(), CLOSE_OVERLAY_PRIORITY);
        this.appProvider.countBackSteps(this.modals.closable);
        this.eventsProvider.on(CoreEventsProvider.PAGE_NOT_FETCHED, () => void this.tellNotFetched());
        orientation.onChange().subscribe(() => this.eventsProvider.trigger(CoreEventsProvider.ORIENTATION_CHANGE));

        this.followSite();
        this.followSession(platform);
        this.followInAppBrowser();
    }

    /** Styles, also those of sites, tell the desktop app and its system by these classes. */
    private markDesktop(): void {
        if (this.appProvider.isDesktop()) {
            const system = this.appProvider.isMac() ? 'mac' : this.appProvider.isLinux() ? 'linux' : 'windows';
            document.documentElement.classList.add('platform-desktop', `platform-${system}`);
        }
    }

    /** The first page stands before anybody needs it. */
    private async leadFocus(): Promise<void> {
        await whenIdle(1000);
        const module = await keepTrying(() => import('@navigation/page-focus'));
        new module.CorePageFocus().begin();
    }

    private async tellNotFetched(): Promise<void> {
        if (!(await this.features.offerServersBuild())) {
            await this.domUtils.showErrorModal('core.networkerrormsg', true);
        }
    }

    /** Takes an address that opened the app. */
    private handleOpenURL(url: string): void {
        const last = this.lastUrls.get(url);
        if ((last !== undefined && Date.now() - last < LAUNCH_REPEAT_TIME) || !isCustomURL(url)) {
            return;
        }
        this.logger.debug(`App launched by URL ${url.replace(/(token=)[^&#]*/gi, '$1...')}`);
        this.lastUrls.set(url, Date.now());
        this.eventsProvider.trigger(CoreEventsProvider.APP_LAUNCHED_URL, url);
        void this.launch(url);
    }

    private async launch(url: string): Promise<void> {
        // Whoever comes with an address is back from the browser, also where its window stood beside the app's.
        this.session.waitingForBrowser = false;
        // A new user has none of them yet, and nothing can be opened without.
        void this.features.load();
        const urlSchemes = await this.urlSchemes();
        await urlSchemes.handleCustomURL(url).catch((error) => urlSchemes.treatHandleCustomURLError(error));
    }

    /** The texts and version classes of the site on screen, and the accounts list once there is none. */
    private followSite(): void {
        const update = (data: CoreEventSiteData): void => {
            const site = this.sitesProvider.getCurrentSite();
            if (!site || site.getId() !== data.siteId) {
                return;
            }
            const strings = site.getStoredConfig('tool_mobile_customlangstrings');
            this.langProvider.loadCustomStrings(typeof strings === 'string' ? strings : undefined);
            this.removeVersionClass();
            this.addVersionClass(this.sitesProvider.getReleaseNumber(site.getInfo()?.release));
        };
        this.eventsProvider.on(CoreEventsProvider.LOGIN, update);
        this.eventsProvider.on(CoreEventsProvider.SITE_UPDATED, update);
        this.eventsProvider.on(CoreEventsProvider.LOGOUT, () => {
            this.removeVersionClass();
            this.langProvider.clearCustomStrings();
            void this.modals.closeAll();
            void this.nav().controller.setRoot('CoreLoginSitesPage');
        });
    }

    private followSession(platform: Platform): void {
        const events = this.eventsProvider;
        events.on(CoreEventsProvider.SESSION_EXPIRED, (data) => void this.session.sessionExpired(data));
        events.on(CoreEventsProvider.PASSWORD_CHANGE_FORCED, (data) => this.session.passwordChangeForced(data.siteId));
        events.on(CoreEventsProvider.SITE_POLICY_NOT_AGREED, (data) => this.session.sitePolicyNotAgreed(data.siteId));
        events.on(CoreEventsProvider.USER_NOT_FULLY_SETUP, (data) => void this.session.profileNotComplete(data.siteId));

        const returned = (): void => {
            this.session.waitingForBrowser = false;
            this.session.checkLogout();
            void this.session.checkProfile();
        };
        events.on(CoreEventsProvider.IAB_EXIT, returned);
        platform.resume.subscribe(returned);
    }

    /** A page inside the in-app browser may lead back into the app, or on a phone into another one. */
    private followInAppBrowser(): void {
        this.eventsProvider.on(CoreEventsProvider.IAB_LOAD_START, (event) => {
            const url = event.url.replace(/^https?:\/\//, '');
            if (isCustomURL(url)) {
                void this.launch(url);
                this.utils.closeInAppBrowser(false);
            } else if (this.appProvider.isAndroid()) {
                const protocol = this.urlUtils.getUrlProtocol(event.url);
                if (!protocol || ['http', 'https', 'file', 'cdvfile'].includes(protocol)) {
                    this.lastInAppUrl = event.url;

                    return;
                }
                this.utils.openInBrowser(event.url);
                if (this.lastInAppUrl) {
                    this.utils.openInApp(this.lastInAppUrl);
                } else {
                    this.utils.closeInAppBrowser(false);
                }
            }
        });
    }

    private addVersionClass(release: string): void {
        const [major, minor = '0', patch = '0'] = release.split('.');
        if (major) {
            document.body.classList.add(`version-${major}`, `version-${major}-${minor}`, `version-${major}-${minor}-${patch}`);
        }
    }

    private removeVersionClass(): void {
        document.body.classList.remove(...[...document.body.classList].filter((name) => name.startsWith('version-')));
    }
}
