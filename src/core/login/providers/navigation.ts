import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { NavParams } from '@navigation/nav-controller';
import { hasUnkeptForm, keepForms } from '@navigation/unsaved-form';
import { CorePage, CorePageLink } from '@navigation/pages';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks } from '@providers/utils/promises';

import { getFixedSiteUrl } from './site-settings';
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
}
