import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { NavController } from '@navigation/nav-controller';
import type { CorePage, CorePageParams } from '@navigation/pages';
import { CoreSite } from '@providers/site';
import { CoreLoginNavigation } from '@core/login/providers/navigation';
import { CoreMainMenuProvider } from '@core/mainmenu/providers/mainmenu';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks, timeoutPromise } from '@providers/utils/promises';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreContentLinksAction, CoreContentLinksDelegate, CoreContentLinksFullAction } from './delegate';

/** A link that takes longer to be found out about, in milliseconds, shows that something is under way. */
const QUICK = 500;

/** Opens links of sites inside the app. */
@Service()
export class CoreContentLinksHelperProvider {
    private readonly appProvider = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly linksDelegate = inject(CoreContentLinksDelegate);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly menuProvider = inject(CoreMainMenuProvider);
    private readonly router = inject(CoreRouter);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);

    /** Whether the app can open the link itself. Never fails. */
    async canHandleLink(url: string, _courseId?: number, username?: string, checkRoot = false): Promise<boolean> {
        try {
            if (checkRoot && (await this.sitesProvider.isStoredRootURL(url, username)).site) {
                return true;
            }

            return !!this.getFirstValidAction(await this.linksDelegate.getActionsFor(url, undefined, username));
        } catch {
            return false;
        }
    }

    /**
     * Opens a page in an account: on the stack given when it is the current one, else through the main menu.
     *
     * @param checkMenu Whether a page that is the first one of a tab is opened by selecting that tab.
     */
    async goInSite<Page extends CorePage>(
        navCtrl: NavController | undefined,
        pageName: Page,
        pageParams?: CorePageParams<Page>,
        siteId = this.sitesProvider.getCurrentSiteId(),
        checkMenu = false,
    ): Promise<void> {
        if (!navCtrl || siteId !== this.sitesProvider.getCurrentSiteId()) {
            return this.router.goTo({ siteId, page: pageName, params: pageParams });
        }
        if (checkMenu && (await this.menuProvider.isCurrentMainMenuHandler(pageName))) {
            return this.router.show({ page: pageName, params: pageParams });
        }
        await navCtrl.push(pageName, pageParams);
    }

    /** Gives false when the app has nothing to open the link with; the caller then opens it in the browser. */
    async handleLink(
        url: string,
        username?: string,
        navCtrl?: NavController,
        checkRoot = false,
        openBrowserRoot = false,
    ): Promise<boolean> {
        if (checkRoot) {
            const { site, siteIds } = await this.sitesProvider.isStoredRootURL(url, username);
            if (site) {
                void this.handleRootURL(site, openBrowserRoot, true, siteIds).catch((error) =>
                    this.domUtils.showErrorModal(error),
                );

                return true;
            }
        }

        let action: CoreContentLinksFullAction | undefined;
        try {
            action = this.getFirstValidAction(await this.findActions(url, username));
        } catch (error) {
            if (this.domUtils.isCanceledError(error)) {
                // Who does not want to wait for a silent site any longer does not want it in the browser either.
                return true;
            }
            throw error;
        }
        if (!action) {
            return false;
        }

        const currentSiteId = this.sitesProvider.getCurrentSiteId();
        const open = async (): Promise<void> => {
            if (action.sites.length === 1) {
                await this.openIn(action.sites[0], url, action, navCtrl);
            } else if (await this.navigation.canLeaveAccount()) {
                this.goToChooseSite(url);
            }
        };
        if (!this.sitesProvider.isLoggedIn() || (action.sites.length === 1 && action.sites[0] === currentSiteId)) {
            void this.run(open);
        } else {
            void this.run(async () => {
                await this.domUtils.showConfirm(this.translate.instant('core.contentlinks.confirmurlothersite'));
                await open();
            });
        }

        return true;
    }

    /** Opens a link in one account, though others may know the same address. Gives false when the app has nothing to open it with. */
    async handleLinkIn(siteId: string, url: string): Promise<boolean> {
        const username = (await this.sitesProvider.getSite(siteId)).getInfo()?.username;
        const action = (await this.findActions(url, username)).find(({ sites }) => sites.includes(siteId));
        if (action) {
            await this.openIn(siteId, url, action);
        }

        return !!action;
    }

    /** Opens a link in an account. While that is logged out it can ask its site nothing, so its user logs in first. */
    async openIn(siteId: string, url: string, action: CoreContentLinksAction, navCtrl?: NavController): Promise<void> {
        const mustLogIn = !this.sitesProvider.isCurrentSite(siteId) && (await this.sitesProvider.getSite(siteId)).isLoggedOut();
        if (mustLogIn) {
            await this.router.goTo({ siteId, url });
        } else if (navCtrl) {
            await action.action(siteId, navCtrl);
        } else {
            // Nobody sees again where it was tapped.
            await this.router.openLink({ siteId, url }, action);
        }
    }

    /** Opens a site, with its account. Where people share a device it may have several, and they say whose is meant. */
    async handleRootURL(site: CoreSite, openBrowserRoot = false, checkToken = false, siteIds = [site.getId()]): Promise<void> {
        const current = this.sitesProvider.getCurrentSite();
        if (current?.getURL() === site.getURL() && (!checkToken || current.getToken() === site.getToken())) {
            return openBrowserRoot ? site.openInBrowserWithAutoLogin(site.getURL()) : undefined;
        }
        if (siteIds.length > 1) {
            return (await this.navigation.canLeaveAccount()) ? this.goToChooseSite(site.getURL()) : undefined;
        }

        return this.router.goTo({ siteId: site.getId() });
    }

    /** The action to run: the first that some account can. */
    getFirstValidAction(actions?: CoreContentLinksFullAction[]): CoreContentLinksFullAction | undefined {
        return actions?.find((action) => action.sites.length > 0);
    }

    /** Lets the user choose the account in which a link opens. */
    goToChooseSite(url: string): void {
        void this.appProvider.getRootNavController().setRoot('CoreContentLinksChooseSitePage', { url });
    }

    /** Some features ask the site whether they may open a link. */
    private async findActions(url: string, username?: string): Promise<CoreContentLinksFullAction[]> {
        const actions = this.linksDelegate.getActionsFor(url, undefined, username);
        const isQuick = await promiseWorks(timeoutPromise(actions, QUICK));
        const loading = isQuick ? undefined : this.domUtils.showModalLoading();
        try {
            return await (loading ? loading.orCancel(actions) : actions);
        } finally {
            void loading?.dismiss();
        }
    }

    private async run(operation: () => Promise<void>): Promise<void> {
        try {
            await operation();
        } catch (error) {
            if (!this.domUtils.isCanceledError(error)) {
                void this.domUtils.showErrorModal(error);
            }
        }
    }
}

export class CoreContentLinksHelper extends makeSingleton(CoreContentLinksHelperProvider) {}
