import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { CoreAccountListComponent } from '@components/account-list/account-list';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreStoredSiteSummary } from '@providers/sites/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreContentLinksDelegate, CoreContentLinksFullAction } from '../../providers/delegate';
import { CoreContentLinksHelperProvider } from '../../providers/contentlinks-helper';

/** Lets the user choose the account in which a link opens. */
@Component({
    selector: 'page-core-content-links-choose-site',
    templateUrl: './choose-site.html',
    styles: `
        .cancel {
            padding: var(--core-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAccountListComponent, CoreHeaderComponent, IonButton, IonContent, IonItem, IonLabel, IonList, TranslatePipe],
})
export class CoreContentLinksChooseSitePage implements OnInit {
    readonly url = input('');

    protected readonly sites = signal<CoreStoredSiteSummary[]>([]);
    protected readonly loaded = signal(false);

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly linksDelegate = inject(CoreContentLinksDelegate);
    private readonly linksHelper = inject(CoreContentLinksHelperProvider);
    private readonly router = inject(CoreRouter);
    private readonly nav = inject(NavController);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private action?: CoreContentLinksFullAction;

    async ngOnInit(): Promise<void> {
        if (!this.url()) {
            return this.leaveView();
        }
        try {
            this.sites.set(await this.sitesProvider.getSites(await this.findSiteIds()));
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.contentlinks.errornosites', true);
            await this.leaveView();
        } finally {
            this.loaded.set(true);
        }
    }

    protected async siteClicked(siteId: string): Promise<void> {
        try {
            await (this.action
                ? this.linksHelper.openIn(siteId, this.url(), this.action, this.nav)
                : this.router.goTo({ siteId }));
        } catch (error) {
            void this.domUtils.showErrorModal(error);
        }
    }

    protected cancel(): void {
        void this.leaveView();
    }

    private async findSiteIds(): Promise<string[]> {
        const url = this.url();
        const { siteIds, site } = await this.sitesProvider.isStoredRootURL(url);
        if (site) {
            return siteIds;
        }
        if (!siteIds.length) {
            throw new Error(this.translate.instant('core.contentlinks.errornosites'));
        }
        this.action = this.linksHelper.getFirstValidAction(await this.linksDelegate.getActionsFor(url));
        if (!this.action) {
            throw new Error(this.translate.instant('core.contentlinks.errornoactions'));
        }

        return this.action.sites;
    }

    /** That leads to the list of accounts. */
    private leaveView(): Promise<void> {
        return this.sitesProvider.logout();
    }
}
