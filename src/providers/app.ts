import {
    ApplicationRef,
    computed,
    DestroyRef,
    effect,
    inject,
    Injector,
    Service,
    Signal,
    signal,
    untracked,
} from '@angular/core';
import { MenuController } from '@ionic/angular/menu-controller';
import { Platform } from '@ionic/angular/platform';

import type { NavController } from '@navigation/nav-controller';
import { CoreAppSchema, getSchemaVersions, installSchema, schemaVersionsTable } from '@classes/schemas';
import { SQLiteDB } from '@classes/sqlitedb';
import type { CoreStoreLinks } from '../config/types';
import { DeviceBackButton } from '@device/back-button';
import { DeviceInformation } from '@device/information';
import { DeviceKeyboard } from '@device/keyboard';
import { DeviceConnection, DeviceConnectionType, DeviceNetwork } from '@device/network';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreBackAction, CoreBackActions } from './app/back-actions';
import { CoreRedirectData, CoreRedirectStore } from './app/redirect';
import { CoreStatusBar } from './app/status-bar';
import { CoreDbProvider } from './db';
import { CoreEventsProvider } from './events';
import { CoreLoggerProvider } from './logger';

const LIMITED_CONNECTIONS: DeviceConnectionType[] = [
    DeviceConnection.CELL_2G,
    DeviceConnection.CELL_3G,
    DeviceConnection.CELL_4G,
    DeviceConnection.CELL,
];

/** How long a sign-on in the browser counts as going on, in milliseconds. */
const SSO_TIMEOUT = 10000;

/** From this width on, a list and its detail stand side by side. */
const WIDE_SCREEN = '(min-width: 768px)';

/** What concerns the app as a whole, whichever account is on screen. */
@Service()
export class CoreAppProvider {
    static readonly DBNAME = 'BrelvoMobile';
    static readonly SCHEMA_VERSIONS_TABLE = 'schema_versions';

    private readonly device = inject(DeviceInformation);
    private readonly network = inject(DeviceNetwork);
    private readonly keyboard = inject(DeviceKeyboard);
    private readonly backButton = inject(DeviceBackButton);
    private readonly platform = inject(Platform);
    private readonly menu = inject(MenuController);
    private readonly events = inject(CoreEventsProvider);
    private readonly redirect = inject(CoreRedirectStore);
    private readonly statusBar = inject(CoreStatusBar);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreAppProvider');

    private readonly db = inject(CoreDbProvider).getDB(CoreAppProvider.DBNAME);
    private readonly createVersionsTableReady = this.db.createTableFromSchema(
        schemaVersionsTable(CoreAppProvider.SCHEMA_VERSIONS_TABLE),
    );

    private readonly backActions = new CoreBackActions();
    private readonly backSteps = signal<readonly Signal<number>[]>([]);
    private readonly allBackSteps = computed(() => this.backSteps().reduce((sum, steps) => sum + steps(), 0));
    /** Presses of the back button that still have their effect. */
    private readonly presses = signal(0);
    private readonly openMainMenus = new Set<number>();
    private mainMenuId = 0;
    private rootNav?: NavController;
    private isKeyboardShown = false;
    private _isKeyboardOpening = false;
    private _isKeyboardClosing = false;
    private ssoAuthentication?: { timer: ReturnType<typeof setTimeout> };

    /** While true, the app counts as offline whatever the network says. */
    forceOffline = false;

    /** Whether the app is driven by a program. */
    static isAutomated(): boolean {
        return navigator.webdriver === true;
    }

    constructor() {
        // Every schema waits for the table and gets its failure; here nobody listens.
        this.createVersionsTableReady.catch(() => undefined);
        this.listenToKeyboard();
        this.backButton.pressed.subscribe(() => void this.backButtonAction());
        effect(() => this.backButton.expectPresses(this.allBackSteps() - this.presses()));

        if (CoreAppProvider.isAutomated()) {
            const injector = inject(Injector);
            Object.defineProperties(window, {
                appProvider: { value: this, configurable: true },
                appRef: { get: () => injector.get(ApplicationRef), configurable: true },
            });
        }
    }

    // ---- The app's own database.

    getDB(): SQLiteDB {
        return this.db;
    }

    /** Brings tables of the app's database up to date. Fails when they could not be; the next start then tries again. */
    async createTablesFromSchema(schema: CoreAppSchema): Promise<void> {
        this.logger.debug(`Apply schema to app DB: ${schema.name}`);

        await this.createVersionsTableReady;
        const versions = await getSchemaVersions(this.db, CoreAppProvider.SCHEMA_VERSIONS_TABLE);
        const oldVersion = versions.get(schema.name) ?? 0;
        if (oldVersion >= schema.version) {
            return;
        }

        this.logger.debug(`Migrating schema '${schema.name}' of app DB from version ${oldVersion} to ${schema.version}`);
        await installSchema(this.db, CoreAppProvider.SCHEMA_VERSIONS_TABLE, schema, () => schema.migrate?.(this.db, oldVersion));
    }

    // ---- What the app runs on.

    /** Whether this is the phone or tablet app. */
    isMobile(): boolean {
        return this.device.shell === 'phone';
    }

    /** Whether this is the desktop app. */
    isDesktop(): boolean {
        return this.device.shell === 'desktop';
    }

    /** Whether this runs on a phone or tablet, if only in its browser. */
    isHandheld(): boolean {
        return this.isMobile() || ['ios', 'android'].includes(this.device.system);
    }

    isIOS(): boolean {
        return this.isMobile() && this.device.system === 'ios';
    }

    isAndroid(): boolean {
        return this.isMobile() && this.device.system === 'android';
    }

    isMac(): boolean {
        return this.isDesktop() && this.device.system === 'mac';
    }

    isWindows(): boolean {
        return this.isDesktop() && this.device.system === 'windows';
    }

    isLinux(): boolean {
        return this.isDesktop() && this.device.system === 'linux';
    }

    /** Whether there is room for a list and its detail side by side, as the window is now. */
    isWide(): boolean {
        return window.matchMedia(WIDE_SCREEN).matches;
    }

    canGetUserMedia(): boolean {
        return !!navigator.mediaDevices?.getUserMedia;
    }

    canRecordMedia(): boolean {
        return typeof MediaRecorder !== 'undefined';
    }

    // ---- Network.

    isOnline(): boolean {
        if (this.forceOffline) {
            return false;
        }

        const { type } = this.network;

        return (!!type && type !== DeviceConnection.NONE && type !== DeviceConnection.UNKNOWN) || navigator.onLine;
    }

    /** Whether data may cost the user money. */
    isNetworkAccessLimited(): boolean {
        return !!this.network.type && LIMITED_CONNECTIONS.includes(this.network.type);
    }

    /** Whether there is a connection that costs nothing. Few browsers tell; the others count as such. */
    isWifi(): boolean {
        return this.isOnline() && !this.isNetworkAccessLimited();
    }

    /** Whether what nobody asked for may come. A phone that does not tell its network may be on mobile data. */
    isDataFree(): boolean {
        return this.isWifi() && (!!this.network.type || !this.isHandheld());
    }

    // ---- Keyboard.

    isKeyboardVisible(): boolean {
        return this.isKeyboardShown;
    }

    isKeyboardOpening(): boolean {
        return this._isKeyboardOpening;
    }

    isKeyboardClosing(): boolean {
        return this._isKeyboardClosing;
    }

    setKeyboardShown(shown: boolean): void {
        this.isKeyboardShown = shown;
    }

    openKeyboard(): void {
        this.keyboard.show();
    }

    closeKeyboard(): void {
        this.keyboard.hide();
    }

    // ---- Navigation.

    /** The stack that holds all others. There is none before the first screen. */
    getRootNavController(): NavController {
        if (!this.rootNav) {
            throw new Error('There is no screen yet.');
        }

        return this.rootNav;
    }

    /** Called by the root component. */
    setRootNavController(nav: NavController): void {
        this.rootNav = nav;
    }

    /**
     * Adds something that a press of the device's back button does: from 1000 on before a side menu closes, from 500 on before
     * the page is left, and below that when there is nothing to go back to. Gives an operation that takes it away again.
     */
    registerBackButtonAction(fn: CoreBackAction, priority = 0): () => void {
        return this.backActions.register(fn, priority);
    }

    /** Counts, for as long as the caller lives, what it has to go back from: each of these steps needs a press of its own. */
    countBackSteps(steps: Signal<number>): void {
        untracked(() => this.backSteps.update((all) => [...all, steps]));
        inject(DestroyRef).onDestroy(() => this.backSteps.update((all) => all.filter((other) => other !== steps)));
    }

    async backButtonAction(): Promise<void> {
        this.presses.update((count) => count + 1);
        try {
            const isHandled =
                (await this.backActions.run(Infinity, 1000)) ||
                (await this.closeMenu()) ||
                (await this.backActions.run(1000, 500)) ||
                (await this.goBack()) ||
                (await this.backActions.run(500, -Infinity));

            if (!isHandled) {
                this.backButton.leaveApp();
            }
        } finally {
            // One that led nowhere is expected again.
            this.presses.update((count) => count - 1);
        }
    }

    /** A new identifier for a screen with the main menu. */
    getMainMenuId(): number {
        return this.mainMenuId++;
    }

    setMainMenuOpen(id: number, open: boolean): void {
        if (open) {
            this.openMainMenus.add(id);
            this.events.trigger(CoreEventsProvider.MAIN_MENU_OPEN);
        } else {
            this.openMainMenus.delete(id);
        }
    }

    isMainMenuOpen(): boolean {
        return this.openMainMenus.size > 0;
    }

    // ---- Sign-on in a browser.

    startSSOAuthentication(): void {
        this.finishSSOAuthentication();
        this.ssoAuthentication = { timer: setTimeout(() => this.finishSSOAuthentication(), SSO_TIMEOUT) };
    }

    finishSSOAuthentication(): void {
        clearTimeout(this.ssoAuthentication?.timer);
        this.ssoAuthentication = undefined;
    }

    isSSOAuthenticationOngoing(): boolean {
        return !!this.ssoAuthentication;
    }

    // ---- Coming back.

    /** Completes when the app comes back to the foreground, or after some milliseconds. */
    waitForResume(timeout = 0): Promise<void> {
        return new Promise((resolve) => {
            const finish = () => {
                subscription.unsubscribe();
                clearTimeout(timer);
                resolve();
            };
            const subscription = this.platform.resume.subscribe(finish);
            const timer = timeout ? setTimeout(finish, timeout) : undefined;
        });
    }

    /** Keeps a page to open after the app starts again; an empty site id and page clear it. */
    storeRedirect(siteId: string, page: string, params: Record<string, unknown> | ''): void {
        this.redirect.store(siteId, page, params);
    }

    getRedirect(): CoreRedirectData {
        return this.redirect.read();
    }

    // ---- Outside the page.

    setStatusBarColor(): void {
        this.statusBar.setColor();
    }

    resetStatusBarColor(): void {
        this.statusBar.resetColor();
    }

    /** Where to get this app for what it runs on. */
    getAppStoreUrl(storesConfig: CoreStoreLinks): string | undefined {
        const appStore = (id: string) => `itms-apps://itunes.apple.com/app/${id}`;
        const { mac, windows, linux, desktop, ios, android, mobile } = storesConfig;

        return (
            (this.isMac() && mac && appStore(mac)) ||
            (this.isWindows() && windows && `https://www.microsoft.com/p/${windows}`) ||
            (this.isLinux() && linux) ||
            (this.isDesktop() && desktop) ||
            (this.isIOS() && ios && appStore(ios)) ||
            (this.isAndroid() && android && `market://details?id=${android}`) ||
            (this.isMobile() && mobile) ||
            storesConfig.default ||
            undefined
        );
    }

    private async closeMenu(): Promise<boolean> {
        return (await this.menu.isOpen()) && (await this.menu.close());
    }

    /** Leaves the page shown, or else the innermost page around it that there is a way back from. */
    private async goBack(): Promise<boolean> {
        for (let nav = this.rootNav?.getActiveChild(); nav; nav = nav.parent) {
            // A second press goes on from where the first one leads.
            await nav.settled();
            // A page that refuses to be left has handled the press as well. One that earlier presses have taken away has not.
            if (nav.canGoBack() && ((await nav.pop()) || nav.canGoBack())) {
                return true;
            }
        }

        return false;
    }

    private listenToKeyboard(): void {
        this.keyboard.onKeyboardShow().subscribe(({ keyboardHeight }) => {
            document.body.classList.add('keyboard-is-open');
            this.isKeyboardShown = true;
            this.events.trigger(CoreEventsProvider.KEYBOARD_CHANGE, keyboardHeight);
        });
        this.keyboard.onKeyboardHide().subscribe(() => {
            document.body.classList.remove('keyboard-is-open');
            this.isKeyboardShown = false;
            this.events.trigger(CoreEventsProvider.KEYBOARD_CHANGE, 0);
        });
        this.keyboard.onKeyboardWillShow().subscribe(() => {
            this._isKeyboardOpening = true;
            this._isKeyboardClosing = false;
        });
        this.keyboard.onKeyboardWillHide().subscribe(() => {
            this._isKeyboardOpening = false;
            this._isKeyboardClosing = true;
        });
    }
}

export class CoreApp extends makeSingleton(CoreAppProvider) {}
