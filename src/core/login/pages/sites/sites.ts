import { ChangeDetectionStrategy, Component, inject, OnInit, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { CorePages, pageNamed } from '@navigation/pages';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreFabDirective } from '@directives/fab';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider, CoreStoredSiteSummary } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { quoteName } from '@providers/utils/quote-name';
import { injectLazy } from '@singletons/lazy-service';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreNamePipe } from '@pipes/name';

import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreLoginNavigation } from '../../providers/navigation';
import { CoreLoginSession } from '../../providers/session';
import { CoreLoginUnsentWork } from '../../providers/unsent-work';

interface AccountRow extends CoreStoredSiteSummary {
    /** Unread notifications. */
    badge: number | string;
}

/** The accounts on this device. */
@Component({
    selector: 'page-core-login-sites',
    templateUrl: './sites.html',
    styleUrl: './sites.scss',
    host: { '[style.visibility]': "loaded() ? null : 'hidden'" },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreExternalContentDirective,
        CoreNamePipe,
        CoreBackButtonComponent,
        CoreFabDirective,
        CoreIconComponent,
        IonBadge,
        IonButton,
        IonButtons,
        IonContent,
        IonFab,
        IonFabButton,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreLoginSitesPage implements OnInit {
    protected readonly sites = signal<AccountRow[]>([]);
    protected readonly hasSettings = inject(CorePages).has('CoreAppSettingsPage');
    protected readonly showDelete = signal(false);
    /** Until then nothing is shown: without an account the user is led on at once. */
    protected readonly loaded = signal(false);

    private readonly nav = inject(NavController);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreLoginSitesPage');
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly session = inject(CoreLoginSession);
    private readonly router = inject(CoreRouter);
    private readonly unsentWork = inject(CoreLoginUnsentWork);
    private readonly pushNotifications = injectLazy(() =>
        import('@core/pushnotifications/providers/pushnotifications').then((m) => m.CorePushNotificationsProvider),
    );

    async ngOnInit(): Promise<void> {
        const sites = await this.sitesProvider.getSortedSites().catch(() => undefined);
        if (sites?.length === 0) {
            await this.navigation.goToAddSite(true, false);

            return;
        }

        this.sites.set((sites ?? []).map((site) => ({ ...site, siteUrl: site.siteUrl.replace(/^https?:\/\//, ''), badge: 0 })));
        this.loaded.set(true);
        await Promise.all(this.sites().map(({ id }) => this.loadBadge(id)));
    }

    async login(siteId: string): Promise<void> {
        const modal = this.domUtils.showModalLoading();
        try {
            if (!(await this.router.openAccount({ siteId }))) {
                // What asks for the password waits for the site, and until then the tap would seem to do nothing.
                await this.session.whenSiteChecked();
            }
        } catch (error) {
            this.logger.error(`Error loading site ${siteId}`, error);
            void this.domUtils.showErrorModalDefault(error, 'Error loading site.');
        } finally {
            void modal.dismiss();
        }
    }

    /** Whoever comes next finds the account closed. */
    async logOut({ id }: AccountRow): Promise<void> {
        try {
            await this.unsentWork.confirm(id, 'logOut');
            await this.sitesProvider.setSiteLoggedOut(id, true);
            this.sites.update((sites) => sites.map((site) => (site.id === id ? { ...site, isLoggedOut: true } : site)));
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.unexpectederror', true);
        }
    }

    async deleteSite(event: Event, { id, siteName, fullName }: AccountRow): Promise<void> {
        event.stopPropagation();
        const names = { sitename: quoteName(siteName), fullname: quoteName(fullName) };
        try {
            if (!(await this.unsentWork.confirm(id, 'delete'))) {
                await this.domUtils.showDeleteConfirm('core.login.confirmdeletesite', names);
            }
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.login.errordeletesite', true);

            return;
        }

        // With many files it takes an old phone a while, and a second tap would find no account to delete.
        const modal = this.domUtils.showModalLoading('core.deleting', true);
        try {
            await this.sitesProvider.deleteSite(id);
            this.sites.update((sites) => sites.filter((site) => site.id !== id));
            this.showDelete.set(false);
            if (!(await this.sitesProvider.hasSites())) {
                await this.navigation.goToAddSite(true, true);
            }
        } catch (error) {
            this.logger.error(`Error deleting site ${id}`, error);
            void this.domUtils.showErrorModalDefault(error, 'core.login.errordeletesite', true);
        } finally {
            void modal.dismiss();
        }
    }

    private async loadBadge(siteId: string): Promise<void> {
        const pushNotifications = await this.pushNotifications();
        const show = async () => {
            const badge = await pushNotifications.getSiteCounter(siteId);
            this.sites.update((sites) => sites.map((site) => (site.id === siteId ? { ...site, badge } : site)));
        };
        await show();
        if ((await this.sitesProvider.getLoggedInSitesIds()).includes(siteId)) {
            // It may be the last account that is looked at for days.
            await pushNotifications.recount(siteId);
            await show();
        }
    }

    protected add(): void {
        void this.navigation.goToAddSite(false, true);
    }

    protected openSettings(): void {
        void this.nav.push(pageNamed('CoreAppSettingsPage'));
    }

    protected toggleDelete(): void {
        this.showDelete.update((shown) => !shown);
    }
}
