import { inject, Service } from '@angular/core';

import type { NavController, NavOptions, NavPage, NavParams } from '@navigation/nav-controller';
import { CoreModals } from '@navigation/modals';
import { CorePage, CorePageParams, pageNamed } from '@navigation/pages';
import type { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreLoginNavigation } from '@core/login/providers/navigation';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { injectLazy } from '@singletons/lazy-service';

/** Where somebody wants to get: to a page, or where a link leads. With neither it is where they are, or the first screen. */
export interface CoreDestination<Page extends string = string, Params = NavParams> {
    /** The account; the one on screen when absent. */
    siteId?: string;
    page?: Page;
    params?: Params;
    /** An address of the account's site. */
    url?: string;
}

/** Opens the course in the parameters in the way of its format. */
export const OPEN_COURSE = pageNamed('open_course');

/** What is stored, and what scripts of sites say, has a page and its parameters only. This stands for a page there. */
const LINK = 'open_link';

export function toPage({ page = '', params = {}, url }: CoreDestination): [page: string, params: NavParams] {
    return url ? [LINK, { url }] : [page, params];
}

export function fromPage(page?: string, params?: NavParams, siteId?: string): CoreDestination {
    return page === LINK ? { siteId, url: String(params?.['url']) } : { siteId, page, params };
}

/** How long a page that is for no account in particular waits for the main menu to open, in milliseconds. */
const PATIENCE = 5000;

/** What a site says that refuses everything until its user has done something. */
const DEMANDS = [
    CoreEventsProvider.SESSION_EXPIRED,
    CoreEventsProvider.PASSWORD_CHANGE_FORCED,
    CoreEventsProvider.USER_NOT_FULLY_SETUP,
    CoreEventsProvider.SITE_POLICY_NOT_AGREED,
] as const;

const MAIN_MENU = 'CoreMainMenuPage';
const NOTHING_CHOSEN = 'CoreSplitViewPlaceholderPage';

/** Whether the user has written something on what is on screen. */
function hasTypedText(): boolean {
    return [...document.querySelectorAll<HTMLElement>('input, textarea, [contenteditable="true"]')].some(
        (field) =>
            field.getClientRects().length > 0 &&
            (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
                ? field.value !== field.defaultValue
                : !!field.textContent?.trim()),
    );
}

/** Leads people to pages and links in any account, whatever stands in between. */
@Service()
export class CoreRouter {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly courseOpening = injectLazy(() => import('@core/course/opening/opening').then((m) => m.CoreCourseOpening));
    private readonly modals = inject(CoreModals);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly questions = injectLazy(() => import('@core/login/providers/questions').then((m) => m.CoreLoginQuestions));
    private readonly sitePlugins = inject(CoreSitePluginsLoading);

    /** What opens once there is a main menu, and the site wants nothing of its user first. */
    private wanted?: CoreDestination & { until?: number };
    /** The account that the main menu on the stack was opened for. */
    private menuSiteId = '';
    private isRefused = false;

    constructor() {
        for (const demand of DEMANDS) {
            this.events.on(demand, ({ siteId }) => (this.isRefused ||= this.sites.isCurrentSite(siteId)));
        }
        this.events.on(CoreEventsProvider.LOGOUT, () => (this.wanted = undefined));
        this.events.on(CoreEventsProvider.MAIN_MENU_OPEN, () => void this.showWanted());
    }

    /** Gets people to a page or a link, changing accounts or logging in first where that is needed. */
    async goTo<Page extends CorePage>(destination: CoreDestination<Page, CorePageParams<Page>>): Promise<void> {
        const siteId = destination.siteId || this.sites.getCurrentSiteId();
        if (!siteId) {
            await this.app.getRootNavController().setRoot('CoreLoginSitesPage');
        } else if (this.sites.isCurrentSite(siteId)) {
            await (destination.page || destination.url ? this.show(destination) : this.enter());
        } else if (!this.sites.isLoggedIn() || (await this.navigation.canLeaveAccount())) {
            await this.changeAccount({ ...destination, siteId });
        }
    }

    /** The same for another account, and for those who have agreed to leave the one that is open. */
    async changeAccount(destination: CoreDestination & { siteId: string }): Promise<void> {
        if (this.sitePlugins.hasSitePluginsLoaded) {
            // Logging out starts the app again, which then goes there.
            this.app.storeRedirect(destination.siteId, ...toPage(destination));
            await this.sites.logout();

            return;
        }
        if (this.sites.isLoggedIn()) {
            await this.sites.logout();
        }
        const modal = this.domUtils.showModalLoading();
        try {
            if (await this.openAccount(destination)) {
                // A notice or a link may have brought somebody who takes it for their own.
                void this.questions().then((questions) => questions.tellWhoIsLoggedIn(false));
            }
        } catch {
            await this.app.getRootNavController().setRoot('CoreLoginSitesPage');
        } finally {
            void modal.dismiss();
        }
    }

    /** Makes an account current and enters it. Gives false where its user must log in first, which then leads on. */
    async openAccount(destination: CoreDestination & { siteId: string }, options?: NavOptions): Promise<boolean> {
        this.wanted = destination;
        const isOpen = await this.sites.loadSite(destination.siteId);
        if (isOpen) {
            await this.enter(undefined, options);
        }

        return isOpen;
    }

    /**
     * Leads into the current account: to a destination, or else to what its user wanted before the site asked for something. A main
     * menu of the account that still stands, as after the end of a session, is shown again, with the user's place and whatever they
     * were writing.
     */
    async enter(destination?: CoreDestination, options?: NavOptions): Promise<void> {
        if (destination?.page || destination?.url) {
            this.wanted = destination;
        }
        const nav = this.app.getRootNavController();
        const menu = this.findMainMenu();
        if (!menu) {
            this.menuSiteId = this.sites.getCurrentSiteId();
            await nav.setRoot(MAIN_MENU, {}, options);

            return;
        }
        if (nav.active() !== menu) {
            // Else it would take away what the site wants next, and is just coming in.
            await nav.popTo(menu);
        }
        if (!this.getWanted()?.page) {
            await this.reloadPlace();
        }
        void this.showWanted();
    }

    /** Has the current account open something as soon as its user is in. */
    want(destination: CoreDestination): void {
        this.wanted = destination;
    }

    /** Opens a page or a link in the main menu of the current account, as soon as that is open. */
    async show(destination: CoreDestination): Promise<void> {
        const { page, params, siteId, url } = destination;
        // What was wanted before may still wait for a login.
        this.wanted = undefined;
        if (!this.app.isMainMenuOpen()) {
            // Whose account it is for may take a while to log in.
            this.wanted = siteId ? destination : { ...destination, until: Date.now() + PATIENCE };
        } else if (url) {
            await this.openLink({ ...destination, url });
        } else if (page === OPEN_COURSE) {
            await this.openCourse(params);
        } else if (page) {
            this.events.trigger(CoreEventsProvider.LOAD_PAGE_MAIN_MENU, {
                redirectPage: pageNamed(page),
                redirectParams: params,
            });
        }
    }

    /** Opens a link, and once more when the user has logged in again or done what else the site wants first. */
    async openLink(destination: CoreDestination & { url: string }, action?: CoreContentLinksAction): Promise<void> {
        const siteId = destination.siteId || this.sites.getCurrentSiteId();
        this.wanted = undefined;
        this.isRefused = false;
        try {
            await (action ?? (await this.findAction(destination.url, siteId)))?.action(siteId);
        } finally {
            if (this.isRefused) {
                this.wanted = destination;
            }
        }
    }

    /** Whether the main menu of the current account stands on the stack, below whatever is shown. */
    hasMainMenu(): boolean {
        return !!this.findMainMenu();
    }

    /** Where the user wants to get, or is, to come back to even if the app is closed meanwhile. */
    getPlace(): CoreDestination {
        const siteId = this.sites.getCurrentSiteId();
        const nav = this.findStack();
        const page = nav.parent && nav.active();

        return { ...(this.getWanted() ?? { page: page?.name, params: page?.params }), siteId };
    }

    /** Has the next start open the page that is open now. Players may begin an attempt, so there it is the one that offers to go on. */
    keepPlace(): void {
        const { siteId = '', ...place } = this.getPlace();
        const below = this.findStack().pages().at(-2);
        const isPlayer = place.page?.endsWith('PlayerPage');
        this.app.storeRedirect(siteId, ...toPage(isPlayer ? { page: below?.name, params: below?.params } : place));
    }

    private getWanted(): CoreDestination | undefined {
        const { siteId, until = Infinity } = this.wanted ?? {};

        return (!siteId || this.sites.isCurrentSite(siteId)) && Date.now() < until ? this.wanted : undefined;
    }

    /** Opens what had to wait, if that is still wanted. */
    private async showWanted(): Promise<void> {
        const wanted = this.getWanted();
        if (wanted) {
            await this.show(wanted).catch((error) => this.domUtils.showErrorModal(error));
        }
    }

    /** The stack that people look at: that of the list, as long as nothing of it is open. */
    private findStack(): NavController {
        let nav = this.app.getRootNavController().getActiveChild();
        while (nav.parent && nav.active()?.name === NOTHING_CHOSEN) {
            nav = nav.parent;
        }

        return nav;
    }

    private findMainMenu(): NavPage | undefined {
        const pages = this.app.getRootNavController().pages();

        return this.sites.isCurrentSite(this.menuSiteId) ? pages.findLast(({ name }) => name === MAIN_MENU) : undefined;
    }

    /** Opens the page afresh that could not load while the session was over, unless it holds what the user wrote. */
    private async reloadPlace(): Promise<void> {
        // The user may be on the way to another page.
        await this.findStack().settled();
        const nav = this.findStack();
        const page = nav.active();
        if (page && nav.parent && !nav.mayRefuse() && !this.modals.hasOpen() && !hasTypedText()) {
            // Put in its place: a push of the page that is shown already opens nothing.
            if (await nav.insert(nav.pages().length, pageNamed(page.name), page.params, { animate: false })) {
                await nav.remove(page, 1, { animate: false });
            }
        }
    }

    /** What the account can do with a link. */
    private async findAction(url: string, siteId: string): Promise<CoreContentLinksAction | undefined> {
        // Loaded late, since both are opened through this.
        const { CoreContentLinks } = await import('@core/contentlinks/providers/delegate');
        const actions = await CoreContentLinks.instance.getActionsFor(url);

        return actions.find(({ sites }) => sites.includes(siteId));
    }

    private async openCourse(params: NavParams = {}): Promise<void> {
        const { course, ...pageParams } = params;

        await (await this.courseOpening()).openCourse(undefined, course as CoreCoursesAnyCourse, pageParams);
    }
}
