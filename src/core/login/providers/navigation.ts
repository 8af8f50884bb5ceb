import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { NavController, NavOptions, NavPage, NavParams } from '@navigation/nav-controller';
import { CoreModals } from '@navigation/modals';
import { hasUnkeptForm, keepForms } from '@navigation/unsaved-form';
import { CorePage, CorePageLink, pageNamed } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks } from '@providers/utils/promises';

import { getFixedSiteUrl } from './site-settings';
import type { CoreLoginUnsentWork } from './unsent-work';

/** How long a page waits for the main menu to open, in milliseconds. */
const PAGE_PATIENCE = 5000;

/** What a site says that refuses everything until its user has done something. */
const DEMANDS = [
    CoreEventsProvider.SESSION_EXPIRED,
    CoreEventsProvider.PASSWORD_CHANGE_FORCED,
    CoreEventsProvider.USER_NOT_FULLY_SETUP,
    CoreEventsProvider.SITE_POLICY_NOT_AGREED,
] as const;

const MAIN_MENU = 'CoreMainMenuPage';
const NOTHING_CHOSEN = 'CoreSplitViewPlaceholderPage';

/** Stands for a page name: opens the course in the parameters in the way of its format. */
export const OPEN_COURSE = pageNamed('open_course');

/** The same for the `url` in the parameters, which opens where links to it lead. */
export const OPEN_LINK = pageNamed('open_link');

/** The page to name, with its parameters, for a login that leads to a link, if there is one. */
export function toLinkPage(url: string | undefined): [page?: string, params?: NavParams] {
    return url ? [OPEN_LINK, { url }] : [];
}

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

/** Decides which screen stands where when an account is opened, changed or missing. Reached through `CoreLoginHelperProvider`. */
@Service()
export class CoreLoginNavigation {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly modals = inject(CoreModals);
    private readonly translate = inject(TranslateService);
    private readonly sitePlugins = inject(CoreSitePluginsLoading);

    /** Comes with the features, without which there is no account to leave. */
    unsentWork?: CoreLoginUnsentWork;

    /** What is to open in the main menu as soon as there is one. */
    private pageToLoad?: { page: string; params: NavParams; time: number };
    /** The account that the main menu on the stack was opened for. */
    private mainMenuSiteId = '';
    /** Where the user was when they had to log in again. */
    private place?: NavPage;
    /** Opens the last link, if the site wants something of its user first. */
    private refusedLink?: () => Promise<void> | void;
    private isRefused = false;
    /** The page to open once the user is through with all that the site wants after a login. */
    private wantedPage?: [page?: string, params?: NavParams];

    constructor() {
        for (const demand of DEMANDS) {
            this.events.on(demand, ({ siteId }) => (this.isRefused ||= this.sites.isCurrentSite(siteId)));
        }
        this.events.on(CoreEventsProvider.LOGOUT, () => (this.refusedLink = this.wantedPage = undefined));
        this.events.on(CoreEventsProvider.MAIN_MENU_OPEN, () => {
            const waiting = this.pageToLoad;
            this.pageToLoad = undefined;
            if (waiting && Date.now() - waiting.time < PAGE_PATIENCE) {
                void this.loadPageInMainMenu(waiting.page, waiting.params);
            }
        });
    }

    async goToAddSite(setRoot = false, showKeyboard = false): Promise<void> {
        const siteUrl = getFixedSiteUrl();
        const nav = this.app.getRootNavController();
        const page: CorePageLink = siteUrl
            ? { name: 'CoreLoginCredentialsPage', params: { siteUrl } }
            : { name: 'CoreLoginSitePage', params: { showKeyboard } };

        await (setRoot ? nav.setPages([page]) : nav.push(page.name, page.params));
    }

    async goToNoSitePage(nav = this.app.getRootNavController(), page: CorePage, params: NavParams = {}): Promise<void> {
        const active = nav.active();
        const current = active?.name;
        if (active && page === current && active.params['siteUrl'] === params['siteUrl']) {
            // What is typed there stays.
            nav.update(active, params);

            return;
        }
        if (page === 'CoreLoginSitesPage') {
            await nav.setRoot(page, params);
        } else if (page === 'CoreLoginCredentialsPage' && current === 'CoreLoginSitePage') {
            await nav.push(page, params);
        } else {
            const below = (await this.sites.hasSites()) ? 'CoreLoginSitesPage' : 'CoreLoginSitePage';
            const link = { name: page, params } as CorePageLink;
            await nav.setPages(page === below ? [link] : [{ name: below }, link]);
        }
    }

    /**
     * Opens the current account's first screen, or a page in it. A main menu of the account that still stands, as after the end
     * of a session, is shown again, with the user's place and whatever they were writing.
     */
    async goToSiteInitialPage(
        nav = this.app.getRootNavController(),
        page?: string,
        params?: NavParams,
        options?: NavOptions,
        url?: string,
    ): Promise<void> {
        const { refusedLink, wantedPage } = this;
        this.wantedPage = undefined;
        if (wantedPage && !page && !url) {
            return this.goToSiteInitialPage(nav, ...wantedPage, options);
        }
        const menu = this.findMainMenu(nav);
        if (!menu || url || page === OPEN_LINK) {
            await this.openMainMenu(nav, page, params, options, url);
        } else {
            await nav.popTo(menu);
            await (!page || page === this.place?.name ? this.reloadPlace() : this.loadPageInMainMenu(page, params));
        }
        // Another link may have taken its place.
        if (refusedLink && refusedLink === this.refusedLink) {
            void this.openLink(refusedLink).catch((error) => this.domUtils.showErrorModal(error));
        }
    }

    /** Has whatever leads on next open a page, if it has none of its own. */
    wantPage(page?: string, params?: NavParams): void {
        this.wantedPage = [page, params];
    }

    /** Opens a link, and once more when the user has logged in again or done what else the site wants first. */
    async openLink(open: () => Promise<void> | void): Promise<void> {
        this.refusedLink = undefined;
        this.isRefused = false;
        try {
            await open();
        } finally {
            this.refusedLink = this.isRefused ? open : undefined;
        }
    }

    async openMainMenu(
        nav = this.app.getRootNavController(),
        page?: string,
        params?: NavParams,
        options?: NavOptions,
        url?: string,
    ): Promise<void> {
        this.mainMenuSiteId = this.sites.getCurrentSiteId();
        if (page === OPEN_COURSE) {
            await nav.setRoot(MAIN_MENU, {}, options).catch(() => undefined);
            await this.openCourse(params);
        } else if (page === OPEN_LINK) {
            await nav.setRoot(MAIN_MENU, { urlToOpen: params?.['url'] as string }, options);
        } else {
            await nav.setRoot(MAIN_MENU, { redirectPage: page, redirectParams: params, urlToOpen: url }, options);
        }
    }

    async loadSiteAndPage(page: string, params: NavParams, siteId: string): Promise<void> {
        const nav = this.app.getRootNavController();
        if (siteId === CoreConstants.NO_SITE_ID) {
            await nav.setRoot(pageNamed(page), params);

            return;
        }

        const modal = this.domUtils.showModalLoading();
        try {
            if (await this.sites.loadSite(siteId, page, params)) {
                await this.openMainMenu(nav, page, params);
            }
        } catch {
            await nav.setRoot('CoreLoginSitesPage');
        } finally {
            void modal.dismiss();
        }
    }

    async loadPageInMainMenu(page: string, params: NavParams = {}): Promise<void> {
        if (!this.app.isMainMenuOpen()) {
            this.pageToLoad = { page, params, time: Date.now() };
        } else if (page === OPEN_COURSE) {
            await this.openCourse(params);
        } else {
            this.events.trigger(CoreEventsProvider.LOAD_PAGE_MAIN_MENU, {
                redirectPage: pageNamed(page),
                redirectParams: params,
            });
        }
    }

    async redirect(page: string, params: NavParams = {}, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        if (!this.sites.isLoggedIn()) {
            await (siteId
                ? this.loadSiteAndPage(page, params, siteId)
                : this.app.getRootNavController().setRoot('CoreLoginSitesPage'));
        } else if (this.sites.isCurrentSite(siteId)) {
            await this.loadPageInMainMenu(page, params);
        } else if (await this.canLeaveAccount()) {
            await this.changeAccount(page, params, siteId);
        }
    }

    /** Leaves the open account for a page in another one, without a question. */
    async changeAccount(page: string, params: NavParams, siteId: string): Promise<void> {
        if (this.sitePlugins.hasSitePluginsLoaded) {
            // Logging out starts the app again, which then goes there.
            this.app.storeRedirect(siteId, page, params);
            await this.sites.logout();
        } else {
            await this.sites.logout();
            await this.loadSiteAndPage(page, params, siteId);
        }
    }

    /**
     * Saves what is written in any tab, or asks before it is lost with its account. Drafts wait there until the user is back; what waits to
     * be sent can leave first, where the session ends.
     */
    async canLeaveAccount(): Promise<boolean> {
        if (hasUnkeptForm()) {
            const loading = this.domUtils.showModalLoading('core.sending', true);
            // Who does not want to wait for a silent site is asked.
            await promiseWorks(loading.orCancel(keepForms()));
            await loading.dismiss();
        }

        if (
            hasUnkeptForm() &&
            !(await promiseWorks(this.domUtils.showConfirm(this.translate.instant('core.confirmcanceledit'))))
        ) {
            return false;
        }
        const site = this.sites.getCurrentSite();
        if (site?.endsOnLeaving() && !site.isLoggedOut()) {
            try {
                await this.unsentWork?.confirm(site.getId(), 'logOut');
            } catch (error) {
                void this.domUtils.showErrorModal(error);

                return false;
            }
        }

        return true;
    }

    /** Whether the main menu of the current account stands on the stack, below whatever is shown. */
    hasMainMenu(): boolean {
        return !!this.findMainMenu(this.app.getRootNavController());
    }

    /** The page that the user is on in the main menu, to come back to even if the app is closed meanwhile. */
    rememberPlace(): NavPage | undefined {
        const nav = this.findStack();
        this.place = nav.parent && nav.active();

        return this.place;
    }

    /** The stack that people look at: that of the list, as long as nothing of it is open. */
    private findStack(): NavController {
        let nav = this.app.getRootNavController().getActiveChild();
        while (nav.parent && nav.active()?.name === NOTHING_CHOSEN) {
            nav = nav.parent;
        }

        return nav;
    }

    private findMainMenu(nav: NavController): NavPage | undefined {
        return this.sites.isCurrentSite(this.mainMenuSiteId) ? nav.pages().findLast(({ name }) => name === MAIN_MENU) : undefined;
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

    private async openCourse(params: NavParams = {}): Promise<void> {
        // Loaded late, since courses are opened through the login too.
        const { CoreCourseHelper } = await import('@core/course/providers/course-helper');
        const { course, ...pageParams } = params;

        await CoreCourseHelper.instance.openCourse(undefined, course as CoreCoursesAnyCourse, pageParams);
    }
}
