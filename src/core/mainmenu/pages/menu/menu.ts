import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    inject,
    Injector,
    OnInit,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';
import { NavController, NavParams } from '@navigation/nav-controller';
import { CorePages } from '@navigation/pages';
import { CoreScreen } from '@navigation/screen';
import { CoreIonTabComponent } from '@components/ion-tabs/ion-tab';
import { CoreIonTabsComponent } from '@components/ion-tabs/ion-tabs';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreEventLoadPageMainMenuData, CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider, groupRefusedWork } from '@providers/sync';
import { supportsInputKeyboard } from '@providers/utils/dom-elements';

import { CoreMainMenuDelegate, CoreMainMenuHandlerToDisplay } from '../../providers/delegate';
import { CoreMainMenuProvider } from '../../providers/mainmenu';

/** A tab as this page keeps it: as long as its title and icon stay, the tab and its stack of pages do. */
interface MenuTab {
    readonly key: string;
    readonly handler: CoreMainMenuHandlerToDisplay;
    /** Kept alive although there is no place for its button, since the user has something on it. */
    readonly hide: boolean;
    readonly params: NavParams | undefined;
}

const KEYBOARD_DELAY = 250;

const keyOf = (handler: CoreMainMenuHandlerToDisplay): string => `${handler.title}#${handler.icon}`;

/** The first screen inside a site: one tab for each main part of the app, each with its own stack of pages. */
@Component({
    selector: 'page-core-mainmenu',
    host: { '(window:resize)': 'resized()' },
    templateUrl: './menu.html',
    styleUrl: './menu.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIonTabComponent, CoreIonTabsComponent, TranslatePipe],
})
export class CoreMainMenuPage implements OnInit {
    protected readonly showTabs = signal(false);
    protected readonly tabs = signal<readonly MenuTab[]>([]);
    protected readonly tabsPlacement = signal<'side' | 'bottom'>('bottom');
    /** Shows a page that is no tab's first one. */
    protected readonly redirect = signal<CoreEventLoadPageMainMenuData | undefined>(undefined);
    protected readonly loaded = computed(() => this.menuDelegate.areHandlersLoaded());
    /** Whether a page above the menu has the whole window, as the login has when a session is over. */
    protected readonly isCovered = signal(false);
    protected readonly isOnline = signal(true);
    protected readonly justCameOnline = signal(false);
    /** How much refused work waits under "More", so that people learn of it wherever they are. */
    protected readonly refused = signal('');

    private readonly appProvider = inject(CoreAppProvider);
    private readonly injector = inject(Injector);
    private readonly menuDelegate = inject(CoreMainMenuDelegate);
    private readonly menuProvider = inject(CoreMainMenuProvider);
    private readonly modals = inject(CoreModals);
    private readonly nav = inject(NavController);
    private readonly network = inject(DeviceNetwork);
    private readonly pages = inject(CorePages);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly sync = inject(CoreSyncProvider);
    private readonly destroyRef = inject(DestroyRef);
    private readonly screen = new CoreScreen();
    private readonly mainTabs = viewChild(CoreIonTabsComponent);
    private readonly mainMenuId = this.appProvider.getMainMenuId();
    private readonly windowSize = signal(0);
    /** Waits until the tabs are known; a later one takes its place. */
    private readonly pendingRedirect = signal<CoreEventLoadPageMainMenuData | undefined>(undefined);

    constructor() {
        effect(() => {
            const handlers = this.menuDelegate.getHandlers();
            this.windowSize();
            untracked(() => this.initHandlers(handlers));
        });
        // Stands after the effect above: whether a page is a tab's first one shows only in the new tabs.
        effect(() => {
            const data = this.pendingRedirect();
            if (data && this.showTabs() && this.loaded()) {
                this.pendingRedirect.set(undefined);
                untracked(() => void this.handleRedirect(data));
            }
        });
    }

    ngOnInit(): void {
        this.destroyRef.onDestroy(() => this.appProvider.setMainMenuOpen(this.mainMenuId, false));
        if (!this.sitesProvider.isLoggedIn()) {
            void this.nav.setRoot('CoreLoginInitPage');

            return;
        }

        this.showTabs.set(true);

        this.screen.on(CoreEventsProvider.LOAD_PAGE_MAIN_MENU, (data) => this.pendingRedirect.set(data));
        this.screen.on(CoreEventsProvider.KEYBOARD_CHANGE, (height) => {
            // iOS tells the new size of the window before the keyboard is gone, and slow devices even later.
            if (!height && this.appProvider.isIOS()) {
                this.resized();
                setTimeout(() => this.resized(), KEYBOARD_DELAY);
            }
        });

        // Much of what stands on the other tabs was put together in the language before. They open anew.
        this.screen.on(CoreEventsProvider.LANGUAGE_CHANGED, () => {
            const menu = this.mainTabs();
            const others = menu?.tabs().filter((tab) => tab !== menu.selectedTab() && !tab.mayRefuse());
            others?.forEach((tab) => tab.close());
        });

        const siteId = this.sitesProvider.getCurrentSiteId();
        this.screen.on(CoreSyncProvider.REFUSED_WORK, () => void this.countRefused(siteId), siteId);
        void this.countRefused(siteId);

        this.followNetwork();
        this.appProvider.setMainMenuOpen(this.mainMenuId, true);
        void this.loadAhead();
    }

    ionViewWillLeave(): void {
        this.isCovered.set(true);
        this.modals.setAside();
    }

    ionViewWillEnter(): void {
        this.isCovered.set(false);
        this.modals.bringBack();
    }

    protected resized(): void {
        if (this.appProvider.isHandheld() && supportsInputKeyboard(document.activeElement as HTMLElement)) {
            // It is the keyboard that makes the window lower. The tabs stay where they are until it is gone.
            return;
        }
        this.windowSize.update((count) => count + 1);
    }

    /** Works out which entries stand as tabs. Those that the user has opened stay alive even when their buttons no longer fit. */
    private initHandlers(handlers: readonly CoreMainMenuHandlerToDisplay[]): void {
        this.tabsPlacement.set(this.menuProvider.getTabPlacement());

        const current = this.tabs();
        const fitting = handlers.filter((handler) => !handler.onlyInMore).slice(0, this.menuProvider.getNumItems());
        const tabs = fitting.map((handler): MenuTab => {
            const key = keyOf(handler);
            const existing = current.find((tab) => tab.key === key);

            return existing ? { ...existing, handler, hide: false } : { key, handler, hide: false, params: handler.pageParams };
        });

        const open = this.mainTabs()
            ?.tabs()
            .filter((tab) => tab.isOpen())
            .map((tab) => tab.root());
        const kept = current.filter(({ key, handler }) => open?.includes(handler.page) && !tabs.some((tab) => tab.key === key));
        if (handlers.length) {
            tabs.push(...kept.map((tab) => ({ ...tab, hide: true })));
        }

        this.tabs.set(tabs.sort((a, b) => b.handler.priority - a.handler.priority));
    }

    private async handleRedirect(data: CoreEventLoadPageMainMenuData): Promise<void> {
        if (!(await this.modals.leaveAll())) {
            // It would open where nobody sees it.
            return;
        }
        const index = this.tabs().findIndex((tab) => tab.handler.page === data.redirectPage);
        if (index >= 0) {
            const params = { ...data.redirectParams };
            this.tabs.update((tabs) => tabs.map((tab, place) => (place === index ? { ...tab, params } : tab)));
        } else {
            this.redirect.set(data);
        }

        // The tab must have its new first page before it is taken back to it. Tab 0 is the one without a button.
        afterNextRender(
            () =>
                void this.mainTabs()
                    ?.selectTabRootByIndex(index + 1)
                    .catch(() => undefined),
            { injector: this.injector },
        );
    }

    private async loadAhead(): Promise<void> {
        await this.menuDelegate.handlersInitPromise;
        await this.pages.loadAhead('CoreCourseSectionPage', ...this.tabs().map(({ handler }) => handler.page));
    }

    private async countRefused(siteId: string): Promise<void> {
        const works = groupRefusedWork(await this.sync.getAllRefusedWork(siteId).catch(() => []));
        this.refused.set(works.length ? String(works.length) : '');
    }

    private followNetwork(): void {
        this.isOnline.set(this.appProvider.isOnline());
        const subscription = this.network.onchange().subscribe(() => {
            const online = this.appProvider.isOnline();
            this.justCameOnline.set(online && !this.isOnline());
            this.isOnline.set(online);
            if (online) {
                setTimeout(() => this.justCameOnline.set(false), 3000);
            }
        });
        this.destroyRef.onDestroy(() => subscription.unsubscribe());
    }
}
