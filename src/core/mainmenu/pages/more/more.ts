import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';
import { NavController } from '@navigation/nav-controller';
import { CorePages } from '@navigation/pages';
import { CoreScreen } from '@navigation/screen';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreLoginNavigation } from '@core/login/providers/navigation';
import { getLogoutLabel } from '@core/login/providers/site-settings';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreCustomURLSchemesProvider } from '@core/login/providers/urlschemes';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWindow } from '@providers/window';
import { CoreNamePipe } from '@pipes/name';

import { CoreMainMenuDelegate, CoreMainMenuHandlerToDisplay } from '../../providers/delegate';
import { CoreMainMenuCustomMenuItem, CoreMainMenuProvider } from '../../providers/mainmenu';
import { HeldPlace, HeldPlaces } from './held-places';

/** What of the site the page shows. */
interface SiteView {
    userName: string;
    userPicture: string;
    userId: number;
    name: string;
    url: string;
    logoutLabel: string;
    showWeb: boolean;
    showHelp: boolean;
}

interface MenuRow {
    name: string;
    priority: number;
    handler?: CoreMainMenuHandlerToDisplay;
    place?: HeldPlace;
}

/** Everything that has no tab of its own, and the way out. */
@Component({
    selector: 'page-core-mainmenu-more',
    host: { '(window:resize)': 'resized()' },
    templateUrl: './more.html',
    styleUrl: './more.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreExternalContentDirective,
        CoreIconComponent,
        CoreRefusedWorkComponent,
        IonBadge,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonSpinner,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreMainMenuMorePage {
    protected readonly site = signal<SiteView | undefined>(undefined);
    protected readonly docsUrl = signal('');
    protected readonly customItems = signal<CoreMainMenuCustomMenuItem[]>([]);
    protected readonly handlersLoaded = computed(() => this.menuDelegate.areHandlersLoaded());
    protected readonly handlers = computed(() => {
        const handlers = this.menuDelegate.getHandlers();
        this.windowSize();
        const tabs = handlers.filter((handler) => !handler.onlyInMore).slice(0, this.menuProvider.getNumItems());

        return handlers.filter((handler) => !tabs.includes(handler));
    });
    /** What is listed, and what will be as soon as the plug-ins are there. */
    protected readonly rows = computed(() => {
        const handlers = this.handlers();
        const isThere = ({ name }: HeldPlace) => handlers.some((handler) => handler.name === name);
        const rows: MenuRow[] = [
            ...handlers.map((handler) => ({ name: handler.name, priority: handler.priority, handler })),
            ...this.heldPlaces
                .places()
                .filter((place) => !isThere(place))
                .map((place) => ({ name: place.name, priority: place.priority, place })),
        ];

        return rows.sort((a, b) => b.priority - a.priority);
    });

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly heldPlaces = new HeldPlaces();
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly menuDelegate = inject(CoreMainMenuDelegate);
    private readonly menuProvider = inject(CoreMainMenuProvider);
    private readonly nav = inject(NavController);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly modals = inject(CoreModals);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly urlSchemes = inject(CoreCustomURLSchemesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly windowSize = signal(0);

    protected readonly hasProfiles = inject(CorePages).has('CoreUserProfilePage');
    protected readonly showScanQR =
        this.utils.canScanQR() && !this.sitesProvider.getCurrentSite()?.isFeatureDisabled('CoreMainMenuDelegate_QrReader');

    constructor() {
        const screen = new CoreScreen();
        screen.on(CoreEventsProvider.LANGUAGE_CHANGED, () => void this.loadSiteInfo());
        screen.on(CoreEventsProvider.SITE_UPDATED, () => void this.loadSiteInfo(), this.sitesProvider.getCurrentSiteId());
        void this.loadSiteInfo();
        const site = this.sitesProvider.getCurrentSite();
        if (site) {
            void this.utils.ignoreErrors(this.heldPlaces.hold(site));
        }
    }

    protected resized(): void {
        this.windowSize.update((count) => count + 1);
    }

    protected openHandler(handler: CoreMainMenuHandlerToDisplay): void {
        void this.nav.push(handler.page, handler.pageParams);
    }

    protected openUser(site: SiteView): void {
        if (this.hasProfiles) {
            void this.nav.push('CoreUserProfilePage', { userId: site.userId });
        }
    }

    protected async openItem({ type, label, url }: CoreMainMenuCustomMenuItem): Promise<void> {
        const site = this.sitesProvider.getCurrentSite();
        // Administrators leave out where their site is, as in its own menu.
        const isWhole = URL.canParse(url) || url.startsWith('//');
        const address = isWhole || !site ? url : site.createSiteUrl(url.replace(/^\/?/, '/'));
        if (type === 'browser') {
            this.utils.openInBrowser(address);
        } else if (type === 'inappbrowser') {
            this.utils.openInApp(address);
        } else if (type === 'embedded' && site?.containsUrl(address)) {
            // Few sites let anybody frame them, and few browsers know people there.
            await site.openInBrowserWithAutoLogin(address);
        } else if (type === 'embedded') {
            await this.nav.push('CoreViewerIframePage', { title: label, url: address });
        } else {
            await this.openLink(address);
        }
    }

    protected openSite(url: string): void {
        void this.sitesProvider.getCurrentSite()?.openInBrowserWithAutoLogin(url);
    }

    protected openHelp(): void {
        this.utils.openInBrowser(this.docsUrl());
    }

    protected async scanQR(): Promise<void> {
        const text = await this.utils.scanQR();
        if (!text) {
            return;
        }
        if (this.urlSchemes.isCustomURL(text)) {
            await this.urlSchemes.handleCustomURL(text).catch((error) => this.urlSchemes.treatHandleCustomURLError(error));
        } else if (/^[^:]{2,}:\/\/[^ ]+$/i.test(text)) {
            await this.openLink(text);
        } else {
            // The viewer shows HTML, and anybody can put a tag into a QR code.
            this.modals.viewText(this.translate.instant('core.qrscanner'), this.textUtils.escapeHTML(text), {
                displayCopyButton: true,
                textToCopy: text,
            });
        }
    }

    protected async logout(): Promise<void> {
        if (!(await this.navigation.canLeaveAccount())) {
            return;
        }
        // A second tap would leave once more, and take the list of accounts away from under the user's hand.
        const modal = this.domUtils.showModalLoading();
        try {
            await this.sitesProvider.logout();
        } finally {
            void modal.dismiss();
        }
    }

    private async openLink(url: string): Promise<void> {
        try {
            if (this.urls.isHttpURL(url)) {
                await CoreWindow.open(url, undefined, { navCtrl: this.nav });
            } else {
                this.utils.openInBrowser(url);
            }
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.unexpectederror', true);
        }
    }

    private async loadSiteInfo(): Promise<void> {
        const site = this.sitesProvider.getCurrentSite();
        const info = site?.getInfo();
        if (!site || !info) {
            return;
        }
        this.site.set({
            userName: info.fullname ?? '',
            userPicture: info.userpictureurl ?? '',
            userId: site.getUserId(),
            name: site.getSiteName(),
            url: site.getURL(),
            logoutLabel: getLogoutLabel(site),
            showWeb: !site.isFeatureDisabled('CoreMainMenuDelegate_website'),
            showHelp: !site.isFeatureDisabled('CoreMainMenuDelegate_help'),
        });

        const [docsUrl, customItems] = await Promise.allSettled([
            site.getDocsUrl(),
            this.menuProvider.getCustomMenuItems(site.getId()),
        ]);
        if (docsUrl.status === 'fulfilled') {
            this.docsUrl.set(docsUrl.value);
        }
        if (customItems.status === 'fulfilled') {
            this.customItems.set(customItems.value);
        }
    }
}
