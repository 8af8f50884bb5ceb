import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { NavParams } from '@navigation/nav-controller';
import { hasUnkeptForm, keepForms } from '@navigation/unsaved-form';
import { CorePage, CorePageLink, CorePageParams } from '@navigation/pages';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks } from '@providers/utils/promises';
import { CoreUrl } from '@singletons/url';

import { getFixedSiteUrl, getSeveralFixedSites, isForCertainSites } from './site-settings';
import type { CoreLoginUnsentWork } from './unsent-work';

/** Leads to the screens where people log in, and asks whoever leaves an account. */
@Service()
export class CoreLoginNavigation {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly translate = inject(TranslateService);

    /** Comes with the features, without which there is no account to leave. */
    unsentWork?: CoreLoginUnsentWork;

    /** Opens the screen where a site is chosen, or the login to the only one that this edition has. */
    async goToAddSite(setRoot = false, showKeyboard = false): Promise<void> {
        const siteUrl = getFixedSiteUrl();
        const nav = this.app.getRootNavController();
        const page: CorePageLink = siteUrl
            ? { name: 'CoreLoginCredentialsPage', params: { siteUrl } }
            : { name: 'CoreLoginSitePage', params: { showKeyboard } };

        await (setRoot ? nav.setPages([page]) : nav.push(page.name, page.params));
    }

    /** Opens a page that belongs to no account, with a sensible way back. */
    async goToNoSitePage<Page extends CorePage>(
        nav = this.app.getRootNavController(),
        page: Page,
        pageParams?: CorePageParams<Page>,
    ): Promise<void> {
        const params: NavParams = { ...pageParams };
        const active = nav.active();
        const current = active?.name;
        if (active && page === current && active.params['siteUrl'] === params['siteUrl']) {
            // What is typed there stays.
            nav.update(active, params);

            return;
        }
        if (page === 'CoreLoginSitesPage') {
            await nav.setRoot(page, pageParams);
        } else if (page === 'CoreLoginCredentialsPage' && current === 'CoreLoginSitePage') {
            await nav.push(page, pageParams);
        } else {
            const below = (await this.sites.hasSites()) ? 'CoreLoginSitesPage' : 'CoreLoginSitePage';
            const link = { name: page, params } as CorePageLink;
            await nav.setPages(page === below ? [link] : [{ name: below }, link]);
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

    /** Whether this edition lets the user connect to a site. */
    async isSiteUrlAllowed(siteUrl: string): Promise<boolean> {
        if (!isForCertainSites()) {
            return true;
        }
        const fixedUrl = getFixedSiteUrl();
        const ownUrls = fixedUrl ? [fixedUrl] : getSeveralFixedSites().map(({ url }) => url);
        const urls = ownUrls.length
            ? ownUrls
            : (await this.sites.findSites(siteUrl.replace(/^https?:\/\/|\.\w{2,3}\/?$/g, ''))).map(({ url }) => url);

        return urls.some((url) => CoreUrl.sameDomainAndPath(siteUrl, url));
    }
}
